/*
 * Reads the lines and the cast of one language from its JSON file and hands out the lines of an
 * event. Reading is lenient: a bad line or an unknown role is left out and the rest is kept.
 */
#include "audio/crew_pack.hpp"

#include <algorithm>

#include "audio/crew_voice.hpp"
#include "engine/core/files.hpp"
#include "engine/core/json.hpp"

namespace tess {

namespace {

std::optional<CrewLine> line_from(const Dict& record) {
  CrewLine line{.id = record.text("id"), .actor = record.text("actor")};
  const std::int64_t mood = record.whole("mood", 0);
  // A line without a mood reads as 0, below CALM = 1, and is dropped here. The range check must
  // come before the cast to Mood.
  if (line.id.empty() || line.actor.empty() || mood < int(Mood::CALM) || mood > int(Mood::CRITICAL))
    return {};
  line.mood = Mood(mood);
  line.explicit_words = record.flag("explicit");
  line.ammo = record.text("ammo");
  line.from_outside = record.flag("external");
  line.over_radio = record.flag("radio");
  line.by_anybody = record.flag("any");
  return line;
}

}  // namespace

CrewPack CrewPack::read(const std::string& language) {
  const Dict file = Json::load(Files::data(CrewVoice::ROOT + language + "/lines.json")).content.dict();
  CrewPack pack;
  for (const Dict::Entry& event : file.dict("events")) {
    std::vector<CrewLine>& lines = pack.events[event.key.written()];
    for (const Value& value : event.value.array())
      if (std::optional<CrewLine> line = line_from(value.dict())) lines.push_back(std::move(*line));
  }
  for (const Dict::Entry& actor : file.dict("cast")) {
    pack.cast.push_back({actor.key.written(), {}});
    for (const Value& role : actor.value.array()) {
      // A role's place in Staffing::ROLES is its Duty value, so both must keep the same order.
      const auto known = std::ranges::find(Staffing::ROLES, role.text());
      if (known != Staffing::ROLES.end())
        pack.cast.back().roles.push_back(Duty(known - Staffing::ROLES.begin()));
    }
  }
  pack.preview.id = file.text("preview");
  return pack;
}

const std::vector<CrewLine>& CrewPack::lines(const CrewEvent& event) const {
  // Static, because the caller receives a reference that must outlive this call.
  static const std::vector<CrewLine> none;
  const auto found = events.find(event.name);
  return found == events.end() ? none : found->second;
}

}  // namespace tess
