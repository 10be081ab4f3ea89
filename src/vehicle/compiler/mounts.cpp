// Plates, accessories and decorations.

#include "vehicle/compiler/mounts.hpp"

#include <algorithm>

#include "vehicle/design/decor.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/outside/addons.hpp"
#include "vehicle/outside/exterior.hpp"
#include "vehicle/outside/sights.hpp"
#include "vehicle/outside/smoke.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/free.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::Mounts {

// ---- Plates

namespace {

constexpr double PLATE_MM = 30, MIN_PLATE = 0.14;  // mm, m
// Width by height. The search caps a plate at this size, and on a chosen surface the size is
// clamped between MIN_PLATE and it.
constexpr Vec2 MAX_PLATE{2.3, 1.1};                // m
// Half the thickness in metres plus a 2 mm gap: 30 / 2000 + 0.002 = 0.017 m. A plate centred this
// far above a face keeps its back just clear of the metal.
constexpr double PLATE_LIFT = PLATE_MM / 2000 + 0.002;

// A face of the hull as a polygon in its own frame.
struct Face {
  Basis basis;
  Polygon outline;
  Rect rect;
  Vec3 middle{0.0};  // of its corners

  // A vector times the basis takes it into the face's own axes; the third coordinate is dropped
  // because it is constant over a flat face. The outline keeps the vehicle's origin, so holds()
  // must project its point the same way.
  Face(std::span<const Vec3> points, const Vec3& normal) : basis(Hull::face_basis(normal)) {
    for (const Vec3& point : points) {
      const Vec3 at = point * basis;
      outline.emplace_back(at.x, at.y);
      middle += point / double(points.size());
    }
    rect = Rect::of(outline);
  }

