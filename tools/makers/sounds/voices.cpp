// The crews' voices: speaks every line of assets/audio/crew/<language>/lines.json over the
// vehicle's intercom, or over the radio. A line's `text` stands there only for this.

#include <map>

#include "engine/core/files.hpp"
#include "engine/core/json.hpp"
#include "engine/core/random.hpp"
#include "kit/outputs.hpp"
#include "sounds/filters.hpp"
#include "sounds/loudness.hpp"
#include "sounds/sounds.hpp"
#include "sounds/speech.hpp"
#include "sounds/vorbis_file.hpp"

namespace tess {

namespace {

// Who speaks: the actors of the packs, by their places in the vehicle.
struct Timbre {
  const char* variant;
  int pitch, pace;
};
constexpr Timbre COMMANDER = {"m3", 34, 170}, GUNNER = {"m1", 70, 184}, DRIVER = {"m5", 32, 176},
                 LOADER = {"m7", 28, 190}, RADIO_OPERATOR = {"m2", 62, 178}, HEADQUARTERS = {"m4", 12, 166};
const std::map<std::string, Timbre> ACTORS = {
    {"hale", COMMANDER},        {"orlov", COMMANDER},      {"brandt", COMMANDER},
    {"mori", COMMANDER},        {"reyes", GUNNER},         {"savin", GUNNER},
    {"keller", GUNNER},         {"sakai", GUNNER},         {"cole", DRIVER},
    {"gromov", DRIVER},         {"voss", DRIVER},          {"tanabe", DRIVER},
    {"bishop", LOADER},         {"belov", LOADER},         {"lenz", LOADER},
    {"endo", LOADER},           {"finch", RADIO_OPERATOR}, {"zimin", RADIO_OPERATOR},
    {"maurer", RADIO_OPERATOR}, {"kubo", RADIO_OPERATOR},  {"control", HEADQUARTERS},
    {"dispatch", HEADQUARTERS}, {"leitung", HEADQUARTERS}, {"honbu", HEADQUARTERS}};

constexpr double LOUDNESS = -17;
constexpr double HIGHEST = 0.9;

// People in danger speak higher and faster.
std::vector<double> speech_of(const Dict& line, const std::string& language) {
  const auto actor = ACTORS.find(line.text("actor"));
  if (actor == ACTORS.end()) give_up("no speaker " + line.text("actor"));
  const auto& [variant, pitch, pace] = actor->second;
  const int fear = int(line.whole("mood", 1)) - 2;
  const std::string voice = language + "+" + variant;
  return speak(
      line.text("text"),
      {.voice = voice.c_str(), .pitch = pitch + 5 * fear, .pace = pace + 9 * fear, .range = 52 + 12 * fear});
}

// Nobody in a tank waits between two sentences.
std::vector<double> without_pauses(const std::vector<double>& speech) {
  constexpr double UNHEARD = 0.004, LONGEST = 0.13;  // s
  std::vector<double> tight;
  std::size_t silent = 0;
  for (const double sample : speech) {
    silent = std::abs(sample) < UNHEARD ? silent + 1 : 0;
    if (silent < LONGEST * SPEECH_RATE && !(tight.empty() && silent)) tight.push_back(sample);
  }
  while (!tight.empty() && std::abs(tight.back()) < UNHEARD) tight.pop_back();
  return tight;
}

// Words are understood between one and four kilohertz, and quiet syllables as well as loud ones.
void make_clear(std::vector<double>& speech) {
  constexpr double LIFT_HZ = 2300, LIFT = 1.24, Q = 0.8;  // +7 dB
  constexpr double UP = 0.005, DOWN = 0.1, LOWEST = 0.1;  // s, s, share of the loudest
  Band words(LIFT_HZ, SPEECH_RATE, Q);
  for (double& sample : speech) sample += LIFT * words(sample);

  const double rise = 1 - std::exp(-1 / (UP * SPEECH_RATE)), fall = 1 - std::exp(-1 / (DOWN * SPEECH_RATE));
  std::vector<double> levels;
  double level = 0, loudest = 0;
  for (const double sample : speech) {
    const double now = std::abs(sample);
    level += (now - level) * (now > level ? rise : fall);
    levels.push_back(level);
    loudest = std::max(loudest, level);
  }
  for (std::size_t i = 0; i < speech.size(); ++i) speech[i] /= std::max(levels[i], LOWEST * loudest);
}

struct Line {
  double low, high;  // Hz that pass
  double drive, hiss;
  double open, close;  // s before and after the words
};
constexpr Line INTERCOM = {280, 3500, 0.8, 0.006, 0.05, 0.06}, RADIO = {420, 2700, 1.6, 0.03, 0.11, 0.16};

// A throat microphone, a small amplifier at its limit and a headphone.
std::vector<double> over(const Line& line, std::vector<double> speech) {
  speech = without_pauses(speech);
  make_clear(speech);
  speech.insert(speech.begin(), std::size_t(line.open * SPEECH_RATE), 0);
  speech.insert(speech.end(), std::size_t(line.close * SPEECH_RATE), 0);

  Random random(31);
  SteepLowCut low(line.low, SPEECH_RATE);
  SteepHighCut high[] = {{line.high, SPEECH_RATE}, {line.high, SPEECH_RATE}};
  LowCut gentle(line.low, SPEECH_RATE);
  const auto click = std::size_t(0.012 * SPEECH_RATE);  // the key that opens and closes the line
  for (std::size_t i = 0; i < speech.size(); ++i) {
    const bool keyed = i < click || i + click >= speech.size();
    const double noise = random.real(-1, 1) * line.hiss * (keyed ? 6 : 1);
    speech[i] = std::tanh(line.drive * gentle(low(speech[i]))) + noise;
    for (auto& cut : high) speech[i] = cut(speech[i]);
  }
  const auto fade = std::size_t(0.004 * SPEECH_RATE);
  for (std::size_t i = 0; i < fade; ++i) {
    speech[i] *= double(i) / double(fade);
    speech[speech.size() - 1 - i] *= double(i) / double(fade);
  }

  double gain = std::pow(10, (LOUDNESS - loudest_moment(speech, SPEECH_RATE)) / 20), peak = 0;
  for (const double sample : speech) peak = std::max(peak, std::abs(sample));
  gain = std::min(gain, HIGHEST / peak);
  for (double& sample : speech) sample *= gain;
  return speech;
}

}  // namespace

void make_voices(const std::string& language) {
  const std::string folder = "assets/audio/crew/" + language + "/";
  const Dict events = Json::load(Files::data(folder + "lines.json")).content.dict().dict("events");
  if (events.empty()) give_up("no lines for " + language);
  for (const auto& event : events) {
    for (const Value& value : event.value.array()) {
      const Dict line = value.dict();
      const bool radio = line.flag("external") || line.flag("radio");
      const auto speech = over(radio ? RADIO : INTERCOM, speech_of(line, language));
      save_output(folder + line.text("id") + ".ogg", vorbis_file({speech}, SPEECH_RATE));
    }
  }
}

}  // namespace tess
