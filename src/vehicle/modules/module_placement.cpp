// Finding a free, fitting place for a new module.

#include <algorithm>
#include <functional>
#include <numeric>

#include "vehicle/crew/staffing.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/interior/crew.hpp"
#include "vehicle/modules/gun_parts.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/modules/weapon_profile.hpp"
#include "vehicle/running/power.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/arms.hpp"
#include "vehicle/weapons/fire_control.hpp"
#include "vehicle/weapons/gun_clearance.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::Design {

namespace {

using enum ModuleKind;

constexpr std::string_view HULL = "hull", TURRET = "turret", RING = "ring";
constexpr double HULL_CLEARANCE = 0.05, TURRET_CLEARANCE = 0.005;  // m above the floor

// What a new module must fit between. Boxes and people are in vehicle space.
struct Surroundings {
  // In host space, unlike the boxes and people, so a place is tested against it before `host_pose`
  // is applied.
  Shared<Crew::Room> room;
  Transform host_pose;
  std::vector<Box> occupied;
  // Filled for members of the crew alone; for equipment the sweep of the guns goes into
  // `occupied`.
  std::vector<SweptBox> swept;
  std::vector<Anatomy::Body> people;
  // Guessed from the hull's length until look_around() meets an engine; a radiator's target is
  // measured from it.
  Vec3 engine{0.0};
  double spacing = 0.01;  // m between modules
};

// Somebody at the origin of his host; the two bodies are the same one in both spaces.
struct Sitter {
  Anatomy::Body in_host, in_vehicle;
  std::vector<Vec3> hearts;       // a point deep in each limb, vehicle space
  // Mutable because the tests see a const Sitter, yet the hint has to last from one tried place to
  // the next.
  mutable std::size_t stuck = 0;  // the limb that met a wall last

  // Both bodies are built once, turned but not shifted, so that trying a place costs a translation
  // and not a new body.
  Sitter(const Surroundings& around, const Dict& item, const Basis& turned)
      : in_host(Staffing::body(item, {turned, {}})),
        in_vehicle(Staffing::body(item, around.host_pose * Transform{turned, {}})) {
    for (const Anatomy::Body::Piece& piece : in_vehicle.pieces) {
      const std::span<const Vec3> corners = in_vehicle.corners(piece);
      // The mean of a piece's corners lies well inside it, so a box that holds this point surely
      // cuts the limb.
      hearts.push_back(std::accumulate(corners.begin(), corners.end(), Vec3(0.0)) / double(corners.size()));
    }
  }
};

// A quick look at what is plainly taken: most places are.
bool runs_through(const Surroundings& around, const Sitter& sitter, const Vec3& way) {
  // Negative growth shrinks a box by 1 cm on each side. A heart that barely touches a box is thus
  // left to the exact test in sits_well().
  constexpr double DEEP = -0.01;  // m
  return std::ranges::any_of(around.occupied, [&](const Box& box) {
    const Box core = box.grown(DEEP);
    return std::ranges::any_of(sitter.hearts, [&](const Vec3& heart) { return core.contains(heart + way); });
  });
}

bool sits_well(const Surroundings& around, const Sitter& sitter, const Vec3& place) {
  // `in_vehicle` already contains the host's origin, so a place is turned by the basis alone.
  // Using the whole pose would add that origin twice.
  if (runs_through(around, sitter, around.host_pose.basis * place)) return false;
  const Anatomy::Body body = Anatomy::moved(sitter.in_vehicle, around.host_pose.basis * place);
  const auto meets_box = [&](const Box& box) { return Anatomy::box_contact(body, box).has_value(); };
  const auto meets_gun = [&](const SweptBox& gun) {
    return Anatomy::box_contact(body, gun.box, gun.pose).has_value();
  };
  const auto meets = [&](const Anatomy::Body& other) { return Anatomy::contact(body, other).has_value(); };
  // The walls come last and in host space: there the body is moved by `place` itself, not by the
  // turned vector used for the other tests.
  return std::ranges::none_of(around.occupied, meets_box) && std::ranges::none_of(around.swept, meets_gun) &&
         std::ranges::none_of(around.people, meets) &&
         Crew::holds(*around.room, Anatomy::moved(sitter.in_host, place), sitter.stuck);
}

// `boxes` are the module's own, in its frame.
bool stands_apart(const Surroundings& around, std::span<const Box> boxes, const Transform& local,
                  double spacing) {
  // A negative `spacing` shrinks the boxes and so permits a slight overlap with other modules.
  // People get no such leeway: they are tested against the box at its true size.
  const Transform pose = around.host_pose * local;
  return std::ranges::all_of(boxes, [&](const Box& box) {
    const Box grown = transformed(box, pose).grown(spacing);
    const auto overlaps = [&](const Box& other) { return grown.overlaps(other); };
    const auto meets = [&](const Anatomy::Body& body) {
      return Anatomy::box_contact(body, box, pose).has_value();
    };
    return std::ranges::none_of(around.occupied, overlaps) && std::ranges::none_of(around.people, meets);
  });
}

bool equipment_fits(const Surroundings& around, std::span<const Box> boxes, const Transform& local,
                    bool floor_mounted = false) {
  // The spacing counts between modules only. Walls are tested with the plain boxes in host space,
  // hence `local` there and not the full pose.
  return stands_apart(around, boxes, local, around.spacing) &&
         std::ranges::all_of(boxes, [&](const Box& box) {
           return !Crew::outside(*around.room, transformed(box, local), floor_mounted);
         });
}

// One request, from its first questions to the record that is stored.
class Placement {
 public:
  // `gun_` stays empty unless the request names a gun; choose_gun() fills it later for the kinds
  // that need one. The request is kept by reference and its zone as a view, so both must outlive
  // this object.
  Placement(const Dict& design, const ModuleRequest& request)
      : context_(design),
        design_(design),
        request_(request),
        kind_(request.kind),
        zone_(request.zone),
        host_(request.host),
        main_(WeaponLayout::gun(design, WeaponLayout::primary(design))),
        gun_(request.gun_id ? WeaponLayout::gun(design, request.gun_id) : Dict()) {}

