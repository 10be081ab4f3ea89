#include "workshop/pages/join_forms.hpp"

#include "workshop/editor/form.hpp"
#include "workshop/pages/hull_form.hpp"
#include "workshop/pages/protection/protection_form.hpp"
#include "workshop/pages/reactive/reactive_form.hpp"

namespace tess {

void join_forms() {
  if (!Forms::entries.empty()) return;
  Forms::join<HullForm>({"hull"});
  Forms::join<ProtectionForm>({"skirts", "grille", "long_skirts"});
  Forms::join<ReactiveForm>({"reactive_armor"});
}

}  // namespace tess
