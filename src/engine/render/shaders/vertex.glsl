layout(location = 0) in vec3 mesh_position;
layout(location = 1) in vec4 mesh_normal;  // of a line: its other end
layout(location = 2) in vec4 mesh_tangent;
layout(location = 3) in vec4 mesh_color;
layout(location = 4) in vec2 mesh_uv;  // of a line: ±1, the edge of its strip
layout(location = 5) in vec2 mesh_uv2;
layout(location = 6) in vec4 instance_x;  // the instance's pose, by rows
layout(location = 7) in vec4 instance_y;
layout(location = 8) in vec4 instance_z;
layout(location = 9) in vec4 instance_tint;
layout(location = 10) in vec4 instance_custom;
layout(location = 11) in float instance_number;

// What an effect's `shape` may change.
struct Vertex {
  vec3 position;  // in the mesh's own space
  vec3 normal;
  vec4 color;
  vec2 uv, uv2;
  vec3 sway;      // moves it in the world, m
};

vec3 turned(vec4 x, vec4 y, vec4 z, vec3 v) { return vec3(dot(x.xyz, v), dot(y.xyz, v), dot(z.xyz, v)); }
vec3 placed(vec4 x, vec4 y, vec4 z, vec3 p) { return turned(x, y, z, p) + vec3(x.w, y.w, z.w); }

vec3 place_of(vec3 position) {
  return placed(draw.node_x, draw.node_y, draw.node_z, placed(instance_x, instance_y, instance_z, position));
}
vec3 world_of(vec3 position) { return place_of(position) + frame.camera.xyz; }

vec3 linear_light(vec3 seen) { return seen * (seen * (seen * 0.305306 + 0.682171) + 0.012523); }

//{effect}

invariant gl_Position;  // overlays meet the surface below exactly
out vec3 place;
out vec3 normal;
out vec4 color;
out vec4 uvs;
#ifdef NORMAL_MAP
out vec4 tangent;
#endif
#ifdef OWN_SPACE
out vec3 own_position;
out vec3 own_normal;
#endif

#ifdef LINES
// Lines are strips of a steady width in pixels.
vec4 line_corner(vec3 from, vec3 to, float side) {
  vec4 a = frame.clip_from_place * vec4(from, 1.0), b = frame.clip_from_place * vec4(to, 1.0);
  float least = frame.lens.z > 0.0 ? frame.depth_range.x : -1.0;
  if (a.w < least && b.w > least) a = mix(a, b, (least - a.w) / (b.w - a.w));
  if (b.w < least && a.w > least) b = mix(b, a, (least - b.w) / (a.w - b.w));
  vec2 along = (b.xy / b.w - a.xy / a.w) * frame.viewport.xy;
  vec2 across = vec2(-along.y, along.x) / max(length(along), 0.0001);
  a.xy += across * frame.viewport.zw * (side * frame.lens.w * a.w);
  return a;
}
#endif

void main() {
  Vertex vertex = Vertex(mesh_position, mesh_normal.xyz, mesh_color, mesh_uv, mesh_uv2, vec3(0.0));
#ifdef SHAPED
  shape(vertex);
#endif
#ifdef STANDARD
  color = vec4(linear_light(instance_tint.rgb), instance_tint.a);
  if (emission.w > 0.0) color *= vec4(emission.w > 1.0 ? linear_light(vertex.color.rgb) : vertex.color.rgb, vertex.color.a);
#else
  color = vertex.color * instance_tint;
#endif
  uvs = vec4(vertex.uv, vertex.uv2);
#ifdef OWN_SPACE
  own_position = vertex.position;
  own_normal = vertex.normal;
#endif

#ifdef FACES_CAMERA
  vec3 center = place_of(vec3(0.0));
  vec3 sized = vertex.position * vec3(length(place_of(vec3(1.0, 0.0, 0.0)) - center),
                                      length(place_of(vec3(0.0, 1.0, 0.0)) - center),
                                      length(place_of(vec3(0.0, 0.0, 1.0)) - center));
  float turn = instance_custom.x;
  sized.xy = vec2(cos(turn) * sized.x - sin(turn) * sized.y, sin(turn) * sized.x + cos(turn) * sized.y);
  place = center + frame.camera_right.xyz * sized.x + frame.camera_up.xyz * sized.y + frame.camera_back.xyz * sized.z;
  normal = frame.camera_back.xyz;
#else
  place = place_of(vertex.position);
  // Normals go by the cofactors of the pose: right under uneven scale and mirrored too.
  vec3 ax = turned(draw.node_x, draw.node_y, draw.node_z, vec3(instance_x.x, instance_y.x, instance_z.x));
  vec3 ay = turned(draw.node_x, draw.node_y, draw.node_z, vec3(instance_x.y, instance_y.y, instance_z.y));
  vec3 az = turned(draw.node_x, draw.node_y, draw.node_z, vec3(instance_x.z, instance_y.z, instance_z.z));
  vec3 yz = cross(ay, az);
  float hand = dot(ax, yz) < 0.0 ? -1.0 : 1.0;
  normal = (yz * vertex.normal.x + cross(az, ax) * vertex.normal.y + cross(ax, ay) * vertex.normal.z) * hand;
#ifdef NORMAL_MAP
  tangent = vec4(ax * mesh_tangent.x + ay * mesh_tangent.y + az * mesh_tangent.z,
                 mesh_tangent.w < 0.0 ? -hand : hand);
#endif
#endif
  place += vertex.sway;
#ifdef LINES
  gl_Position = line_corner(place, place_of(mesh_normal.xyz), mesh_uv.x);
#else
  gl_Position = frame.clip_from_place * vec4(place, 1.0);
#endif
}
