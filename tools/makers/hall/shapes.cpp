/*
 * Builds large plain shapes from single rectangles: a block is up to six quads, each wound to face
 * outward, and all take the paint that the form holds at that moment.
 */
#include "hall/shapes.hpp"

namespace tess::Hall {

Paint paint(std::string_view color, const Finish& finish) {
  return {.finish = &finish, .color = hex_color(color), .mottle = 0.02};
}

void quad(Form& form, const Vec3& corner, const Vec3& across, const Vec3& upward) {
  Shell shell;
  for (const Vec3& point : {corner, corner + across, corner + across + upward, corner + upward})
    shell.add(point);
  shell.face(0, 1, 2, 3);
  form.add(shell);
}

void block(Form& form, const Box& box, int without) {
  const Vec3 size = box.size();
  const Vec3 x{size.x, 0, 0}, y{0, size.y, 0}, z{0, 0, size.z};
  if (!(without & LEFT)) quad(form, box.low, z, y);
  // The three high sides start at the opposite corner with both edges negated; here −y × −z gives
  // +x.
  if (!(without & RIGHT)) quad(form, box.high, -y, -z);
  if (!(without & BELOW)) quad(form, box.low, x, z);
  if (!(without & ABOVE)) quad(form, box.high, -z, -x);
  if (!(without & FRONT)) quad(form, box.low, y, x);
  if (!(without & REAR)) quad(form, box.high, -x, -y);
}

Color glow(const Vec3& light) {
  const auto part = [](double x) {
    // The sRGB curve: 0.5 becomes about 0.735. Light above 1 is not cut off.
    return x <= 0.0031308 ? x * 12.92 : 1.055 * std::pow(x, 1 / 2.4) - 0.055;
  };
  return {part(light.x), part(light.y), part(light.z)};
}

}  // namespace tess::Hall
