// Flat shells that were hit.
#define SCARRED
#include "vehicle/model/paint/livery/coat"
#include "vehicle/model/paint/livery/scars"
