#pragma once

// The settings as their page edits them: a copy of what is in force, until the player
// applies it.

#include "settings/graphics.hpp"
#include "settings/preferences.hpp"

namespace tess {

struct SettingsDraft {
  SettingsDraft();  // what is in force

  Graphics::Tier tier;
  Graphics::Profile custom;
  int renderer;  // preferred at the next start, an index into Compatibility::RENDERERS
  Preferences values;

  // An own profile begins with the tier that was chosen before. Left untouched it is nobody's
  // choice and goes again.
  void choose(Graphics::Tier wanted);

  bool changed() const;       // something differs from what is in force
  void put_in_force() const;  // all but the renderer, which the device keeps

 private:
  Preferences whole() const;

  Graphics::Profile begun_;  // the own profile as it began
};

}  // namespace tess
