// Draws the pictures of the game that show no model: make_pictures FAMILY …

#include "kit/families.hpp"
#include "pictures/pictures.hpp"

int main(int count, char** names) {
  tess::make_families(count, names,
                      {{"finishes", tess::make_finishes},
                       {"camouflage", tess::make_camouflage},
                       {"brand", tess::make_brand}});
}
