// Flat walls, at higher levels of detail.
#define MASKED
#define GRAINY
#include "vehicle/model/livery/coat"
