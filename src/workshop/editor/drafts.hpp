#pragma once

// The draft as a whole: its name, its slot in the archive, and the designs that take its
// place: blank ones, templates, samples, archived and shared ones.

#include <string>
#include <string_view>

#include "engine/ui/controls/dialog.hpp"
#include "engine/ui/controls/label.hpp"
#include "vehicle/compiler/samples.hpp"

namespace tess {

class HullPicker;
class SamplePicker;
class Warehouse;
class Workshop;

class Drafts {
 public:
  explicit Drafts(Workshop& workshop) : editor_(workshop) {}

  void build_title(Node& parent);
  void refresh_title();

  void save(bool as_copy = false, const std::string& requested_name = "");
  void save_as();
  void rename_vehicle();
  bool naming() const { return bool(rename_dialog_); }

  void open_warehouse();
  void receive_shared_vehicle();
  void open_hull_picker();
  void open_sample_picker();
  void open_start();  // the card of first choices
  Node* start_card() const { return start_.get(); }

  void replace(const Dict& next, std::string_view said, bool by_template = false);  // one undo step
  bool overlay_open() const;
  bool go_back();  // closes what is open of these

 private:
  std::string name() const;
  static std::string title(const Dict& design);
  void update_record(int slot);
  void pick_hull(int index);
  void pick_sample(const StoredVehicle& sample);
  void close_warehouse();
  void finish_start();

  Workshop& editor_;
  Handle<Label> title_;
  Handle<Dialog> rename_dialog_;
  Handle<Node> start_;
  Handle<HullPicker> hulls_;
  Handle<SamplePicker> samples_;
  Handle<Warehouse> warehouse_;
};

}  // namespace tess