  // The point is the centre of a rectangle lying along the face's axes, and contains_rect takes
  // half sizes. Its height above the face plays no part.
  bool holds(const Vec3& point, const Vec2& size) const {
    return contains_rect(outline, Vec2(point * basis), size / 2.0);
  }
};

// In the order in which they are tried: the front first, the roof last.
std::vector<Face> hull_faces(const DesignContext& context) {
  // There must be at least one solid, as the first one tells the kind of hull. A free hull gives
  // its panels as panel_pieces orders them, without ports and floor. Otherwise the outer loop runs
  // over the face names, so the fronts of all solids come before any side, and only the last solid
  // offers a roof.
  std::vector<Face> faces;
  const ArmorSolids solids = Hull::solids(context, 0);
  if (solids[0]->kind == ArmorSolid::Kind::FREE) {
    for (const ArmorPanel& panel : Hull::panel_pieces(solids))
      if (!panel.port && panel.face != Armor::FLOOR) faces.emplace_back(panel.points, panel.normal);
    return faces;
  }
  for (const int index : {Armor::FRONT, Armor::LOWER_FRONT, Armor::LEFT_SIDE, Armor::RIGHT_SIDE, Armor::REAR,
                          Armor::LOWER_REAR, Armor::ROOF}) {
    for (const std::shared_ptr<const ArmorSolid>& solid : solids) {
      if (index == Armor::ROOF && solid != solids.back()) continue;
      const ArmorFace* wall = solid->face(index);
      if (wall) faces.emplace_back(wall->points, solid->planes[index].normal);
    }
  }
  return faces;
}

// Units are mixed here: place, width and height are in metres, thickness in millimetres. Of the
// basis only yaw and tilt are kept.
Dict new_plate(const Vec3& at, const Vec2& size, const Basis& basis) {
  const Angles turn = angles_of(basis);
  return {{"p", numbers(at)},      {"width", size.x}, {"height", size.y},
          {"thickness", PLATE_MM}, {"yaw", turn.yaw}, {"tilt", turn.tilt}};
}

// Looks only at the host and face that were chosen. An empty answer means that no spot was found
// there, and add_armor then searches the whole hull.
Dict chosen_plate(const DesignContext& context, const ChosenSurface& chosen, const Dict& preset) {
  const Shared<MountFrames> frames = Plate::frames(context);
  const std::optional<MountSpot> spot =
      Plate::nearest(*frames, chosen.point, {.host = chosen.host, .face = chosen.face});
  if (!spot) return {};
  const MountFrame& frame = *spot->frame;
  // About half the face each way: a face of 3.0 by 1.0 m gives 1.5 by 0.52 m, while one 0.2 m wide
  // would give 0.1 and is raised to 0.14.
  const Vec2 size = glm::clamp(frame.rect.size() * Vec2(0.5, 0.52), Vec2(MIN_PLATE), MAX_PLATE);
  Dict plate = new_plate(spot->point, size, frame.basis);
  plate.merge(preset);
  Plate::attach(plate, frame, spot->point);
  return plate;
}

// Tries sizes from large to small, for each size every face, and for each face every grid point,
// and takes the first free place. Size therefore counts for more than the order of the faces: a
// rear plate at 0.72 wins over a front plate at 0.48.
Dict search_plate(const DesignContext& context, const Dict& preset) {
  constexpr double MARGIN = 0.012;  // m, to the edge of the face
  const std::vector<Face> faces = hull_faces(context);
  const std::vector<Box> occupied = Exterior::parts(context);
  const std::vector<Vec2> grid = Exterior::search_grid(5);
  Dict fallback;
  for (const double scale : {0.72, 0.48, 0.3}) {
    for (const Face& face : faces) {
      const Vec2 room = face.rect.size(), size = glm::min(room * scale, MAX_PLATE);
      // A face 0.4 m high still gives 0.192 m at scale 0.48, but 0.12 m at 0.3 is below the
      // minimum and is skipped.
      if (std::min(size.x, size.y) < MIN_PLATE) continue;
      for (const Vec2& offset : grid) {
        // The offset is a fraction of the face's extent, and its zero third part keeps the foot in
        // the plane of the face. The lift is added only after the outline has been tested.
        const Vec3 foot = face.middle + face.basis * Vec3(offset * room, 0);
        if (!face.holds(foot, size + 2 * MARGIN)) continue;
        const Vec3 at = foot + face.basis[2] * PLATE_LIFT;
        Dict plate = new_plate(at, size, face.basis);
        plate.merge(preset);
        // The first plate that fits an outline is kept before the test for other parts, so a
        // crowded hull still gets the largest plate on the earliest face that could hold it.
        if (fallback.empty()) fallback = plate;
        const Box box = transformed(Box::around({}, {size.x, size.y, PLATE_MM / 1000}), {face.basis, at});
        if (!Exterior::is_free(occupied, box)) continue;
        // The plate stays where the search put it even if no mount frame is near; it is then
        // returned without being attached.
        const std::optional<MountSpot> spot = Plate::nearest(*Plate::frames(context), at);
        if (spot) Plate::attach(plate, *spot->frame, spot->point);
        return plate;
      }
    }
  }
  // No face could hold a plate at any scale, so one of fixed size goes where the vehicle's origin
  // projects onto the front plane, lifted like the others.
  if (fallback.empty()) {  // on the upper front, where it meets the middle
    const Plane front = Hull::planes(context.structure(0))[Armor::FRONT];
    fallback = new_plate(front.project({}) + front.normal * PLATE_LIFT, {0.32, 0.22},
                         Hull::face_basis(front.normal));
    fallback.merge(preset);
  }
  fallback.set("provisional", true);
  return fallback;
}

}  // namespace

// False means only that the limit is reached; a provisional plate still counts as added. No chosen
// surface and a choice that finds no spot both leave the plate empty, and that starts the search.
bool add_armor(Dict design, int preset, const std::optional<ChosenSurface>& chosen) {
  Array armor = design.make_array("armor");
  if (Plate::count_regular(armor) >= Plate::MAX_REGULAR) return false;
  const DesignContext context(design);
  const Dict fields = Plate::preset(preset);
  Dict plate = chosen ? chosen_plate(context, *chosen, fields) : Dict();
  if (plate.empty()) plate = search_plate(context, fields);
  armor.push(plate);
  return true;
}

