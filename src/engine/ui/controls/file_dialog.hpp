#pragma once

#include <filesystem>

#include "engine/ui/controls/dialog.hpp"
#include "engine/ui/controls/picker.hpp"
#include "engine/ui/controls/scroll.hpp"
#include "engine/ui/controls/text_field.hpp"

namespace tess {

// Lets the player find a file to open, or a place and a name to save one.
//
//   auto& dialog = add<FileDialog>("open", FileDialog::Mode::OPEN);
//   dialog.set_filters({{"*.tmk", "车辆蓝图"}});
//   dialog.set_folder(Files::downloads());
//   dialog.chosen.connect(this, &Share::read);
//   dialog.open_centered(surface()->size() * 0.76);
class FileDialog : public Dialog {
 public:
  enum class Mode : std::uint8_t { OPEN, SAVE };
  struct Filter {
    std::string pattern;  // "*.png"; empty: every file
    std::string label;
  };

  explicit FileDialog(Mode mode);

  Signal<const std::string&> chosen;  // an absolute path

  void set_filters(const std::vector<Filter>& filters);
  void set_folder(const std::string& folder);  // the nearest one above it that exists
  void set_file_name(std::string_view name) { name_.set_text(name); }

 private:
  void list();
  void add_entry(const std::filesystem::directory_entry& entry, bool folder);
  void press(const std::string& name);
  void accept();
  void finish(const std::string& path);
  bool fits(const std::string& name) const;

  Mode mode_;
  std::filesystem::path folder_;
  std::vector<Filter> filters_;
  Label& place_;
  Scroll& scroll_;
  Column& entries_;
  TextField& name_;
  OptionPicker& filter_;
  Dialog& question_;  // may an existing file be replaced?
};

}  // namespace tess
