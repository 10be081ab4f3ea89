// What bends.
#define ROUND
#include "vehicle/model/livery/coat"
