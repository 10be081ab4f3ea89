#pragma once

// Where a vehicle comes in or goes out: a picture of it at the left, at the right a form
// for importing, or for exporting the entry that it was given.

#include "engine/ui/controls/containers.hpp"
#include "engine/ui/controls/label.hpp"
#include "engine/ui/controls/simple.hpp"
#include "sharing/library.hpp"
#include "sharing/share_files.hpp"
#include "ui/pages/screens.hpp"

namespace tess {

class ShareCenter : public Node {
 public:
  // To be set before it comes into the tree
  Library::Entry entry;  // to be shared; without an id, vehicles are imported
  Handle<Thumbnails> thumbnails;
  Vec3 workshop_angle = Thumbnails::FRONT_QUARTER;  // of the workshop's view
  bool received = false;                            // import what another app has sent, at once

  Signal<> dismissed;
  Signal<int, const std::string&> imported;  // slot and name

  bool imports() const { return entry.id == 0; }
  ShareFiles& files() const { return *files_; }
  void dismiss();  // closes a file dialog, else asks to leave

  // ---- For the forms

  void say(std::string_view line);  // in the status line; empty hides it
  void show(std::string_view caption, std::string_view about);
  void show_picture(TextureRef picture);  // null: none
  void show_picture(const Image& picture);

 private:
  void ready() override;
  void late_input(InputEvent& event) override;
  void leaving() override;

  void add_header(Node& page);
  void add_stage(Node& parent);

  ShareFiles* files_ = nullptr;
  PictureBox* picture_ = nullptr;
  Label *caption_ = nullptr, *about_ = nullptr, *status_ = nullptr;
  Panel* status_bar_ = nullptr;
  bool resumes_thumbnails_ = false;
};

}  // namespace tess
