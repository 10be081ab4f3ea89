/*
 * Works out a gun's shield and where it sits. `make_fit` takes the settings, shapes the shield and
 * finds the gun's mount; then it either hangs the shield before an exposed gun or lays it on the
 * host's skin. In both cases the pose is set first and the bores are aligned last, because they
 * are computed in the shield's own space. `port_panels` cuts the matching openings into the
 * armour, sized by the same `socket` that the collar follows. Depth runs along the gun's z, with
 * smaller values further ahead.
 */
#include "vehicle/weapons/mantlet.hpp"

#include <algorithm>

#include "vehicle/design/record.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/cast.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/structure/opening.hpp"
#include "vehicle/weapons/auto.hpp"
#include "vehicle/weapons/mantlet_shapes.hpp"
#include "vehicle/weapons/mg.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::Mantlet {

namespace {

double machine_gun_scale(const Dict& gun) {
  return gun.dict("mg").whole("model") == MG::HEAVY ? 1.14 : 1;
}

// A machine gun's shield ignores the gun's own shield fields. It is no thicker than the front
// armour: 31 mm at most for a ball mount, 18 mm otherwise.
Settings machine_gun_settings(const Dict& gun, double front_mm) {
  const double scale = machine_gun_scale(gun);
  if (MG::mount(gun) == MG::BALL) {
    return {.style = 4,
            .width = 0.34 * scale,
            .height = 0.32 * scale,
            .mm = std::min(front_mm, 31.0),
            .offset = {0, 0, -0.025},
            .material = 1,
            .ball = true};
  }
  return {.style = MG::mount(gun) == MG::COAX ? 2 : 0,
          .width = 0.16 * scale,
          .height = 0.16 * scale,
          .mm = std::min(front_mm, 18.0),
          .offset = {0, 0, -0.015},
          .material = 1};
}

}  // namespace

// ---- Settings and openings

Settings settings(const Dict& gun, const Dict& structure) {
  const double front_mm = Armor::thickness(structure, Armor::FRONT);
  if (is_machine_gun(gun)) return machine_gun_settings(gun, front_mm);

  const bool curved = host_of(gun) != 0 && Cast::uses(structure);
  // Without a stored style, a cast structure other than host 0 gets style 5 and the rest style 2.
  const int style = int(gun["shield_style"].whole(curved ? 5 : 2, 0, NAMES.size() - 1));
  const Vec2 opening = socket(gun);
  Vec2 size = SIZES[style] * Arms::mechanism_scale(gun);
  if (curved && style > 0) {
    // The shield must cover the socket with some rim. The inner `max` keeps the clamp's bounds in
    // order on a low structure: a least of 0.273 and 0.71 * 0.3 = 0.213 give exactly 0.273.
    const double least = 2 * opening.y + 0.073;
    size.y = clamp(size.y, least, std::max(least, 0.71 * structure.real("height")));
  }
  // Stored sizes replace the automatic ones, including the clamped height. The autocannon minimum
  // follows so that it binds stored sizes as well.
  size = {gun.real("shield_width", size.x), gun.real("shield_height", size.y)};
  if (is_autocannon(gun) && style > 0) size = glm::max(size, opening * 2.0 + Vec2(0.09, 0.076));
  const bool cast = style == 2 || style == 4 || style == 5;
  return {.style = style,
          .width = size.x,
          .height = size.y,
          .mm = gun.real("shield_mm", front_mm),
          .offset = gun.vec3("shield_offset", REST_OFFSET),
          .fixed = gun.flag("shield_fixed"),
          .material = cast ? 1 : 0};
}

// Half sizes of the opening. For an autocannon the first lane's distance sets the width, so no
// other lane may lie further out.
Vec2 socket(const Dict& gun) {
  if (is_machine_gun(gun))
    return (MG::mount(gun) == MG::BALL ? Vec2(0.09, 0.084) : Vec2(0.037, 0.036)) * machine_gun_scale(gun);
  const Vec2 bore = tube_bore(gun);
  if (!is_autocannon(gun)) return bore + Vec2(0.025, 0.029);
  return {std::abs(Auto::lane_positions(gun)[0]) + std::max(0.078, bore.x + 0.031),
          std::max(0.079, bore.y + 0.04)};
}

