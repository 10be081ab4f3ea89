#pragma once

#include <set>
#include <string>

#include "workshop/editor/form.hpp"

namespace tess {

class Label;

// "舱门" and "指挥塔": fittings that cut an opening into the armour that the player taps.
class HatchForm : public Form {
 public:
  using Form::Form;

  void draw() override;
  void refresh() override;
  void reset() override;
  bool waits_for_tap() const override { return !placing_.empty(); }
  bool tap(const Vec2& at) override;

 private:
  bool cupolas() const;
  std::string& style() { return styles_[cupolas()]; }
  Dict selected() const;
  void unseat_guns();
  void draw_hatch(Dict part);
  void draw_cupola(const Dict& part);
  void draw_preview(const Dict& part);
  void number(const Dict& part, const char* title, const char* key, double low, double high, double step,
              const char* unit);
  void toggle(Dict part, const char* title, const char* key);
  void choice(Dict part, const char* key, const std::vector<std::string>& names);
  void choose(const std::string& style, int index, bool copy = false);  // a tap places it
  void exchange(const Dict& part);                                      // for the chosen style
  void install_above_crew();
  void place(Dict part);

  std::string styles_[2]{"hatch_round", "cupola_soviet"};  // of the next hatch and the next cupola
  std::string placing_;                                    // a tap puts this one down …
  int moving_ = -1;                                        // … or moves that one
  bool copying_ = false;
  std::set<std::pair<int, int>> open_;  // hatch id and cover that are looked at open
  Handle<Label> readout_;
};

}  // namespace tess
