#pragma unshaded
#define POLISHED
#include "workshop/hall/concrete"