Vec2 tube_bore(const Dict& gun) {
  return Vec2(tube_radius(gun) + 0.006);
}

double tube_radius(const Dict& gun) {
  const double root = Arms::tube_radii(gun)[0];
  // Autocannon tubes count as 85% of the root radius, but at least 27 mm: a root of 0.03 would
  // give 0.0255 and becomes 0.027.
  return is_autocannon(gun) ? std::max(0.027, 0.85 * root) : root;
}

// The range of z, in the gun frame, covered by the first and last rings, which hold the bore's
// rims. It starts from zero, so 0 is part of it; a shield with several sections reports (0, 0).
Vec2 bore_span(const Fit& fit) {
  Vec2 span{0.0};
  if (fit.shape.sections.size() != 1) return span;
  const std::vector<Ring>& rings = fit.shape.sections[0];
  for (const Ring* rim : {&rings.front(), &rings.back()}) {
    for (const Vec3& point : *rim) {
      const double z = (fit.pose * point).z;
      span = {std::min(span.x, z), std::max(span.y, z)};
    }
  }
  return span;
}

// ---- Fitting

namespace {

// A host's skin seen along the gun's axis.
class Skin {
 public:
  Skin(const DesignContext& context, int host, ArmorSide side, const Transform& gun)
      : solids_(Hull::solids(context, host, side)),
        structure_(context.structure(host)),
        gun_(gun),
        to_gun_(gun.rigid_inverse()) {}

  // Where it lies behind or before a point; gun frame.
  std::optional<SkinHit> at(const Vec3& point) const {
    constexpr double AHEAD = 8;  // m
    // Starts 8 m ahead of the point and looks rearward, so the skin is found whether the point is
    // before it or sunk in it. The cast runs in host space; the hit is turned back into the gun
    // frame afterwards.
    std::optional<SkinHit> hit =
        Hull::skin_hit(solids_, gun_ * (point - Vec3(0, 0, AHEAD)), gun_.basis[2], structure_);
    if (!hit) return {};
    hit->point = to_gun_ * hit->point;
    hit->normal = to_gun_.direction(hit->normal);
    if (hit->smooth) hit->smooth = to_gun_.direction(*hit->smooth);
    return hit;
  }

