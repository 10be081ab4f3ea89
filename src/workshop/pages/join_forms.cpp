#include "workshop/pages/join_forms.hpp"

#include "workshop/editor/form.hpp"
#include "workshop/pages/hull_form.hpp"
#include "workshop/pages/running/running_form.hpp"

namespace tess {

void join_forms() {
  if (!Forms::entries.empty()) return;
  Forms::join<HullForm>({"hull"});
  Forms::join<RunningForm>({"running"});
}

}  // namespace tess
