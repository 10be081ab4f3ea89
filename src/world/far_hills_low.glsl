#define PLAIN
#include "world/hills"
