#pragma once

// Planning the space inside: "舱室规划", "内部隔板", "防崩落衬层" and "透视与测量". Regions only
// mark room; bulkheads and liners are built and weigh something. This form lists, places and
// draws all three; what is special to bulkheads, liners and looking around has a class each.

#include "vehicle/interior/interior_layout.hpp"
#include "workshop/editor/form.hpp"
#include "workshop/hall/interior_view.hpp"
#include "workshop/pages/board_fitting.hpp"
#include "workshop/pages/interior_inspection.hpp"
#include "workshop/pages/liner_laying.hpp"

namespace tess {

class Label;
class OptionPicker;

class InteriorTools : public Form {
 public:
  using Form::Form;

  void draw() override;
  void refresh() override { mark(); }
  void frame(double seconds) override { update(seconds); }
  void beside(double seconds) override;
  bool needs_selection() const override { return false; }
  bool tap(const Vec2& at) override;
  Component component(const Component& usual) override;
  void take(const Component& component, int axis) override;
  void drag(const Component& component, int axis, double meters, double degrees) override;
  void drop(const Component& component) override;
  bool remove() override;
  bool back() override;
  void reset() override { clear_previews(); }
  void entered() override;
  void left() override;

  // ---- For its tools

  Workshop& workshop() const { return editor; }
  InteriorView view;
  int host = 0;  // of what is added next
  enum Page { REGIONS, BOARDS, LINERS, INSPECTION };
  Page page() const;
  std::string_view group() const;  // the list of the plan that this page edits; none: empty
  Array items() const;
  Dict selected() const;                 // empty: none
  std::string_view kind() const;         // of the next bulkhead or liner
  Vec3 middle(int host) const;           // where new things come, host space
  const DesignContext& context() const;  // whose armour is that of the picture
  const std::vector<InteriorGeometry::ModuleBox>& modules();

  bool add(Dict item);                           // and selects it; false: there are too many
  void install(const std::vector<Dict>& items);  // all at once; the last one is selected
  void changed();                                // after an edit of the page's items
  void fittings_changed() { fittings_due_ = true, mark(); }
  void mark() { due_ = true; }  // draws the overlay again, soon
  void rebuild();
  void color_picker(Node& parent, Dict item, std::string_view key);
  void clear_previews();

 private:
  enum Shown { ALL, SELECTED, NONE };  // of the regions

  void update(double seconds);
  void redraw();
  void draw_regions();
  bool region_shown(const Dict& region) const;
  void mark_selected();

  void draw_catalog();
  void draw_item(const Dict& item);
  void draw_copies(const Dict& item);
  void draw_region_fields(Dict region);
  void text_field(Dict region, std::string_view key, std::string_view caption, int limit);
  void draw_placement(const Dict& item);
  void move_to_host(const Dict& item, int host);
  void choose(int id);
  void pick_item(const Sightline& ray, bool& used);

  BoardFitting boards_{*this};
  LinerLaying liners_{*this};
  InteriorInspection inspection_{*this};

  bool planning_ = false, names_ = true;
  int shown_ = ALL;
  std::array<int, 3> ids_{}, kinds_{};  // by page: what is selected, and what comes next
  Handle<Label> volume_;
  Handle<OptionPicker> list_;

  std::pair<bool, int> before_{false, 0};  // how the inside was shown on other pages
  Vec3 start_{0.0};                        // of a drag
  double angle_ = 0;

  // ---- The overlay follows soon after whatever happens
  Handle<VehicleModel> model_;  // that it is drawn on
  std::vector<InteriorGeometry::ModuleBox> modules_;
  bool due_ = false, fittings_due_ = false;
  double wait_ = 0;  // s
};

}  // namespace tess
