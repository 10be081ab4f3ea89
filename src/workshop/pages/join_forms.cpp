/*
 * Ties page ids to the forms that edit them, and sets how the analysis mode is made. One form may
 * serve several ids, and then has to tell from the editor's current page which one it is on, as
 * InteriorTools does. An id that is not joined here has no form from this list.
 */
#include "workshop/pages/join_forms.hpp"

#include "workshop/pages/accessory_form.hpp"
#include "workshop/pages/ammo_form.hpp"
#include "workshop/pages/armor_form.hpp"
#include "workshop/pages/composite_form.hpp"
#include "workshop/pages/crew_form.hpp"
#include "workshop/pages/decoration_form.hpp"
#include "workshop/pages/engineering_mode.hpp"
#include "workshop/pages/gun_form.hpp"
#include "workshop/pages/hatch_form.hpp"
#include "workshop/pages/hull_form.hpp"
#include "workshop/pages/interior_tools.hpp"
#include "workshop/pages/livery_form.hpp"
#include "workshop/pages/machine_gun_form.hpp"
#include "workshop/pages/optic_form.hpp"
#include "workshop/pages/power_form.hpp"
#include "workshop/pages/protection/protection_form.hpp"
#include "workshop/pages/reactive/reactive_form.hpp"
#include "workshop/pages/running/running_form.hpp"
#include "workshop/pages/smoke_form.hpp"
#include "workshop/pages/station_forms.hpp"
#include "workshop/pages/turret_form.hpp"

namespace tess {

void join_forms() {
  // Entries that are already there mean the work is done, so a second call adds no duplicates.
  // Anything joined before the first call would also make it skip the whole list.
  if (!Forms::entries.empty()) return;
  Forms::join<HullForm>({"hull"});
  Forms::join<TurretForm>({"turret"});
  Forms::join<OpticForm>({"optics"});
  Forms::join<HatchForm>({"hatches", "cupolas"});
  Forms::join<PowerForm>({"power"});
  Forms::join<ElectricalForm>({"electrical"});
  Forms::join<GunForm>({"gun", "autocannon"});
  Forms::join<MachineGunForm>({"machine_gun"});
  Forms::join<EquipmentForm>({"equipment"});
  Forms::join<AmmoForm>({"ammo"});
  Forms::join<AutoloaderForm>({"autoloaders"});
  Forms::join<SafetyForm>({"safety"});
  Forms::join<StabilizerForm>({"stabilizers"});
  Forms::join<CrewForm>({"crew"});
  Forms::join<ArmorForm>({"base_armor"});
  Forms::join<CompositeForm>({"composite", "add_armor", "spaced_armor", "armor_schemes"});
  Forms::join<LiveryForm>({"vehicle_livery"});
  Forms::join<DecorationForm>({"accessories"});
  Forms::join<SmokeForm>({"smoke"});
  Forms::join<AccessoryForm>({"exhaust", "rangefinders", "sight_optics", "sight_night", "sight_thermal"});
  Forms::join<ProtectionForm>({"skirts", "grille", "long_skirts"});
  Forms::join<ReactiveForm>({"reactive_armor"});
  // These ids must match PAGES in interior_tools.cpp letter for letter; one that differs would be
  // shown as the inspection page.
  Forms::join<InteriorTools>({"interior_regions", "interior_bulkheads", "interior_liners", "interior_view"});
  // Not a form but a factory: each call makes a new EngineeringMode, owned by the caller.
  AnalysisMode::make = [] { return std::make_unique<EngineeringMode>(); };
  Forms::join<RunningForm>({"running"});
}

}  // namespace tess