  // For a drive or stabiliser that is there already.
  void clear_seat() {
    // This is the design's own record, not a copy: moving `item_` moves the module at once, which
    // lets freedom() judge it in place, and no store() has to follow.
    item_ = modules().dict(request_.replacing);
    look_around();
    // `others` keeps the boxes as they were before any gun's sweep is added, for the last attempt
    // below.
    const std::vector<Box> boxes = local_module_boxes(item_, design_), others = around_.occupied;
    const Transform seat = part_local(context_, item_);
    if (is_traverse(kind_)) return go_round(boxes, seat);

    // Drives touch the gun that they move, but had better stand aside.
    const bool drive = is_drive(kind_);
    // Measured with the module taken out, as the best that the guns can do. A place counts as
    // sparing them if the sum drops by less than 0.01; for a drive that question is skipped.
    const double free = drive ? 0 : freedom(without_item(false));
    const auto spares_guns = [&] { return drive || freedom(design_) > free - 0.01; };
    if (!drive) keep_from_guns(true, GunClearance::FIT_MARGIN);
    // A module that already sits well is left where it is. For a drive the guns are not yet among
    // the obstacles here, so touching its gun doesn't send it away.
    if (sits_free(boxes, seat) && spares_guns()) return;
    if (drive) keep_from_guns(false);
    // Distances are measured from the original `seat`, even if an earlier attempt has already
    // moved the item.
    if (stand_near(boxes, seat) && spares_guns()) return;
    // Last resort: the sweeps are dropped from the obstacles and the gap shrinks to 1 mm. A
    // stabiliser's places are then judged by what the guns can really still do, which is slower
    // but less strict than keeping out of the whole sweep.
    around_.occupied = others;
    around_.spacing = 0.001;
    stand_near(boxes, seat, spares_guns);
  }

  // The order matters. The gun decides the host, the host and zone go into the record, and the
  // surroundings need both to pick the room. For searched modules the design is changed in store()
  // alone, so a false before that leaves its list as it was.
  bool carry_out() {
    if (kind_ == UNKNOWN || !has_room() || !choose_gun()) return false;
    if (is_drive(kind_)) return add_drive();
    if (is_stabilizer(kind_)) return add_stabilizer();
    choose_host();
    make_record();
    look_around();
    // The sweep counts guns as if each had its elevation drive, so adding one later doesn't make a
    // gun hit this module.
    if (request_.search) keep_from_guns(true);
    if (!find_place()) return false;
    store();
    return true;
  }

 private:
  Array modules() const { return design_.array("modules"); }
  bool is_new() const { return request_.replacing < 0; }
  bool in_hull() const { return zone_ == HULL; }
  const Dict& served() const { return gun_.empty() ? main_ : gun_; }  // by a member of the crew

  // A replacement needs an existing index and no free slot. A new module needs the list to be
  // below MAX_MODULES, and a new engine needs a vehicle without one.
  bool has_room() const {
    if (!is_new()) return request_.replacing < int(modules().size());
    return modules().size() < MAX_MODULES && (kind_ != ENGINE || Power::primary_engine(modules()) < 0);
  }

