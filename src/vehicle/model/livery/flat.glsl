// Flat walls.
#include "vehicle/model/livery/coat"
