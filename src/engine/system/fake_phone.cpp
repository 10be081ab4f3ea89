/*
 * Plays a phone in a debug build from a JSON script. from_arguments() chooses the script and makes
 * SDL report the mouse as a finger; the constructor then turns on features, shapes the window and
 * adds a service node for each plugin the script has a key for. These nodes keep the script as
 * their changeable state and answer through signals, either after a fixed delay or from a
 * Timetable that their frame() moves on. from_arguments() has to run before Events is constructed,
 * which reads the hint only once.
 */
#include "engine/system/fake_phone.hpp"

#include <SDL_hints.h>

#include "engine/core/files.hpp"
#include "engine/core/json.hpp"
#include "engine/core/log.hpp"
#include "engine/core/text.hpp"
#include "engine/scene/timer.hpp"
#include "engine/system/window.hpp"

namespace tess {

namespace {

constexpr double MOST_PIXELS = 8192;    // along a side of its screen
constexpr double ANSWER_SECONDS = 0.3;  // that a player needs in the system's dialogs

constexpr const char* PHONE = R"({
  "features": ["android", "mobile"],
  "size": [1600, 720],
  "safe_area": [60, 0, 1540, 720],
  "cutouts": [[0, 320, 60, 400]],
  "android": {},
  "stability": {"device": {
    "model": "Test Phone", "soc": "TP-1", "android": "13", "api": 33, "abis": "arm64-v8a", "cores": 8,
    "total_mib": 7800, "avail_mib": 3900, "low_ram": false, "low_memory": false, "thermal": 0,
    "vulkan": "1.1", "gles": "3.2"}},
  "share": {}
})";

// Merged into the script above for "--phone store". Each login is a list of rows of seconds and
// code: here stages 10, 20 and 30 come after 0.3, 0.8 and 1.4 seconds, then result 500 after 2.
constexpr const char* STORE = R"({
  "features": ["android", "mobile", "tessmark_store"],
  "store": {"logins": [[[0.3, 10], [0.8, 20], [1.4, 30], [2, 500]]]}
})";

Rect rect(const Array& edges) {
  return {{edges.real(0), edges.real(1)}, {edges.real(2), edges.real(3)}};
}

template <class Fake>
void add_plugin(SceneTree& tree, const Dict& script, const char* key) {
  // Only the presence of the key counts, so an empty object is enough to add the plugin.
  if (script.has(key)) tree.add_service<Fake>(Fake::NAME, script.dict(key));
}

// Plays the notices of the script.
class FakeSystem : public Node {
 public:
  explicit FakeSystem(const Array& notices) {
    // The script has to run on while the tree is paused, or a later "resume" would not come.
    set_mode(Mode::ALWAYS);
    notices_.start(notices);
  }

 private:
  void frame(double seconds) override {
    static const std::pair<const char*, Notice> NAMES[] = {
        {"pause", Notice::APP_PAUSED},   {"resume", Notice::APP_RESUMED}, {"back", Notice::BACK},
        {"focus", Notice::FOCUS_GAINED}, {"blur", Notice::FOCUS_LOST},
    };
    // Names that are not in the table are passed over without a message.
    for (const Value& notice : notices_.due(seconds)) {
      for (const auto& [name, kind] : NAMES)
        if (notice == Value(name)) tree()->notify(kind);
    }
  }
  Timetable notices_;
};

}  // namespace

// Drops what was left of an earlier run and starts the clock at 0 again. The rows keep the order
// they are given in.
void Timetable::start(const Array& entries) {
  entries_.clear();
  time_ = 0;
  for (const Value& entry : entries) {
    const Array row = entry.array();
    entries_.push_back({row.real(0), row[1]});
  }
}

std::vector<Value> Timetable::due(double seconds) {
  time_ += seconds;
  std::vector<Value> found;
  // Only the front row is looked at, so rows must be sorted by time; an early one behind a late
  // one waits for it. A long frame can release several: with rows at 0.3 and 0.8, one of 1 second
  // returns both, in order.
  while (!entries_.empty() && entries_.front().at <= time_) {
    found.push_back(entries_.front().what);
    entries_.erase(entries_.begin());
  }
  return found;
}

// ---- Android itself

FakeAndroid::FakeAndroid(const Dict& given) : script(given) {}

// ---- Stability

FakeStability::FakeStability(const Dict& given) : script(given) {
  set_mode(Mode::ALWAYS);
  Array moments;
  // The script lists bare times; the timetable needs a value beside each, which frame() ignores.
  for (const Value& moment : given.array("memory_pressure")) moments.push(Array{moment, true});
  pressure_.start(moments);
}

void FakeStability::frame(double seconds) {
  for ([[maybe_unused]] const Value& moment : pressure_.due(seconds)) memory_pressure.emit();
}

std::string FakeStability::device_capabilities() {
  return Json::write(script.dict("device")).value_or("{}");
}

void FakeStability::startup_stage(const std::string& phase, const std::string& renderer, bool usable) {
  // Phase "boot" with renderer "gles" gives "boot · gles ✓" when usable; without a renderer and
  // not usable, just "boot".
  stages.push_back(phase + (renderer.empty() ? "" : " · " + renderer) + (usable ? " ✓" : ""));
}

std::string FakeStability::startup_report() {
  return Text::join(stages, "\n");
}

bool FakeStability::set_renderer_preference(int index) {
  // Plays a phone that refuses the write; the value in the script then stays as it was.
  if (script.flag("read_only")) return false;
  script.set("renderer_preference", index);
  return true;
}

// ---- Share

FakeShare::FakeShare(const Dict& given) : script(given) {
  set_mode(Mode::ALWAYS);
}

