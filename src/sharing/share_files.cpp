/*
 * Moves blueprint files between the game and the outside, by the phone's plugin if there is one
 * and by file dialogs otherwise. Incoming files all pass through read(), whose task reports its
 * result by the parsed signal. Outgoing content passes through deliver(), which either stages a
 * file for the plugin or asks for a path and saves there. The plugin answers later by signals, and
 * a flag holds back new requests until it has. Failures reach the player as status lines.
 */
#include "sharing/share_files.hpp"

#include "engine/core/clock.hpp"
#include "engine/core/compress.hpp"
#include "engine/core/files.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/core/text.hpp"
#include "ui/kit/screen_root.hpp"
#include "ui/kit/unwritten.hpp"

namespace tess {

namespace {

constexpr double DIALOG_SHARE = 0.76;         // of the window
constexpr double STAGED_SECONDS = 24 * 3600;  // other apps may still read a file that long

std::string staging() {
  return Files::user("blueprint_share");
}

// The part after the last dot, without it: "car.tmk" gives "tmk", "a.b.png" gives "png", and a
// name with no dot gives nothing.
std::string extension(std::string_view name) {
  const std::size_t dot = name.rfind('.');
  return dot == std::string_view::npos ? "" : std::string(name.substr(dot + 1));
}

std::string mime(std::string_view name) {
  constexpr std::pair<std::string_view, std::string_view> TYPES[] = {
      {"tmk", "application/vnd.tessmark.blueprint"},
      {"png", "image/png"},
      {"txt", "text/plain"},
      {"zip", "application/zip"}};
  for (const auto& [ending, type] : TYPES)
    if (extension(name) == ending) return std::string(type);
  return "application/octet-stream";
}

// Files staged by hand_to_phone() have a whole number as their stem. So "1712000000.tmk" goes once
// it is older than a day, while "notes.txt" stays however old it is.
void prune_staging() {
  for (const std::string& name : Files::list(staging())) {
    const std::string path = staging() + "/" + name;
    const bool ours = Text::is_whole(std::string_view(name).substr(0, name.rfind('.')));
    if (ours && Clock::unix_time() - Files::modified(path) > STAGED_SECONDS) Files::remove(path);
  }
}

// Nobody was asked about a file whose name the player has not typed.
std::string with_extension(const std::string& path, const std::string& extension) {
  // The case of the ending does not matter: "car.TMK" is kept as it is. A plain "car" becomes
  // "car.tmk", or if that exists "car 2.tmk", then "car 3.tmk".
  if (Text::lower(path).ends_with("." + Text::lower(extension))) return path;
  std::string complete = path + "." + extension;
  for (int number = 2; Files::exists(complete); ++number)
    complete = Text::format("%s %d.%s", path, number, extension);
  return complete;
}

}  // namespace

// ---- In

bool ShareFiles::has_incoming() {
  TessmarkShare* phone = plugin<TessmarkShare>();
  return phone && !phone->received_blueprint().empty();
}

void ShareFiles::ready() {
  phone_ = plugin<TessmarkShare>();
  if (!phone_) return;
  // phone_is_busy_ is lowered nowhere but in these two answers, so it is the plugin's reply that
  // lets the next request start. Path and error may both be empty, and then the reply merely ends
  // the wait.
  phone_->blueprint_opened.connect(this, [this](const std::string& path, const std::string& error) {
    phone_is_busy_ = false;
    if (!error.empty()) status.emit(error);
    if (!path.empty()) read_copy(path);
  });
  phone_->blueprint_saved.connect(this, [this](const std::string& message) {
    phone_is_busy_ = false;
    status.emit(message);
  });
}

void ShareFiles::read_incoming() {
  const std::string path = phone_ ? phone_->received_blueprint() : "";
  if (!path.empty()) read_copy(path);
}

void ShareFiles::read_copy(const std::string& path) {
  read(path);
  Files::remove(path);
}

void ShareFiles::read(const std::string& path) {
  // A new file replaces one that is still being read. The old task is stopped first, or its late
  // result could be reported as that of the new file.
  stop_reading();
  status.emit("正在读取文件…");
  reading_ = ShareBlueprint::from_file(*this, path);
  tell_parsed(reading_);
}

void ShareFiles::stop_reading() {
  reading_.stop();
}

// Waits without holding up the game. A task that ends without a value emits nothing.
Task ShareFiles::tell_parsed(TaskOf<ParsedBlueprint> file) {
  if (const std::optional<ParsedBlueprint> result = co_await file) parsed.emit(*result);
}

void ShareFiles::choose() {
  if (phone_is_busy_) return;
  if (phone_) {
    phone_is_busy_ = true;
    return phone_->open_blueprint();
  }
  // Desktop dialogs are no substitute here, so the player is pointed to design codes instead.
  if (RunFacts::has("android")) return status.emit("这个 Android 构建缺少系统文件桥接，可通过设计码导入。");
  open_dialog({.title = "选择车辆蓝图",
               .folder = Files::downloads(),
               .filters = {{"车辆蓝图", "*.tmk"},
                           {"分享图片和二维码", "*.png"},
                           {"车辆设计码", "*.txt"},
                           {"旧车辆设计", "*.json"}}},
              [this](const std::string& path) { read(path); });
}

// ---- Out

void ShareFiles::deliver(const std::string& name, const Bytes& content, bool to_other_apps) {
  if (phone_is_busy_) return;
  // Checked before the ways part, so that neither the plugin nor a dialog is started for content
  // that cannot go out.
  if (content.empty() || content.size() > ShareBlueprint::MAX_FILE)
    return status.emit("输出内容为空或超过文件大小上限。");
  const std::string details =
      Text::format("%s · %s · 游戏 v%s · 蓝图格式 %d", name, Text::size(std::int64_t(content.size())),
                   RunFacts::version(), ShareBlueprint::FORMAT);
  if (phone_) return hand_to_phone(name, content, to_other_apps, details);
  if (RunFacts::has("android")) return status.emit("这个 Android 构建缺少系统文件桥接。");
  const std::string ending = extension(name);
  std::string capitals = ending;
  for (char& c : capitals) c = char(std::toupper(c));
  // The answer comes after this call has returned, so the lambda holds copies of the content and
  // the texts, not references to the caller's.
  open_dialog({.save = true,
               .title = "保存 " + name,
               .folder = Files::downloads(),
               .name = name,
               .filters = {{capitals + " 文件", "*." + ending}}},
              [=, this](const std::string& path) { save(with_extension(path, ending), content, details); });
}

// The plugin is given a path, not bytes, so the content is first written to a file of our own. The
// busy flag goes up only after that succeeded: a failed write sends no request, and no answer
// would come to lower the flag again.
void ShareFiles::hand_to_phone(const std::string& name, const Bytes& content, bool to_other_apps,
                               const std::string& details) {
  prune_staging();
  // The microseconds keep successive exports apart and let prune_staging() recognise the file
  // later. The name meant for the player travels beside the path.
  const std::string path = Text::format("%s/%d.%s", staging(), Clock::microseconds(), extension(name));
  if (const FileError error = Files::write(path, content); error != FileError::NONE)
    return status.emit(UI::unwritten(error, "无法准备导出文件。"));
  status.emit(details);
  phone_is_busy_ = true;
  if (to_other_apps)
    phone_->share_blueprint(path, name, mime(name));
  else
    phone_->save_blueprint(path, name, mime(name));
}

void ShareFiles::save(const std::string& path, const Bytes& content, const std::string& details) {
  if (const FileError error = Files::write(path, content); error != FileError::NONE)
    return status.emit(UI::unwritten(error, "保存失败。请检查位置是否可写。"));
  status.emit(details + "\n已保存 " + path);
  exported.emit(path);
}

Bytes ShareFiles::bundle(const std::string& stem, const Bytes& blueprint, const std::string& code,
                         const Bytes& card) {
  // One missing part voids the whole bundle. deliver() turns the empty result down with a message,
  // so the player does not get an archive that lacks a form its instructions speak of.
  if (blueprint.empty() || code.empty() || card.empty()) return {};
  const std::string how = Text::format(
      "《Tessmark》车辆蓝图\n"
      "游戏 v%s · 蓝图格式 %d\n"
      "\n"
      "在制造车间打开仓库，选择「导入车辆」，打开 .tmk 文件。\n"
      "也可以打开设计码 TXT，复制全部文字并粘贴到游戏。\n"
      "需要支持所用部件的游戏版本。导入前会显示预览并请你确认。\n"
      "导入时会另建车辆档案，可以自行修改和继续分享。\n",
      RunFacts::version(), ShareBlueprint::FORMAT);
  return zip({{stem + ".tmk", blueprint},
              {stem + ".png", card},
              {stem + "-设计码.txt", ByteView(code).copy()},
              {"导入说明.txt", ByteView(how).copy()}});
}

// ---- Dialogs: the desktop's own where it has one

void ShareFiles::open_dialog(const SystemDialog::Request& request, const Answer& chosen) {
  // One dialog at a time. The system's is tried first, and if it fails to open it is freed and the
  // game's own takes over, which needs the frame to live in; without a frame nothing opens.
  close_dialog();
  if (SystemDialog::available()) {
    SystemDialog& dialog = add<SystemDialog>();
    system_dialog_ = dialog;
    dialog.chosen.connect(this, chosen);
    if (dialog.open(request)) return;
    dialog.free();
  }
  if (!frame) return;
  FileDialog& dialog =
      frame->add<FileDialog>("files", request.save ? FileDialog::Mode::SAVE : FileDialog::Mode::OPEN);
  dialog_ = dialog;
  dialog.set_title(request.title);
  std::vector<FileDialog::Filter> filters;
  // The request names the label first, FileDialog::Filter the pattern.
  for (const auto& [label, pattern] : request.filters) filters.push_back({pattern, label});
  dialog.set_filters(filters);
  dialog.set_folder(request.folder);
  dialog.set_file_name(request.name);
  dialog.chosen.connect(this, chosen);
  dialog.closed.connect_later(&dialog, &FileDialog::free);  // it still tells what was chosen
  dialog.open_centered(UI::visible_rect().size() * DIALOG_SHARE);
}

bool ShareFiles::dialog_is_open() const {
  return (system_dialog_ && system_dialog_->is_open()) || (dialog_ && dialog_->is_open());
}

void ShareFiles::close_dialog() {
  if (system_dialog_) system_dialog_->free();
  if (dialog_) dialog_->free();
  system_dialog_ = nullptr;
  dialog_ = nullptr;
}

}  // namespace tess
