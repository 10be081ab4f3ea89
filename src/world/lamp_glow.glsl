// A lamp's glow. It always faces the camera.
uniform vec4 light : color = vec4(1.0);
uniform float ahead = 0.0;  // 1: only seen from before it

#pragma vertex
out float strength;

void shape(inout Vertex vertex) {
  vec3 middle = place_of(vec3(0.0)), shines = normalize(place_of(vec3(0.0, 0.0, -1.0)) - middle);
  float far = max(length(middle), 0.1);
  vec3 to_eye = -middle / far;

  // From afar it is no smaller than a hundredth of the view, or nobody would see it.
  float radius = abs(vertex.position.x), least = 0.024 * frame.lens.y * far;
  float size = max(radius, least) / radius;
  vertex.sway = (frame.camera_right.xyz * vertex.position.x + frame.camera_up.xyz * vertex.position.y) * size +
                to_eye * min(0.25, 0.5 * far);  // before the lamp itself
  vertex.position = vec3(0.0);
  strength = mix(1.0, smoothstep(0.0, 0.7, dot(shines, to_eye)), ahead);
  if (strength == 0.0) vertex.sway = vec3(0.0);
}

#pragma fragment
#pragma unshaded
in float strength;

void paint(inout Look look) {
  float near = max(1.0 - length(uvs.xy * 2.0 - 1.0), 0.0);
  float halo = near * near * near, heart = smoothstep(0.72, 0.95, near);
  look.albedo = vec3(0.0);
  look.emission = light.rgb * (0.5 * halo + 2.5 * heart) * strength;
}
