#pragma unshaded
#define POLISHED
#define MARKED
uniform sampler2D sunny;
#include "workshop/hall/concrete"
