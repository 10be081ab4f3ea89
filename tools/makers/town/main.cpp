// Makes the border town: make_town plan | models | finishes …

#include "kit/families.hpp"
#include "town/town.hpp"

int main(int count, char** names) {
  using namespace tess;
  make_families(
      count, names,
      {{"plan", Town::make_plan}, {"models", Town::make_models}, {"finishes", Town::make_finishes}});
}
