/*
 * Builds many vehicles by accepting the planner's proposals one by one, and checks each of them
 * against the design rules. A list of named starting designs is made first; each goes to a Buyer
 * of its own, which installs turret, guns, modules and running gear into it and takes most misfits
 * out again. When a proposal fails, a search at random may look for a place that would have done,
 * which tells a poor proposal from a full vehicle. All Buyers write into one Ledger, whose
 * complaints and table are the result. Each Buyer has its own random seed, so its course doesn't
 * depend on the vehicles before it.
 */
#include "suggestions.hpp"

#include <algorithm>
#include <ctime>
#include <map>
#include <set>

#include "engine/core/random.hpp"
#include "engine/core/text.hpp"
#include "vehicle/compiler/design.hpp"
#include "vehicle/compiler/inspection.hpp"
#include "vehicle/compiler/mounts.hpp"
#include "vehicle/compiler/samples.hpp"
#include "vehicle/compiler/storage.hpp"
#include "vehicle/crew/staffing.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/modules/weapon_profile.hpp"
#include "vehicle/outside/exterior.hpp"
#include "vehicle/weapons/weapon_layout.hpp"
#include "workshop/planning/edit.hpp"
#include "workshop/planning/hull_templates.hpp"
#include "workshop/planning/suggestions.hpp"

namespace tess {

namespace {

using enum ModuleKind;

// ---- What came of it

struct Tally {
  // refused counts attempts that gave nothing, unfit counts complaints, and missed those
  // complaints for which the search at random found a place. The columns need not add up: a
  // refused extinguisher counts as refused and as unfit, and "spoilt later" has complaints without
  // any attempt.
  int tried = 0, refused = 0, unfit = 0, missed = 0;
  double slowest = 0;  // ms
};

// Callers hold on to a Tally& while other entries are added. That works because a std::map leaves
// its elements where they are; a container that moves them would break Stopwatch.
class Ledger {
 public:
  // The first use of a name creates its row, with zeros.
  Tally& operator[](const std::string& what) { return tallies_[what]; }

  // `found`: a place where it would have fitted.
  void complain(const std::string& vehicle, const std::string& what, const std::string& problem,
                const std::string& found = {}) {
    Tally& tally = tallies_[what];
    ++tally.unfit;
    tally.missed += !found.empty();
    story_ += vehicle + ": " + what + ": " + problem + (found.empty() ? "" : " MISSED " + found) + "\n";
  }

  std::string print() const {
    std::string text = story_ + "\n                          tried refused   unfit  missed  slowest\n";
    // Counts are summed over the rows, but slowest is the largest of them, not a sum.
    Tally all;
    const auto add = [&](const std::string& what, const Tally& tally) {
      text += Text::format("%-24s %6d  %6d  %6d  %6d  %5.0f ms\n", what, tally.tried, tally.refused,
                           tally.unfit, tally.missed, tally.slowest);
    };
    for (const auto& [what, tally] : tallies_) {
      add(what, tally);
      all = {all.tried + tally.tried, all.refused + tally.refused, all.unfit + tally.unfit,
             all.missed + tally.missed, std::max(all.slowest, tally.slowest)};
    }
    add("all", all);
    return text;
  }

 private:
  std::map<std::string, Tally> tallies_;
  std::string story_;
};

// Lives as long as the attempt it measures: the constructor counts the attempt, the destructor
// keeps its time if it is the longest so far. It must therefore go out of scope before any
// checking starts.
class Stopwatch {  // of this process: others may keep the machine busy
 public:
  explicit Stopwatch(Tally& tally) : tally_(tally) { ++tally_.tried; }
  ~Stopwatch() {
    // Clock ticks to milliseconds: with 1000000 ticks a second, 2500 ticks are 2.5 ms.
    tally_.slowest = std::max(tally_.slowest, double(std::clock() - begun_) * 1000 / CLOCKS_PER_SEC);
  }

