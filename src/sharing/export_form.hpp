#pragma once

#include "engine/core/shared_settings.hpp"
#include "engine/scene/task.hpp"
#include "engine/scene/timer.hpp"
#include "engine/ui/controls/text_field.hpp"
#include "sharing/card_form.hpp"
#include "ui/kit/widgets.hpp"

namespace tess {

class ShareCenter;

// Hands out a vehicle of the archive as a file, a design code, a QR code or a picture.
class ExportForm : public Column {
 public:
  explicit ExportForm(ShareCenter& center);

 private:
  void ready() override;
  void add_texts(Node& form);
  void add_blueprint_page(Node& form);
  void add_card_page(Node& form);
  void add_saved_place(Node& form);
  TextField& add_field(Node& form, const char* caption, std::string_view text, std::size_t limit);
  Button& add_export(Node& parent, const char* text, const char* icon, UI::Action run);

  // ---- What is shown
  void turn_to(bool card);
  void note_change();
  std::string vehicle_state() const;
  Task show_thumbnail();
  void show_card_size();
  Task refresh();
  void set_busy(bool busy);

  // ---- What goes out
  std::string name() const;
  ShareMeta metadata() const;
  ShareMeta signed_metadata();  // and remembers the nickname
  std::string code();
  Task export_file();
  void copy_code();
  void export_code();
  void export_qr();
  Task export_card(bool bundle);
  TaskOf<Bytes> draw_card(ShareMeta meta, CardSettings settings, double scale, Image qr);
  void deliver(const std::string& name, const Bytes& content, std::string_view details);
  void report(std::string line);  // what became of it

  ShareCenter& center_;
  const Dict& design_;
  const CardMetrics metrics_;
  SharedSettings profile_{"blueprint_share.cfg"};

  TextField *name_ = nullptr, *author_ = nullptr, *description_ = nullptr;
  Button *blueprint_tab_ = nullptr, *card_tab_ = nullptr;
  Column *blueprint_page_ = nullptr, *blueprint_footer_ = nullptr, *card_footer_ = nullptr, *saved_ = nullptr;
  CardForm* card_ = nullptr;
  Label *code_size_ = nullptr, *code_start_ = nullptr, *embedding_hint_ = nullptr;
  std::vector<Button*> exports_;
  Timer& debounce_;

  bool on_card_ = false;
  bool with_preview_ = false;
  bool to_other_apps_ = false;
  bool busy_ = false, waiting_ = false;  // with something to show anew
  bool card_is_old_ = false;
  std::string details_;     // about the last export, for the status line
  std::string saved_path_;  // of the last one on a desktop
};

}  // namespace tess
