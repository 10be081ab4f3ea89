// Round shells that were hit.
#define ROUND
#define SCARRED
#include "vehicle/model/paint/livery/coat"
#include "vehicle/model/paint/livery/scars"
