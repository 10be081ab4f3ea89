// Leaves of a tree that is seen from afar: cards that each show the whole crown, and one picture
// more that tells where its leaves face and, by ±5 m, how far they are before the trunk.
#define PORTRAIT
#include "world/wind_leaves"
