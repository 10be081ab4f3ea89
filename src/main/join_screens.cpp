// One line for each screen that stands higher up in the house:
//
//   Screens::workshop = make<Workshop>;

#include "battle/deployment.hpp"
#include "main/root.hpp"
#include "maps/map_scenes.hpp"
#include "range/test_range.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/pages/join_forms.hpp"
#include "workshop/hall/showcase.hpp"

namespace tess {

namespace {

template <class T>
std::unique_ptr<T> make() {
  return std::make_unique<T>();
}

}  // namespace

void join_screens() {
  join_maps();
  Screens::deployment = make<Deployment>;
  Screens::range = make<TestRange>;
  join_forms();
  Screens::workshop = make<Workshop>;
  Screens::showcase = make<HallShowcase>;
  Screens::forget_showcase_models = WorkshopSpace::forget_showcase_models;
}

}  // namespace tess
