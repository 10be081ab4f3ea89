#define POLISHED
#define STAGE
#include "workshop/hall/concrete"
