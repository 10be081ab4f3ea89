// The crews' voices: speaks every line of assets/audio/crew/<language>/lines.json over the
// vehicle's intercom. A line's `text` stands there only for this.

#include <map>

#include "engine/core/files.hpp"
#include "engine/core/json.hpp"
#include "engine/core/random.hpp"
#include "kit/outputs.hpp"
#include "sounds/filters.hpp"
#include "sounds/sounds.hpp"
#include "sounds/speech.hpp"
#include "sounds/vorbis_file.hpp"

namespace tess {

namespace {

constexpr const char* LANGUAGES[] = {"en", "ru", "de", "ja"};

// Who speaks: the actors of the packs.
const std::map<std::string, Speaker> SPEAKERS = {
    {"hale", {"en+m3", 36, 168}},
    {"orlov", {"ru+m3", 34, 172}},
    {"brandt", {"de+m3", 36, 165}},
    {"mori", {"ja+m3", 38, 170}},
};

constexpr double OPEN = 0.09;      // seconds that the line stays open before and after
constexpr double LOUDNESS = 0.16;  // root of the mean square of the whole
constexpr double LINE_NOISE = 0.006;

void trim(std::vector<double>& speech) {
  const auto heard = [](double sample) { return std::abs(sample) > 0.004; };
  speech.erase(std::find_if(speech.rbegin(), speech.rend(), heard).base(), speech.end());
  speech.erase(speech.begin(), std::find_if(speech.begin(), speech.end(), heard));
}

void set_loudness(std::vector<double>& speech, double loudness) {
  double power = 0;
  for (const double sample : speech) power += sample * sample;
  const double gain = loudness / std::sqrt(power / double(speech.size()));
  for (double& sample : speech) sample *= gain;
}

// A throat microphone, a small amplifier at its limit and a headphone.
std::vector<double> over_intercom(std::vector<double> speech) {
  trim(speech);
  const auto open = std::size_t(OPEN * SPEECH_RATE);
  speech.insert(speech.begin(), open, 0);
  speech.insert(speech.end(), open, 0);
  set_loudness(speech, LOUDNESS);

  Random random(31);
  LowCut low_cuts[] = {{260, SPEECH_RATE}, {260, SPEECH_RATE}};
  HighCut high_cuts[] = {{3400, SPEECH_RATE}, {3400, SPEECH_RATE}, {4200, SPEECH_RATE}, {4200, SPEECH_RATE}};
  for (double& sample : speech) {
    for (auto& cut : low_cuts) sample = cut(sample);
    sample = std::tanh(2.6 * sample) + random.real(-1, 1) * LINE_NOISE * 2;
    for (auto& cut : high_cuts) sample = cut(sample);
  }
  set_loudness(speech, LOUDNESS);
  for (std::size_t i = 0; i < open / 3; ++i) {
    speech[i] *= double(i) / double(open / 3);
    speech[speech.size() - 1 - i] *= double(i) / double(open / 3);
  }
  return speech;
}

}  // namespace

void make_voices() {
  for (const std::string language : LANGUAGES) {
    const std::string folder = "assets/audio/crew/" + language + "/";
    const Dict events = Json::load(Files::data(folder + "lines.json")).content.dict().dict("events");
    if (events.empty()) give_up("no lines for " + language);
    for (const auto& event : events) {
      for (const Dict& line : event.value.array().records()) {
        const auto speaker = SPEAKERS.find(line.text("actor"));
        if (speaker == SPEAKERS.end()) give_up("no speaker " + line.text("actor"));
        const auto speech = over_intercom(speak(line.text("text"), speaker->second));
        save_output(folder + line.text("id") + ".ogg", vorbis_file({speech}, SPEECH_RATE));
      }
    }
  }
}

}  // namespace tess
