#include "world/hills"
