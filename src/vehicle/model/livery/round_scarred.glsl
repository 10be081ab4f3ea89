// Round shells that were hit.
#define ROUND
#define SCARRED
#include "vehicle/model/livery/coat"
#include "vehicle/model/livery/scars"