 private:
  ArmorSolids solids_;
  Dict structure_;
  Transform gun_, to_gun_;
};

// Leans like the armour, though not as far.
Vec3 lean(const Vec3& normal) {
  // A plate leaning by 30° gives 0.524 * 0.76 = 0.40 radians; at 45° the limit of 0.47 takes over.
  constexpr double SHARE = 0.76, MOST = 0.47;  // radians
  const Vec3 full{std::asin(clamp(normal.y, -0.99, 0.99)), std::atan2(-normal.x, -normal.z), 0};
  return glm::clamp(full * SHARE, -MOST, MOST);
}

Vec3 stored_angles(const Dict& gun) {
  const Vec3 angles = gun.vec3("shield_angles");
  // Stored in degrees but returned in radians, so that they can be added to `lean`.
  return radians(Angles{angles.x, angles.y, angles.z});
}

// Moves the shield's edges out of the armour or back onto it. Returns how many points
// of its back edge hang over nothing.
int lay_on_skin(std::vector<Ring>& rings, const Settings& shield, const Transform& reference,
                const Skin& skin) {
  constexpr int BACK_EDGE = 1;
  constexpr double FARTHEST = 0.34;  // m
  // The vector stands left of the matrix, which applies the transpose: this is the gun's rearward
  // in the shield's space, where the points are kept.
  const Vec3 rearward = BACK * reference.basis;
  int missed = 0;
  // Skips the first and last rings; `align_bore` places those.
  for (int band = 1; band < int(rings.size()) - 1; ++band) {
    for (Vec3& point : rings[band]) {
      const Vec3 at = reference * point;
      std::optional<SkinHit> hit = skin.at(at);
      if (!hit) {
        missed += band == BACK_EDGE;
        // Beyond the skin's edge, tries again closer to the gun's axis and borrows the depth found
        // there. The point still counts as missed.
        hit = skin.at(at * 0.87);
        if (!hit) continue;
      }
      // Points further forward keep a greater distance, which preserves the shield's thickness.
      // With 100 mm, a point at z = 0.05 keeps 0.009 m and one at -0.05 keeps 0.109 m.
      const double clearance = std::max(0.006, shield.mm / 2000 - point.z + 0.009);
      const double gap = hit->point.z - clearance - at.z;
      // A negative gap means the point is sunk in the armour, and it is moved out in full.
      // Otherwise it goes back by the style's share of the gap, 0.34 m at most.
      point += rearward * (gap < 0 ? gap : std::min(gap * CURVES[shield.style].blend, FARTHEST));
    }
  }
  return missed;
}

// Leads the bore along the barrel, however the shield leans.
void align_bore(Fit& fit, const Dict& gun, std::vector<Ring>& rings, double lane) {
  constexpr double EDGE = 0.018;  // m that stay around the bore
  const Transform to_shield = fit.pose.rigid_inverse();
  const Vec3 axis = to_shield.direction(BACK), barrel = to_shield * Vec3(lane, 0, 0);
  const double trunnion = (to_shield * WeaponLayout::pivot_offset(gun)).z;
  const Vec2 nominal = tube_bore(gun);
  const Vec2 border = glm::max(nominal + 0.035, Vec2(fit.shield.width, fit.shield.height) / 2.0);
  const Vec2 slope = Vec2(axis) / axis.z, along = normalized(slope);
  // A tilted plane cuts a round tube in an oval, so the half axes grow with the slope.
  const Vec2 oval = nominal * glm::sqrt(1.0 + slope * slope);
  const bool oblique = Arms::family(gun) == GunFamily::SMOOTHBORE;

  for (Ring* rim : {&rings.front(), &rings.back()}) {
    const double z = rim->front().z;
    Vec2 half = oval;
    if (fit.shield.fixed) {  // room for the barrel's swing
      // A fixed shield does not follow the gun, so the hole widens with the distance from the
      // trunnion: 0.5 m away it gains 0.049 m sideways and 0.074 m in height.
      half += Vec2(0.09, 0.14) * std::abs(z - trunnion) + 0.004;
      // Stops a side lane's hole 22 mm short of the middle unless the tube itself needs more.
      if (lane != 0) half.x = std::min(half.x, std::max(nominal.x, std::abs(lane) - 0.022));
    }
    const Vec2 reach = glm::max(border - nominal - EDGE, Vec2(0.0));
    // Where the barrel's line crosses this rim's plane, held far enough inside the border for the
    // bare tube and the edge to fit. The hole is then shrunk around that centre.
    const Vec2 center = glm::clamp(Vec2(barrel) + slope * (z - barrel.z), -reach, reach);
    half = glm::min(half, border - glm::abs(center) - EDGE);
    for (int i = 0; i < SEGMENTS; ++i) {
      const Vec2 direction = directions()[i];
      // Stretches the circle along the tilt by 1 / |axis.z|, the true section of a tilted
      // cylinder. Other guns than smoothbores use a plain ellipse.
      const Vec2 section = direction + along * dot(along, direction) * (std::abs(1 / axis.z) - 1);
      (*rim)[i] = {center + (oblique ? section * nominal * half / oval : direction * half), z};
    }
    fit.shield_ports.push_back({.reference = to_shield.moved(-Vec3(center, 0)),
                                .plane = {BACK, z},
                                .half = half,
                                .shield = true,
                                .lane = lane});
  }
}

// Needs `fit.pose` to be final, and one lane for each section. Rebuilds the shape that callers
// have emptied by moving its sections out.
void align_bores(Fit& fit, const Dict& gun, std::vector<std::vector<Ring>>& sections) {
  const std::vector<double> x = Auto::lane_positions(gun);
  for (std::size_t i = 0; i < sections.size(); ++i) align_bore(fit, gun, sections[i], x[i]);
  fit.shape = solid(sections, fit.shield.material);
}

// A cast ring around the opening, half sunk into the armour.
Shape collar(const Vec2& aperture, const Skin& skin, double depth) {
  // The collar's width: 28% of the smaller half size, so 0.028 m for 0.1, within 20 to 48 mm.
  const double step = clamp(0.28 * std::min(aperture.x, aperture.y), 0.02, 0.048);
  const auto skin_at = [&](const Vec2& at, double otherwise) {
    const std::optional<SkinHit> hit = skin.at({at, 0});
    return Vec3(at, hit ? hit->point.z : otherwise);
  };
  std::vector<Ring> rings(4);
  for (int i = 0; i < SEGMENTS; ++i) {
    const Vec2 direction = directions()[i], size = glm::abs(direction);
    // Pushes the direction out to a square with cut corners, the same shape that `port_panels`
    // gives the opening.
    const Vec2 port = direction * std::min(1 / std::max(size.x, size.y), PORT_CORNER / (size.x + size.y));
    // Where the skin is missing, the lip falls back to the given depth and the foot to the lip's,
    // so the ring stays whole at an edge.
    const Vec3 lip = skin_at(port * aperture, depth), foot = skin_at(port * (aperture + step), lip.z);
    rings[0][i] = lip + BACK * 0.011;
    rings[1][i] = foot + BACK * 0.009;
    rings[2][i] = lerp(foot, lip, 0.19) + FORWARD * 0.017;
    rings[3][i] = lip + FORWARD * 0.029;
  }
  return solid(std::span(&rings, 1), 1);
}

// On a mounting of its own the shield hangs free before the gun.
void hang_shield(Fit& fit, const Dict& gun) {
  if (is_machine_gun(gun)) return;
  const double stand = is_autocannon(gun) ? 0 : Arms::howitzer_stand(gun);
  if (fit.shield.style != 0) {
    const Vec3 trim = fit.shield.offset - REST_OFFSET;
    fit.pose = {rotation(degrees(stored_angles(gun))), Vec3(0, 0, -0.068 - fit.shield.mm / 2000) + trim};
    auto sections = std::move(fit.shape.sections);
    align_bores(fit, gun, sections);
    fit.status = "开放式炮架 · 前部装甲盾";
  }
  // Replaces a status set above. The stand has a mass and a centre but no shape: 115 kg at a
  // `size` of 108, about 173 kg at 150.
  if (stand > 0) {
    fit.frame.mass = 115 * std::pow(gun.real("size") / 108, 1.25);
    fit.frame.center = {0, -0.62 * stand, 0};
    fit.status = "高角炮架 · 炮尾位于甲板上方";
  }
}

void fit_to_wall(Fit& fit, const DesignContext& context, const Dict& gun) {
  const int host = host_of(gun);
  const Skin skin(context, host, ArmorSide::OUTER, fit.station);
  const std::optional<SkinHit> center = skin.at(Vec3(0.0));
  if (center) {
    // Recorded before the early returns, so guns without a shield get their wall too. With no
    // inner skin the wall has no depth.
    const double entry = center->point.z;
    const std::optional<SkinHit> inner = Skin(context, host, ArmorSide::INNER, fit.station).at(Vec3(0.0));
    fit.wall = Fit::Wall{entry, inner ? inner->point.z : entry, center->normal};
  }
  if (fit.shield.style == 0 || is_machine_gun(gun)) return;
  if (!center) {
    fit.status = "炮口轴线未落在有效装甲面";
    return;
  }

  const Settings& shield = fit.shield;
  const Vec3 trim = shield.offset - REST_OFFSET;
  const Transform reference{rotation(degrees(lean(center->facing()) + stored_angles(gun))),
                            {0, 0, center->point.z - shield.mm / 2000 - 0.011}};
  // The trim is applied to the pose alone. Edges and collar are fitted to the untrimmed
  // `reference`, so the trim shifts the finished shield as a whole.
  fit.pose = reference.moved(trim);
  auto sections = std::move(fit.shape.sections);
  int missed = 0;
  for (std::vector<Ring>& rings : sections) missed += lay_on_skin(rings, shield, reference, skin);
  // Averaged over the sections, so that the limit of a third of the segments holds for twin
  // shields as well.
  missed /= int(sections.size());
  align_bores(fit, gun, sections);

  fit.frame = collar(socket(gun), skin, center->point.z);
  // 82% of the plate it sits on, within 10 to 110 mm: 100 mm gives 82, 200 mm gives 110.
  fit.frame_mm = clamp(0.82 * Armor::thickness(context.structure(host), center->zone), 10, 110);
  fit.status = missed > SEGMENTS / 3 ? "炮盾边缘超出塔面，可调尺寸或安装高度" : "已贴合装甲面";
  if (length(trim) > 0.08) fit.status = "炮盾偏离自动位置，请检查炮口周围的间隙";
}

Shared<Fit> make_fit(const DesignContext& context, const Dict& gun) {
  auto fit = std::make_shared<Fit>();
  fit->shield = settings(gun, context.structure(host_of(gun)));
  fit->shape = geometry(gun, fit->shield);
  fit->pose = at(fit->shield.offset);
  // Must precede both branches' work: `fit_to_wall` casts along this mount.
  fit->station = WeaponLayout::gun_mount(context, gun);
  if (WeaponLayout::weapon_exposed(context, gun))
    hang_shield(*fit, gun);
  else
    fit_to_wall(*fit, context, gun);
  return fit;
}

}  // namespace

