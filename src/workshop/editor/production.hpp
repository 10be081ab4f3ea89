#pragma once

// "生成车辆": compiles the design, shows what is wrong with it and where, and keeps the
// blueprint that the range may have until the next change.

#include "engine/ui/controls/button.hpp"
#include "engine/ui/controls/containers.hpp"
#include "engine/ui/controls/label.hpp"
#include "engine/ui/controls/scroll.hpp"
#include "vehicle/compiler/blueprint.hpp"

namespace tess {

class Workshop;

class Production {
 public:
  explicit Production(Workshop& workshop) : editor_(workshop) {}

  void build_status(Node& parent);  // the line of the status, and the list below it

  void generate();
  bool take_up();  // what was generated before a drive; false: nothing, or the design has changed since
  void locate(const Issue& issue);  // opens its page with the part selected, and marks it
  void clear_issues();
  bool lists_issues() const { return toggle_->visible(); }
  bool shows_list() const { return list_ && list_->visible(); }
  void fold_list() { list_->set_visible(false); }

  const Shared<Blueprint>& blueprint() const;                  // null: the design has changed since
  void outdate();                                              // it has
  void amend(const std::function<void(Dict design)>& change);  // something that needs no new one

  void message(std::string_view text);
  void page_turned();  // what was said about the last one is over
  std::string shown() const;

 private:
  void show_report();
  void show_issues(const Issues& issues, bool generated);

  Workshop& editor_;
  Handle<Label> status_;
  Handle<Button> toggle_;
  Handle<Scroll> list_;
  Handle<Column> rows_;
};

}  // namespace tess
