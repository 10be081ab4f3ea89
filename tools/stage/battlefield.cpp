// The maps that one fights on, without anybody there: from the places that matter, in any
// weather: `--subject market:dusk:rain`. With "vehicles" three of them stand 30, 70 and 140 m
// ahead. The key Right goes to the next place, Up to the next time of day, Down to the next
// weather, so that one run takes many pictures. Any other place:
// `--subject 12,-40,2.4,30,-20,1` looks from (x, z) and 2.4 m above the ground to there.

#include "world/battlefield.hpp"

#include "combat/headlights.hpp"
#include "engine/core/text.hpp"
#include "engine/render/camera.hpp"
#include "maps/battle_maps.hpp"
#include "maps/map_scenes.hpp"
#include "pages.hpp"
#include "settings/graphics.hpp"
#include "showroom/find_design.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/model/paint/shell_light.hpp"
#include "world/weather.hpp"

namespace tess {

namespace {

// Shows one map through a camera that goes round a list of named views. show() loads the map and
// gives it to a Visitor, which reads the subject once, sets up camera, weather and perhaps
// vehicles, and from then on answers the keys. Where the camera stands follows from one index into
// the views, and look() must be called after each change of it. Both ends of a view are measured
// from the ground beneath them, so they follow the terrain.
struct View {
  const char* name;
  Vec2 from;
  double height;  // m above the ground
  Vec2 to;
  double up, fov;  // m above the ground there; degrees
};
using Views = std::vector<View>;

// The first view is shown when the subject names no place, and the key Right follows the order of
// the table. "sight" looks from the same spot as "west", but through 9 degrees instead of 62.
const Views TOWN{
    {"west", {-104, 9}, 2.4, {-10, 20}, 8, 62},     {"street", {-70, 3.4}, 2.3, {-12, 15}, 7, 62},
    {"market", {-14, -4}, 2.3, {14, 8}, 3, 68},     {"church", {16, -8}, 2.3, {-12, 26}, 7, 62},
    {"lane", {-18, -52}, 2.3, {-18, 0}, 4, 62},     {"east", {104, -9}, 2.4, {10, -8}, 6, 62},
    {"fields", {-30, -92}, 2.2, {-60, -40}, 3, 62}, {"brook", {20, 96}, 2.2, {-60, 104}, 1, 62},
    {"above", {-92, 118}, 62, {0, 0}, 0, 58},       {"map", {0, 0.1}, 250, {0, 0}, 0, 56},
    {"sight", {-104, 9}, 2.4, {20, -2}, 3, 9},      {"gardens", {-26, 35}, 2.0, {16, 40}, 4, 66},
};

// Goes from place to place.
class Visitor : public Node {
 public:
  Visitor(Battlefield& map, const Views& views) : Node("Visitor"), map_(map), views_(views) {}

 private:
  void ready() override {
    auto kind = WeatherKind::CLEAR;
    auto time = TimeOfDay::NOON;
    // Words may come in any order and one that fits nothing is passed over; of two places the
    // later wins.
    for (const auto& word : Text::split(wish.subject, ":")) {
      if (const auto at = std::ranges::find(views_, word, &View::name); at != views_.end())
        view_ = std::size_t(at - views_.begin());
      // The position in the list of keys is taken as the enum's value, so both must keep the same
      // order. The times below work alike.
      if (const auto at = std::ranges::find(WEATHER_KEYS, word); at != WEATHER_KEYS.end())
        kind = WeatherKind(at - WEATHER_KEYS.begin());
      if (const auto at = std::ranges::find(TIME_KEYS, word); at != TIME_KEYS.end())
        time = TimeOfDay(at - TIME_KEYS.begin());
      // Six numbers add a view without a name at the end, and one that can't be read counts as 0.
      // In the town, with 12 views, it gets index 12, and Right then goes on to 0.
      if (const auto numbers = Text::split(word, ","); numbers.size() == 6) {
        const auto number = [&](int i) { return Text::to_real(numbers[i]).value_or(0); };
        views_.push_back({"", {number(0), number(1)}, number(2), {number(3), number(4)}, number(5), 62});
        view_ = views_.size() - 1;
      }
    }
    camera_ = &map_.add<Camera>("Camera");
    // Aimed before the rest, because line_up() takes its directions from where the camera looks.
    look();
    weather_ = &add<Weather>("Weather");
    weather_->set_conditions(kind, time);
    weather_->configure(map_, *camera_);
    // Looked for only now, not in the loop above, since the vehicles need the camera's pose and
    // their headlights ask the weather.
    if (wish.subject.find("vehicles") != std::string::npos) line_up();
  }

