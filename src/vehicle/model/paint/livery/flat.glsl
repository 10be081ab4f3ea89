// Flat walls.
#include "vehicle/model/paint/livery/coat"