  // Settles `gun_`, and `host_` for drives. A false comes from autoloaders only; other kinds may
  // go on with an empty gun.
  bool choose_gun() {
    if (is_autoloader(kind_)) return choose_loaded_gun();
    const bool needs_gun = is_elevation(kind_) || is_ammunition(kind_) || is_stabilizer(kind_);
    if (needs_gun && gun_.empty()) gun_ = main_;
    // Ammunition is not stowed for a machine gun: it goes to the first gun in the list that isn't
    // one, or to no gun if there is none.
    if (is_ammunition(kind_) && is_machine_gun(gun_)) {
      gun_ = {};
      for (const Dict& gun : records(design_, "guns"))
        if (gun_.empty() && !is_machine_gun(gun)) gun_ = gun;
    }
    // An elevation drive rides with its gun, whatever host was asked for. A traverse drive can't
    // serve host 0, the hull, so it takes the first turret.
    if (is_elevation(kind_)) host_ = gun_.empty() ? 0 : host_of(gun_);
    if (is_traverse(kind_) && host_ == 0) host_ = first_turret();
    return true;
  }

  // The primary gun steps in only if no gun was named. A named gun that isn't found stays empty
  // and is not silently exchanged.
  bool choose_loaded_gun() {
    if (gun_.empty() && request_.gun_id == 0) gun_ = main_;
    if (!WeaponLayout::takes_autoloader(gun_, kind_)) return false;
    const int installed = WeaponLayout::autoloader_index(design_, id_of(gun_));
    // One autoloader per gun. For a new one `replacing` is negative, so any installed loader
    // refuses it; a replacement passes if it is the installed one itself.
    if (installed >= 0 && installed != request_.replacing) return false;
    host_ = host_of(gun_);
    const std::string_view suggested = WeaponLayout::autoloader_zone(design_, host_, kind_);
    // The suggested zone wins, with one exception: where the ring is suggested, a request for the
    // turret is respected.
    if (suggested != RING || zone_ != TURRET) zone_ = suggested;
    return true;
  }

  int first_turret() const { return id_of(design_.array("turrets").dict(0)); }

  // Drives and stabilisers have their seats: no place is searched.
  Dict seated() const {
    // For these kinds "p" is an offset from the seat that part_local() works out, so zero means
    // exactly on the seat.
    Dict part = module_at(kind_, Vec3(0.0), host_ ? TURRET : HULL);
    part.set("turret_id", double(host_));
    return part;
  }

  bool add_drive() {
    const bool elevation = is_elevation(kind_);
    const int mount = elevation ? id_of(gun_) : host_;
    // The mount is a gun's id for elevation and a turret's id for traverse. Zero means there is
    // nothing to drive, and a second drive of this kind on one mount is refused.
    if (mount == 0 || WeaponLayout::drive_index(design_, kind_, mount) >= 0) return false;
    Dict part = seated();
    if (elevation) {
      part.set("gun_id", double(mount));
      gun_.set("elevation_link", 0.0);
    }
    design_.make_array("modules").push(part);
    return true;
  }

  bool add_stabilizer() {
    // The limit is per gun and per kind, so one gun can carry stabilisers of different kinds.
    if (gun_.empty() || is_machine_gun(gun_) || FireControl::installed(design_, kind_, id_of(gun_)) >= 0)
      return false;
    host_ = host_of(gun_);
    Dict part = seated();
    part.set("gun_id", double(id_of(gun_)));
    design_.make_array("modules").push(part);
    return true;
  }

  void choose_host() {
    if (zone_.empty()) {
      constexpr double ROOM_FOR_LOADER = 2.3;  // m of width
      const Dict turret = WeaponLayout::turret(design_, host_of(served()));
      // With no zone asked for, gunner and commander ride in the turret of the served gun. A
      // loader does so from 2.3 m of width: in a turret of 2.1 m he goes to the hull instead.
      const bool rides = kind_ == GUNNER || kind_ == COMMANDER ||
                         (kind_ == LOADER && turret.real("width") >= ROOM_FOR_LOADER);
      zone_ = rides && !turret.empty() ? RING : HULL;
      if (zone_ == RING && host_ == 0) host_ = id_of(turret);
    }
    if (!in_hull() && host_ == 0) host_ = first_turret();
    // A turret that doesn't exist falls back to the hull. The hull zone leaves here with host 0,
    // which later lookups of rooms and poses rely on.
    if (in_hull() || WeaponLayout::turret(design_, host_).empty()) {
      zone_ = HULL;
      host_ = 0;
    }
  }

