#pragma once

#include <span>
#include <string>
#include <vector>

#include "workshop/editor/form.hpp"

namespace tess {

// Exhausts, rangefinders and gun sights: put on a surface that the player taps.
class AccessoryForm : public Form {
 public:
  using Form::Form;

  void draw() override;
  void reset() override;
  bool waits_for_tap() const override { return !placing_.empty(); }
  bool tap(const Vec2& at) override;
  bool back() override;

 private:
  std::vector<std::string_view> kinds() const;  // of this page
  void start(const std::string& kind, int moving = -1);
  void cancel();
  void install(const std::string& kind);  // wherever there is room on the roof
  void draw_exhausts();
  void draw_catalog();
  void draw_card(Node& grid, std::string_view kind);
  void draw_part(const Dict& part);
  void draw_follow(const Dict& part);
  void draw_size(const Dict& part);

  std::string placing_;  // a tap puts this kind down …
  int moving_ = -1;      // … or moves that one there
  bool catalog_ = false;
  int exhaust_ = 0;  // that comes next
};

}  // namespace tess
