#include "world/ground"