// ---- Accessories

namespace {

// Turns a part to the front of its host. Without it a part on a deck that leans looks uphill.
void face_forward(Dict part, const MountFrame& frame) {
  // The host's forward direction in the part's standing axes, where y points out of the surface.
  const Vec3 ahead = -frame.host_pose.basis[2] * frame.standing();
  // A direction of (0, 0, -1) gives yaw 0 and (-1, 0, 0) gives 90. If the surface faces almost
  // straight along the host's axis, hardly any of the direction lies in it; below a length of
  // about 0.16 the yaw is left alone.
  if (ahead.x * ahead.x + ahead.z * ahead.z > 0.025) part.set("yaw", degrees(std::atan2(-ahead.x, -ahead.z)));
}

// The normal may lean up to about 45 degrees from the host's own up axis, so a tilted host does
// not change the answer.
bool is_deck(const MountFrame& frame) {
  return dot(frame.basis[2], frame.host_pose.basis[1]) > 0.7;
}

// Sights stand upright and look ahead, however their surface lies.
void aim(Dict sight, const MountFrame& frame) {
  const Basis& host = frame.host_pose.basis;
  // The host's attitude as seen from the surface. Turning the sight by it cancels the lean of the
  // surface.
  set_angles(sight, glm::transpose(frame.standing()) * host);
  // Upright housings reach behind a leaning surface. They stand off walls; where the ground falls away
  // before them they are let into it, else they would float.
  const Vec3 normal = frame.basis[2] * host, half = Addons::base_size(sight) / 2.0;
  // How far the housing's footprint extends along the normal. With a sideways normal (1, 0, 0) and
  // a half width of 0.1 m, that is 0.1 m.
  const double behind = std::abs(normal.x) * half.x + std::abs(normal.z) * half.z;
  // A negative z faces forward. For a normal of (0, 0.8, -0.6) and a half length of 0.15 m, behind
  // is 0.09 and only 0.018 m remains; an upright front wall keeps the full distance.
  const double off = normal.z < 0 ? behind * (1 - std::max(0.0, normal.y)) : behind;
  // The shift is in the surface's axes and p in vehicle space. Both carry the same distance, so
  // they must change together.
  sight.set("shift", numbers(Vec3(0, off, 0)));
  sight.set("p", numbers(sight.vec3("p") + frame.basis[2] * off));
}

Dict free_part(std::string_view kind, const Vec3& at) {
  return {{"type", kind}, {"p", numbers(at)}};
}

// The grid offset that an item is placed nearest to: exhausts beside the engine,
// the rest left and rear.
Vec2 preferred_offset(const DesignContext& context, std::string_view kind, const Vec2& middle,
                      const Vec2& span) {
  // The first engine in the list decides; without one an exhaust uses the common offset below. The
  // wish in metres becomes a fraction of the span, whose floor of 0.01 prevents division by zero.
  // With the middle at z 0.5, a span of 3 and a wish at z 2.0, the fraction 0.5 is clamped to
  // 0.48.
  if (Addons::is_exhaust(kind)) {
    for (const Dict& part : records(context.design, "modules")) {
      if (module_kind(part) != ModuleKind::ENGINE) continue;
      const Vec3 engine = Design::world_bounds(context, part).center();
      const Vec2 beside{engine.x - 0.35, engine.z + 0.8};
      return glm::clamp((beside - middle) / glm::max(span, Vec2(0.01)), Vec2(-0.48), Vec2(0.48));
    }
  }
  return {-0.38, 0.44};
}

// A free place for a box of that size on the roof of a plate-built hull.
std::optional<Vec3> roof_place(const DesignContext& context, std::string_view kind, const Vec3& size,
                               double roof) {
  const Shared<ArmorSolid> hull = Hull::profile(context)->outer;
  const ArmorFace* deck = hull->face(Armor::ROOF);
  if (!deck) return {};
  const Rect area = Hull::roof_rect(deck->points);
  const Vec2 middle = area.center(), room = area.size();
  // The range left for the part's centre once its footprint and a 12 mm margin on each side are
  // taken off. A negative value means that the part is too large for the roof.
  const Vec2 span = room - Vec2(size.x, size.z) - 0.024;
  if (span.x < 0 || span.y < 0) return {};

  std::vector<Box> occupied = Exterior::parts(context);
  // They count as occupied, so nothing is set on them. On a roof 2 m wide and 4 m long they lie
  // 0.4 m to either side and 1.36 m behind the middle, each 0.48 by 0.76 m.
  for (const double side : {-0.2, 0.2}) {  // the engine's grilles
    occupied.push_back(Box::around({side * room.x, roof + 0.052, middle.y + 0.34 * room.y},
                                   {0.24 * room.x, 0.104, 0.19 * room.y}));
  }
  for (const Vec2& offset : Exterior::search_grid(13, preferred_offset(context, kind, middle, span))) {
    const Vec2 slot = middle + offset * span;
    const Vec3 at{slot.x, roof + size.y / 2 + 0.009, slot.y};
    // Only the flat footprint at roof level is held against the hull's planes, since the part
    // itself stands above the roof.
    if (Hull::outside(hull->planes, Box::around({at.x, roof, at.z}, {size.x, 0, size.z}))) continue;
    if (Exterior::is_free(occupied, Box::around(at, size))) return at;
  }
  return {};
}

// Where the usual place is taken: the nearest one to it on a deck or at the rear.
std::optional<MountSpot> place_near(const MountFrames& frames, const Vec3& wish, const Vec3& size,
                                    std::span<const Box> occupied) {
  std::optional<MountSpot> best;
  const Vec2 foot = Vec2(size.x, size.z) + 0.024;
  for (const MountFrame& frame : frames) {
    const Vec3& out = frame.basis[2];
    // Accepts hull faces that lie within about 32 degrees of level, and those that look to the
    // rear without turning far downwards.
    if (frame.host != 0 || !frame.present || (out.y < 0.85 && (out.z < 0.7 || out.y < -0.3))) continue;
    for (const Vec2& offset : Exterior::search_grid(13)) {
      // A face smaller than the foot needs no test of its own: its polygon can't contain the
      // rectangle, so contains_rect refuses it.
      const Vec2 at = frame.rect.center() + offset * (frame.rect.size() - foot);
      if (!contains_rect(frame.polygon, at, foot / 2.0)) continue;
      const Vec3 point = frame.to_vehicle(at);
      const double away = distance(point, wish);
      // Only a strictly nearer point goes on to the box test, so of two equally near places the
      // earlier one stays.
      if (best && away >= best->distance) continue;
      const Box box = transformed(Box::around({0, size.y / 2 + 0.002, 0}, size), {frame.standing(), point});
      // The spot points into the caller's frames, which must outlive it.
      if (Exterior::is_free(occupied, box)) best = MountSpot{&frame, point, away};
    }
  }
  return best;
}

Dict roof_accessory(const DesignContext& context, std::string_view kind) {
  const AccessoryKind* spec = Addons::spec(kind);
  const Vec3 size = spec ? spec->size : Vec3(0.0);
  const double roof = WeaponLayout::roof(context), length = context.structure(0).real("length");
  // Left of the middle and 27 % of the length to the rear, so z is 1.62 m for a 6 m hull.
  const Vec3 wish{-0.29, roof, 0.27 * length};
  const std::vector<Box> occupied = Exterior::parts(context);
  const Shared<MountFrames> frames = Plate::frames(context);
  std::optional<MountSpot> spot;
  // A free hull takes the roof spot nearest to the wish, if a box there is free. A plate-built
  // hull uses roof_place, and its answer is returned without a seat. When the usual place fails,
  // both go on to place_near.
  if (Free::active(context.structure(0))) {
    spot = Plate::nearest(*frames, wish, {.host = 0, .face = Armor::ROOF});
    if (spot && !Exterior::is_free(occupied, Box::around(spot->point + UP * (size.y / 2), size)))
      spot.reset();
  } else if (const std::optional<Vec3> place = roof_place(context, kind, size, roof)) {
    return free_part(kind, *place);
  }
  if (!spot) spot = place_near(*frames, wish, size, occupied);
  if (spot) {
    const Dict part = free_part(kind, spot->point);
    Addons::seat(part, *spot->frame, spot->point);
    return part;
  }
  // Nothing free was found. The part goes on the centre line untested, with the same 9 mm gap as
  // in roof_place, and is marked.
  Dict part = free_part(kind, {0, roof + size.y / 2 + 0.009, 0.24 * length});
  part.set("provisional", true);
  return part;
}

}  // namespace

