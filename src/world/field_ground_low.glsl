#define PLAIN
#include "world/ground"
