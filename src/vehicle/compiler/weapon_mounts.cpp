// Turrets, guns and machine guns.

#include <algorithm>

#include "vehicle/compiler/inspection.hpp"
#include "vehicle/compiler/mounts.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/modules/weapon_profile.hpp"
#include "vehicle/outside/exterior.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/cast.hpp"
#include "vehicle/structure/free.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/mantlet.hpp"
#include "vehicle/weapons/mg.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::Mounts {

namespace {

// Both ends are included, so the call relies on the order in which the faces are numbered.
void set_cast_steel(Dict turret, int first, int last) {
  for (int face = first; face <= last; ++face) Armor::set_property(turret, face, Armor::MATERIAL, 1);
}

Dict shaped_turret(int form, bool is_first, double size) {  // as a share of the usual width
  Dict turret = WeaponLayout::new_turret();
  // Turrets after the first start from a smaller pattern.
  if (!is_first) turret.merge({{"width", 1.42}, {"length", 1.38}, {"height", 0.64}});
  const double width = turret.real("width") * size;
  turret.set("width", width);
  const bool cast = form >= Cast::FIRST;
  if (cast) {
    const Vec3& share = Cast::DIMENSIONS[form - Cast::FIRST];
    // Width and length follow the size, but the height is taken as it stands, so a smaller try of
    // a cast form is no lower.
    turret.merge({{"width", width * share.x}, {"length", width * share.z}, {"height", share.y}});
  } else {
    constexpr std::array<double, Cast::FIRST> LENGTHS{1.0, 0.96, 1.27, 1.17, 1.1};
    // A second turret at size 0.9 is 1.42 × 0.9 = 1.278 m wide; form 2 makes it about 1.62 m long.
    turret.set("length", clamp(width * LENGTHS[form], 0.9, 3.8));
  }
  WeaponLayout::turret_form(turret, form);
  if (cast) set_cast_steel(turret, Armor::ROOF, Armor::LOWER_REAR);
  // Not one of the cast forms, yet its faces in this range are of cast steel.
  if (form == 3) set_cast_steel(turret, Armor::LEFT_SIDE, Armor::LOWER_REAR);
  return turret;
}

bool stands_behind(const Dict& turret, const Array& turrets) {
  const Vec3 at = turret.vec3("p");
  return std::ranges::any_of(turrets, [&](const Value& entry) {
    const Vec3 other = entry.dict().vec3("p");
    // Forward is towards smaller z. The other turret has to stand more than 0.3 m ahead and nearly
    // in line: one 2 m wide blocks the view up to 1.08 m to either side.
    return !entry.dict().same(turret) && other.z < at.z - 0.3 &&
           std::abs(other.x - at.x) < 0.54 * entry.dict().real("width");
  });
}

// Whether the guns of one host stay that far apart, measured between their mounts.
template <class Spacing>
bool clear_of_guns(const Dict& design, const Dict& gun, const Vec3& place, Spacing spacing) {
  return std::ranges::none_of(design.array("guns"), [&](const Value& entry) {
    const Dict other = entry.dict();
    // The gun itself may already be in the list and must not block its own place. Guns of other
    // hosts do not count.
    if (other.same(gun) || other.whole("turret_id") != gun.whole("turret_id")) return false;
    return distance(other.vec3("p"), place) < spacing(other);
  });
}

int add_gun(Dict design, Dict gun) {
  Array guns = design.make_array("guns");
  // Settled before the insertion, while the list still tells whether this is the first gun.
  gun.set("primary", guns.empty());
  WeaponLayout::insert(design, "guns", gun);
  // The list is the design's own, so it has grown by now and its last index is the new gun's.
  return int(guns.size()) - 1;
}

bool guns_full(const Dict& design) {
  return design.array("guns").size() >= WeaponLayout::MAX_GUNS;
}

// What turrets have to keep clear of as they turn.
class Deck {
 public:
  // Takes in the turrets that the design has at this moment. install_turret() inserts its new one
  // only afterwards, so that one does not meet itself.
  explicit Deck(const DesignContext& context) : context_(context), taken_(Exterior::fittings(context, 0)) {
    std::ranges::move(Exterior::openings(context, 0), std::back_inserter(taken_));
    for (const Dict& turret : records(context.design, "turrets"))
      turrets_.push_back(Exterior::turret_deck(context, turret));
  }

  // `exactly`: round as it turns; else with room to spare at its corners.
  bool has_room(const Dict& turret, bool exactly) const {
    const Box needed = Exterior::turret_deck(context_, turret);
    if (!exactly) return Exterior::is_free(taken_, needed) && Exterior::is_free(turrets_, needed);
    // The turret is taken as a circle of half its box's width. A corner 0.8 m away in both x and z
    // is 1.13 m off and clears a radius of 1 m, though the boxes overlap.
    const Vec3 middle = needed.center();
    const double radius = needed.size().x / 2;
    const auto meets = [&](const Box& box) {
      const Vec3 nearest = box.clamped(middle);
      return box.overlaps(needed) && level_distance(nearest, middle) < radius;
    };
    const auto strikes = [&](const Box& other) {
      // Two turning turrets are two circles: they meet when their centres are closer than both
      // radii together. The box test comes along because level_distance() ignores height.
      return other.overlaps(needed) && level_distance(other.center(), middle) < radius + other.size().x / 2;
    };
    return std::ranges::none_of(taken_, meets) && std::ranges::none_of(turrets_, strikes);
  }