Shared<Fit> fit(const DesignContext& context, const Dict& gun) {
  struct Notes : Remembered<Shared<Fit>> {};
  // A gun that is not the design's own, such as an edited copy, may share an id with one that is,
  // so it is computed afresh and not remembered.
  if (!context.owns("guns", gun)) return make_fit(context, gun);
  return context.notes<Notes>().get(id_of(gun), [&] { return make_fit(context, gun); });
}

// ---- Gun ports

ArmorPanels port_panels(const DesignContext& context, int host, ArmorPanels panels, bool inside) {
  for (const Dict& gun : records(context.design, "guns")) {
    // Exposed guns stand outside the armour and cut nothing.
    if (host_of(gun) != host || WeaponLayout::weapon_exposed(context, gun)) continue;
    const Vec2 half = socket(gun);
    Opening port(WeaponLayout::gun_mount(context, gun), half);
    if (!is_machine_gun(gun)) {
      for (const Vec2& corner : {Vec2(-1, -1), Vec2(-1, 1), Vec2(1, -1), Vec2(1, 1)}) {
        // Cuts off the corners with lines on which |x| / half.x + |y| / half.y equals PORT_CORNER.
        const Vec2 normal = corner / half;
        port.edges.push_back({normalized(normal), PORT_CORNER / length(normal)});
      }
    }
    // Outer panels must face forward, inner ones rearward into the room. Requiring that keeps the
    // cut out of the far wall and of panels nearly parallel to the barrel.
    const Vec3 rearward = port.frame.basis[2] * (inside ? -1.0 : 1.0);
    panels = cut_opening(std::move(panels), port,
                         [&](const ArmorPanel& panel) { return dot(panel.normal, rearward) <= -0.035; });
  }
  return panels;
}

}  // namespace tess::Mantlet