  void late_input(InputEvent& event) override {
    // Both are read first, as set_conditions() takes the pair and one key changes only one of
    // them.
    const int kind = int(weather_->weather()), time = int(weather_->moment());
    if (event.struck(KeyCode::RIGHT)) {
      view_ = (view_ + 1) % views_.size();
      look();
    } else if (event.struck(KeyCode::UP)) {
      weather_->set_conditions(WeatherKind(kind), TimeOfDay((time + 1) % 3));
    } else if (event.struck(KeyCode::DOWN)) {
      // Unlike the three times of day, the number of weathers is the map's own, and the count
      // starts again after its last.
      weather_->set_conditions(WeatherKind((kind + 1) % map_.weather_count), TimeOfDay(time));
    }
  }

  void look() {
    const View& view = views_[view_];
    const Vec3 from = map_.on_ground(view.from) + UP * view.height,
               to = map_.on_ground(view.to) + UP * view.up;
    // From above 200 m the view is almost straight down, along UP, which then can't tell how the
    // picture is turned; FORWARD takes its place. This holds for "map" at 250 or 270 m, but not
    // for "above" at 62 to 95 m.
    camera_->set_pose({facing(to - from, view.height > 200 ? FORWARD : UP), from});
    camera_->lens.fov = view.fov;
  }

  void line_up() {
    const auto design = find_design("offensive_tank");
    if (!design) return;
    const Blueprint blueprint = Compiler::compile(*design);
    const Transform& eye = camera_->world();
    const Vec3 ahead = eye.direction(FORWARD), aside = eye.direction(RIGHT);
    // The first number is a share of the distance, the second the distance in metres: -0.07 at 30
    // m is 2.1 m to the left, 0.06 at 70 m is 4.2 m to the right. A vehicle so keeps its place in
    // the picture at any distance.
    for (const Vec2& place : {Vec2(-0.07, 30), Vec2(0.06, 70), Vec2(0.01, 140)}) {
      const Vec3 at = eye.origin + (ahead + aside * place.x) * place.y;
      Vehicle& vehicle = map_.add(Vehicle::prepare(blueprint));
      vehicle.set_frozen(true);
      // Turned back towards the camera and somewhat aside, so that front and flank are seen. The
      // height comes from the ground, not from the line of sight, which may run above or below it.
      vehicle.set_pose(
          {facing(Vec3(-ahead.x, 0, -ahead.z) + 0.8 * aside), map_.on_ground({at.x, at.z}) + UP * 1.1});
      vehicle.plant.set_engine(true, true);
      // The lamps ask anew for the time of day, so they follow the key Up. The lambda holds this
      // Visitor, which must therefore live as long as they ask.
      vehicle.body.shell().add<Headlights>({}, vehicle,
                                           [this] { return weather_->moment() != TimeOfDay::NOON; });
      ShellLight::bake_now(vehicle.body);
    }
  }

