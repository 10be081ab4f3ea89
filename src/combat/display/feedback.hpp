#pragma once

// The line at the lower edge: what has just happened, and which keys there are.

#include "ui/kit/widgets.hpp"

namespace tess {

class Feedback : public Panel {
 public:
  Feedback(const Color& surface, const std::string& key_hints);  // no hints: fingers play

  void say(const std::string& line) { line_.set_text(line); }
  void show_crew(const std::string& changes);

 private:
  Column& card_;
  Label &line_, &crew_;
};

}  // namespace tess
