// Trunks and boughs, posts and lamps.
#pragma matt

uniform sampler2D bark : color;
uniform vec4 tint : color = vec4(1.0);

#pragma fragment
#include "world/gives_way"

void paint(inout Look look) {
#ifndef DEPTH_ONLY
  if (gives_way()) discard;
#endif
  look.albedo = texture(bark, uvs.xy).rgb * tint.rgb * color.rgb;
}
