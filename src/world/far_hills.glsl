// The land around a map. A vertex's colour says how dry, wooded, rocky and farmed it is.
#pragma matt

uniform sampler2D ground_variation;
uniform sampler2D rock_pattern;
uniform sampler2D turf;  // what the map's ground is covered with
uniform vec4 field_plots[8];  // the nearest fields: middle, width, half depth
uniform bool range_landmarks = true;
uniform vec4 fresh : color = vec4(0.36, 0.41, 0.21, 1.0);
uniform vec4 dry : color = vec4(0.56, 0.5, 0.34, 1.0);
uniform vec4 earth : color = vec4(0.52, 0.46, 0.38, 1.0);
uniform vec4 woods : color = vec4(0.22, 0.27, 0.176, 1.0);

#pragma vertex
void shape(inout Vertex vertex) {
  // Where the air is left out, distance needs a haze all the same.
  float away = length(world_of(vertex.position) - frame.camera.xyz);
  vertex.uv.x = frame.fog.w > 0.0 ? 1.0 : exp(-0.00065 * max(away - 150.0, 0.0));
}

#pragma fragment
void paint(inout Look look) {
  vec2 at = world_position().xz;
  float patches = texture(ground_variation, at * 0.016).r - 0.5;
  // They begin as the map's ground ends, in all that ground.glsl shows there.
  float beside = uvs.y, near = beside * (1.0 - smoothstep(18.0, 80.0, length(place) * frame.lens.y / 0.6));
#if LEVEL == 0
  patches *= 1.0 - beside;
  float tufts = 0.0;
  vec3 grass = vec3(mix(1.0, 2.0 * texture(turf, at * 0.26).r, near));
#else
  float tufts = beside * (texture(ground_variation, at * 0.11 + 0.5 * patches).r - 0.5);
  vec3 grass = mix(vec3(1.0), 2.0 * texture(turf, at * 0.33).rgb, near);
#endif
  float dryness = clamp(color.r + 0.9 * patches + 0.3 * tufts, 0.0, 1.0);
  vec3 land = mix(fresh.rgb, dry.rgb, dryness) * grass * (1.0 + 0.5 * patches + 0.7 * tufts);

#if LEVEL > 0
  // Woods and hedges are crowns beside crowns, and end in single trees.
  float crowns = texture(ground_variation, at * 0.045).r - 0.5;
  vec3 leaves = woods.rgb * (1.2 + 1.6 * crowns);

  // Fields between hedges, none of them quite straight.
  vec2 turned = vec2(0.83 * at.x + 0.56 * at.y, 0.83 * at.y - 0.56 * at.x) + 40.0 * (color.r - 0.5);
  vec2 size = vec2(118.0, 74.0), plot = floor(turned / size);
  vec2 to_sides = (0.5 - abs(turned / size - plot - 0.5)) * size;
  vec2 number = fract(plot.xy * vec2(0.6180, 0.4142) + plot.yx * vec2(0.7321, 0.2361));
  vec3 crop = mix(fresh.rgb * 1.15, dry.rgb * 1.3, smoothstep(0.3, 0.4, number.x));
  crop = mix(crop, earth.rgb * 0.95, smoothstep(0.74, 0.76, number.x));
  float pixel = length(place) * 0.0025;
  float hedge = (1.0 - smoothstep(2.4, 4.0 + pixel, min(to_sides.x, to_sides.y) - 9.0 * crowns)) * step(0.22, number.y);
  land = mix(land, crop, 0.8 * color.a * step(0.2, number.y));
  land = mix(land, leaves, hedge * color.a / (1.0 + 0.15 * pixel));

#endif
#if LEVEL >= 3
  // Those beside the proving ground have their own place, and rows along them.
  if (range_landmarks) {
    for (int i = 0; i < 8; ++i) {
      vec2 inside = vec2(0.5, 1.0) * field_plots[i].zw - abs(at - field_plots[i].xy);
      float share = smoothstep(0.0, 1.5, min(inside.x, inside.y));
      float rows = 0.92 + 0.08 * sin(at.x * 2.6);
      land = mix(land, (i % 2 == 0 ? dry.rgb * 1.25 : earth.rgb) * rows, share * 0.85);
    }
  }
#endif

#if LEVEL == 0
  land = mix(land, woods.rgb, smoothstep(0.42, 0.56, color.g + 0.4 * patches));
#else
  vec3 where = world_position();
  // From far away its layers would be stripes.
  float stone = mix(0.8, texture(rock_pattern, vec2(where.x + where.z, where.y * 1.6) * 0.006).r,
                    1.0 - smoothstep(500.0, 1600.0, length(place)));
  land = mix(land, leaves, smoothstep(0.44, 0.54, color.g + 0.4 * patches + 0.9 * crowns));
  land = mix(land, vec3(0.27, 0.265, 0.25) * (0.4 + 1.1 * stone),
             smoothstep(0.45, 0.65, color.b + 0.35 * patches + 0.3 * (stone - 0.7)));
  // Ravines that the mesh is too coarse for. They run down towards the field, or else one would see
  // them as stripes. A slope is bright where the ground falls towards the sun.
  float far = max(length(at), 1.0);
  vec2 folds = at / far * (3.6 + 0.0004 * far);
  float ravine = texture(ground_variation, folds).r - texture(ground_variation, folds + 0.03 * frame.sun_direction.xz).r;
  land *= clamp(1.0 + 5.0 * ravine * smoothstep(60.0, 260.0, where.y), 0.25, 2.4);
#endif

  look.albedo = land * uvs.x;
  look.emission = frame.fog.rgb * vec3(0.72, 0.83, 0.92) * (1.0 - uvs.x);  // or they would outshine the sky

  // Ridges hide the bright sky behind them, so the air before them is darker and bluer than
  // between them: they stand as blue rows one behind another. Thick air hides that.
  float air = exp(-frame.fog.w * length(place));
  look.emission -= frame.fog.rgb * vec3(0.42, 0.3, 0.16) * (1.0 - smoothstep(0.0005, 0.0012, frame.fog.w)) * (1.0 / air - 1.0);
}
