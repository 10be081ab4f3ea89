#pragma once

// A phone played by a script: with it every path of a phone runs on a desktop, in
// tests and by hand ("--phone", "--phone=store" or "--phone=my_phone.json").
//
//   {"features": ["android", "mobile", "tessmark_store"],
//    "size": [1600, 720], "safe_area": [60, 0, 1540, 720], "cutouts": [[0, 320, 60, 400]],
//    "notices": [[5, "pause"], [8, "resume"], [9, "back"]],
//    "android": {"sdk": 33, "thermal": 2},
//    "stability": {"device": {"total_mib": 4000}, "memory_pressure": [20]},
//    "share": {"received": "/tmp/tiger.tmk", "open": "/tmp/panther.tmk"},
//    "store": {"logins": [[[0.2, 10], [0.4, 20], [0.6, 30], [0.8, 500], [60, 1050]]]}}
//
// Times are seconds; those of a login count from its start. All parts may be left
// out: a plugin that the script does not name is missing on this phone.

#include <memory>
#include <string>
#include <vector>

#include "engine/core/run_facts.hpp"
#include "engine/core/value.hpp"
#include "engine/system/plugins.hpp"

namespace tess {

class Window;

// Things that happen by the clock, in a paused tree too.
class Timetable {
 public:
  struct Entry {
    double at;
    Value what;
  };
  void start(const Array& entries);  // [[seconds, what], …] in order
  void stop() { entries_.clear(); }
  std::vector<Value> due(double seconds);  // what the next seconds bring

 private:
  std::vector<Entry> entries_;
  double time_ = 0;
};

class FakeAndroid : public AndroidSystem {
 public:
  explicit FakeAndroid(const Dict& script);
  Dict script;  // may be edited while it runs

  int sdk_level() override { return int(script.whole("sdk", 33)); }
  bool has_performance_hints() override { return script.flag("performance_hints", sdk_level() >= 31); }
  int vulkan_minor() override { return int(script.whole("vulkan_minor", 1)); }
  int thermal_status() override { return int(script.whole("thermal", 0)); }
  int power_saver() override { return int(script.whole("power_saver", 0)); }
  int process_kib() override { return int(script.whole("process_kib", 812345)); }
};

class FakeStability : public TessmarkStability {
 public:
  explicit FakeStability(const Dict& script);
  Dict script;
  std::vector<std::string> stages, process_states;  // as they were reported

  bool safe_launch() override { return script.flag("safe_launch"); }
  bool graphics_reset_pending() override { return script.flag("graphics_reset_pending"); }
  void graphics_reset_finished() override { script.set("graphics_reset_pending", false); }
  std::string device_capabilities() override;
  void startup_stage(const std::string& phase, const std::string& renderer, bool usable) override;
  void record_process_state(const std::string& line) override { process_states.push_back(line); }
  int build_number() override { return int(script.whole("build_number", 1)); }
  std::string last_abnormal_exit() override { return script.text("last_abnormal_exit"); }
  std::string startup_report() override;
  int renderer_preference() override { return int(script.whole("renderer_preference")); }
  bool set_renderer_preference(int index) override;

 private:
  void frame(double seconds) override;
  Timetable pressure_;
};

class FakeShare : public TessmarkShare {
 public:
  explicit FakeShare(const Dict& script);
  Dict script;

  void open_blueprint() override;
  void save_blueprint(const std::string& path, const std::string& name, const std::string& mime) override;
  void share_blueprint(const std::string& path, const std::string& name, const std::string& mime) override;
  std::string received_blueprint() override;

 private:
  void hand_out(const std::string& path, const std::string& name, const char* folder, const char* done);
  std::string local_copy(const std::string& path);
};

class FakeStore : public TessmarkStore {
 public:
  explicit FakeStore(const Dict& script);
  Dict script;
  int logins = 0, logouts = 0;

  void authenticate(bool consent) override;
  void end_session(bool logout) override;
  std::string read_policy_record() override { return script.text("policy_record"); }
  bool write_policy_record(const std::string& text) override;

 private:
  void frame(double seconds) override;
  Timetable answers_;
};

// Stands as long as the game runs on the phone; takes the device flags back after it.
class FakePhone {
 public:
  FakePhone(SceneTree& tree, Window& window, const Dict& script);

  // As the command line of a development build asks; null when it does not, or when
  // the script cannot be read, which is logged.
  static std::unique_ptr<FakePhone> from_arguments(SceneTree& tree, Window& window);

 private:
  std::vector<std::unique_ptr<FeatureSwitch>> features_;
};

}  // namespace tess
