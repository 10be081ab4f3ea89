in vec2 at;  // 0 … 1 from the rectangle's top left
out vec4 result;
uniform vec2 size;  // of the rectangle, pixels
uniform vec4 tint;
uniform float seconds;
#ifdef READS_DRAWN
uniform sampler2D drawn_picture;
uniform vec4 drawn_place;  // where the rectangle lies in it
vec3 picture_at(vec2 place) { return texture(drawn_picture, mix(drawn_place.xy, drawn_place.zw, place)).rgb; }
#endif

//{effect}

// Colours are those of the screen here, not light.
void main() {
  vec4 color = fill() * tint;
  result = vec4(color.rgb * color.a, color.a);
}