  void make_record() {
    if (is_new()) {
      item_ = module_at(kind_, Vec3(0.0), zone_);
      if (kind_ == ENGINE) {
        // These are defaults: the request's configuration is merged further down and overrides
        // them, the yaw included.
        if (!request_.configuration.has("engine_family")) item_.merge(Power::engine_config("v_gas"));
        item_.set("yaw", 180.0);
      }
    } else {
      // A copy, so that the stored module stays untouched if no place is found.
      item_ = modules().dict(request_.replacing).copy();
      // The old wall may not exist in the new host; strap_round() chooses one afresh.
      item_.remove("wall");
      item_.set("zone", zone_);
    }
    item_.set("turret_id", double(host_));
    item_.merge(request_.configuration.copy());
    if (is_new() && is_ammunition(kind_)) serve_gun();
    if (kind_ == EXTINGUISHER && request_.model_variant >= 0)
      item_.set("variant", double(request_.model_variant));
    if (is_autoloader(kind_)) {
      // Must come before the new gun id is written, or the change of gun could no longer be
      // noticed.
      if (item_.whole("gun_id") != id_of(gun_)) item_.remove("pair");
      item_.set("gun_id", double(id_of(gun_)));
      item_.set("caliber", gun_.real("size", 75));
    }
    constexpr double LOW_HULL = 1.28;
    // Set after the merge, so it overrides a pose from the configuration. It is the first posture
    // tried; settle_member() may still choose another.
    if (is_new() && crew() && in_hull() && hull().real("height") < LOW_HULL)
      item_.set("pose", double(Anatomy::RECLINED));
  }

  void serve_gun() {
    item_.set("gun_id", double(id_of(gun_)));
    item_.set("caliber", gun_.real("size", 75));
    const std::vector<RoundKind> rounds = Arms::ammo_types(gun_);
    // Without a wish in the request the gun's first round type is taken. If the gun offers none,
    // the "AP" from module_at() stays.
    if (request_.configuration.has("round_type") || rounds.empty()) return;
    item_.set("round_type", Arms::key(rounds[0]));
  }

  bool crew() const { return is_crew(kind_); }
  Dict hull() const { return context_.structure(0); }

  // Appends to the lists and never empties them, so it is to run once per Placement. Needs `host_`
  // and `zone_` to be final.
  void look_around() {
    around_.room = Crew::room(context_, host_, zone_);
    around_.host_pose = WeaponLayout::host_pose(context_, host_);
    around_.engine = {0, 0, 0.34 * hull().real("length")};
    const Array all = modules();
    for (int i = 0; i < int(all.size()); ++i) {
      // The module being replaced must not block its own place.
      if (i == request_.replacing) continue;
      const Dict part = all.dict(i);
      const Transform pose = part_pose(context_, part);
      if (is_crew(module_kind(part))) {
        around_.people.push_back(Staffing::body(part, pose));
        continue;
      }
      occupy(module_boxes(design_, part, pose));
      if (module_kind(part) == ENGINE) around_.engine = world_bounds(context_, part).center();
    }
    occupy(*interior_armor_space(context_));
  }
  // `driven`: also from where guns will move once each has its drive, so that nobody has to yield later.
  void keep_from_guns(bool driven, double margin = 0) {
    // The sweep is worked out without the item. Otherwise a module in a gun's way would shorten
    // the sweep and then seem to stand clear of it.
    const DesignContext others(without_item(driven));
    const Weapons weapons = weapon_profiles(others);
    if (crew())
      around_.swept = gun_sweep_parts(others, weapons, true);
    else
      occupy(gun_sweep(others, weapons, true), margin);
  }

  // Where it stands now, it may be what stops a gun.
  Dict without_item(bool driven) const {
    Dict design = design_.shallow();
    // Both levels are copied, so removing and adding below leaves the real list alone. `rest`
    // remains the very list that `design` holds: changes made after the set() still show there.
    Array rest = modules().shallow();
    design.set("modules", rest);
    if (!is_new()) rest.remove(std::size_t(request_.replacing));
    if (!driven) return design;
    for (const Dict& gun : records(design, "guns")) {
      const int owner = WeaponLayout::pitch_owner(design, gun);
      // Drives pushed in earlier turns of this loop are found here, so guns that share a pitch
      // owner get one drive between them.
      if (WeaponLayout::drive_index(design, ELEVATION_UNIT, owner) >= 0) continue;
      Dict drive = module_at(ELEVATION_UNIT, Vec3(0.0), host_of(gun) ? TURRET : HULL);
      drive.merge({{"turret_id", double(host_of(gun))}, {"gun_id", double(owner)}});
      rest.push(drive);
    }
    return design;
  }

  void occupy(const std::vector<Box>& boxes, double margin = 0) {
    for (const Box& box : boxes) around_.occupied.push_back(box.grown(margin));
  }

