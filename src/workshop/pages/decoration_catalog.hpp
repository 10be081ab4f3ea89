#pragma once

#include <functional>
#include <string>
#include <vector>

#include "engine/scene/object.hpp"

namespace tess {

class Column;
class Workshop;

// The kinds of decorations, to be searched and leafed through.
class DecorationCatalog {
 public:
  explicit DecorationCatalog(Workshop& workshop) : editor_(workshop) {}

  std::function<void(const std::string& kind)> chosen;

  void draw();
  static void used(const std::string& kind);  // it leads the recent ones

 private:
  std::vector<std::string> filtered() const;
  void draw_cards();

  Workshop& editor_;
  int category_ = 0, page_ = 0;
  std::string query_;
  Handle<Column> cards_;
};

}  // namespace tess