 private:
  Tally& tally_;
  const std::clock_t begun_ = std::clock();
};

// ---- What somebody would find who tries places at random, and has the patience

// How far the guns elevate and recoil, all together.
double freedom(const Dict& design) {
  // Adds angles and recoil lengths, so the sum means something only beside that of the same guns
  // before a change. A gun from -8 to 20 with a stroke of 0.4 gives 28.4; if a module gets in its
  // way, the sum falls.
  double sum = 0;
  for (const auto& [gun, profile] : Design::weapon_profiles(design))
    sum += profile.elevation - profile.depression + profile.stroke;
  return sum;
}

// How many guns have nobody for that work.
std::size_t waiting(const Dict& design, ModuleKind kind) {
  // Anything but crew gives 0, which switches off the test for help in place_by_chance().
  return is_crew(kind) ? Design::guns_without(design, Staffing::main_role(kind)).size() : 0;
}

// Anywhere in the hull or in a turret.
void move_by_chance(const Dict& design, Dict part, Random& random) {
  // part is a handle into the design, though passed by value: what is set here shows up in the
  // design that the caller checks next.
  const ModuleKind kind = module_kind(part);
  if (is_drive(kind) || is_stabilizer(kind))
    return part.set("p", numbers(Vec3(random.real(-1, 1), random.real(-1, 1), random.real(-1.5, 1.5))));

  int host = host_of(part);
  // Crew except the driver may change sides. Somebody in the hull gets the first turret as an
  // alternative, somebody in a turret keeps that one, and half the time it is the hull after all.
  if (is_crew(kind) && kind != DRIVER) {
    if (host == 0) host = id_of(design.array("turrets").dict(0));
    if (random.chance(0.5)) host = 0;
  }
  const Dict structure = host ? WeaponLayout::turret(design, host) : design.dict("hull");
  const Vec3 size(structure.real("width"), structure.real("height"), structure.real("length"));
  const bool hangs = host && is_crew(kind) && random.chance(0.5);
  // Heights count from the middle of the hull, but from the base of a turret, where the range also
  // reaches 0.6 below it. A hull 1.6 high gives -0.8 to 0.8, a turret 0.7 high gives -0.6 to 0.7.
  const double low = host ? -0.6 : -size.y / 2, high = host ? size.y : size.y / 2;
  part.merge({{"turret_id", double(host)},
              {"zone", !host   ? "hull"
                       : hangs ? "ring"
                               : "turret"},
              {"p", numbers(Vec3(random.real(-0.5, 0.5) * size.x, random.real(low, high),
                                 random.real(-0.5, 0.5) * size.z))}});
  if (is_crew(kind))
    part.set("pose", double(random.whole(0, 3)));
  else if (random.chance(0.5))
    part.set("yaw", 90.0);
}

// A place in a gun's way is none, nor one from where he helps somebody who has help. Empty without any.
std::string place_by_chance(const Dict& before, const Dict& design, int module, Random& random) {
  // before is the design without the module, design the one that holds it. The search moves the
  // module in design itself and leaves it at the last place tried, so callers must pass a copy or
  // put the design back afterwards.
  constexpr int PATIENCE = 1500;
  Dict part = design.array("modules").dict(std::size_t(module));
  const Dict usual = part.copy();
  const std::size_t idle = waiting(before, module_kind(part));
  const double free = freedom(before);
  for (int i = 0; i < PATIENCE; ++i) {
    // Each try starts from the usual values, or a yaw or zone from an earlier try would linger.
    // The part is refilled rather than replaced, since it must remain the one inside the design.
    part.clear();
    part.merge(usual.copy());
    move_by_chance(design, part, random);
    // The 0.01 absorbs rounding: with 28.40 before, 28.395 still passes and 28.38 does not.
    if (!Plan::place_problem(design, module).empty() || freedom(design) < free - 0.01) continue;
    // If guns lacked this role before, a place counts only when it leaves fewer of them without.
    if (idle > 0 && waiting(design, module_kind(part)) == idle) continue;
    const Vec3 at = part.vec3("p");
    return Text::format("%s %d %.2f,%.2f,%.2f pose %d yaw %.0f", part.text("zone"), host_of(part), at.x, at.y,
                        at.z, int(part.whole("pose")), part.real("yaw"));
  }
  return {};
}

// Gives the first issue that speaks against the turret. One about its missing traverse drive (方向机)
// is passed over, because arm() installs that later. One about something being covered (遮住) counts
// whichever turret or page it belongs to.
std::string turret_problem(const Dict& design, int made) {
  for (const Issue& issue : Design::inspect(design)) {
    const bool about_it = issue.page == "turret" && (issue.index == made || issue.other == made);
    const bool lacks_drive = issue.text.find("方向机") != issue.text.npos;
    if ((about_it && !lacks_drive) || issue.text.find("遮住") != issue.text.npos) return issue.text;
  }
  return {};
}

// Whether it meets neither another turret nor anything else on the roof.
bool turns_freely(const Dict& design, int made) {
  // Half the diagonal, the circle that the corners sweep: 3 by 4 gives 2.5. Two turrets need at
  // least the sum of their reaches between their centres, seen from above.
  const auto reach = [](const Dict& turret) {
    return std::hypot(turret.real("width"), turret.real("length")) / 2;
  };
  const auto level = [](const Vec3& way) { return std::hypot(way.x, way.z); };
  const Array turrets = design.array("turrets");
  const Dict turret = turrets.dict(std::size_t(made));
  for (int i = 0; i < int(turrets.size()); ++i) {
    const Dict other = turrets.dict(std::size_t(i));
    if (i != made && level(turret.vec3("p") - other.vec3("p")) < reach(turret) + reach(other)) return false;
  }
  const DesignContext context(design);
  std::vector<Box> taken = Exterior::fittings(context, 0);
  std::ranges::move(Exterior::openings(context, 0), std::back_inserter(taken));
  const Box deck = Exterior::turret_deck(context, turret);
  return std::ranges::none_of(taken, [&](const Box& box) {
    // Overlap with the deck's box is tested first, which takes care of height. Then the box's
    // nearest point to the centre must lie outside the swept circle, so something beyond a corner
    // of the box but out of reach does no harm.
    return box.overlaps(deck) && level(box.clamped(deck.center()) - deck.center()) < reach(turret);
  });
}

// Moves the turret within the given design, so the caller hands over a copy. Tries places over the
// whole outline of the hull: a width of 3 gives x from -1.5 to 1.5.
std::string turret_by_chance(const Dict& design, int made, Random& random) {
  constexpr int PATIENCE = 400;
  Dict turret = design.array("turrets").dict(std::size_t(made));
  turret.remove("provisional");
  const Dict hull = design.dict("hull");
  for (int i = 0; i < PATIENCE; ++i) {
    const Vec3 at(random.real(-0.5, 0.5) * hull.real("width"), 0,
                  random.real(-0.5, 0.5) * hull.real("length"));
    turret.set("p", numbers(at));
    if (turns_freely(design, made) && turret_problem(design, made).empty())
      return Text::format("%.2f,%.2f", at.x, at.z);
  }
  return {};
}

// ---- Who takes what is proposed

class Buyer {
 public:
  Buyer(std::string name, const Dict& design, int seed, Ledger& ledger)
      : name_(std::move(name)), design_(design), random_(seed), ledger_(ledger) {}

