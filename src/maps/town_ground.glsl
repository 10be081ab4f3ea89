// The ground of the border town: open country with cobbled streets and fields on it.
uniform sampler2D stone;
uniform sampler2D stone_normal;
uniform vec4 paving : color = vec4(0.53, 0.505, 0.46, 1.0);
#define TOWN
#include "world/ground"
