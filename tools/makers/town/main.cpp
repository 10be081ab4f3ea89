// Makes the border town and the shattered frontline: make_town plan | models | finishes |
// front_plan | front_models | front_ground …

#include "kit/families.hpp"
#include "town/front.hpp"

int main(int count, char** names) {
  using namespace tess;
  make_families(count, names,
                {{"plan", Town::make_plan},
                 {"models", Town::make_models},
                 {"finishes", Town::make_finishes},
                 {"front_plan", Front::make_plan},
                 {"front_models", Front::make_models},
                 {"front_ground", Front::make_ground}});
}
