// What bends, at higher levels of detail.
#define ROUND
#define MASKED
#define GRAINY
#include "vehicle/model/livery/coat"
