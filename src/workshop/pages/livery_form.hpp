#pragma once

#include <string>
#include <vector>

#include "workshop/editor/form.hpp"

namespace tess {

// "车辆涂装": liveries of the catalogue, tried on before they are applied.
class LiveryForm : public Form {
 public:
  using Form::Form;

  void draw() override;
  void refresh() override;  // the new model wears what is tried on
  void settle() override;
  void reset() override;
  bool draws_alone() const override { return true; }
  bool needs_selection() const override { return false; }

 private:
  static constexpr int VEHICLE = -1;  // the scope; else a host

  Dict effective() const;  // what is tried on, else the design's own
  std::string active(const Dict& configured) const;
  std::vector<std::string> filtered() const;
  void draw_scope();
  void draw_filters();
  void draw_list(const std::string& chosen, const std::string& saved);
  void draw_card(const std::string& id, bool chosen, bool saved);
  void draw_actions();
  void begin();  // trying on
  void choose(const std::string& id);
  void restore();
  void apply();
  void show();

  int series_ = 0, era_ = 0, type_ = 0, page_ = 0;
  int host_ = VEHICLE;
  Dict draft_;  // empty: nothing is tried on
};

}  // namespace tess