  // How far all guns elevate and recoil together.
  static double freedom(const DesignContext& design) {
    // One number for all guns, for comparison only. A gun that goes from -8 to 20 with a stroke of
    // 0.3 adds 20 + 8 + 0.3 = 28.3.
    double sum = 0;
    for (const auto& [gun, profile] : weapon_profiles(design))
      sum += profile.elevation - profile.depression + profile.stroke;
    return sum;
  }

  bool stand_near(std::span<const Box> boxes, const Transform& seat) const {
    return stand_near(boxes, seat, [] { return true; });
  }
  // Where it is `good`, too, or else at the nearest place. To tell takes long: not every place is tried.
  bool stand_near(std::span<const Box> boxes, const Transform& seat,
                  const std::function<bool()>& good) const {
    constexpr int ONE_IN = 7, MOST = 60;
    std::optional<Vec3> nearest;
    int fitting = 0;
    for (const Vec3& way : ways_from_seat()) {
      const Transform place = seat.moved(way);
      // Counts places that fit and judges the 1st, 8th, 15th and so on. The loop ends after the
      // 421st, so `good` is asked 61 times at most.
      if (!equipment_fits(around_, boxes, place) || fitting++ % ONE_IN != 0) continue;
      const Vec3 at = around_.host_pose * place.origin;
      // The item has to be moved first, since `good` reads the design and not its arguments.
      set_part_point(context_, item_, at);
      if (good()) return true;
      if (!nearest) nearest = at;
      if (fitting > ONE_IN * MOST) break;
    }
    // Undoes the later trials. If nothing fitted at all, the item was never moved and stays where
    // it was.
    if (nearest) set_part_point(context_, item_, *nearest);
    return false;
  }

  // Drives may reach a little into walls and others, but not into people.
  bool sits_free(std::span<const Box> boxes, const Transform& seat) const {
    const double tolerance = is_drive(kind_) ? GunClearance::FIT_MARGIN : 0;
    // The tolerance is turned into a negative spacing towards other modules, and into a permitted
    // depth towards walls.
    return stands_apart(around_, boxes, seat, -tolerance) && std::ranges::all_of(boxes, [&](const Box& box) {
             const std::optional<WallContact> wall = Crew::outside(*around_.room, transformed(box, seat));
             return !wall || wall->depth < tolerance;
           });
  }

  // The nearest first.
  static const std::vector<Vec3>& ways_from_seat() {
    // Built on first use and then shared: all grid points within 20 steps of 6 cm, a ball of 1.2 m
    // radius. The stable sort keeps equal distances in a fixed order, so the same design gives the
    // same result.
    static const std::vector<Vec3> ways = [] {
      constexpr int STEPS = 20;
      constexpr double STEP = 0.06;  // m
      std::vector<Vec3> all;
      for (int x = -STEPS; x <= STEPS; ++x)
        for (int y = -STEPS; y <= STEPS; ++y)
          for (int z = -STEPS; z <= STEPS; ++z)
            if (x * x + y * y + z * z <= STEPS * STEPS) all.push_back(Vec3(x, y, z) * STEP);
      std::ranges::stable_sort(all, {}, [](const Vec3& way) { return length_squared(way); });
      return all;
    }();
    return ways;
  }

  // A traverse drive serves its ring from anywhere round it: within, or under the roof beside it.
  void go_round(std::span<const Box> boxes, const Transform& seat) {
    constexpr int STEPS = 12;       // to each side
    constexpr double UNDER = 0.05;  // m
    const Vec3 size = boxes.front().size(), outward = normalized(Vec3(seat.origin.x, 0, seat.origin.z));
    // Cancels the seat's own height, which leaves the top of the box 5 cm below the host's origin,
    // and shifts it outward by its own width.
    const Vec3 beside = outward * size.x - UP * (seat.origin.y + size.y / 2 + UNDER);
    for (const Vec3& way : {Vec3(0.0), UP * (size.y / 2), -UP * (size.y / 2), beside}) {
      for (int i = 0; i <= 2 * STEPS; ++i) {
        // Swings out to alternate sides in steps of 15 degrees: 0, 15, -15, 30, -30 and so on up
        // to 180, so the smallest turn that is free wins.
        const double turn = (i % 2 ? 180.0 : -180.0) / STEPS * ((i + 1) / 2);
        // The place circles the host's axis while the drive keeps the basis of its seat.
        const Vec3 place = rotation(Angles{.yaw = turn}) * (seat.origin + way);
        if (!stands_apart(around_, boxes, {seat.basis, place}, -GunClearance::FIT_MARGIN)) continue;
        // Free on its own seat, the drive is not rewritten. If no place is free, the loops run out
        // and it also stays put.
        if (i > 0 || way.y != 0) set_part_point(context_, item_, around_.host_pose * place);
        return;
      }
    }
  }

