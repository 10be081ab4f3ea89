/*
 * Estimates how many triangles a design's parts take to draw and compares the sum with one limit
 * for the whole vehicle. A Tally goes through the accessories, armour, hatches and structure faces
 * once, when it is built, and sorts the cost into groups. burden() gives the sum as a share of the
 * limit. overload() turns too large a sum into an issue that names the costliest group.
 */
#include "vehicle/compiler/burden.hpp"

#include <algorithm>
#include <array>

#include "engine/core/text.hpp"
#include "vehicle/design/decor.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/outside/addon_catalog.hpp"
#include "vehicle/outside/era.hpp"
#include "vehicle/outside/external.hpp"
#include "vehicle/outside/sights.hpp"
#include "vehicle/outside/smoke.hpp"

namespace tess::Design {

namespace {

// Parts are counted by the triangles that they are drawn with from nearby: what else they cost, at the
// start, in a step or when a round strikes, grows along. With the vehicle's own 35,000 the most are five
// times those of the costliest sample. Lists that are short anyway, such as guns and modules, don't count.
constexpr double MOST = 150'000;
constexpr double ALONE = 1000;  // for whatever sways, and can't be drawn together with the rest

// The groups index both `NAMES` and the sums, so the names must stand in this order. GROUPS comes
// last and gives their number.
enum Group { SMOKE, SIGHTS, RANGEFINDERS, EXHAUSTS, DECOR, TILES, MODULES, PANELS, HATCHES, FACES, GROUPS };
struct Name {
  std::string_view page, text;
};
constexpr std::array<Name, GROUPS> NAMES{{{"smoke", "烟雾弹发射器"},
                                          {"sight_optics", "瞄准与夜视装置"},
                                          {"rangefinders", "测距仪"},
                                          {"exhaust", "排气装置"},
                                          {"accessories", "车辆装饰"},
                                          {ERA::PAGE, "爆炸反应装甲"},
                                          {"composite", "复合装甲"},
                                          {"skirts", "裙甲与格栅"},
                                          {"hatches", "舱门与指挥塔"},
                                          {"hull", "自由结构的装甲面"}}};

class Tally {
 public:
  explicit Tally(const Dict& design) {
    for (const Dict& part : records(design, "accessories")) add_accessory(part);
    for (const Dict& part : records(design, "armor")) add_armor(part);
    add(HATCHES, 300, design.array("hatches").size());
    add_faces(design.dict("hull"));
    for (const Dict& turret : records(design, "turrets")) add_faces(turret);
  }

  double all() const {
    double sum = 0;
    for (const Sum& group : sums_) sum += group.triangles;
    return sum;
  }

  // Chosen by triangles, not by pieces: 10 modules at 1200 outweigh 30 hatches at 300, so the
  // modules are named. On a tie the earlier group wins.
  Issue complaint() const {
    const auto most = std::ranges::max_element(sums_, {}, &Sum::triangles);
    const Name& name = NAMES[std::size_t(most - sums_.begin())];
    return {
        .page = std::string(name.page),
        .text = Text::format("整车部件过多，无法试车和出战。请先减少%s（%d 件）。", name.text, most->parts)};
  }

 private:
  struct Sum {
    double triangles = 0;
    std::size_t parts = 0;
  };

  // `triangles` is the cost of one part: 4 hatches at 300 add 1200 triangles and 4 parts.
  void add(Group group, double triangles, std::size_t parts = 1) {
    sums_[group].triangles += triangles * double(parts);
    sums_[group].parts += parts;
  }

  // The tests go from special to general, and a kind that none of them knows is counted as a
  // rangefinder. A launcher costs more with each tube: 6 give 300 + 720 = 1020.
  void add_accessory(const Dict& part) {
    const std::string kind = part.text("type");
    if (kind == Smoke::KIND) return add(SMOKE, 300 + 120 * part.dict("smoke").real("count"));
    if (Sights::contains(kind)) return add(SIGHTS, 750);
    if (Addons::is_exhaust(kind)) return add(EXHAUSTS, 400);
    if (!Decor::has(kind)) return add(RANGEFINDERS, 350);
    const bool leafy = Decor::GROUPS[std::size_t(Decor::group(kind))] == "camouflage";
    add(DECOR, Decor::flexible(kind) ? ALONE : leafy ? 1000 : 600);
  }

  void add_armor(const Dict& part) {
    constexpr PerKind<ERA::Layout, double> TILE({50, 250, 700, 700, 80});
    if (part.has("era")) return add(TILES, TILE[ERA::layout(part)]);
    if (part.has("composite")) return add(MODULES, 1200);
    // Plain plates add nothing to the sum.
    if (!part.has("external")) return;
    constexpr int WOVEN = 1;
    const int kind = External::kind(part);
    // Long rubber skirts don't count as swaying and go on to the cheaper cases.
    const bool sways = External::PROFILES[std::size_t(kind)].rubber && !External::is_long(kind);
    add(PANELS, sways ? ALONE : kind == WOVEN ? 900 : External::is_grille(kind) ? 500 : 400);
  }

  void add_faces(const Dict& structure) {
    // Each face counts as two triangles. A structure without a mesh adds nothing.
    add(FACES, 2, structure.dict("engineering").dict("mesh").array("faces").size());
  }

  std::array<Sum, GROUPS> sums_;
};

}  // namespace

double burden(const Dict& design) {
  return Tally(design).all() / MOST;
}

std::optional<Issue> overload(const Dict& design) {
  const Tally tally(design);
  // A sum of exactly the limit, where burden() gives 1, still passes.
  if (tally.all() <= MOST) return {};
  return tally.complaint();
}

}  // namespace tess::Design
