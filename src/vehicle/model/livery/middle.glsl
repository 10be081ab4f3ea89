// Flat walls, at lower and middle levels of detail.
#define MASKED
#include "vehicle/model/livery/coat"
