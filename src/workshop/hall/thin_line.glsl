// As sharp as the distance allows: from afar it grows pale, not broken. All in the same unit.
float line(float away, float half_wide, float pixel) {
  float drawn = max(half_wide, 0.5 * pixel);
  return clamp((drawn - away) / pixel + 0.5, 0.0, 1.0) * half_wide / drawn;
}
