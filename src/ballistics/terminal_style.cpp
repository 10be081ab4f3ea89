#include "ballistics/terminal_style.hpp"

#include <map>

#include "engine/core/kind_table.hpp"

namespace tess::Style {

namespace {

struct Ring {
  double radius, z;
};
using Body = std::array<Ring, 5>;  // from the base to the nose

// What a kind of round looks like outside its rack.
struct Look {
  RoundKind kind{};
  struct Streak {
    std::string_view tint;  // empty: the round's own colour
    double length = 0.012, longest = 2.6, radius = 0.66;
  } streak;
  struct Glint {
    std::string_view glint = "fff2c8";
    double spread = 67, pitch = 1;
  } contact;
  double slenderness = 2.5;
  bool sheds_carrier = false;
  Body body{};  // of kinds without a model file; without one of their own they fly as AP
};
// clang-format off
constexpr auto LOOKS = kind_table<Look>({
    {.kind = RoundKind::AP,
     .streak = {.tint = "ffdf9a", .length = 0.018, .longest = 3.5, .radius = 0.85},
     .contact = {.glint = "fff2c8", .spread = 67, .pitch = 1.0},
     .body = {{{0.48, 0.64}, {0.49, 0.29}, {0.49, -0.25}, {0.33, -0.75}, {0.06, -1.01}}}},
    {.kind = RoundKind::APCBC,
     .streak = {.tint = "ffc16f", .length = 0.017, .longest = 3.35, .radius = 0.92},
     .contact = {.glint = "ffd79d", .spread = 74, .pitch = 0.88},
     .body = {{{0.47, 0.65}, {0.51, 0.44}, {0.5, -0.35}, {0.33, -0.73}, {0.05, -1.08}}}},
    {.kind = RoundKind::APHE,
     .streak = {.tint = "ffd495", .length = 0.016, .longest = 3.2, .radius = 0.94},
     .contact = {.glint = "ffdfb5", .spread = 59, .pitch = 0.93},
     .body = {{{0.44, 0.65}, {0.52, 0.52}, {0.5, -0.33}, {0.34, -0.73}, {0.06, -1.04}}}},
    {.kind = RoundKind::APCR,
     .streak = {.tint = "e2f2ff", .length = 0.013, .longest = 3.1, .radius = 0.63},
     .contact = {.glint = "eef5ff", .spread = 44, .pitch = 1.15},
     .body = {{{0.39, 0.55}, {0.49, 0.36}, {0.49, -0.11}, {0.29, -0.31}, {0.14, -0.94}}}},
    {.kind = RoundKind::APDS,
     .streak = {.tint = "b9e8ff", .length = 0.012, .longest = 3.25, .radius = 0.62},
     .contact = {.glint = "d7e6f2", .spread = 49, .pitch = 1.06},
     .body = {{{0.27, 0.55}, {0.27, 0.26}, {0.23, -0.49}, {0.11, -0.99}, {0.045, -1.13}}}},
    {.kind = RoundKind::APFSDS,
     .streak = {.tint = "c7edff", .length = 0.013, .longest = 3.85, .radius = 0.55},
     .contact = {.glint = "d7f1ff", .spread = 38, .pitch = 1.12},
     .slenderness = 3.3,
     .sheds_carrier = true},
    {.kind = RoundKind::HEAT,
     .streak = {.tint = "ffe4a7", .length = 0.01, .longest = 2.2, .radius = 1.02}},
    {.kind = RoundKind::HESH,
     .streak = {.tint = "ffc9a1", .length = 0.008, .longest = 1.54, .radius = 1.15}},
    {.kind = RoundKind::HE,
     .streak = {.tint = "ffc069", .length = 0.011, .longest = 2.45, .radius = 1.18}},
    {.kind = RoundKind::SMOKE,
     .streak = {.tint = "dad9b9", .length = 0.007, .longest = 1.5, .radius = 0.93}},
    {.kind = RoundKind::AP_TRACER,
     .streak = {.tint = "ff7959", .length = 0.02, .longest = 4.3, .radius = 0.84},
     .contact = {.glint = "ffd5b1", .spread = 65, .pitch = 1.02}},
    {.kind = RoundKind::MG},
    {.kind = RoundKind::MG_AP},
    {.kind = RoundKind::MG_TRACER},
});
// clang-format on
static_assert(LOOKS.complete(), "a kind of round has no look, or two");

constexpr int SIDES = 10;

MeshRef turned(const Body& body) {
  MeshSurface surface;
  const auto add = [&](const Vec3& a, const Vec3& b, const Vec3& c, const char* paint) {
    add_triangle(surface, a, b, c);
    surface.colors.insert(surface.colors.end(), 3, hex_color(paint));
  };
  const auto point = [](const Ring& ring, int side) {
    const double angle = TAU * side / SIDES;
    return Vec3(ring.radius * std::cos(angle), ring.radius * std::sin(angle), ring.z);
  };
  for (int side = 0; side < SIDES; ++side) {
    for (std::size_t i = 0; i + 1 < body.size(); ++i) {
      const Vec3 a = point(body[i], side), b = point(body[i], side + 1);
      const Vec3 c = point(body[i + 1], side), d = point(body[i + 1], side + 1);
      const char* paint = i == 0 ? "8b866d" : "565c56";  // the band that took the rifling
      add(a, c, b, paint);
      add(b, c, d, paint);
    }
    const Ring &base = body.front(), &nose = body.back();
    add({0, 0, base.z}, point(base, side), point(base, side + 1), "646961");
    add({0, 0, nose.z}, point(nose, side + 1), point(nose, side), "646961");
  }
  make_smooth_normals(surface);
  return Mesh::make(std::move(surface),
                    Material::make({.vertex_colors = true, .metallic = 0.35, .roughness = 0.63}));
}

}  // namespace

Flight flight(RoundKind kind, const Color& tint) {
  const Look::Streak& streak = LOOKS[kind].streak;
  return {hex_color(streak.tint, tint), streak.length, streak.longest, streak.radius};
}

Contact kinetic_contact(RoundKind kind) {
  const Look::Glint& contact = LOOKS[kind].contact;
  return {hex_color(contact.glint), contact.spread, contact.pitch};
}

MeshRef legacy_mesh(RoundKind kind) {
  static std::map<RoundKind, MeshRef> made;
  const RoundKind shape = LOOKS[kind].body.front().radius > 0 ? kind : RoundKind::AP;
  MeshRef& mesh = made[shape];
  if (!mesh) mesh = turned(LOOKS[shape].body);
  return mesh;
}

double slenderness(RoundKind kind) {
  return LOOKS[kind].slenderness;
}

bool sheds_carrier(RoundKind kind) {
  return LOOKS[kind].sheds_carrier;
}

std::string_view effect_label(EffectKind kind) {
  switch (kind) {
    case EffectKind::SPALL:
      return "装甲破片";
    case EffectKind::DART_SPALL:
      return "定向装甲破片";
    case EffectKind::JET_SPALL:
      return "射流伴生破片";
    case EffectKind::SCAB:
      return "背面剥落";
    case EffectKind::CASE:
      return "舱内弹壳破片";
    case EffectKind::HE_CASE:
      return "榴弹破片";
    case EffectKind::OUTSIDE:
      return "外部爆炸破片";
    case EffectKind::RESIDUAL:
      return "弹体残余";
    case EffectKind::PRESSURE:
      return "爆炸冲击";
  }
  return {};
}

}  // namespace tess::Style
