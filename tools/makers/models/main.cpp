// Builds the models of the game: make_models FAMILY …

#include "kit/families.hpp"
#include "models/models.hpp"

// Passes the command line to make_families together with a table that pairs a family name with the
// function that builds it. A new family needs a row here and its declaration in models.hpp;
// reaching the end of main returns 0.
int main(int count, char** names) {
  tess::make_families(count, names,
                      {{"decorations", tess::make_decorations},
                       {"links", tess::make_links},
                       {"wheels", tess::make_wheels},
                       {"sights", tess::make_sights},
                       {"ammunition", tess::make_ammunition},
                       {"guns", tess::make_guns},
                       {"powertrain", tess::make_powertrain},
                       {"exhausts", tess::make_exhausts},
                       {"reactive", tess::make_reactive_boxes},
                       {"plates", tess::make_plates},
                       {"roof_fittings", tess::make_roof_fittings}});
}
