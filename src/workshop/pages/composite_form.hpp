#pragma once

#include <map>

#include "vehicle/outside/composite.hpp"
#include "vehicle/weapons/plate.hpp"
#include "workshop/editor/form.hpp"
#include "workshop/pages/plate_editor.hpp"

namespace tess {

class Button;
class Label;

// "复合装甲", "附加装甲", "间隙装甲" and "已保存方案": armour modules made of layers. This file
// places new ones; ModuleEditor changes one.
class ModuleEditor;

class CompositeForm : public Form {
 public:
  explicit CompositeForm(Workshop& workshop);
  ~CompositeForm() override;

  void draw() override;
  void refresh() override;
  void reset() override;
  void stepped() override;
  void opened(const ScenePick&) override { plates_.open = selected().empty(); }
  bool needs_selection() const override { return false; }
  bool waits_for_tap() const override { return adding_ || placing_ || plates_.waits_for_tap(); }
  bool unconfirmed() const override { return placing_; }
  bool back() override;
  bool tap(const Vec2& at) override;
  Component component(const Component& usual) override;
  ShapeOverlay overlay() override;
  void take(const Component& component, int axis) override;
  void drag(const Component& component, int axis, double meters, double degrees) override;
  void drop(const Component& component) override;
  void transform_chosen() override;

  // ---- For the editor of one module
  void reseat();                       // the next taps choose another place for the selected one
  static std::vector<Dict> schemes();  // those of the game, then the player's

 private:
  enum Tool { ONE_FACE, FACES, FITTED, FREE };

  Dict selected() const;
  void draw_saved();
  void draw_list();
  void draw_placement();
  void draw_choices();  // of a new module
  void start_adding(bool on);
  bool pick(const Vec2& at);
  void prepare();  // the modules that the picked faces would get
  Dict proposed(const MountSpot& spot, const Dict& scheme) const;
  bool installable() const;
  void summarize();
  void commit();

  void show_plates(bool shown);

  std::unique_ptr<ModuleEditor> module_;
  int shown_ = 0;               // id of the module that it edits
  PlateEditor plates_{editor};  // "传统装甲板"

  // ---- Of new modules
  int tool_ = ONE_FACE, shape_ = 0, scheme_ = 0;
  bool inside_ = false;
  double coverage_ = 0.78;                            // of the face, or of the size
  double thickness_ = 0;                              // mm; 0: the scheme's own
  double width_ = 1.35, height_ = 0.56, gap_ = 0.14;  // m

  // ---- While one is placed
  bool adding_ = false, placing_ = false;
  int moving_ = -1;  // a module that finds another place
  Shared<MountFrames> frames_;
  std::vector<MountSpot> picked_;
  std::vector<Dict> candidates_;
  std::vector<Shared<Composite::Layout>> layouts_;  // of these; null without a usable form
  Handle<Label> summary_;
  Handle<Button> confirm_;
};

}  // namespace tess