  Battlefield& map_;
  // A copy, because ready() may append to it while the tables are const.
  Views views_;
  std::size_t view_ = 0;
  // Camera and weather are null until ready() has run; the camera hangs on the map, the weather on
  // this node.
  Camera* camera_ = nullptr;
  Weather* weather_ = nullptr;
};

void show(Stage& stage, const char* id, const Views& views) {
  Graphics::apply(SceneView::main());
  // Comes before find(), whose result is used unchecked, so the id has to be one of the known
  // maps.
  join_maps();
  const auto scene = Loader::take<MapScene>(BattleMaps::find(id)->scene());
  if (!scene) return;
  auto& map = stage.tree().top().add(scene->make());
  // Added after the map, on whose ground the Visitor places its camera.
  stage.tree().top().add(std::make_unique<Visitor>(map, views));
}

// "map" and "above" look at (0, -20) here, not at the origin as in the other tables.
const Views RANGE{
    {"start", {0, 52}, 2.6, {2, -40}, 2, 62},   {"yard", {-4, 34}, 2.4, {44, 16}, 3, 62},
    {"targets", {2, -8}, 2.4, {0, -60}, 2, 62}, {"ramp", {-48, 0}, 2.6, {-20, -18}, 2, 62},
    {"lab", {14, -12}, 2.4, {44, -44}, 3, 66},  {"north", {8, -124}, 2.4, {0, -20}, 3, 62},
    {"west", {-104, 20}, 2.4, {0, -20}, 4, 62}, {"south", {-8, 92}, 2.4, {0, 0}, 3, 62},
    {"sight", {0, 52}, 2.6, {-4, -60}, 1.5, 9}, {"above", {-96, 108}, 62, {0, -20}, 0, 58},
    {"map", {0, -19.9}, 250, {0, -20}, 0, 56},
};

const Page RANGE_PAGE{"ground",
                      "the proving ground; --subject start, yard, targets, ramp, lab, north, west, south, "
                      "sight, above, map, with weather and time: yard:dusk",
                      [](Stage& stage) { show(stage, "range", RANGE); }};

// The names must match those in the page's text below, which is written by hand; so it is with
// each table.
const Views CITY{
    {"avenue", {-2, -100}, 2.4, {0, 0}, 5, 62},    {"crossing", {-13, -5}, 2.4, {30, 26}, 5, 68},
    {"square", {44, 38}, 2.3, {14, 10}, 5, 66},    {"shops", {-66, 58}, 2.4, {-66, 0}, 4, 62},
    {"cars", {70, -30}, 2.6, {100, -30}, 2, 66},   {"site", {70, 12}, 2.6, {94, 46}, 6, 66},
    {"corner", {-114, -113}, 2.4, {0, 0}, 6, 66},  {"court", {-37, -45}, 2.2, {-34, -10}, 5, 70},
    {"green", {-13, -13}, 3.4, {-36, -34}, 3, 68}, {"above", {-96, 120}, 95, {0, 0}, 0, 58},
    {"map", {0, 0.1}, 250, {0, 0}, 0, 56},
};

const Page CITY_PAGE{"city",
                     "the Greybay district; --subject avenue, crossing, square, shops, cars, site, corner, "
                     "court, green, above, map, with weather and time: avenue:dusk",
                     [](Stage& stage) { show(stage, "city", CITY); }};

// "map" is higher and wider here: 270 m with 58 degrees spans about 299 m of level ground, against
// 266 m for 250 m with 56 degrees.
const Views FRONT{
    {"north", {0, -130}, 2.4, {4, 0}, 2, 62},       {"middle", {6, -60}, 2.4, {-10, 0}, 1, 62},
    {"wood", {-76, -84}, 2.4, {-80, 0}, 2, 62},     {"rise", {30, -44}, 2.6, {60, -14}, 6, 62},
    {"ruins", {74, 30}, 2.4, {60, -18}, 6, 62},     {"wreck", {14, 52}, 2.4, {28, 43}, 1.5, 62},
    {"trench", {-51, -84}, 2.4, {-40, -40}, 0, 66}, {"pond", {8, -14}, 2.4, {32, -27}, 1, 66},
    {"above", {-100, 150}, 70, {0, 0}, 0, 58},      {"map", {0, 0.1}, 270, {0, 0}, 0, 58},
};

const Page FRONT_PAGE{
    "frontline",
    "the shattered frontline; --subject north, middle, wood, rise, ruins, wreck, trench, pond, above, map, "
    "with weather and time: rise:overcast",
    [](Stage& stage) { show(stage, "frontline", FRONT); }};

const Page TOWN_PAGE{"town",
                     "the border town; --subject west, street, market, church, lane, east, fields, brook, "
                     "above, map, sight, gardens, with weather and time: market:dusk:rain",
                     [](Stage& stage) { show(stage, "town", TOWN); }};

}  // namespace

}  // namespace tess
