#define ROAD
#include "world/ground"
