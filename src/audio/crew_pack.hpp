#pragma once

// The lines of one language, as assets/audio/crew/<language>/lines.json lists them. The text
// of a line stands there for whoever makes its clip.

#include <map>
#include <string>
#include <vector>

#include "audio/crew_events.hpp"
#include "engine/core/value.hpp"

namespace tess {

struct CrewLine {
  std::string id;     // of its clip, "<id>.ogg"
  std::string actor;  // who speaks it
  Mood mood = Mood::CALM;
  bool explicit_words = false;
  std::string ammo;           // only about this kind; empty for any
  bool from_outside = false;  // said by somebody in another vehicle
  bool over_radio = false;    // by the crew, but into the radio
  bool by_anybody = false;    // also by those whose duty it isn't
};

struct CrewPack {
  static CrewPack read(const std::string& language);  // empty when there is no sound file of this name

  struct Actor {
    std::string name;
    std::vector<Duty> roles;
  };
  std::map<std::string, std::vector<CrewLine>, std::less<>> events;
  std::vector<Actor> cast;
  CrewLine preview;  // a sample; without an id there is none

  const std::vector<CrewLine>& lines(const CrewEvent& event) const;
};

}  // namespace tess
