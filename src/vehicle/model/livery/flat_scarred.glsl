// Flat shells that were hit.
#define SCARRED
#include "vehicle/model/livery/coat"
#include "vehicle/model/livery/scars"
