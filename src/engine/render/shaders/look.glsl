// What an effect's `paint` fills in. Colours are linear light.
struct Look {
  vec3 albedo;
  float alpha;
  float metallic;
  float roughness;
  float specular;   // 0.5: the common 4 % of most materials
  vec3 normal;      // in the world
  vec3 emission;
  float occlusion;  // 1: open to the sky
  float thickness;  // m of it that the sun shines through, as through leaves
  vec3 relief;      // m in the world from the mesh to what it pictures: light and shadow fall there
};
