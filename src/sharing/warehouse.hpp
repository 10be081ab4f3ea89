#pragma once

// The archive of vehicles, over the workshop.

#include "sharing/library.hpp"
#include "ui/pages/screens.hpp"

namespace tess {

class Warehouse : public Node {
 public:
  // ---- To be set
  Handle<Thumbnails> thumbnails;
  int selected = 0;          // the slot that the draft came from
  Vec3 camera_angle{0.0};    // of pictures that are shared

  Signal<> dismissed;
  Signal<> presets_requested;  // the sample vehicles instead
  Signal<int> record_changed;  // a slot was renamed, marked or deleted
  Signal<const Library::Entry&> edit_requested;
  Signal<const Shared<Blueprint>&> test_requested;

  void receive_share() {}               // reads a file that another app has sent
  void dismiss() { dismissed.emit(); }  // closes what is open on it, else itself
};

}  // namespace tess