  // Whether the item fits at a place in its host.
  std::function<bool(const Vec3&)> trial(const Dict& item) const {
    // Only the item's angles are used here; its "p" is ignored in favour of the tried place.
    // Bodies and boxes are prepared once, as the returned test may run for thousands of places. It
    // refers to this Placement and must not outlive it.
    const Basis turned = part_local(context_, item).basis;
    if (crew()) {
      return [this, sitter = Sitter(around_, item, turned)](const Vec3& place) {
        return sits_well(around_, sitter, place);
      };
    }
    return [this, turned, boxes = local_module_boxes(item, design_)](const Vec3& place) {
      return equipment_fits(around_, boxes, {turned, place}, kind_ == CAROUSEL_LOADER);
    };
  }

  bool find_place() {
    const bool other_bottle = kind_ == EXTINGUISHER && !is_new() && request_.model_variant >= 0;
    // A bottle exchanged for another model keeps its place if the new size fits there.
    if (other_bottle && trial(item_)(part_local(context_, item_).origin)) return true;

    // Has to be set before target(), which scales its place by it; both searches build their grids
    // from it too.
    bay_ = bay();
    const Vec3 target = this->target();
    if (kind_ == ROUND && strap_round(target)) return true;
    if (request_.search && kind_ != ROUND && settle(item_, target)) return true;
    if (request_.search && settle_otherwise(target)) return true;
    // A round never fails: at worst it takes the place noted by strap_round(), even if something
    // is in the way.
    if (kind_ == ROUND) return take(hanging_);
    // Whatever is left had no search or no success. It goes to the target untested, unless the
    // request insists on a fit or it is an extinguisher.
    if (kind_ == EXTINGUISHER || request_.require_fit) return false;
    item_.set("p", numbers(target));
    return true;
  }

  // The first free place from the target outward, at its height.
  bool settle(Dict item, const Vec3& target, int fineness = 1) const {
    const int columns = 12 * fineness, rows = 16 * fineness;  // to each side of the middle
    const double ring = crew() && zone_ == RING ? WeaponLayout::ring_radius(context_.structure(host_)) : INF;
    const bool reaches = in_hull() && request_.gun_id && (kind_ == GUNNER || kind_ == LOADER);
    const Vec3 gun = reaches ? WeaponLayout::gun_pose(context_, gun_).origin : target;
    std::vector<std::pair<double, Vec3>> places;
    for (int i = -columns; i <= columns; ++i) {
      for (int j = -rows; j <= rows; ++j) {
        // The divisor keeps the grid off the edges. With a width of 2.6 m and fineness 1 the step
        // is 2.6 / 26 = 0.1 m and the outermost columns lie at 1.2 m, not 1.3 m.
        const Vec3 place(i * bay_.x / (2 * columns + 2), target.y, j * bay_.y / (2 * rows + 2));
        // People in a ring must stay within its radius, and a gunner or loader in the hull within
        // reach of the gun named in the request.
        if (std::hypot(place.x, place.z) < ring && (!reaches || distance(place, gun) < Staffing::REACH))
          places.emplace_back(length_squared(place - target), place);
      }
    }
    std::ranges::stable_sort(places, {}, &std::pair<double, Vec3>::first);
    const auto fits = trial(item);
    // Sorting by distance first means that the costly test stops at the first fit, which is also
    // the nearest.
    const auto free = std::ranges::find_if(places, fits, &std::pair<double, Vec3>::second);
    if (free == places.end()) return false;
    item.set("p", numbers(free->second));
    return true;
  }

  // In another posture, or hanging higher or lower in a ring; on a seat above what lies on the floor.
  bool settle_member(const Vec3& target) {
    constexpr int SEATED = 0, STANDING_UP = 1, CROUCHING = 2;
    constexpr auto HANGING = std::to_array<double>({0, -0.12, 0.12, -0.24, 0.24, -0.36, 0.36, 0.5});  // m
    constexpr auto STANDING = std::to_array<double>({0, 0.1, 0.2, 0.3, 0.45, 0.6, 0.8});
    const int usual = Staffing::posture(item_);
    std::vector<int> postures{usual};
    for (const int other : {SEATED, CROUCHING, STANDING_UP, int(Anatomy::RECLINED)})
      if (is_new() && other != usual) postures.push_back(other);
    const double ceiling = this->ceiling();
    const std::span<const double> heights = zone_ == RING ? std::span<const double>(HANGING) : STANDING;
    for (const int posture : postures) {
      Dict member = item_.copy();
      if (posture != usual) member.set("pose", double(posture));
      for (const double higher : heights) {
        const Vec3 seat(target.x, height(member) + higher, target.z);
        // Saves a whole grid search when the top of the body would be above the roof anyway.
        if (seat.y + Staffing::local_space(member).high.y > ceiling) continue;
        if (settle(member, seat, zone_ == TURRET ? 1 : 2)) return take(member);
      }
    }
    return false;
  }

