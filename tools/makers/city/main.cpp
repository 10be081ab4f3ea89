// Makes the Greybay district: make_city plan | models | pictures …

#include "city/city.hpp"
#include "kit/families.hpp"

int main(int count, char** names) {
  using namespace tess;
  make_families(
      count, names,
      {{"plan", City::make_plan}, {"models", City::make_models}, {"pictures", City::make_pictures}});
}