// The game deletes what it is given once it has read it.
std::string FakeShare::local_copy(const std::string& path) {
  // Keeps only the file name. Without a slash rfind() gives npos, and adding 1 wraps to 0, so the
  // whole path is taken.
  const std::string copy = Files::user("phone/received/" + path.substr(path.rfind('/') + 1));
  return !path.empty() && Files::copy(path, copy) == FileError::NONE ? copy : "";
}

void FakeShare::open_blueprint() {
  after(ANSWER_SECONDS, this, [this] {
    // Read when the delay is over, not when the dialog was asked for, so a script changed in
    // between counts.
    const std::string wanted = script.text("open");
    const std::string copy = local_copy(wanted);
    blueprint_opened.emit(copy, copy.empty() ? script.text("open_error", "没有选择文件。") : "");
  });
}

void FakeShare::save_blueprint(const std::string& path, const std::string& name, const std::string&) {
  hand_out(path, name, "phone/saved/", "文件已保存。");
}

void FakeShare::share_blueprint(const std::string& path, const std::string& name, const std::string&) {
  hand_out(path, name, "phone/shared/", "文件已交给其他应用。");
}

void FakeShare::hand_out(const std::string& path, const std::string& name, const char* folder,
                         const char* done) {
  // The strings are captured as copies because the caller's are gone when the timer fires. folder
  // and done are kept as bare pointers, so they must be literals or live as long.
  after(ANSWER_SECONDS, this, [=, this] {
    const bool copied = Files::copy(path, Files::user(folder + name)) == FileError::NONE;
    blueprint_saved.emit(copied ? done : "无法保存文件。");
  });
}

std::string FakeShare::received_blueprint() {
  const std::string wanted = script.text("received");
  // The copy is made at the first call only: its path is remembered and "received" removed. Later
  // calls return the same path until the game deletes the file, then an empty text. A failed copy
  // is not tried again.
  if (!wanted.empty()) script.set("received_copy", local_copy(wanted));
  script.remove("received");
  const std::string copy = script.text("received_copy");
  return Files::exists(copy) ? copy : "";
}

// ---- Store

FakeStore::FakeStore(const Dict& given) : script(given) {
  set_mode(Mode::ALWAYS);
}

// Each login plays its own list of answers, the last list again and again.
void FakeStore::authenticate(bool) {
  const Array lists = script.array("logins");
  // With three lists, logins 0, 1, 2 and 3 play lists 0, 1, 2 and 2. The check for an empty list
  // comes first, since its size minus 1 would wrap around.
  if (!lists.empty()) answers_.start(lists.array(std::min<std::size_t>(logins, lists.size() - 1)));
  ++logins;
}

void FakeStore::end_session(bool logout) {
  answers_.stop();
  // The bool adds 1 or 0, so sessions that end without a logout are not counted.
  logouts += logout;
}

void FakeStore::frame(double seconds) {
  constexpr int FIRST_RESULT = 100;  // below it are the stages of a login
  for (const Value& answer : answers_.due(seconds)) {
    const int code = int(answer.whole());
    (code < FIRST_RESULT ? auth_stage : access_result).emit(code);
  }
}

bool FakeStore::write_policy_record(const std::string& text) {
  if (script.flag("read_only")) return false;
  script.set("policy_record", text);
  return true;
}

// ---- The phone

FakePhone::FakePhone(SceneTree& tree, Window& window, const Dict& script) {
  for (const Value& feature : script.array("features"))
    features_.push_back(std::make_unique<FeatureSwitch>(feature.text(), true));
  if (const Vec2 size = script.vec2("size"); size.x > 0) {
    // Each side is limited by itself: 10000 by 0.5 becomes 8192 by 1.
    const Vec2 pixels = glm::clamp(size, Vec2(1), Vec2(MOST_PIXELS));
    window.resize(int(pixels.x), int(pixels.y));
  }
  // Cutouts take effect only together with a safe area; without one they are not read.
  if (script.has("safe_area")) {
    std::vector<Rect> cutouts;
    for (const Value& cutout : script.array("cutouts")) cutouts.push_back(rect(cutout.array()));
    window.set_safe_area(rect(script.array("safe_area")), std::move(cutouts));
  }
  if (script.has("notices")) tree.add_service<FakeSystem>("FakeSystem", script.array("notices"));

  add_plugin<FakeAndroid>(tree, script, "android");
  add_plugin<FakeStability>(tree, script, "stability");
  add_plugin<FakeShare>(tree, script, "share");
  add_plugin<FakeStore>(tree, script, "store");
}

// Returns null when the argument is absent, the build is not a debug one or the script file cannot
// be loaded; nothing has been changed by then.
std::unique_ptr<FakePhone> FakePhone::from_arguments(SceneTree& tree, Window& window) {
  const std::optional<std::string> wanted = RunFacts::argument_value("--phone");
  // A bare --phone has no value but still counts, and plays the built-in phone.
  if (!wanted && !RunFacts::has_argument("--phone")) return nullptr;
  if (!RunFacts::has("debug")) {
    Log::error("--phone is left out: only a debug build can play a phone");
    return nullptr;
  }
  Dict script = Json::parse(PHONE)->dict();
  if (wanted == "store") {
    script.merge(Json::parse(STORE)->dict());
  } else if (wanted) {
    const Loaded<Value> file = Json::load(*wanted);
    if (!file) {
      Log::error("no phone script in " + *wanted + ": " + describe(file.error));
      return nullptr;
    }
    // A file replaces the built-in script entirely, so it has to name every feature and plugin it
    // wants.
    script = file.content.dict();
  }
  // Whoever plays it by hand has the mouse for a finger.
  SDL_SetHintWithPriority(SDL_HINT_MOUSE_TOUCH_EVENTS, "1", SDL_HINT_OVERRIDE);
  return std::make_unique<FakePhone>(tree, window, script);
}

}  // namespace tess
