// The shapes of shields and machine-gun mounts: rings round the bore, from its rim at
// the back over the outer edge to its rim at the front.

#include <algorithm>

#include "vehicle/structure/armor.hpp"
#include "vehicle/weapons/auto.hpp"
#include "vehicle/weapons/mantlet.hpp"
#include "vehicle/weapons/mantlet_shapes.hpp"

namespace tess::Mantlet {

namespace {

// Ring 0 is the bore's rim at the back and ring 5 its rim at the front. Each per-band table in
// shield_rings has one entry for each of these rings.
constexpr int BANDS = 6;

// From the circle onto the square around it.
Vec2 squared(const Vec2& direction) {
  // A unit direction has a component of at least 0.707, so the divisor is never zero. (0.5, 0.866)
  // becomes (0.577, 1).
  return direction / std::max(std::abs(direction.x), std::abs(direction.y));
}

std::vector<Ring> shield_rings(const Settings& shield, const Vec2& bore, double lane) {
  const Curve& curve = CURVES[shield.style];
  // The outer edge stays at least 38 mm beyond the bore sideways and 34 mm upward, however small
  // the stored size.
  const Vec2 outer = glm::max(Vec2(shield.width, shield.height) / 2.0, bore + Vec2(0.038, 0.034));
  // The nose grows with the half height: 0.18 is half of the 0.36 m that the curve table refers
  // to.
  const double depth = shield.mm / 1000, nose = curve.nose * outer.y / 0.18;
  // The zeros are placeholders, as rims take the bore's size instead. A taper of 0.24 gives 0.885
  // and 0.76 for the two front bands.
  const std::array<double, BANDS> shares{0, 0.94, 1, 1 - 0.48 * curve.taper, 1 - curve.taper, 0};
  constexpr std::array<double, BANDS> WALL{0.48, 0.5, 0.12, -0.42, -0.5, -0.53};
  // Forward is -z. Both rims take the whole nose, so it pushes the bore forward without changing
  // the thickness there.
  constexpr std::array<double, BANDS> RELIEF{1, 0.08, 0.2, 0.45, 0.78, 1};

  std::vector<Ring> rings(BANDS);
  for (int i = 0; i < SEGMENTS; ++i) {
    const Vec2 direction = directions()[i], square = squared(direction);
    Vec2 contour = lerp(direction, square, curve.squareness) * outer;
    // The top becomes 15% wider and the bottom 15% narrower, while the flanks rise by up to 11% of
    // the half height.
    if (shield.style == HOG_NOSE) {
      contour.x *= 1 + 0.15 * direction.y;
      contour.y += 0.11 * outer.y * direction.x * direction.x;
    }
    for (int band = 0; band < BANDS; ++band) {
      const bool rim = band == 0 || band == BANDS - 1;
      Vec2 at = rim ? direction * bore + Vec2(lane, 0) : contour * shares[band];
      if (lane != 0 && !rim) {  // half of a twin shield, whose halves meet in the middle
        // Center of this half. With outer.x at 0.3 and a positive lane it is 0.15, and the half
        // reaches from 0 to 0.3.
        const double side = sign(lane) * outer.x / 2;
        if (direction.x * lane > 0) {
          at.x = side + at.x / 2;
        } else {
          // Points facing the other barrel leave the curved contour for a straight-edged one.
          // Those nearer the x axis go to x = 0 and the others run along the top or bottom edge,
          // so both halves meet on one plane at equal heights.
          const bool seam = std::abs(direction.x) >= std::abs(direction.y);
          at = {seam ? 0 : side + square.x * outer.x / 2, square.y * outer.y * shares[band]};
        }
      }
      rings[band][i] = {at, WALL[band] * depth - nose * RELIEF[band]};
    }
  }
  return rings;
}

// ---- Machine guns

struct Mount {
  Vec2 bore, outer;
  double thickness;  // m
};

// A cap of a sphere.
std::vector<Ring> ball_rings(const Mount& mount) {
  // For a square outer half size of 0.1 the radius is 0.130 and the edge height 0.083. At 0.05
  // from the axis the height is 0.120, so the cap bulges 0.037 there.
  const double radius = 0.92 * length(mount.outer);
  // A long, narrow mount can reach beyond the sphere. The floor of zero keeps the root real.
  const auto height = [&](double away) { return std::sqrt(std::max(0.0, radius * radius - away * away)); };
  const double edge = height(std::max(mount.outer.x, mount.outer.y));
  std::vector<Ring> rings(8);
  for (int ring = 0; ring < 8; ++ring) {
    const bool back = ring < 4;
    // Sizes run from bore to outer edge over rings 0 to 3 and back over 4 to 7. Rings 3 and 4
    // share an outline and are one thickness apart.
    const Vec2 size = lerp(mount.bore, mount.outer, (back ? ring : 7 - ring) / 3.0);
    for (int i = 0; i < SEGMENTS; ++i) {
      const Vec2 at = directions()[i] * size;
      const double bulge = height(length(at)) - edge;
      rings[ring][i] = {at, (back ? 0.5 : -0.5) * mount.thickness - bulge};
    }
  }
  return rings;
}

std::vector<Ring> coaxial_rings(const Mount& mount) {
  constexpr double SQUARENESS = 0.14, CURVE = 0.17;
  // The rim stands forward by 17% of the full height. The edge follows by only 0.17 of that at the
  // sides and 0.39 at the top and bottom, which dishes the plate.
  const double curve = CURVE * 2 * mount.outer.y;
  std::vector<Ring> rings(4);
  for (int i = 0; i < SEGMENTS; ++i) {
    const Vec2 direction = directions()[i];
    const Vec2 rim = direction * mount.bore,
               edge = lerp(direction, squared(direction), SQUARENESS) * mount.outer;
    const double edge_curve = curve * (0.17 + 0.22 * std::abs(direction.y)), half = mount.thickness / 2;
    rings[0][i] = {rim, half - curve};
    rings[1][i] = {edge, half - edge_curve};
    rings[2][i] = {edge, -half - edge_curve};
    rings[3][i] = {rim, -half - curve};
  }
  return rings;
}

}  // namespace

// Built once, on the first call. Points are 15 degrees apart, and because rings share this order,
// solid can join equal indices.
const std::array<Vec2, SEGMENTS>& directions() {
  static const auto all = [] {
    std::array<Vec2, SEGMENTS> made;
    for (int i = 0; i < SEGMENTS; ++i) {
      const double angle = TAU * i / SEGMENTS;
      made[i] = {std::cos(angle), std::sin(angle)};
    }
    return made;
  }();
  return all;
}

Shape geometry(const Dict& gun, const Settings& settings) {
  if (settings.style == 0) return {};
  std::vector<std::vector<Ring>> sections;
  if (is_machine_gun(gun)) {
    // The bore is a tenth smaller than the socket, and the outer edge keeps at least 35 mm of
    // material around it.
    const Vec2 bore = socket(gun) * 0.9;
    const Vec2 outer = glm::max(bore + 0.035, Vec2(settings.width, settings.height) / 2.0);
    const Mount mount{bore, outer, settings.mm / 1000};
    sections.push_back(settings.ball ? ball_rings(mount) : coaxial_rings(mount));
  } else {
    // Each barrel gets its own closed section. A lane of 0 takes the whole shield, any other lane
    // one half.
    for (const double lane : Auto::lane_positions(gun))
      sections.push_back(shield_rings(settings, tube_bore(gun), lane));
  }
  return solid(sections, settings.material);
}

Shape solid(std::span<const std::vector<Ring>> sections, int material) {
  Shape shape;
  Vec3 moment{0.0};
  for (const std::vector<Ring>& rings : sections) {
    const std::size_t begin = shape.faces.size();
    for (std::size_t k = 0; k < rings.size(); ++k) {
      // The last ring joins the first, which closes the body along the bore. The volume below
      // depends on that closure.
      const Ring &ring = rings[k], &next = rings[(k + 1) % rings.size()];
      for (int i = 0; i < SEGMENTS; ++i) {
        const int j = (i + 1) % SEGMENTS;
        shape.faces.insert(shape.faces.end(), {ring[i], next[j], ring[j], ring[i], next[i], next[j]});
      }
    }
    const Moments body = moments(std::span(shape.faces).subspan(begin));
    // The volume's sign depends on the winding, so mass uses its magnitude.
    const double mass = std::abs(body.volume) * Armor::DENSITY[material];
    // A body of 10 cubic centimeters or less adds its mass but no moment.
    if (std::abs(body.volume) > 0.00001) moment += body.center() * mass;
    shape.mass += mass;
  }
  // The floor on the divisor leaves the center at zero when there are no sections.
  shape.center = moment / std::max(0.0001, shape.mass);
  shape.sections.assign(sections.begin(), sections.end());
  return shape;
}

}  // namespace tess::Mantlet
