#pragma once

#include <string>

#include "engine/scene/task.hpp"
#include "engine/system/plugins.hpp"

namespace tess {

// Tells the stability plugin how far the start has come and what the game is doing, so
// that a crash can be understood afterwards.
class RunReports : public Node {
 public:
  explicit RunReports(TessmarkStability& plugin) : plugin_(plugin) {}

  void stage(const std::string& phase, const std::string& renderer = {});
  // Once so many frames have shown the view; nothing if it is gone by then.
  Task stage_when_drawn(Handle<Node> view, std::string phase, bool usable, int frames);

  void state(const std::string& scene);  // one line: version, scene, renderer, detail, memory, nodes

 private:
  TessmarkStability& plugin_;
};

}  // namespace tess
