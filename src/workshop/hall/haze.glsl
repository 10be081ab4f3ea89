// The air of the hall lies before what is far away, but never before the vehicle.
vec3 hazy(vec3 light) {
  return mix(vec3(0.226, 0.26, 0.286), light, exp2(-0.028 * max(length(place) - 9.0, 0.0)));
}
