/*
 * Runs the sharing page: texts, a tab for the blueprint and its code, a tab for the card, and the
 * exports of both. Edits pass through note_change(), which restarts a short timer; when it ends,
 * refresh() packs the design again and, on the card tab, renders a new preview. Exports pack
 * afresh and hand their bytes to the center's files through deliver(). Slow work is bracketed by
 * set_busy(), which locks the export buttons and holds back a refresh that falls due meanwhile.
 */
#include "sharing/export_form.hpp"

#include "engine/core/text.hpp"
#include "engine/system/desktop.hpp"
#include "engine/system/workers.hpp"
#include "sharing/share_center.hpp"
#include "sharing/share_png.hpp"
#include "ui/kit/widgets.hpp"

namespace tess {

namespace {

constexpr double DEBOUNCE = 0.28;  // s after the last change
constexpr double FIELD_HEIGHT = 44, DESCRIPTION_HEIGHT = 74;
constexpr std::size_t LONG_CODE = 10'000, SHOWN_CODE = 78;  // characters
constexpr const char* TOO_LARGE_FOR_QR = "当前车辆超出单个二维码容量，可使用 .tmk、完整设计码或可导入 PNG。";

}  // namespace

// The metrics are worked out once here and reused for each card.
ExportForm::ExportForm(ShareCenter& center)
    : center_(center),
      design_(center.entry.design),
      metrics_(ShareCard::metrics(design_)),
      debounce_(add<Timer>("debounce")) {}

// ---- The form

void ExportForm::ready() {
  center_.files().status.connect(this, &ExportForm::report);
  debounce_.ended.connect(this, &ExportForm::refresh);
  set(Look::GAP, 10);

  Row& tabs = UI::row(*this);
  blueprint_tab_ = &UI::button(tabs, "蓝图与设计码", [this] { turn_to(false); });
  card_tab_ = &UI::button(tabs, "分享卡片", [this] { turn_to(true); });
  for (Button* tab : {blueprint_tab_, card_tab_}) tab->expand(true, false);
  Scroll& scroll = UI::form_scroll(*this);
  UI::fill(scroll);
  Column& form = UI::column(scroll);
  form.set(Look::GAP, 10);
  add_texts(form);
  add_blueprint_page(form);
  add_card_page(form);
  add_saved_place(form);
  // Both pages and footers must exist by now, since turn_to() shows or hides them all.
  turn_to(false);
  // Called directly, so the size and start of the code are there at once instead of after the
  // timer.
  refresh();
}

// The text is passed in before the handler is connected, so filling the form does not count as an
// edit.
TextField& ExportForm::add_field(Node& form, const char* caption, std::string_view text, std::size_t limit) {
  UI::label(form, caption, 15, UI::MUTED);
  TextField& field = form.add<TextField>({}, text);
  field.set_limit(int(limit));
  field.set_minimum_size({0, FIELD_HEIGHT});
  field.set_spoken_name(caption);
  field.changed.connect(this, &ExportForm::note_change);
  return field;
}

void ExportForm::add_texts(Node& form) {
  const Library::Entry& entry = center_.entry;
  // The name that signed_metadata() stored at the last export.
  const std::string nickname = profile_.load().content.dict("share").text("author");
  name_ = &add_field(form, "车辆名称", entry.name, ShareBlueprint::LONGEST_TITLE);
  author_ = &add_field(form, "分享昵称（可留空）", nickname, ShareBlueprint::LONGEST_TITLE);
  author_->set_placeholder("留空以匿名分享");
  description_ = &add_field(form, "车辆介绍（可留空）", entry.source.text("description"),
                            ShareBlueprint::LONGEST_DESCRIPTION);
  description_->set_placeholder("介绍这辆车的设计");
  description_->set_many_lines(true);
  description_->set_minimum_size({0, DESCRIPTION_HEIGHT});
  if (const std::string credit = ShareBlueprint::attribution(entry.source); !credit.empty())
    UI::notice(form, credit + "  ·  " + entry.source.dict("origin").text("name"));
  // Without the plugin there is no choice of where to send, and to_other_apps_ keeps its initial
  // value.
  if (!plugin<TessmarkShare>()) return;
  Row& row = UI::row(form);
  UI::label(row, "发送方式", 15, UI::MUTED);
  UI::options(row, {"保存到手机", "系统分享"}, 0, [this](int index) {
    to_other_apps_ = index == 1;
  }).expand(true, false);
}

void ExportForm::add_blueprint_page(Node& form) {
  blueprint_page_ = &UI::column(form);
  CardForm::add_box(*blueprint_page_, ".tmk 附带车辆预览", false, [this](bool on) {
    with_preview_ = on;
    note_change();
  });
  Row& codes = UI::row(*blueprint_page_);
  add_export(codes, "复制设计码", "code", [this] { copy_code(); }).expand(true, false);
  add_export(codes, "导出 TXT", "", [this] { export_code(); }).expand(true, false);
  code_size_ = &UI::notice(*blueprint_page_, "");
  code_start_ = &UI::notice(*blueprint_page_, "");
  code_start_->set_wrap(Wrap::WORDS_FIRST, 2);
  add_export(*blueprint_page_, "导出二维码", "qr", [this] { export_qr(); });
  // Added to the page itself and not to the scrolled form, so the main export button stays in
  // view.
  blueprint_footer_ = &UI::column(*this);
  UI::prominent(add_export(*blueprint_footer_, "导出 .tmk 蓝图", "save", [this] { export_file(); }));
}

void ExportForm::add_card_page(Node& form) {
  card_ = &form.add<CardForm>({}, center_.workshop_angle);
  card_->changed.connect(this, &ExportForm::note_change);
  card_footer_ = &UI::column(*this);
  // set_embedded() emits the card's changed signal, which brings note_change() to update the hint
  // and the preview.
  CardForm::add_box(*card_footer_, "PNG 同时包含完整车辆蓝图", false,
                    [this](bool on) { card_->set_embedded(on); });
  embedding_hint_ = &UI::notice(*card_footer_, "请发送原始文件。平台压缩后可能无法导入。");
  embedding_hint_->set_visible(false);
  UI::prominent(add_export(*card_footer_, "导出 PNG", "save", [this] { export_card(false); }));
  add_export(*card_footer_, "导出组合 ZIP", "", [this] { export_card(true); });
}

void ExportForm::add_saved_place(Node& form) {
  saved_ = &UI::column(form);
  saved_->set_visible(false);
  // Cuts the path at its last slash: "/a/b/car.tmk" opens "/a/b".
  UI::button(*saved_, "打开所在文件夹",
             [this] { Desktop::show_folder(saved_path_.substr(0, saved_path_.rfind('/'))); });
  UI::button(*saved_, "复制文件路径", [this] { Desktop::copy(saved_path_); });
  center_.files().exported.connect(this, [this](const std::string& path) {
    saved_path_ = path;
    saved_->set_visible(true);
  });
}

// Registers the button so that set_busy() can lock it; an export made with a plain UI::button
// would stay open during a render. An empty icon name means none, but it must not be null.
Button& ExportForm::add_export(Node& parent, const char* text, const char* icon, UI::Action run) {
  Button& button = UI::button(parent, text, std::move(run));
  if (*icon) UI::with_icon(button, icon);
  exports_.push_back(&button);
  return button;
}

// ---- What is shown

void ExportForm::turn_to(bool card) {
  // Set first, because note_change() and show_thumbnail() both depend on it.
  on_card_ = card;
  blueprint_tab_->show_pressed(!card);
  card_tab_->show_pressed(card);
  for (Column* part : {blueprint_page_, blueprint_footer_}) part->set_visible(!card);
  card_->set_visible(card);
  card_footer_->set_visible(card);
  if (card)
    note_change();
  else
    show_thumbnail();
}

// On the blueprint tab the card is not marked old, even though the texts are on it too. That is
// enough because turning to the card tab comes through here again and marks it.
void ExportForm::note_change() {
  if (on_card_) {
    show_card_size();
    embedding_hint_->set_visible(card_->settings().embedded);
    card_is_old_ = true;
  } else {
    center_.show(name(), vehicle_state());
  }
  debounce_.start(DEBOUNCE);
}

std::string ExportForm::vehicle_state() const {
  return metrics_.category + "  ·  " + (metrics_.ready ? "可试车" : "车体草稿");
}

// Uses the picture stored with the entry when it can be loaded and otherwise has one drawn, which
// takes a while.
Task ExportForm::show_thumbnail() {
  center_.show(name(), vehicle_state());
  const std::string& file = center_.entry.picture;
  const TextureRef known = file.empty() ? nullptr : Texture::load(file, {.filter = Texture::Filter::MIPMAPS});
  center_.show_picture(known);
  if (known || !center_.thumbnails) co_return;
  const std::optional<Image> drawn = co_await center_.thumbnails->preview(design_);
  // The player may have turned to the card while this was drawn; its preview must not be replaced.
  if (drawn && !on_card_) center_.show_picture(*drawn);
}

// Tells the size of the exported file, not of the preview: a form of 1280 × 720 at scale 1.5 reads
// 1920 × 1080.
void ExportForm::show_card_size() {
  const CardSettings settings = card_->settings();
  const Vec2 size = card_->form().size * card_->scale();
  center_.show(card_->form().name,
               Text::format("%d × %d px%s", size.x, size.y, settings.embedded ? "  ·  含完整车辆设计" : ""));
}

void ExportForm::set_busy(bool busy) {
  busy_ = busy;
  for (Button* button : exports_) button->set_disabled(busy);
  // Takes up the refresh that was put off while busy and clears the mark, so several requests lead
  // to one.
  if (!busy && std::exchange(waiting_, false)) debounce_.start(DEBOUNCE);
}

// Brings the code's size and first characters up to date on either tab, then renders the card if
// it is in view and out of date.
Task ExportForm::refresh() {
  if (busy_) {
    waiting_ = true;
    co_return;
  }
  const Bytes file = ShareBlueprint::pack(design_, metadata());
  const std::string code = ShareBlueprint::to_code(file);
  std::string size = Text::format("%d 字符  ·  %s", code.size(), Text::size(std::int64_t(file.size())));
  if (code.size() > LONG_CODE) size += "\n设计码较长，文件分享更方便。";
  code_size_->set_text(size);
  code_start_->set_text(code.substr(0, SHOWN_CODE) + (code.size() > SHOWN_CODE ? "…" : ""));
  if (!on_card_ || !card_is_old_) co_return;

  // Cleared before the wait: a change during rendering sets it again, and the next refresh then
  // draws once more. Clearing it afterwards would lose that change.
  card_is_old_ = false;
  // Copied, since the player can go on changing the form while the card renders.
  const CardSettings settings = card_->settings();
  const bool with_qr = card_->wants_qr();
  const Image qr = with_qr ? SharePng::make_qr(code) : Image();
  set_busy(true);
  const std::optional<Image> card = co_await ShareCard::render(
      *this, center_.thumbnails, design_, metrics_, metadata(), settings, ShareCard::PREVIEW_SCALE, qr);
  set_busy(false);
  // Turned away in the meantime: the blueprint tab shows its own picture now.
  if (!on_card_) co_return;
  if (card && !card->empty()) center_.show_picture(*card);
  show_card_size();
  if (with_qr && qr.empty()) center_.say(TOO_LARGE_FOR_QR);
}

// ---- What goes out

std::string ExportForm::name() const {
  const std::string name = ShareBlueprint::clean(name_->text(), ShareBlueprint::LONGEST_TITLE);
  return name.empty() ? center_.entry.name : name;
}

// Free of side effects, so refresh() can call it after each edit; exports go through
// signed_metadata().
ShareMeta ExportForm::metadata() const {
  return ShareBlueprint::metadata(design_, name(), author_->text(), description_->text());
}

// Also remembers the nickname for the next visit. A failed save is ignored and does not stop the
// export.
ShareMeta ExportForm::signed_metadata() {
  ShareMeta meta = metadata();
  (void)profile_.save({{"share", Dict{{"author", meta.author}}}});  // a convenience only
  return meta;
}

std::string ExportForm::code() {
  return ShareBlueprint::to_code(ShareBlueprint::pack(design_, signed_metadata()));
}

// Adds the details of the last delivery to status lines that contain one of these words. The loop
// stops at the first match, so a line with two of them gets the details once.
void ExportForm::report(std::string line) {
  for (const char* told : {"已保存", "蓝图格式", "分享菜单"}) {
    if (line.find(told) == std::string::npos || details_.empty()) continue;
    line += "  ·  " + details_;
    break;
  }
  center_.say(line);
}

void ExportForm::deliver(const std::string& name, const Bytes& content, std::string_view details) {
  // Stored before the files are handed over, because report() reads it when their status arrives.
  details_ = details;
  center_.files().deliver(name, content, to_other_apps_);
}

Task ExportForm::export_file() {
  // Taken before the wait, so edits made while the preview is drawn do not reach this file.
  const ShareMeta meta = signed_metadata();
  Bytes preview;
  if (with_preview_) {
    set_busy(true);
    if (center_.thumbnails)
      if (const std::optional<Image> drawn = co_await center_.thumbnails->preview(design_))
        preview = drawn->png();
    set_busy(false);
    // The player asked for a preview, so without one nothing is exported and he is told to untick
    // it. This also covers a center without thumbnails.
    if (preview.empty()) {
      center_.say("未能生成车辆预览。可取消附图后导出蓝图。");
      co_return;
    }
  }
  deliver(ShareBlueprint::file_stem(meta.name) + ".tmk", ShareBlueprint::pack(design_, meta, preview),
          preview.empty() ? "未附预览" : "含车辆预览");
}

void ExportForm::copy_code() {
  const std::string code = this->code();
  if (code.empty()) return center_.say("无法生成完整设计码。");
  Desktop::copy(code);
  center_.say(Text::format("已复制完整设计码 · %d 字符", code.size()));
}

void ExportForm::export_code() {
  deliver(ShareBlueprint::file_stem(name()) + "-设计码.txt", ByteView(code()).copy(), "");
}

void ExportForm::export_qr() {
  const std::string code = this->code();
  const Bytes png = SharePng::make_qr(code).png();
  if (png.empty()) return center_.say(TOO_LARGE_FOR_QR);
  // Decodes the finished picture and compares it with the whole code, so a QR code that does not
  // read back exactly is not handed out.
  if (SharePng::read_qr(png) != code) return center_.say("无法可靠读回此二维码。请选择蓝图文件或设计码。");
  deliver(ShareBlueprint::file_stem(name()) + "-二维码.png", png, "含完整设计码");
}

// Takes a snapshot of the choices, packs the design, draws the card, checks its QR code and embeds
// the blueprint last. With `bundle` the card goes into a ZIP together with the blueprint and its
// code.
Task ExportForm::export_card(bool bundle) {
  const CardSettings settings = card_->settings();
  const double scale = card_->scale();
  const bool with_qr = card_->wants_qr();
  const ShareMeta meta = signed_metadata();
  Bytes blueprint;
  // A plain picture carries no design, so packing is skipped and cannot make the export fail.
  if (bundle || settings.embedded || with_qr) {
    blueprint = ShareBlueprint::pack(design_, meta);
    if (blueprint.empty()) {
      center_.say("无法封装完整车辆数据。");
      co_return;
    }
  }
  const std::string code = ShareBlueprint::to_code(blueprint);
  const Image qr = with_qr ? SharePng::make_qr(code) : Image();

  set_busy(true);
  center_.say("正在渲染车辆分享卡…");
  Bytes png = (co_await draw_card(meta, settings, scale, qr)).value_or(Bytes());
  std::string details = bundle || settings.embedded ? "含完整车辆蓝图" : "仅展示图片";
  if (with_qr && !png.empty()) {
    // Holds its own copy of the bytes, since it runs on a worker while this task is suspended.
    const auto read_back = [png] { return SharePng::read_qr(png); };
    if (co_await Workers::result(*this, read_back) != code) {
      // Replaces the note on the contents, so the player learns why the code is missing.
      details = "此版面无法放下可识别的完整二维码";
      // Draws the card again without the code. If make_qr() gave an empty image the card was drawn
      // without one already, and this is skipped.
      if (!qr.empty()) png = (co_await draw_card(meta, settings, scale, {})).value_or(Bytes());
    }
  }
  // Comes after the QR check, because a second drawing would replace the bytes and lose an
  // embedded blueprint.
  if (settings.embedded && !png.empty()) png = SharePng::embed(png, blueprint);
  // Ahead of the failure exit, so the buttons open again on both paths.
  set_busy(false);
  if (png.empty()) {
    center_.say("图片生成失败。可以选择另一种分辨率重试。");
    co_return;
  }
  center_.say("");
  const std::string stem = ShareBlueprint::file_stem(meta.name);
  if (bundle)
    deliver(stem + ".zip", ShareFiles::bundle(stem, blueprint, code, png), details);
  else
    deliver(stem + ".png", png, details);
}

// The arguments are taken by value because they must outlast the waits inside. An empty result
// means that rendering or encoding failed.
TaskOf<Bytes> ExportForm::draw_card(ShareMeta meta, CardSettings settings, double scale, Image qr) {
  const std::optional<Image> card =
      co_await ShareCard::render(*this, center_.thumbnails, design_, metrics_, meta, settings, scale, qr);
  if (!card || card->empty()) co_return Bytes();
  // Converting to RGB drops the alpha channel. The PNG is encoded on a worker, from a copy of the
  // image.
  const auto pack = [card = *card] { return card.converted(Image::Format::RGB).png(); };
  co_return (co_await Workers::result(*this, pack)).value_or(Bytes());
}

}  // namespace tess