// Without a target the place is searched for, except for Smoke::KIND, which needs one and is
// otherwise refused. A target's frame is read here, so it must still be alive.
bool add_accessory(Dict design, std::string_view kind, const std::optional<MountSpot>& target) {
  Array accessories = design.make_array("accessories");
  if (!target) {
    if (kind == Smoke::KIND) return false;
    accessories.push(roof_accessory(design, kind));
    return true;
  }
  const Dict part = free_part(kind, target->point);
  Addons::seat(part, *target->frame, target->point);
  // The part is turned after it has been seated. A sight is aimed on any surface, other parts look
  // forward only on a deck, and on a wall they keep the attitude they have.
  if (Sights::contains(kind))
    aim(part, *target->frame);
  else if (is_deck(*target->frame))
    face_forward(part, *target->frame);
  if (kind == Smoke::KIND) {
    Smoke::configure(part);
    WeaponLayout::insert(design, "accessories", part);
  } else {
    accessories.push(part);
  }
  return true;
}

std::optional<MountSpot> decoration_site(std::string_view kind, std::span<const MountFrame> frames,
                                         std::span<const Box> occupied, std::span<const Box> turret_shells) {
  const Vec3 size = Addons::base_size(Dict{{"type", kind}});
  const Vec2 foot = Vec2(size.x, size.z) + 0.024;
  // The first free grid point on one face, with the same margin and 2 mm gap as in place_near.
  const auto free_site = [&](const MountFrame& frame) -> std::optional<MountSpot> {
    const Vec2 span = frame.rect.size() - foot;
    if (span.x < 0 || span.y < 0) return {};
    for (const Vec2& offset : Exterior::search_grid(7)) {
      const Vec2 center = frame.rect.center() + offset * span;
      if (!contains(frame.polygon, center) || !contains_rect(frame.polygon, center, foot / 2.0)) continue;
      const Vec3 point = frame.to_vehicle(center);
      const Box box = transformed(Box::around({0, size.y / 2 + 0.002, 0}, size), {frame.standing(), point});
      if (!Exterior::is_free(occupied, box)) continue;
      // A place on the hull must also keep clear of the turrets. Other hosts skip this, since a
      // turret's faces border its own shell.
      if (frame.host == 0 && !Exterior::is_free(turret_shells, box)) continue;
      return MountSpot{&frame, point, 0};
    }
    return {};
  };

  std::vector<const MountFrame*> candidates;
  for (const MountFrame& frame : frames)
    if (frame.present && frame.face != Armor::FLOOR && frame.basis[2].y >= 0.85) candidates.push_back(&frame);
  // Faces of other hosts move ahead of the hull's, and each group keeps its order: hosts 0, 1, 0,
  // 2 become 1, 2, 0, 0.
  if (kind == "antenna" || Decor::flexible(kind))  // the higher the better
    std::ranges::stable_partition(candidates, [](const MountFrame* frame) { return frame->host != 0; });
  for (const MountFrame* frame : candidates)
    if (const std::optional<MountSpot> site = free_site(*frame)) return site;
  return {};
}

}  // namespace tess::Mounts
