// The ground of the shattered frontline: withered meadow, churned by shells, roads of mud.
#define ROAD
#define CHURNED
#include "world/ground"
