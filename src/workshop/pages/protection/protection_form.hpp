#pragma once

#include "workshop/pages/protection/skirt_groups.hpp"
#include "workshop/pages/protection/skirt_panels.hpp"

namespace tess {

// Skirts, grilles and side skirts: groups that are planned and applied as a whole, and the
// panels that they are made of one by one.
class ProtectionForm : public Form {
 public:
  explicit ProtectionForm(Workshop& workshop);

  void draw() override;
  bool needs_selection() const override { return false; }
  void refresh() override;
  void frame(double seconds) override;

  bool waits_for_tap() const override { return single_ && panels_.placing(); }
  bool tap(const Vec2& at) override { return panels_.tap(at); }
  Component component(const Component& usual) override;
  bool edits_parts() const override { return single_; }
  void opened(const ScenePick& pick) override;

  bool back() override;
  void reset() override;

  // ---- For its two halves

  void open_panel(int index);   // of `armor`, on its own page
  void open_group(int id);      // of this page
  Dict selected_panel() const;  // empty: a group is edited, or none is there
  void add_hiding(Node& parent, std::string_view title, const std::string& key);

 private:
  void switch_view(bool single);
  void draw_tabs();
  void draw_hidden();

  SkirtGroups groups_;
  SkirtPanels panels_;
  bool single_ = false;
  Dict seen_;                  // the design as of the last step when the page was last in use
  bool lists_hidden_ = false;  // what hides in the picture can be chosen
};

}  // namespace tess
