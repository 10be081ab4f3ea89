#pragma once

// Takes shared vehicles from the player's disk or from other apps, and hands out what he
// exports. On phones the system does it, through its plugin; elsewhere file dialogs do.

#include <functional>
#include <string>

#include "engine/system/plugins.hpp"
#include "engine/system/system_dialog.hpp"
#include "engine/ui/controls/file_dialog.hpp"
#include "sharing/share_blueprint.hpp"

namespace tess {

class ShareFiles : public Node {
 public:
  Handle<Control> frame;  // to be set: where dialogs open

  Signal<const ParsedBlueprint&> parsed;  // a file was read
  Signal<const std::string&> status;      // for the player
  Signal<const std::string&> exported;    // saved at this path; not told on phones

  static bool has_incoming();  // another app has sent a file
  void read_incoming();
  void stop_reading();  // a picture may still be searched; nothing is told of it any more

  // Both do nothing while the phone's system is still busy with the request before.
  void choose();
  void deliver(const std::string& name, const Bytes& content, bool to_other_apps = false);

  bool dialog_is_open() const;
  void close_dialog();

  // All forms of one vehicle and a page that says how to import them. Empty when one is missing.
  static Bytes bundle(const std::string& stem, const Bytes& blueprint, const std::string& code,
                      const Bytes& card);

 private:
  using Answer = std::function<void(const std::string& path)>;

  void ready() override;
  void read(const std::string& path);
  Task tell_parsed(TaskOf<ParsedBlueprint> file);
  void read_copy(const std::string& path);  // and delete it
  void hand_to_phone(const std::string& name, const Bytes& content, bool to_other_apps,
                     const std::string& details);
  void save(const std::string& path, const Bytes& content, const std::string& details);
  void open_dialog(const SystemDialog::Request& request, const Answer& chosen);

  Handle<TessmarkShare> phone_;  // null on desktops
  bool phone_is_busy_ = false;
  TaskOf<ParsedBlueprint> reading_;
  Handle<SystemDialog> system_dialog_;
  Handle<FileDialog> dialog_;
};

}  // namespace tess
