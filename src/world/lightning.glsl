// A bolt of lightning: white-hot in its middle, with a glow around it. Of the mesh, u runs
// across each ribbon, and red tells how much of the current flows there.
uniform vec4 light : color = vec4(0.79, 0.89, 1.0, 1.0);

#pragma fragment
#pragma unshaded
void paint(inout Look look) {
  float middle = 1.0 - abs(uvs.x * 2.0 - 1.0);
  look.albedo = vec3(0.0);
  look.emission = light.rgb * color.r * (0.7 * middle * middle * middle + 9.0 * smoothstep(0.74, 0.9, middle));
}
