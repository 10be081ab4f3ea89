// The range, with a sample vehicle: `--subject` is its file stem. Words after colons change
// it: a kind of gun sight (offensive_tank:opt02), a number of axles with tyres
// (security_tank_a:4), another map (town), the weather (rain, storm, overcast, fog) or the
// time of day (dusk, night), lets another vehicle stand before it (company), or puts it onto a standard
// surface (bumps, slope10 …) with the forces in view.

#include "engine/core/text.hpp"
#include "maps/battle_maps.hpp"
#include "maps/map_scenes.hpp"
#include "pages.hpp"
#include "range/driving_course.hpp"
#include "range/test_range.hpp"
#include "showroom/find_design.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/compiler/storage.hpp"
#include "vehicle/outside/sights.hpp"
#include "vehicle/running/road_layout.hpp"

namespace tess {

namespace {

void change_sights(const Dict& design, std::string_view kind) {
  for (const Value& value : design.array("accessories")) {
    Dict part = value.dict();
    if (Sights::contains(part.text("type"))) part.set("type", std::string(kind));
  }
}

void put_on_wheels(Dict design, int axles) {
  design.set("road", RoadLayout::quick(design.dict("hull"), std::clamp(axles, 2, 4)));
  for (const char* key : {"wheels", "tracks", "suspension"}) design.set(key, Design::blank()[key]);
}

template <class Keys>
int number_of(const Keys& keys, std::string_view word) {
  return int(std::ranges::find(keys, word) - keys.begin());
}

const Page RANGE{"range", "the test range; --subject offensive_tank:town:storm:dusk", [](Stage& stage) {
                   const std::string subject = wish.subject.empty() ? "offensive_tank" : wish.subject;
                   const auto words = Text::split(subject, ":");
                   const auto sample = find_design(words[0]);
                   if (!sample) return;
                   Dict design = *sample;
                   for (const auto& word : words) {
                     if (Sights::contains(word)) change_sights(design, word);
                     if (const auto axles = Text::to_whole(word)) put_on_wheels(design, int(*axles));
                   }
                   join_maps();
                   auto range = std::make_unique<TestRange>();
                   for (const auto& word : words) {
                     const auto* map = BattleMaps::find(word);
                     if (!map) continue;
                     range->map_side = 0;
                     range->map = {map->scene(), Loader::take(map->scene())};
                   }
                   range->blueprint = std::make_shared<Blueprint>(Compiler::compile(design));
                   for (const auto& error : range->blueprint->errors) std::puts(error.c_str());
                   if (!range->blueprint->ready()) return;
                   auto& shown = stage.tree().top().add(std::move(range));
                   if (std::ranges::find(words, "company") != words.end()) {
                     const Transform& own = shown.driven()->world();
                     const Vec3 place = own * Vec3(4, 0, -35);
                     shown.fleet.deploy(*Samples::read(Samples::SAMPLES[0].id), Fleet::Role::TARGET,
                                        {place.x, place.z}, 1);
                   }
                   for (const auto& word : words) {
                     const auto& now = *shown.weather();
                     if (const int kind = number_of(WEATHER_KEYS, word); kind < int(WEATHER_KEYS.size()))
                       shown.change_weather(WeatherKind(kind), now.moment());
                     if (const int time = number_of(TIME_KEYS, word); time < int(TIME_KEYS.size()))
                       shown.change_weather(now.weather(), TimeOfDay(time));
                     const auto& courses = DrivingCourse::CASES;
                     const auto course = std::ranges::find(courses, word, &DrivingCourse::Case::key);
                     if (course == courses.end()) continue;
                     shown.choose_driving_course(int(course - courses.begin()));
                     shown.toggle_driving_probe();
                   }
                 }};

}  // namespace

}  // namespace tess