  // Finds what was fine when installed but suffered from a later addition. Issues that the design
  // had from the start are left out, as samples may bring some along.
  void complete() {
    const std::set<std::string> known = issues();
    install_all();
    for (const std::string& issue : issues())
      if (!known.contains(issue)) ledger_.complain(name_, "spoilt later", issue);
  }

 private:
  // Keeps texts only, so two issues with the same words count as one.
  std::set<std::string> issues() const {
    std::set<std::string> texts;
    const DesignContext context(design_);
    for (const Issue& issue : Design::module_issues(context, Design::weapon_profiles(context)))
      texts.insert(issue.text);
    return texts;
  }

  // The turret comes first because guns and their modules refer to it by id. The rest follows in
  // an order that depends on the seed, so proposals meet vehicles filled in different ways. FUEL
  // and AMMO are listed twice to have a second one proposed beside the first.
  void install_all() {
    if (design_.array("turrets").empty()) add_turret("turret");
    arm(id_of(design_.array("turrets").dict(0)));
    std::vector<ModuleKind> rest{ENGINE, FUEL,           GEARBOX, RADIATOR,     DRIVER,       COMMANDER,
                                 FUEL,   RADIO_OPERATOR, AMMO,    EXTINGUISHER, POWER_MODULE, AMMO};
    random_.shuffle(rest);
    for (const ModuleKind kind : rest) add({.kind = kind});
    // An id of 0 means that no further turret was kept, and then there is nothing to arm.
    if (const int turret = add_turret("further turret")) arm(turret);
    // Tracks are made only for a design that has neither wheels in its first row nor a "road"
    // entry.
    if (design_.array("wheels").array(0).empty() && !design_.has("road")) add_tracks();
  }