  // Nobody's head is above it; host space.
  double ceiling() const {
    // Without any solid this stays at minus infinity, and then settle_member() finds no seat.
    double highest = -INF;
    for (const Shared<ArmorSolid>& cabin : Hull::solids(context_, host_, ArmorSide::INNER))
      for (const Vec3& corner : cabin->points) highest = std::max(highest, corner.y);
    return highest + Crew::BODY_WALL_MARGIN;
  }

  // Where it can't stand as usual: all but people higher up or turned aside.
  bool settle_otherwise(Vec3 target) {
    if (crew()) return settle_member(target);
    if (kind_ == CAROUSEL_LOADER) return false;  // stands on the floor, and is round
    // Squeezes modules closer together than in the first search, and stays so for the rest of this
    // Placement.
    around_.spacing = 0.001;
    for (const double y : levels(target.y)) {
      for (const bool aside : {false, true}) {
        if (aside && is_autoloader(kind_)) continue;
        Dict part = item_.copy();
        const double yaw = part.real("yaw");
        // A quarter turn that doesn't run past 180: a yaw of 0 becomes 90, and 180 becomes 90
        // rather than 270.
        if (aside) part.set("yaw", yaw > 90 ? yaw - 90 : yaw + 90);
        if (settle(part, {target.x, y, target.z}, 2)) return take(part);
      }
    }
    return false;
  }

  // From the lowest up to right below the roof.
  std::vector<double> levels(double lowest) const {
    constexpr double STEP = 0.04;  // m
    const double half = module_size(item_, design_).y / 2;
    const double roof =
        in_hull() ? WeaponLayout::roof(context_, ArmorSide::INNER) : context_.structure(host_).real("height");
    std::vector<double> found;
    // For a lowest level of 0.5, a roof at 1.2 and half a height of 0.2 this gives 0.5, 0.54 up to
    // 0.98, and then 1.0, flush with the roof. If even the lowest is too high, just the flush one
    // is left.
    for (double y = lowest; y < roof - half; y += STEP) found.push_back(y);
    found.push_back(roof - half);
    return found;
  }
  bool take(const Dict& part) {
    item_ = part;
    return true;
  }

  // Width and length.
  Vec2 bay() const {
    const Dict turret = context_.structure(host_);
    if (!in_hull()) return {turret.real("width"), turret.real("length")};
    return {std::max(Hull::width_at_center(hull(), true), Hull::width_at_center(hull(), false)),
            hull().real("length")};
  }

  Vec3 target() const {
    // The place in the spec is a share of the bay's width and length, not metres.
    const Vec2 place = module_spec(kind_).place * bay_;
    Vec3 target(place.x, height(item_), place.y);
    if (kind_ == RADIATOR && in_hull()) {
      target.x = around_.engine.x;
      target.z = around_.engine.z + 0.52;
    }
    if (zone_ == RING && !is_autoloader(kind_)) {
      target.x = kind_ == COMMANDER || kind_ == LOADER ? -0.32 : 0.3;
      target.z = 0.13;
    }
    // A loader in the hull stands by the breech of the gun he serves, so this overrides the place
    // from the spec.
    if (kind_ == LOADER && in_hull() && !served().empty()) {
      const Vec3 gun = WeaponLayout::gun_pose(context_, served()).origin;
      target.x = gun.x - 0.43;
      target.z = gun.z + 0.85;
    }
    return target;
  }

  // Of the module's origin.
  double height(const Dict& item) const {
    // The distance from the origin down to the lowest point. A person's origin isn't his middle,
    // so his own low edge counts and changes with his posture.
    const double half = crew() ? -Staffing::local_space(item).low.y : module_size(item, design_).y / 2;
    if (kind_ == HULL_MG) return 0.12 * hull().real("height");
    // With a cabin floor at 0.4 and a module 0.6 high the origin comes to 0.4 + 0.05 + 0.3 = 0.75.
    if (in_hull()) return Hull::cabin_floor(context_, 0) + HULL_CLEARANCE + half;
    if (zone_ == TURRET) return Hull::cabin_floor(context_, host_) + TURRET_CLEARANCE + half;
    if (is_autoloader(kind_)) return autoloader_ring_floor(context_, host_) + half;
    return crew() ? -0.2 : 0.14;
  }

