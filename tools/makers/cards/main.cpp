// Photographs models: make_cards FAMILY …, or any models and pictures on one sheet:
//
//   make_cards sheet out.png COLUMNS assets/decorations/classic/*.glb

#include "cards/cards.hpp"
#include "engine/core/text.hpp"
#include "kit/families.hpp"

int main(int count, char** values) {
  using namespace tess;
  const std::vector<std::string> names(values + 1, values + count);
  // At least one model has to follow the file name and the column count; a shorter `sheet` command
  // falls through to make_families() and is treated like a family name.
  if (names.size() > 3 && names[0] == "sheet") {
    // Column text that is not a whole number counts as 4. Everything from names[3] on goes onto
    // the sheet in the order given.
    make_sheet(names[1], int(Text::to_whole(names[2]).value_or(4)), {names.begin() + 3, names.end()});
    return 0;
  }
  make_families(count, values,
                {{"decorations", make_decoration_cards},
                 {"wheels", make_wheel_cards},
                 {"tires", make_tire_cards},
                 {"sights", make_sight_cards},
                 {"plates", make_plate_cards},
                 {"powertrain", make_powertrain_cards},
                 {"exhausts", make_exhaust_cards},
                 {"reactive", make_reactive_cards},
                 {"roof_fittings", make_roof_fitting_cards},
                 {"interior", make_interior_cards},
                 {"liveries", make_livery_cards},
                 {"vehicles", make_vehicle_pictures},
                 {"workshop", make_workshop_cards}});
}
