#pragma once

// A page of the property drawer, and what the workshop asks of it.
//
//   class SmokeForm : public Form {
//    public:
//     using Form::Form;
//     void draw() override {
//       UI::button(editor.sections(), "添加", [this] { add_launcher(); });
//       editor.kit.fields(launcher(), SIZES);
//     }
//   };
//
// and one line in workshop/pages/join_forms.cpp says which pages it serves. One object
// serves all of them and lives as long as the screen, so that its settings stay; its
// controls are thrown away and drawn anew whenever page, selection or structure changes.
//
// An action edits the design in place and then says so:
//
//   editor.installed("已安装。", "mount");                       // a new part: one undo step, all drawn anew
//   editor.changed();                                            // a value: the same, but the form stays
//   editor.propose(proposal);                                    // to be looked at and confirmed first

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/value.hpp"
#include "workshop/hall/workshop_space.hpp"

namespace tess {

class Workshop;

// What the handles in the picture, "聚焦" and "拆除" act on.
struct Component {
  std::string kind;    // the list of the design that holds it, or a name of the form's own
  Dict part;           // the live record; empty when the form's own
  Vec3 point{0.0};     // vehicle space
  Basis axes{1.0};     // of the handles
  int handles = 3;     // of them; 2 in a plane
  bool own = false;    // the form moves it itself, see Form::drag
  bool turns = false;  // its own handles turn it

  explicit operator bool() const { return !kind.empty(); }
};

// Lines and points that a form wants to see over the picture, vehicle space.
struct ShapeOverlay {
  std::vector<Vec3> wire;  // closed
  std::vector<Vec3> dots, selected;
};

class Form {
 public:
  explicit Form(Workshop& workshop) : editor(workshop) {}
  virtual ~Form() = default;
  Form(const Form&) = delete;
  Form& operator=(const Form&) = delete;

  // ---- The drawer

  virtual void draw() = 0;    // adds the page to editor.sections()
  virtual void draw_end() {}  // below what all pages have in common
  // Without that need it is drawn after a tap beside the vehicle, too.
  virtual bool needs_selection() const { return true; }
  // Also while a proposal waits, and without the common end.
  virtual bool draws_alone() const { return false; }
  virtual bool shows_part() const { return true; }  // not a catalogue in its place

  // ---- The picture. Asked while one of its pages is open.

  virtual bool preview() { return false; }  // shows the vehicle in a way of its own; true: it did
  virtual void refresh() {}                 // the model is new: previews, marks and figures
  virtual void frame(double) {}             // every frame, in seconds
  virtual ShapeOverlay overlay() { return {}; }

  // While a handle or a slider of this page is held, the model may follow by moving its
  // parts instead of being built anew. move_model() is then called at most once a frame.
  virtual bool can_move_model() const { return false; }
  virtual void move_model() {}

  // ---- Taps and handles

  virtual bool waits_for_tap() const { return false; }  // no handles meanwhile; going back calls reset()
  virtual bool tap(const Vec2&) { return false; }       // on the picture; true: it was for this page
  virtual Component component(const Component& usual) { return usual; }  // usual: the selected part, or none
  virtual bool edits_parts() const { return true; }    // `selected` counts in the page's list
  virtual bool picks_itself() const { return false; }  // nothing of the usual picks and their buttons

  // A handle of a component that says `own` is dragged along that axis, so far from where
  // it was taken; `degrees` when it turns.
  virtual void take(const Component&, int /*axis*/) {}
  virtual void drag(const Component&, int /*axis*/, double /*meters*/, double /*degrees*/) {}
  virtual void drop(const Component&) {}

  virtual void transform_chosen() {}        // "移动" or "旋转": ends handles of other kinds
  virtual bool remove() { return false; }   // in its own way; true: it did
  virtual void opened(const ScenePick&) {}  // by a tap on that thing, or by an issue about it
  virtual void mirror_switched() {}

  // ---- Keeping order

  virtual void entered() {}       // one of its pages is open now, and none was before
  virtual void left() {}          // the last one is closed
  virtual void beside(double) {}  // every frame while another form's page is open

  // Something must be confirmed or cancelled before saving.
  virtual bool unconfirmed() const { return false; }
  virtual void generating() {}  // the vehicle is about to be made: a draft of the form's own makes way
  virtual void settle() {}      // it is saved, left or taken back: what is tried on becomes part of it
  virtual bool back() { return false; }  // closes the innermost thing that is open; true: it did
  virtual void reset() {}  // another page, another design: drops what was begun, keeps the settings
  virtual void stepped() { reset(); }               // undo or redo; the player stays where he is on the page
  virtual void begin_anew(bool /*by_template*/) {}  // another design: the page as at first
  virtual std::function<void()> quick_install(std::string_view) { return {}; }  // for a card; none: not now

 protected:
  Workshop& editor;
};

namespace Forms {

using Maker = std::function<std::unique_ptr<Form>(Workshop&)>;

struct Entry {
  std::vector<std::string_view> pages;
  Maker make;
};
inline std::vector<Entry> entries;

template <class T>
void join(std::initializer_list<std::string_view> pages) {
  entries.push_back({pages, [](Workshop& workshop) { return std::make_unique<T>(workshop); }});
}

}  // namespace Forms
}  // namespace tess
