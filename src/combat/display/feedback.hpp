#pragma once

// The line at the lower edge: what has just happened, and which keys there are.

#include "engine/scene/timer.hpp"
#include "ui/kit/widgets.hpp"

namespace tess {

class Feedback : public Panel {
 public:
  Feedback(const Color& surface, const std::string& key_hints);  // no hints: fingers play

  void say(const std::string& line);
  void show_crew(const std::string& changes);
  void show_work(const std::string& caption, double progress);  // 0 … 1; empty: nobody works

 private:
  Column& card_;
  Label &line_, &crew_, &work_;
  ProgressBar& bar_;
  Timer& news_;  // the line grows pale when it is none any more
};

}  // namespace tess
