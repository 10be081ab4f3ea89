/*
 * Copies the graphics choices and preferences in force, compares the copy with them and writes it
 * back. Values set elsewhere are taken from `Preferences::live` each time.
 */
#include "ui/shell/settings_draft.hpp"

#include "settings/compatibility.hpp"

namespace tess {

namespace {

int preferred_renderer() {
  TessmarkStability* stability = Compatibility::bridge();
  return stability ? stability->renderer_preference() : 0;
}

}  // namespace

SettingsDraft::SettingsDraft()
    : tier(Graphics::tier),
      custom(Graphics::custom),
      renderer(preferred_renderer()),
      values(Preferences::live) {}

void SettingsDraft::choose(Graphics::Tier wanted) {
  // Only an untouched profile is dropped on leaving CUSTOM, and only if no own profile is in
  // force.
  if (wanted == Graphics::CUSTOM && custom.empty())
    custom = begun_ = Graphics::profile_from({}, tier);
  else if (wanted != Graphics::CUSTOM && custom == begun_ && Graphics::custom.empty())
    custom = {};
  tier = wanted;
}

bool SettingsDraft::changed() const {
  // The renderer counts as a change here, although `put_in_force` does not write it.
  return tier != Graphics::tier || custom != Graphics::custom || renderer != preferred_renderer() ||
         whole() != Preferences::live;
}

void SettingsDraft::put_in_force() const {
  Graphics::tier = tier;
  Graphics::custom = custom;
  Preferences::live = whole();
}

// What is set elsewhere may change while the settings are open, and is never the draft's to undo.
Preferences SettingsDraft::whole() const {
  Preferences all = values;
  // Assigns the base part alone; the draft's other values stay.
  static_cast<SetElsewhere&>(all) = Preferences::live;
  return all;
}

}  // namespace tess
