/*
 * Looks for a place near a wished one where a hatch, vision device or engine fits. Hatches and
 * engines are tried out on copies of the design; the first or nearest place that passes the checks
 * is answered, otherwise a refusal with a text for the player or an empty record. A Dict is a
 * handle, so a change reaches its other holders unless copy() comes first. Hatch records hold
 * points in the space of their host, while the tests for free room run in vehicle space.
 * raise_engine() differs from the rest: it alters the roof and leaves the engine where it is.
 */
#include "workshop/planning/equipment_plans.hpp"

#include <algorithm>

#include "engine/core/text.hpp"
#include "vehicle/compiler/clearance.hpp"
#include "vehicle/compiler/loose_parts.hpp"
#include "vehicle/crew/staffing.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/design/weapon_kind.hpp"
#include "vehicle/modules/lookouts.hpp"
#include "vehicle/outside/exterior.hpp"
#include "vehicle/outside/outfit.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/structure/structure_operations.hpp"
#include "vehicle/weapons/hatch.hpp"
#include "vehicle/weapons/observation.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"
#include "workshop/planning/shape_operations.hpp"

namespace tess::Plan {

namespace {

// A plan for a part on the skin; `mass` is that of the part itself.
EngineeringPlan install_plan(const DesignContext& old, const Dict& design, int host, double mass) {
  // Both figures are differences from the old state and can be negative. When a part replaces
  // another, the caller passes only the difference of their masses. A host that loses 12 kg to the
  // opening of a 40 kg hatch makes 28 kg.
  const Stats was = stats(old, host), is = stats(design, host);
  return {
      .design = design, .host = host, .mass = is.mass - was.mass + mass, .volume = is.volume - was.volume};
}

// ---- Hatches

constexpr std::string_view USUAL_HATCH = "hatch_round";

// Hatch::layouts lists the hatches that found a fitting on the host; one that isn't listed has no
// seat there.
bool is_seated(const DesignContext& design, int host, int hatch) {
  const Shared<Hatch::Fittings> fittings = Hatch::layouts(design, host);
  return std::ranges::find(*fittings, hatch, &Hatch::Fitting::index) != fittings->end();
}

// Takes in the devices of the whole vehicle, not of one host. The boxes keep to the axes of the
// vehicle, whichever way a device is turned.
std::vector<Box> vision_devices(const DesignContext& context) {
  std::vector<Box> boxes;
  const Shared<MountFrames> frames = Plate::frames(context);
  for (const Dict& device : records(context.design, "optics")) {
    const Vec3 size = Observation::DEVICES[device.whole("type")].size;
    boxes.push_back(Box::around(Plate::pose(device, *frames).origin, size));
  }
  return boxes;
}

// The room that a hatch takes of its surface; vehicle space.
Box footprint(const DesignContext& context, const Dict& hatch) {
  constexpr double HEIGHT = 0.1;  // m
  // The normal is the third axis of this basis, so width and length lie in the surface and HEIGHT
  // stands across it.
  const Transform stands{Free::basis_for(hatch.vec3("normal")), hatch.vec3("p")};
  return transformed(Box::around({}, {hatch.real("width"), hatch.real("length"), HEIGHT}),
                     WeaponLayout::host_pose(context, host_of(hatch)) * stands);
}

// Puts the hatch into the design. Answers its place there.
int place_hatch(Dict design, Dict hatch, int moved) {
  // Takes its arguments by value but changes what the caller holds, because a Dict shares its
  // content. A negative `moved` appends a new hatch; otherwise the hatch at that place is replaced
  // and the index stays.
  Array hatches = design.make_array("hatches");
  if (moved < 0) {
    // A copy must not count as a twin of the hatch it was made from.
    hatch.remove("pair");
    WeaponLayout::insert(design, "hatches", hatch);
    return int(hatches.size()) - 1;
  }
  hatches.set(moved, hatch);
  for (Dict gun : records(design, "guns"))  // machine guns on its ring come along
    if (is_machine_gun(gun) && gun.dict("mg").whole("cupola_id") == id_of(hatch))
      gun.set("turret_id", double(host_of(hatch)));
  return moved;
}

}  // namespace

// Tries 16 points, four directions at each of four distances, nearest ring first; the wished point
// itself is not among them. A point has to clear the vision devices, be accepted by Hatch::resolve
// and finally be seated in a copy of the design. The first to pass wins.
EngineeringPlan hatch_install(const Dict& design, const Dict& hatch, int index, bool copy) {
  constexpr std::array<double, 4> RADII{0.06, 0.12, 0.19, 0.25};  // m
  // A copy leaves the original alone, so neither its lock nor its mass matters then.
  const int moved = copy ? -1 : index;
  if (moved >= 0 && hatch.flag("layout_locked"))
    return refused("舱门已锁定辅助布局。请手动选择安装面，或先解锁再查看建议。");
  const DesignContext old(design);
  const int host = host_of(hatch);
  const Dict structure = old.structure(host);
  const ArmorSolids shells = Hull::solids(old, host);
  const std::vector<Box> devices = vision_devices(old);
  const Basis axes = Free::basis_for(hatch.vec3("normal"));
  for (const double radius : RADII) {
    for (const Vec3& way : {axes[0], -axes[0], -axes[1], axes[1]}) {
      Dict trial = hatch.copy();
      trial.set("p", numbers(hatch.vec3("p") + way * radius));
      if (!Exterior::is_free(devices, footprint(old, trial))) continue;
      if (!Hatch::resolve(trial, structure, shells)) continue;
      // A fresh copy for each trial, so that a failed one leaves no traces in the next.
      const Dict candidate = design.copy();
      const int place = place_hatch(candidate, trial, moved);
      if (!is_seated(candidate, host, place)) continue;

      // Read from the untouched design, since the candidate already holds the new hatch at that
      // place.
      const double replaced = moved < 0 ? 0 : Hatch::mass(design.array("hatches").dict(moved));
      EngineeringPlan plan = install_plan(old, candidate, host, Hatch::mass(trial) - replaced);
      plan.selection = place;
      plan.affected = {
          Text::format("%s · 底座移动 %.0f cm，按新位置生成开口。", Hatch::name_of(trial), radius * 100)};
      return plan;
    }
  }
  return refused("这一带没有足够支撑舱门边框的表面。可缩小底座，或先建立局部安装平台。");
}

namespace {

// What a hatch has to keep clear of outside.
std::vector<Box> fitted_outside(const DesignContext& context, int host) {
  // The vision devices come from the whole vehicle, the parts and guns only from this host. An
  // exposed gun gets a tall box around its origin, so that no hatch is put where its gunner
  // stands.
  std::vector<Box> boxes = Exterior::parts(context, host);
  const std::vector<Box> devices = vision_devices(context);
  boxes.insert(boxes.end(), devices.begin(), devices.end());
  constexpr Vec3 STAND{0.8, 2.4, 0.8};  // m, of a gun on the deck and whoever serves it
  for (const Dict& gun : records(context.design, "guns"))
    if (host_of(gun) == host && WeaponLayout::weapon_exposed(context, gun))
      boxes.push_back(Box::around(WeaponLayout::gun_pose(context, gun).origin, STAND));
  return boxes;
}

// Where armour is level and free above somebody, the nearest to his head first.
std::vector<MountSpot> sites_above_crew(const DesignContext& context, const MountFrames& frames,
                                        const Vec2& foot) {
  // A cosine of 0.85 admits surfaces up to about 32° from level.
  constexpr double REACH = 1.2, LEVEL = 0.85;  // m to each side of the seat; cosine
  const std::vector<Vec2> grid = Exterior::search_grid(25);
  std::vector<MountSpot> sites;
  for (const Dict& member : records(context.design, "modules")) {
    if (!is_crew(module_kind(member))) continue;
    const int host = host_of(member);
    const Vec3 seat = Design::part_pose(context, member).origin;
    const std::vector<Box> occupied = fitted_outside(context, host);
    for (const MountFrame& frame : frames) {
      if (frame.host != host || !frame.present || frame.basis[2].y < LEVEL) continue;
      // The seat in the frame's own two axes, which is the point reached from the seat along the
      // plate's normal. On a sloping plate this is not straight above the head.
      const Vec2 above(seat * frame.basis);
      for (const Vec2& offset : grid) {
        const Vec2 at = above + offset * 2.0 * REACH;
        if (!contains_rect(frame.polygon, at, foot / 2.0)) continue;
        const Vec3 point = frame.to_vehicle(at);
        const Box box = transformed(Box::around({}, {foot.x, 0.1, foot.y}), {frame.standing(), point});
        // The distance is in units of the grid, not metres: 0.25 stands for 0.6 m. That is enough
        // for sorting, because the scale is the same for each site. The spot points into `frames`,
        // which the caller must keep alive.
        if (Exterior::is_free(occupied, box)) sites.push_back({&frame, point, length(offset)});
      }
    }
  }
  // Ranks the sites of the whole crew together, so the first one may belong to anybody. Ties keep
  // the order in which they were found.
  std::ranges::stable_sort(sites, {}, &MountSpot::distance);
  return sites;
}

// Counts the warnings rather than answering yes or no, so that opens_freely() can compare two
// states of the design.
std::size_t armor_in_the_way(const DesignContext& context) {
  std::size_t count = 0;
  for (const Dict& part : records(context.design, "armor")) {
    if (!part.has("composite")) continue;
    const Shared<Composite::Layout> layout = Composite::layout(context, part);
    if (layout) count += Clearance::composite_warnings(context, part, *layout).size();
  }
  return count;
}

// Nothing hangs over it, no armour stands beside it.
bool opens_freely(const DesignContext& before, const DesignContext& with, int hatch) {
  // An issue counts only if it is about this very hatch. The armour is compared with the state
  // before, so warnings the design already had don't speak against the hatch.
  const Dict part = with.design.array("hatches").dict(std::size_t(hatch));
  const std::string_view page = Outfit::page("hatches", part);
  const auto is_about_it = [&](const Issue& issue) { return issue.page == page && issue.index == hatch; };
  return std::ranges::none_of(Design::loose_parts(with), is_about_it) &&
         armor_in_the_way(with) <= armor_in_the_way(before);
}

}  // namespace

// Walks the sites from the nearest outwards and answers the first where the hatch is seated and
// opens freely. The design isn't changed: the caller gets a record that still has to be placed.
Dict hatch_for_crew(const Dict& design, std::string_view style) {
  const DesignContext context(design);
  const Dict hatch = Hatch::defaults(style);
  const Shared<MountFrames> frames = Plate::frames(context);
  const Vec2 foot(hatch.real("width"), hatch.real("length"));
  for (const MountSpot& site : sites_above_crew(context, *frames, foot)) {
    // Sites are in vehicle space, but a hatch stores its point and normal in the space of its
    // host.
    const Transform inside = site.frame->host_pose.rigid_inverse();
    Dict trial = hatch.copy();
    trial.merge({{"turret_id", site.frame->host},
                 {"p", numbers(inside * site.point)},
                 {"normal", numbers(inside.direction(site.frame->basis[2]))}});
    const Dict candidate = design.copy();
    // A copy goes in, so that the trial to be returned isn't the record that the candidate holds.
    const int place = place_hatch(candidate, trial.copy(), -1);
    if (is_seated(candidate, site.frame->host, place) && opens_freely(context, candidate, place))
      return trial;
  }
  return {};
}

// ---- Vision devices

EngineeringPlan optic_install(const Dict& design, const OpticRequest& request) {
  // Looks through the frames of the host and face that were pointed at and keeps the one whose
  // device lands nearest to the request.
  constexpr double REACH = 0.27;  // m
  const Array optics = design.array("optics");
  const Dict replaced = request.replacing < 0 ? Dict() : optics.dict(request.replacing);
  if (replaced.flag("layout_locked")) return refused("该观察装置已锁定辅助布局。可以手动更换安装面。");
  // A replacement leaves the number as it is, so the limit holds only for an additional device.
  if (replaced.empty() && optics.size() >= Observation::LIMIT) return refused("观察装置已达数量上限。");

  const DesignContext old(design);
  Dict device;
  // Starting at REACH makes it the limit as well: a place 0.27 m away or farther is not taken.
  double nearest = REACH;
  const Shared<MountFrames> frames = Plate::frames(old);
  for (const MountFrame& frame : *frames) {
    if (frame.host != request.host || frame.face != request.face) continue;
    if (!Observation::eligible(request.kind, frame)) continue;
    const Dict made = Observation::make(request.kind, frame, request.at);
    if (made.empty()) continue;
    const double away = distance(Observation::surface(made, frame), request.at);
    if (away >= nearest) continue;
    nearest = away;
    device = made;
  }
  if (device.empty()) return refused("附近缺少足够的观察窗安装空间。可先制作安装平台或换用较小的装置。");

  Dict candidate = design.copy();
  Array installed = candidate.make_array("optics");
  const std::size_t place = replaced.empty() ? installed.size() : std::size_t(request.replacing);
  double mass = Observation::DEVICES[request.kind].mass;
  // The new device takes over the bearing and station of the old one, and only the difference in
  // mass counts: 6 kg in place of 9 kg makes −3 kg.
  if (!replaced.empty()) {
    device.set("bearing", replaced.real("bearing"));
    if (replaced.has("station_id")) device.set("station_id", replaced["station_id"]);
    mass -= Observation::DEVICES[replaced["type"].whole(0, 0, Observation::DEVICES.size() - 1)].mass;
  }
  installed.set(place, device);
  EngineeringPlan plan = install_plan(old, candidate, request.host, mass);
  plan.selection = int(place);
  plan.affected = {Text::format("%s · 移至附近可用面。", Observation::DEVICES[request.kind].name)};
  return plan;
}

Dict free_device(const DesignContext& context, int kind, int host, const Vec3& near,
                 std::span<const Box> taken) {
  const Vec3 size = Observation::DEVICES[kind].size;
  Dict best;
  // There is no limit to the distance here, unlike in optic_install().
  double nearest = INF;
  const Shared<MountFrames> frames = Plate::frames(context);
  for (const MountFrame& frame : *frames) {
    if (frame.host != host || !Observation::eligible(kind, frame)) continue;
    // Takes a point over only if it is nearer than the best so far, free of what is taken and not
    // covered by anything.
    const auto look_at = [&](const Vec3& at) {
      const Dict made = Observation::make(kind, frame, at);
      if (made.empty()) return;
      const Vec3 stands = Observation::surface(made, frame);
      const double away = distance(stands, near);
      if (away >= nearest || !Exterior::is_free(taken, Box::around(stands, size)) ||
          Design::covered(context, {frame.standing(), stands}, size, host) > 0)
        return;
      nearest = away;
      best = made;
    };
    // The wished point goes first: if it passes, its small distance rules out farther grid points
    // before they are tested for room and cover.
    look_at(near);
    // Offsets are shares of the frame's rectangle: 0.25 along a side of 2 m lies 0.5 m from its
    // centre.
    for (const Vec2& offset : Exterior::search_grid(13))
      look_at(frame.to_vehicle(frame.rect.center() + offset * frame.rect.size()));
  }
  return best;
}

// Finds the nearest free place for the kind of device that suits the role, then checks that this
// member can use it there. If he can't, that search answers empty; places farther away aren't
// tried.
Dict device_for(const DesignContext& context, int member, Duty role) {
  const Dict part = context.design.array("modules").dict(std::size_t(member));
  const int host = host_of(part), kind = Design::suitable_device(part, role);
  std::vector<Box> taken = Exterior::fittings(context, host);
  std::ranges::move(Exterior::openings(context, host), std::back_inserter(taken));
  // Captures `taken` by reference, so it sees the hatch that is added and removed below.
  const auto seek = [&]() -> Dict {
    const Dict device = free_device(context, kind, host, Design::wants_device_at(context, part), taken);
    if (device.empty()) return {};
    const Vec3 at = Plate::pose(device, *Plate::frames(context)).origin;
    const std::vector<int> crew = Design::observation_crew(context, kind, host, at);
    return std::ranges::find(crew, member) == crew.end() ? Dict() : device;
  };

  // The crew will want a hatch, too.
  if (const Dict hatch = hatch_for_crew(context.design, USUAL_HATCH); !hatch.empty()) {
    // Room for a hatch is a wish, not a condition: if no device fits beside it, the footprint is
    // taken out again and the search runs once more.
    taken.push_back(footprint(context, hatch));
    if (const Dict device = seek(); !device.empty()) return device;
    taken.pop_back();
  }
  return seek();
}

// ---- Engines

EngineeringPlan relocate_engine(const Dict& design, int engine) {
  // Tries five directions at each distance, nearest first: 8 cm down is the first trial and 48 cm
  // to the right the last. Up is not among them.
  constexpr std::array<double, 5> DISTANCES{0.08, 0.16, 0.25, 0.36, 0.48};  // m
  const Dict part = design.array("modules").dict(engine);
  if (part.flag("layout_locked")) return refused("该发动机已锁定位置。可以预览局部增高，或手动解锁后移动。");
  const Vec3 origin = Design::part_pose(design, part).origin;
  for (const double away : DISTANCES) {
    for (const Vec3& way : {-UP, FORWARD, BACK, -RIGHT, RIGHT}) {
      const Dict candidate = design.copy();
      // Reckoned from the original place each time, so the steps don't add up.
      Design::set_part_point(candidate, candidate.array("modules").dict(engine), origin + way * away);
      if (!bounds_problem(candidate, engine).empty()) continue;
      return {.design = candidate,
              .host = host_of(part),
              .affected = {Text::format("发动机移至空余舱位 · %.0f cm", away * 100)}};
    }
  }
  return refused("附近没有容得下该发动机的安装位。可局部扩大动力舱，或换用更紧凑的型号。");
}

EngineeringPlan raise_engine(const Dict& design, int engine) {
  // Finds the roof with a ray from 8 m above the engine straight down and raises a patch of it.
  // This happens in the space of the host, hence the inverse pose for the engine's box.
  constexpr double ABOVE = 8, MARGIN = 0.2, HEADROOM = 0.15, LOWEST = 0.16, HIGHEST = 0.65;  // m
  constexpr double MIN_LEVEL = 0.7;
  const DesignContext context(design);
  const Dict part = design.array("modules").dict(engine);
  const int host = host_of(part);
  const Dict structure = context.structure(host);
  const Free::Mesh mesh = edit_mesh(structure, host);
  const Box box = transformed(Design::world_bounds(context, part),
                              WeaponLayout::host_pose(context, host).rigid_inverse());

  const ArmorPanels faces = editable_pieces(mesh);
  const std::optional<Armor::Pick> hit = Armor::pick(faces, box.center() + UP * ABOVE, -UP);
  // A cosine of 0.7 admits roofs up to about 46° from level.
  if (!hit || faces[hit->panel].normal.y < MIN_LEVEL)
    return refused("发动机上方没有合适的顶板。可先调整安装位置。");
  const ArmorPanel& roof = faces[hit->panel];
  // The margin is for both sides together, 0.1 m each.
  Vec2 size(box.size().x + MARGIN, box.size().z + MARGIN);
  // The size goes by the panel's own axes. If the first of these runs mostly along z, the two
  // lengths change places.
  if (std::abs(Free::basis_for(roof.normal)[0].z) > 0.7) std::swap(size.x, size.y);
  // The lift is how far the engine stands above the point hit, plus headroom, within limits. An
  // engine 0.20 m above it gives 0.35 m; one 0.05 m below it gives 0.10 m, which becomes 0.16 m.
  const StructureOperations::Edit raised =
      StructureOperations::edit(mesh, {.kind = StructureOperations::Command::RAISE,
                                       .id = roof.panel,
                                       .point = hit->point,
                                       .size = size,
                                       .depth = clamp(box.high.y - hit->point.y + HEADROOM, LOWEST, HIGHEST),
                                       .taper = 0.95});
  if (!raised) return refused(raised.error);
  return stage(context, host, free_shape(structure, raised.mesh));
}

}  // namespace tess::Plan