 private:
  static double level_distance(const Vec3& from, const Vec3& to) {
    return std::hypot(to.x - from.x, to.z - from.z);
  }

  const DesignContext& context_;
  std::vector<Box> taken_, turrets_;
};

}  // namespace

bool place_turret(const DesignContext& context, Dict turret) {
  const Dict hull = context.structure(0);
  const double radius = WeaponLayout::ring_radius(turret);
  const ArmorSolid& body = *Hull::profile(context)->outer;
  const Vec2 span = Vec2(Hull::width(body), hull.real("length")) * 1.35;
  const Deck deck(context);
  const Value before = turret["p"];
  // First a coarse grid with room to spare, then a much finer one with the exact test, so a tight
  // place is taken only when no roomy one was found.
  for (const bool scarce : {false, true}) {
    for (const Vec2& offset : Exterior::search_grid(scarce ? 65 : 9)) {
      Vec3 place{offset.x * span.x, 0, offset.y * span.y - 0.26};
      // has_room() reads the place from the turret itself, so it has to be set before the test.
      // The stored y stays 0; the roof's height serves only the fitting test.
      turret.set("p", numbers(place));
      place.y = WeaponLayout::roof(context, ArmorSide::OUTER, place);
      const bool rests = body.kind == ArmorSolid::Kind::FREE
                             ? Free::fit_at_plane(body, place, UP, radius)
                             : WeaponLayout::ring_fits(body.planes, place, radius);
      if (rests && deck.has_room(turret, scarce)) return true;
    }
  }
  // Each try has overwritten the place, so a failed search puts the old one back.
  turret.set("p", before);
  return false;
}

// A turret with another close ahead of it looks to the rear; any other loses its `yaw` entry, so
// an earlier turn does not linger.
void look_out(const Dict& design, Dict turret) {
  if (stands_behind(turret, design.array("turrets")))
    turret.set("yaw", 180.0);
  else
    turret.remove("yaw");
}

int install_turret(Dict design, int form) {
  Array turrets = design.make_array("turrets");
  const int count = int(turrets.size());
  if (count >= WeaponLayout::MAX_TURRETS) return -1;
  constexpr std::array<double, 4> SMALLER{1, 0.9, 0.8, 0.7};
  const DesignContext context(design);
  Dict turret;
  // Each size starts from a fresh turret, and the search stops at the first that fits, which
  // leaves that one in `turret`.
  const bool fits = std::ranges::any_of(SMALLER, [&](double size) {
    turret = shaped_turret(form, count == 0, size);
    return place_turret(context, turret);
  });
  if (!fits) {
    // Nothing fits: the full size goes in all the same, marked provisional, in a row along the
    // hull. The second turret lands at z = 0.96; on a 6 m hull the fourth would be at 3.4 and is
    // held at 2.28.
    turret = shaped_turret(form, count == 0, 1);
    const double reach = 0.38 * design.dict("hull").real("length");
    turret.set("p", numbers(Vec3(0, 0, clamp(1.22 * count - 0.26, -reach, reach))));
    turret.set("provisional", true);
  }
  // Needs the final place, so it follows the search.
  look_out(design, turret);
  WeaponLayout::insert(design, "turrets", turret);
  return count;
}

int install_gun(Dict design, int host, bool automatic, GunFamily family) {
  if (guns_full(design)) return -1;
  Dict gun = automatic ? WeaponLayout::new_autocannon(host) : WeaponLayout::new_gun(host);
  if (!automatic) Arms::set_template(gun, family);
  const double width = DesignContext(design).structure(host).real("width");
  const double own = Mantlet::socket(gun).x;
  // Both sockets have to fit side by side, with 0.18 m as the least distance.
  const auto spacing = [&](const Dict& other) { return std::max(0.18, own + Mantlet::socket(other).x); };
  // Middle first, then the sides, then above and below. If all are taken, the gun keeps the place
  // it was made with and is still added.
  for (const Vec3& place :
       {Vec3(0.0), Vec3(0.3 * width, 0, 0), Vec3(-0.3 * width, 0, 0), Vec3(0, 0.19, 0), Vec3(0, -0.19, 0)}) {
    if (!clear_of_guns(design, gun, place, spacing)) continue;
    gun.set("p", numbers(place));
    break;
  }
  return add_gun(design, gun);
}

int install_machine_gun(Dict design, int host, int model, int mount, int parent) {
  // A coaxial gun cannot exist without the gun it goes with; -1 is also the answer when the list
  // is full.
  const bool leaderless = mount == MG::COAX && WeaponLayout::gun(design, parent).empty();
  if (leaderless || guns_full(design)) return -1;
  const Dict gun = WeaponLayout::new_machine_gun(host, model, mount, parent);
  place_machine_gun(design, gun);
  return add_gun(design, gun);
}

