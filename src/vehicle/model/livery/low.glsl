// Flat walls, at the lowest level of detail.
#include "vehicle/model/livery/coat"
