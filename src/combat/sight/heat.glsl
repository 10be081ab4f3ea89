// A film over armour that carries its heat to the picture of a thermal sight, as red and blue
// without green; see picture.glsl.
#pragma unshaded
#pragma own_space

uniform float shell_heat = 0.0;  // 0 … 1, of the whole shell
uniform float local_heat = 0.0;  // more of it around the engine
uniform vec3 heat_origin = vec3(0.0);  // m, on the vehicle
uniform vec3 heat_radius = vec3(1.0);

#pragma fragment

void paint(inout Look look) {
  vec3 away = (own_position - heat_origin) / max(heat_radius, vec3(0.05));
  float heat = shell_heat + local_heat * exp(-1.4 * dot(away, away));
  // Faces that look up lose their heat to the sky; that also shows the vehicle's form.
  float form = 0.86 - 0.2 * own_normal.y + 0.12 * own_normal.x;
  float body = 0.16 * form;
  heat = clamp(heat * form, 0.0, 1.0 - body);
  look.albedo = vec3(body + heat, body, body + heat);
  look.alpha = 0.92;
}
