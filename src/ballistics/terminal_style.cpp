#include "ballistics/terminal_style.hpp"

#include <map>

namespace tess::Style {

namespace {

struct FlightRow {
  RoundKind kind;
  const char* tint;
  double length, longest, radius;
};
constexpr FlightRow FLIGHT[] = {
    {RoundKind::AP, "ffdf9a", 0.018, 3.5, 0.85},      {RoundKind::APCBC, "ffc16f", 0.017, 3.35, 0.92},
    {RoundKind::APHE, "ffd495", 0.016, 3.2, 0.94},    {RoundKind::APCR, "e2f2ff", 0.013, 3.1, 0.63},
    {RoundKind::APDS, "b9e8ff", 0.012, 3.25, 0.62},   {RoundKind::APFSDS, "c7edff", 0.013, 3.85, 0.55},
    {RoundKind::HEAT, "ffe4a7", 0.01, 2.2, 1.02},     {RoundKind::HESH, "ffc9a1", 0.008, 1.54, 1.15},
    {RoundKind::HE, "ffc069", 0.011, 2.45, 1.18},     {RoundKind::SMOKE, "dad9b9", 0.007, 1.5, 0.93},
    {RoundKind::AP_TRACER, "ff7959", 0.02, 4.3, 0.84}};

struct Ring {
  double radius, z;
};
using Body = std::array<Ring, 5>;  // from the base to the nose
const std::map<RoundKind, Body> LEGACY_BODIES{
    {RoundKind::AP, {{{0.48, 0.64}, {0.49, 0.29}, {0.49, -0.25}, {0.33, -0.75}, {0.06, -1.01}}}},
    {RoundKind::APCBC, {{{0.47, 0.65}, {0.51, 0.44}, {0.5, -0.35}, {0.33, -0.73}, {0.05, -1.08}}}},
    {RoundKind::APHE, {{{0.44, 0.65}, {0.52, 0.52}, {0.5, -0.33}, {0.34, -0.73}, {0.06, -1.04}}}},
    {RoundKind::APCR, {{{0.39, 0.55}, {0.49, 0.36}, {0.49, -0.11}, {0.29, -0.31}, {0.14, -0.94}}}},
    {RoundKind::APDS, {{{0.27, 0.55}, {0.27, 0.26}, {0.23, -0.49}, {0.11, -0.99}, {0.045, -1.13}}}}};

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
    for (size_t i = 0; i + 1 < body.size(); ++i) {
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
  for (const FlightRow& row : FLIGHT) {
    if (row.kind == kind) return {hex_color(row.tint), row.length, row.longest, row.radius};
  }
  return {tint, 0.012, 2.6, 0.66};
}

const Contact& kinetic_contact(RoundKind kind) {
  static const std::map<RoundKind, Contact> KINETIC_CONTACT{
      {RoundKind::AP, {hex_color("fff2c8"), 67, 1.0}},
      {RoundKind::APCBC, {hex_color("ffd79d"), 74, 0.88}},
      {RoundKind::APHE, {hex_color("ffdfb5"), 59, 0.93}},
      {RoundKind::APCR, {hex_color("eef5ff"), 44, 1.15}},
      {RoundKind::APDS, {hex_color("d7e6f2"), 49, 1.06}},
      {RoundKind::APFSDS, {hex_color("d7f1ff"), 38, 1.12}},
      {RoundKind::AP_TRACER, {hex_color("ffd5b1"), 65, 1.02}}};
  static const Contact DEFAULT_CONTACT{hex_color("fff2c8"), 67, 1.0};
  const auto row = KINETIC_CONTACT.find(kind);
  return row == KINETIC_CONTACT.end() ? DEFAULT_CONTACT : row->second;
}

MeshRef legacy_mesh(RoundKind kind) {
  static std::map<RoundKind, MeshRef> made;
  const RoundKind shape = LEGACY_BODIES.contains(kind) ? kind : RoundKind::AP;
  MeshRef& mesh = made[shape];
  if (!mesh) mesh = turned(LEGACY_BODIES.at(shape));
  return mesh;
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
