// Makes open country: make_field FAMILY …

#include "field/field.hpp"
#include "kit/families.hpp"

// Hands the command line to make_families, with a table that pairs each family's name with its
// maker.
int main(int count, char** names) {
  tess::make_families(count, names,
                      {{"ground", tess::make_ground},
                       {"clouds", tess::make_clouds},
                       {"foliage", tess::make_foliage},
                       {"plants", tess::make_plants}});
}