namespace {

std::size_t troubles_inside(const Dict& design, const Dict& gun) {
  // The lists are copied but the guns in them are shared, so the trial sees the place being tried
  // while the design's own list stays unchanged. Issues elsewhere on the vehicle count too, but
  // alike for every place compared.
  Dict trial = design.shallow();
  Array guns = design.array("guns").shallow();
  const auto is_it = [&](const Value& other) { return other.dict().same(gun); };
  if (std::ranges::none_of(guns, is_it)) guns.push(gun);
  trial.set("guns", guns);
  return Design::module_issues(trial).size();
}

// Where its receiver, right behind the wall, lets it turn farthest and meets nobody.
void free_ball(const Dict& design, Dict gun) {
  constexpr double TROUBLE = 90;  // ° that each is worth
  const Vec3 usual = gun.vec3("p");
  double widest = -INF;
  Vec3 best = usual;
  for (const double back : {0.0, 0.05, 0.1, 0.15, -0.05}) {  // m
    gun.set("p", numbers(usual + BACK * back));
    const WeaponProfile profile = Design::weapon_profile(design, gun);
    // 20° up, 10° down and 15° to either side make 60; one issue turns that into -30, so a narrow
    // arc without trouble wins.
    const double arc = profile.elevation - profile.depression + profile.yaw_arc.y - profile.yaw_arc.x -
                       TROUBLE * double(troubles_inside(design, gun));
    // A later place has to gain more than 1°, so near ties stay with the earlier one, the usual
    // place first of all. If none is on the armour, the usual place remains.
    if (!profile.on_armor || arc <= widest + 1) continue;  // °
    widest = arc;
    best = gun.vec3("p");
  }
  // The loop leaves the gun at the last place tried, so the best one has to be set again.
  gun.set("p", numbers(best));
}

}  // namespace

void place_machine_gun(Dict design, Dict gun) {
  Dict settings = gun.make_dict("mg");
  const int mount = MG::mount(gun);
  if (mount == MG::COAX) {
    const int parent_id = int(settings.whole("parent"));
    const Dict parent = WeaponLayout::gun(design, parent_id);
    if (parent.empty()) return;
    // The gun goes to side 1 unless another with the same parent is there, and then to -1.
    const bool right_taken = std::ranges::any_of(design.array("guns"), [&](const Value& entry) {
      const Dict other = entry.dict().dict("mg");
      return !entry.dict().same(gun) && other.whole("parent") == parent_id && other.whole("side") == 1;
    });
    settings.remove("cupola_id");
    settings.set("side", right_taken ? -1.0 : 1.0);
    // It shares its parent's host and sits at the zero point, so no search is needed.
    gun.set("turret_id", parent["turret_id"]);
    gun.set("p", numbers(Vec3(0.0)));
    return;
  }

  settings.remove("cupola_id");
  settings.set("parent", 0.0);
  // A roof gun that finds a cupola is done here; the search below is for the rest.
  if (mount == MG::ROOF && WeaponLayout::bind_cupola(design, gun)) return;
  // Ball mounts belong to the hull, host 0. This has to be set before host_of() reads it below.
  if (mount == MG::BALL) gun.set("turret_id", 0.0);
  const DesignContext context(design);
  const int host = host_of(gun);
  const Dict structure = context.structure(host);
  const double width = structure.real("width"), length = structure.real("length");
  // On a 6 m long host a roof gun starts 1.2 m behind the middle and a free one 1.08 m before it.
  const double along = mount == MG::ROOF ? 0.2 * length : mount == MG::FREE ? -0.18 * length : 0;
  std::vector<Vec3> places{
      {0.24 * width, 0, along}, {-0.24 * width, 0, along}, {0, 0.05, along}, {-0.28 * width, 0, -along}};
  const auto is_clear = [&](const Vec3& place) {
    return clear_of_guns(design, gun, place, [](const Dict&) { return 0.24; });
  };
  const auto usual = std::ranges::find_if(places, is_clear);
  // Settles a usual place first, even a crowded one if no other is left, so the gun has a position
  // should the wider search fail.
  gun.set("p", numbers(usual == places.end() ? places[0] : *usual));
  if (mount == MG::BALL) return free_ball(design, gun);

  // A turret may stand there or before it, or the roof end.
  for (const Vec2& share : Exterior::search_grid(13, {0.24, along / length}))
    places.emplace_back(share.x * width, 0, share.y * length);
  // The search moves a copy, so the gun keeps its usual place until a better one is certain.
  Dict trial = gun.copy();
  // The usual places come first in the list and win over the grid when they pass both tests.
  const auto place = std::ranges::find_if(places, [&](const Vec3& each) {
    trial.set("p", numbers(each));
    return is_clear(each) && Design::misplaced(context, trial).empty();
  });
  if (place != places.end()) gun.set("p", numbers(*place));
}

}  // namespace tess::Mounts
