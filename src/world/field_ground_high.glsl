#define NORMAL_MAPS
#include "world/ground"