  void arm(int turret) {
    const int made = Mounts::install_gun(design_, turret, random_.chance(0.4));
    if (made < 0) return;
    Dict gun = design_.array("guns").dict(std::size_t(made));
    // One main gun in five becomes a 57 and one in five a 105. This happens before the wishes
    // below, so that they are planned for the changed gun.
    if (is_main_gun(gun) && random_.chance(0.4)) gun.set("size", random_.chance(0.5) ? 57.0 : 105.0);
    const int id = id_of(gun);
    std::vector<Design::ModuleRequest> wishes{
        {.kind = random_.chance(0.5) ? ELECTRIC_TRAVERSE_UNIT : TRAVERSE_UNIT, .host = turret},
        {.kind = random_.chance(0.5) ? ELECTRIC_ELEVATION_UNIT : ELEVATION_UNIT, .gun_id = id},
        {.kind = AZIMUTH_STABILIZER, .gun_id = id},
        {.kind = ELEVATION_STABILIZER, .gun_id = id},
        {.kind = AMMO, .gun_id = id},
        {.kind = GUNNER}};
    // Asked before any wish is carried out, so the shuffled order has no say in whether a loader
    // is wanted.
    if (Design::waits_for_loader(design_, gun)) wishes.push_back({.kind = LOADER});
    random_.shuffle(wishes);
    for (const Design::ModuleRequest& wish : wishes) add(wish);
    add_spare_rack(id);
  }

  // Installs, checks, and puts the design back if the module doesn't fit. The deep copy is needed
  // because add_module() changes design_ in place.
  void add(const Design::ModuleRequest& wish) {
    const std::string what(key(wish.kind));
    const Dict before = design_.copy();
    // The inner function ends the Stopwatch right after the proposal, so neither the checks nor
    // the long search at random count as its time.
    const int made = [&] {
      const Stopwatch watch(ledger_[what]);
      return Plan::add_module(design_, wish);
    }();
    if (made < 0) {
      ++ledger_[what].refused;
      if (wish.kind == EXTINGUISHER) seek_for_bottle();
      return;
    }
    std::string problem = Plan::place_problem(design_, made);
    if (problem.empty() && freedom(design_) < freedom(before) - 0.01) problem = "in a gun's way";
    if (problem.empty()) return;
    // The search shifts the module about in design_, so it has to come before the design is put
    // back.
    ledger_.complain(name_, what, problem, place_by_chance(before, design_, made, random_));
    design_ = before;  // nobody keeps it
  }

  // A refusal leaves no module to move about, so an extinguisher is put at the origin of a copy
  // and the search starts from there. design_ itself stays as it is.
  void seek_for_bottle() {
    Dict trial = design_.copy();
    Array modules = trial.make_array("modules");
    modules.push(Design::module_at(EXTINGUISHER, Vec3(0.0)));
    ledger_.complain(name_, std::string(key(EXTINGUISHER)), "refused",
                     place_by_chance(design_, trial, int(modules.size()) - 1, random_));
  }

  // Counted by hand without a Stopwatch, so its slowest time stays 0. Unlike in add(), a rack with
  // a problem remains in the design.
  void add_spare_rack(int gun) {
    Tally& tally = ledger_["spare rack"];
    ++tally.tried;
    const int rack = Plan::add_spare_rack(design_, gun);
    tally.refused += rack < 0;
    const std::string problem = rack < 0 ? "" : Plan::place_problem(design_, rack);
    if (!problem.empty()) ledger_.complain(name_, "spare rack", problem);
  }

  // Its id; 0 when nobody would keep it.
  int add_turret(const std::string& what) {
    const Dict before = design_.copy();
    const int made = [&] {
      const Stopwatch watch(ledger_[what]);
      return Mounts::install_turret(design_, int(random_.whole(0, 6)));
    }();
    if (made < 0) {
      ++ledger_[what].refused;
      return 0;
    }
    const std::string problem = turret_problem(design_, made);
    if (!problem.empty()) {
      // Searches in a copy, because a first turret stays where it was proposed even when a better
      // place turns up.
      ledger_.complain(name_, what, problem, turret_by_chance(design_.copy(), made, random_));
      // The first turret, index 0, is kept despite its problem, since everything after it needs
      // one. A further turret is taken out again.
      if (made > 0) {
        design_ = before;
        return 0;
      }
    }
    const Dict turret = design_.array("turrets").dict(std::size_t(made));
    resize(turret, made);
    return id_of(turret);
  }

