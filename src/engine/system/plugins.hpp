#pragma once

// What a phone's system offers beside the screen. Each plugin is a service of the
// tree, found by its name, and null where the device has none, as on every desktop:
//
//   if (auto* store = plugin<TessmarkStore>()) store->authenticate(true);

#include <string>

#include "engine/scene/tree.hpp"

namespace tess {

// Watches over starts and crashes, and describes the device.
class TessmarkStability : public Node {
 public:
  static constexpr const char* NAME = "TessmarkStability";

  Signal<> memory_pressure;

  virtual bool safe_launch() = 0;  // this run should start without anything risky
  virtual bool graphics_reset_pending() = 0;
  virtual void graphics_reset_finished() = 0;
  virtual std::string device_capabilities() = 0;  // a JSON object
  virtual void startup_stage(const std::string& phase, const std::string& renderer, bool usable) = 0;
  virtual void record_process_state(const std::string& line) = 0;
  virtual int build_number() = 0;
  virtual std::string last_abnormal_exit() = 0;
  virtual std::string startup_report() = 0;
  virtual int renderer_preference() = 0;  // 0 automatic, 1, 2
  virtual bool set_renderer_preference(int index) = 0;
};

// Opens, saves and shares blueprint files with the system's means. Each request is
// answered by exactly one signal.
class TessmarkShare : public Node {
 public:
  static constexpr const char* NAME = "TessmarkShare";

  Signal<const std::string&, const std::string&> blueprint_opened;  // a local copy or "", an error or ""
  Signal<const std::string&> blueprint_saved;                       // a text for the player

  virtual void open_blueprint() = 0;
  virtual void save_blueprint(const std::string& path, const std::string& name, const std::string& mime) = 0;
  virtual void share_blueprint(const std::string& path, const std::string& name, const std::string& mime) = 0;
  virtual std::string received_blueprint() = 0;  // from another app: a local copy, or ""
};

// The store's account, real-name and play-time checks.
class TessmarkStore : public Node {
 public:
  static constexpr const char* NAME = "TessmarkStore";

  Signal<int> access_result;  // 500: the player may enter
  Signal<int> auth_stage;     // 10, 20, 30 while a login runs

  virtual void authenticate(bool consent) = 0;
  virtual void end_session(bool logout) = 0;
  virtual std::string read_policy_record() = 0;  // "" when there is none
  virtual bool write_policy_record(const std::string& text) = 0;
};

// What Android's own services tell.
class AndroidSystem : public Node {
 public:
  static constexpr const char* NAME = "AndroidSystem";

  virtual int sdk_level() = 0;
  virtual bool has_performance_hints() = 0;
  virtual int vulkan_minor() = 0;    // highest "1.n" the device declares; −1: none
  virtual int thermal_status() = 0;  // 0 normal … 6 shutting down; −1: not told
  virtual int power_saver() = 0;     // 0 off, 1 on; −1: not told
  virtual int process_kib() = 0;     // the process's share of the memory; 0: not told
};

template <class T>
T* plugin() {
  const SceneTree* tree = SceneTree::current();
  return tree ? tree->service<T>(T::NAME) : nullptr;
}

}  // namespace tess
