// What bends.
#define ROUND
#include "vehicle/model/paint/livery/coat"