  // As players do, if it still stands well then.
  void resize(Dict turret, int made) {
    // Each side gets its own factor: a width of 2 becomes 1.6 to 2.5. If the new size causes a
    // problem or touches something, the old values are merged back over it.
    const Dict usual = turret.copy();
    for (const char* side : {"width", "height", "length"})
      turret.set(side, turret.real(side) * random_.real(0.8, 1.25));
    if (!turret_problem(design_, made).empty() || !turns_freely(design_, made)) turret.merge(usual);
  }

  void add_tracks() {
    {
      const Stopwatch watch(ledger_["tracks"]);
      Edit::generate_gear(design_);
    }
    // Inspects the whole design but reports just the first issue on the "running" page.
    const Issues issues = Design::inspect(design_);
    const auto issue = std::ranges::find(issues, "running", &Issue::page);
    if (issue != issues.end()) ledger_.complain(name_, "tracks", issue->text);
  }

  const std::string name_;
  Dict design_;
  Random random_;
  Ledger& ledger_;
};

// ---- On what he builds

Dict random_hull(Random& random) {
  // The recess is at most a quarter of the width and never above 0.85: a width of 2 allows 0.5,
  // one of 4 allows 0.85 instead of 1.
  Dict design = Design::hull_template(int(random.whole(0, 3)));
  const double width = random.real(1.9, 4.2);
  design.dict("hull").merge({{"width", width},
                             {"height", random.real(1.1, 2.2)},
                             {"length", random.real(3.8, 8.4)},
                             {"recess", random.real(0, std::min(0.85, 0.25 * width))},
                             {"shoulder", random.real(0.25, 0.6)},
                             {"front_upper", random.real(0, 55)},
                             {"front_lower", random.real(0, 45)}});
  return design;
}

// Turrets and running gear stay, modules and guns go. Works on a copy because beginnings() goes on
// to use the same sample complete.
Dict emptied(const Dict& sample) {
  Dict design = sample.copy();
  design.set("modules", Array());
  design.set("guns", Array());
  return Design::decode(design);
}

// The order decides which seed a vehicle gets in try_suggestions(). Random hulls come last and are
// drawn one after the other, so asking for more of them changes neither the earlier hulls nor the
// templates and samples.
std::vector<std::pair<std::string, Dict>> beginnings(int hulls, int seed) {
  std::vector<std::pair<std::string, Dict>> all;
  for (int i = 0; i < int(Design::HULL_NAMES.size()); ++i)
    all.emplace_back(Design::HULL_NAMES[i], Design::hull_template(i));
  for (int i = 0; i < int(Plan::TEMPLATE_NAMES.size()); ++i)
    all.emplace_back(Plan::TEMPLATE_NAMES[i], Plan::hull_template(i));
  for (const Samples::Sample& sample : Samples::SAMPLES) {
    const auto vehicle = Samples::read(sample.id);
    // A sample that can't be read is left out without a complaint.
    if (!vehicle) continue;
    all.emplace_back(std::string(sample.stem) + " emptied", emptied(vehicle->design));
    all.emplace_back(sample.stem, vehicle->design.copy());
  }
  Random random(seed);
  for (int i = 0; i < hulls; ++i) all.emplace_back(Text::format("hull %d", i), random_hull(random));
  return all;
}

}  // namespace

// The list is made once with the seed as given, before the loop raises it: with seed 1 the first
// vehicle gets 2, the next 3, whether or not the name filter lets them through.
std::string try_suggestions(int hulls, int seed, const std::string& only) {
  Ledger ledger;
  for (const auto& [name, design] : beginnings(hulls, seed)) {
    ++seed;  // whoever looks at one of them alone sees the same
    if (name.find(only) != name.npos) Buyer(name, design, seed, ledger).complete();
  }
  return ledger.print();
}

}  // namespace tess
