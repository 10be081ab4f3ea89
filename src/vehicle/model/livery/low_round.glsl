// What bends, at the lowest level of detail.
#define ROUND
#include "vehicle/model/livery/coat"
