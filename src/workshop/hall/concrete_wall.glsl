#pragma unshaded
#include "workshop/hall/concrete"
