#pragma once

#include "engine/scene/task.hpp"
#include "engine/ui/controls/button.hpp"
#include "engine/ui/controls/containers.hpp"
#include "engine/ui/controls/label.hpp"
#include "engine/ui/controls/text_field.hpp"
#include "sharing/share_blueprint.hpp"

namespace tess {

class ShareCenter;

// Reads a shared vehicle, shows what it is, and stores it once the player agrees.
class ImportForm : public Column {
 public:
  explicit ImportForm(ShareCenter& center);

 private:
  void ready() override;
  void add_arrival(Node& form);
  void show(const ParsedBlueprint& result);
  void show_nothing(const std::string& why);
  Task draw_picture(int arrival);
  void store();

  ShareCenter& center_;
  ParsedBlueprint parsed_;
  bool arrived_ = false;
  int arrivals_ = 0;

  Column* arrival_ = nullptr;  // what is shown of a vehicle that was read
  TextField* name_ = nullptr;
  Label* facts_ = nullptr;
  Button* confirm_ = nullptr;
};

}  // namespace tess
