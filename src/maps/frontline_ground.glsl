// The ground of the shattered frontline: withered meadow, churned by shells.
#define CHURNED
#include "world/ground"
