// What bends, at lower and middle levels of detail.
#define ROUND
#define MASKED
#include "vehicle/model/livery/coat"
