/*
 * A dialog for choosing a file to open or a path to save to. `set_folder` settles on a folder that
 * exists and `list` fills the entries from it, folders first. Pressing a row or typing fills the
 * name field, and `accept` decides what that name means: enter a folder, do nothing, ask about
 * replacing, or finish. `finish` closes the dialog and emits `chosen` with the full path.
 */
#include "engine/ui/controls/file_dialog.hpp"

#include <algorithm>

#include "engine/core/text.hpp"
#include "engine/ui/canvas/images.hpp"

namespace tess {

namespace {

namespace fs = std::filesystem;

constexpr std::size_t MOST_ENTRIES = 2000;  // a folder of more shows the first ones

// Both icons are made on the first call and then shared by the rows.
const TextureRef& icon(bool folder) {
  static const TextureRef FOLDER = line_icon("M2.5 5h5l2 2.5h8V16h-15z");
  static const TextureRef FILE = line_icon("M5 2.5h6.5L15 6v11.5H5zM11.5 2.5V6H15");
  return folder ? FOLDER : FILE;
}

// Returns the column so that it can be set up in the middle of the constructor's initialiser list.
Column& filling(Column& column) {
  column.fill_parent();
  return column;
}

}  // namespace

// The order of the members in the class matters: `place_` creates the "files" column that
// `scroll_` and `name_` look up, `entries_` needs `scroll_`, and `filter_` joins the row of
// `name_`.
FileDialog::FileDialog(Mode mode)
    : mode_(mode),
      place_(filling(add<Column>("files")).add<Row>("top").add<Label>("place")),
      scroll_(child<Column>("files")->add<Panel>("panel").add<Scroll>("scroll")),
      entries_(scroll_.add<Column>("entries")),
      name_(child<Column>("files")->add<Row>("bottom").add<TextField>("name")),
      filter_(name_.control_above()->add<OptionPicker>("filter")),
      question_(add<Dialog>("question")) {
  Button& up = place_.control_above()->add<Button>("up", "上一级");
  up.pressed.connect(this, [this] { set_folder(folder_.parent_path().string()); });
  place_.set_ellipsis(true);
  place_.expand(true, false);
  scroll_.control_above()->expand();
  entries_.set(Look::GAP, 0);
  name_.set_placeholder("文件名");
  name_.expand(true, false);
  name_.keep_editing(true);
  name_.submitted.connect(this, &FileDialog::accept);
  filter_.set_visible(false);
  filter_.chosen.connect(this, &FileDialog::list);

  confirm_button().set_text(mode == Mode::OPEN ? "打开" : "保存");
  // Confirming may just enter a folder or raise the question, so the dialog must not close by
  // itself; `finish` does that.
  stay_open(true);
  confirmed.connect(this, &FileDialog::accept);
  question_.set_title("替换文件");
  question_.confirm_button().set_text("替换");
  // Comes last because it lists the folder, which uses the entries and the filter set up above.
  set_folder("/");
}

void FileDialog::set_filters(const std::vector<Filter>& filters) {
  filters_ = filters;
  std::vector<std::string> labels;
  for (const Filter& filter : filters_)
    labels.push_back(filter.pattern.empty() ? filter.label : filter.label + " (" + filter.pattern + ")");
  filter_.set_entries(labels);
  filter_.select(0);
  filter_.set_visible(!filters_.empty());
  list();
}

void FileDialog::set_folder(const std::string& folder) {
  std::error_code problem;
  // A path that is no folder is shortened until one is found: /a/b/gone/x ends at /a/b if that
  // exists. The climb stops at the root, and errors count as not being a folder.
  fs::path found = fs::absolute(folder, problem).lexically_normal();
  while (!fs::is_directory(found, problem) && found.has_relative_path()) found = found.parent_path();
  folder_ = found;
  place_.set_text(folder_.string());
  scroll_.set_offset({0, 0});
  list();
}

bool FileDialog::fits(const std::string& name) const {
  const int index = filter_.selected();
  if (index < 0 || filters_[index].pattern.empty()) return true;
  const std::string& pattern = filters_[index].pattern;
  // What follows the first star must end the name, whatever the case: "*.png" leaves ".png", which
  // fits "A.PNG". Without a star `find` gives `npos`, adding 1 makes it 0, and the whole pattern
  // is the ending.
  return Text::lower(name).ends_with(Text::lower(pattern.substr(pattern.find('*') + 1)));
}

// ---- The entries

void FileDialog::list() {
  entries_.free_children();
  std::vector<fs::directory_entry> folders, files;
  std::error_code problem;
  // Errors are collected in `problem` rather than thrown. A folder that cannot be read ends the
  // loop, and what was found so far is still shown.
  for (fs::directory_iterator entry(folder_, fs::directory_options::skip_permission_denied, problem), end;
       !problem && entry != end; entry.increment(problem)) {
    const std::string name = entry->path().filename().string();
    std::error_code unknown;
    // Names with a leading dot are left out, as are those that are not valid UTF-8 and could not
    // be shown as text.
    if (name.starts_with(".") || !Text::is_utf8(name)) continue;
    if (entry->is_directory(unknown))
      folders.push_back(*entry);
    else if (entry->is_regular_file(unknown) && fits(name))
      files.push_back(*entry);
  }
  // Folders are added first, so a full list drops files before folders.
  for (auto* found : {&folders, &files}) {
    std::sort(found->begin(), found->end(), [](const auto& a, const auto& b) {
      return Text::lower(a.path().string()) < Text::lower(b.path().string());
    });
    for (const std::filesystem::directory_entry& entry : *found)
      if (entries_.children().size() < MOST_ENTRIES) add_entry(entry, found == &folders);
  }
  if (entries_.children().empty()) entries_.add<Label>("empty", "没有可用的文件").set_align(Align::CENTER);
}

void FileDialog::add_entry(const fs::directory_entry& entry, bool folder) {
  const std::string name = entry.path().filename().string();
  Button& row = entries_.add<Button>(name, name);
  row.set_icon(icon(folder));
  row.set(Look::ICON_WIDTH, 18);
  row.set_align(Align::BEGIN);
  row.set_ellipsis(true);
  row.set_flat(true);
  // The name is bound to the row, so `press` knows which entry was meant.
  row.pressed.connect(this, &FileDialog::press, name);
  if (folder) return;
  std::error_code unknown;
  Label& size = row.add<Label>("size", Text::size(std::int64_t(entry.file_size(unknown))));
  size.set_align(Align::END);
  // Anchored to the right edge, from 120 to 12 units before it: in a row 300 wide the size stands
  // between 180 and 288.
  size.place({1, 0, 1, 1}, {-120, 0, -12, 0});
}

void FileDialog::press(const std::string& name) {
  std::error_code problem;
  // Folders open on the first press; a file is first put into the name field and accepted on the
  // next press.
  if (fs::is_directory(folder_ / name, problem)) return set_folder((folder_ / name).string());
  if (name_.text() == name) return accept();  // pressed twice
  name_.set_text(name);
  for (Node* node : entries_.children())
    if (auto* row = dynamic_cast<Button*>(node)) row->show_pressed(row->text() == name);
}

// ---- The answer

void FileDialog::accept() {
  const std::string name(Text::trim(name_.text()));
  if (name.empty()) return;
  // An absolute name replaces the folder when joined: "/tmp" typed in /home gives /tmp.
  const fs::path path = folder_ / name;
  std::error_code problem;
  if (fs::is_directory(path, problem)) {
    // The name has served to enter the folder and would otherwise be looked for inside it next
    // time.
    name_.set_text("");
    return set_folder(path.string());
  }
  const bool exists = fs::exists(path, problem);
  if (mode_ == Mode::OPEN && !exists) return;
  if (mode_ == Mode::OPEN || !exists) return finish(path.string());
  question_.set_text("「" + name + "」已经存在。要替换它吗？");
  // Drops the path of an earlier question. Had one for a.txt been cancelled, confirming b.txt
  // would otherwise finish both.
  question_.confirmed.disconnect(this);
  question_.confirmed.connect(this, &FileDialog::finish, path.string());
  question_.open_centered({380, 130});
}

void FileDialog::finish(const std::string& path) {
  const Handle<FileDialog> self = this;
  // `path` may come from the connection made in `accept`; the copy does not depend on it while
  // listeners run.
  const std::string answer = path;
  close();
  if (self) chosen.emit(answer);
}

}  // namespace tess