  // A single round hangs on a wall: the right one first, at half height, near the target.
  bool strap_round(const Vec3& target) {
    const std::vector<Box> boxes = local_module_boxes(item_, design_);
    constexpr int ROWS = 16;
    const Shared<Hull::PlaneLists> segments = Hull::walls(context_, host_);
    std::vector<int> walls{Armor::RIGHT_SIDE, Armor::LEFT_SIDE};
    // Two lists of planes mean that the hull or turret has lower sides of their own; then these
    // can carry rounds as well.
    if (segments->size() == 2) walls.insert(walls.end(), {Armor::LOWER_RIGHT_SIDE, Armor::LOWER_LEFT_SIDE});

    Dict best;
    double best_cost = INF;
    for (const int wall : walls) {
      const bool lower = !Armor::is_side(wall);
      const bool left = wall == Armor::LEFT_SIDE || wall == Armor::LOWER_LEFT_SIDE;
      const std::vector<Plane>& planes = lower ? segments->front() : segments->back();
      // Floor and roof face opposite ways, hence the opposite signs.
      const double floor = -planes[Armor::FLOOR].d, ceiling = planes[Armor::ROOF].d;
      Dict round = item_.copy();
      snap_round(context_, round, wall);
      for (const double band : {0.5, 0.3, 0.7}) {
        const double y = lerp(floor, ceiling, band);
        // Noted once, for the right wall at half height and level with the target. find_place()
        // falls back on it.
        if (hanging_.empty()) {
          hanging_ = round.copy();
          hanging_.set("p", numbers(Vec3(target.x, y, target.z)));
        }
        for (int j = -ROWS; j <= ROWS; ++j) {
          const double z = j * bay_.y / (2 * ROWS + 2);
          // All in metres of detour. On the left wall, 0.3 m from the target and at band 0.3, it
          // is 0.3 + 0.24 + 0.08 = 0.62; the right wall is preferred until it costs 0.24 more.
          const double cost =
              std::abs(z - target.z) + (left ? 0.24 : 0) + (lower ? 0.2 : 0) + std::abs(band - 0.5) * 0.4;
          // Skips the fit test for places that can't win; on a tie the earlier one stays.
          if (cost >= best_cost) continue;
          // The x is just a starting point: part_local() slides the round to its wall.
          round.set("p", numbers(Vec3(target.x, y, z)));
          if (!equipment_fits(around_, boxes, part_local(context_, round))) continue;
          best = round.copy();
          best_cost = cost;
        }
      }
    }
    return !best.empty() && take(best);
  }

  void store() {
    Array all = design_.make_array("modules");
    if (is_new())
      all.push(item_);
    else
      all.set(request_.replacing, item_);
  }

  const DesignContext context_;
  Dict design_;
  const ModuleRequest& request_;
  const ModuleKind kind_;
  std::string_view zone_;
  int host_ = 0;
  Dict main_, gun_;      // the primary gun, and the one served
  Dict item_, hanging_;  // `hanging_`: a round on the wall, whether it fits there or not
  Surroundings around_;
  Vec2 bay_{0.0};
};

}  // namespace

bool add_module(Dict design, const ModuleRequest& request) {
  return Placement(design, request).carry_out();
}

void clear_seat(Dict design, int module) {
  const Dict part = design.array("modules").dict(std::size_t(module));
  // Kept in a local string because Placement holds only a view of the zone.
  const std::string zone = part.text("zone", HULL);
  const ModuleRequest seat{
      .kind = module_kind(part), .zone = zone, .replacing = module, .host = host_of(part)};
  // Other kinds have no fixed seat and are left alone.
  if (is_drive(seat.kind) || is_stabilizer(seat.kind)) Placement(design, seat).clear_seat();
}

double autoloader_ring_floor(const DesignContext& context, int host) {
  // The height of the hull's floor seen from the turret: with the floor at 0.4 and the turret's
  // origin at 1.6 it is 0.45 - 1.6 = -1.15.
  return Hull::cabin_floor(context, 0) + HULL_CLEARANCE - WeaponLayout::host_pose(context, host).origin.y;
}

Dict planned_module(const Dict& design, const ModuleRequest& seat) {
  // The list is copied as well, so the trial module lands in the draft and not in the design.
  // Reading the last entry suits requests for a new module, which is appended at the end. An empty
  // record means that it was refused.
  Dict draft = design.shallow();
  draft.set("modules", design.array("modules").shallow());
  if (!add_module(draft, seat)) return {};
  return draft.array("modules").back().dict();
}

}  // namespace tess::Design
