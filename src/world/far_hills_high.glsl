#define FARMS
#include "world/hills"
