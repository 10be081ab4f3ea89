#pragma once

#include "engine/scene/node.hpp"

namespace tess {

class Column;

// Starts a new vehicle from a hull.
class HullPicker : public Node {
 public:
  Signal<int> picked;  // the plain hulls of Design::HULL_NAMES, then the templates of Plan
  Signal<> dismissed;

 private:
  void ready() override;
  void show_plain(Column& area);
  void show_engineered(Column& area);
};

}  // namespace tess
