// Makes the sounds of the game: make_sounds FAMILY …

#include "kit/families.hpp"
#include "sounds/sounds.hpp"

int main(int count, char** names) {
  tess::make_families(count, names,
                      {{"interface", tess::make_interface_sounds},
                       {"ambience", tess::make_ambience},
                       {"voices", tess::make_voices}});
}
