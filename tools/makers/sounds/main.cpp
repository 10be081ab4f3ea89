// Makes the sounds of the game: make_sounds FAMILY …

#include "kit/families.hpp"
#include "sounds/sounds.hpp"

// Ties each family name to the function that makes it. Entries take no arguments, so the voices
// are wrapped in lambdas that fix the language. A new family needs its line here before it can be
// asked for by name.
int main(int count, char** names) {
  tess::make_families(count, names,
                      {{"interface", tess::make_interface_sounds},
                       {"ambience", tess::make_ambience},
                       {"guns", tess::make_guns},
                       {"hits", tess::make_hits},
                       {"breakdowns", tess::make_breakdowns},
                       {"running_gear", tess::make_running_gear},
                       {"engines", tess::make_engines},
                       {"weather", tess::make_weather},
                       {"music", tess::make_music},
                       {"voices_en", [] { tess::make_voices("en"); }},
                       {"voices_ru", [] { tess::make_voices("ru"); }},
                       {"voices_de", [] { tess::make_voices("de"); }},
                       {"voices_ja", [] { tess::make_voices("ja"); }}});
}
