/*
 * Turns a design file, a pasted code or the clipboard into a previewed vehicle and stores it in
 * the archive on confirmation. Files arrive through the `parsed` signal of the center's file
 * reader, codes through from_code(); both end in show(), which fills the widgets or, on an error,
 * hides them through show_nothing(). parsed_ and arrived_ carry the result over to store(), while
 * arrivals_ tells whether a late picture still belongs to the vehicle on show. ready() builds the
 * arrival widgets and the confirm button before it calls show_nothing(), which uses them
 * unchecked.
 */
#include "sharing/import_form.hpp"

#include "engine/core/text.hpp"
#include "engine/system/desktop.hpp"
#include "sharing/share_card.hpp"
#include "sharing/share_center.hpp"
#include "ui/kit/widgets.hpp"

namespace tess {

namespace {

constexpr double CODE_HEIGHT = 113, FIELD_HEIGHT = 44;
constexpr const char* CONFIRM = "确认后保存为独立档案。";

}  // namespace

ImportForm::ImportForm(ShareCenter& center) : center_(center) {}

void ImportForm::ready() {
  center_.files().parsed.connect(this, &ImportForm::show);
  center_.files().status.connect(&center_, &ShareCenter::say);
  const auto read = [this](std::string_view code) {
    // Otherwise a file that is still being read could arrive later and replace the vehicle of this
    // code.
    center_.files().stop_reading();
    show(ShareBlueprint::from_code(code));
  };

  set(Look::GAP, 10);
  Scroll& scroll = UI::form_scroll(*this);
  UI::fill(scroll);
  Column& form = UI::column(scroll);
  form.set(Look::GAP, 10);
  Button& choose = UI::button(form, "从文件导入", [this] { center_.files().choose(); });
  UI::prominent(UI::with_icon(choose, "import_design"));
  UI::button(form, "解析剪贴板", [=] { read(Desktop::clipboard()); });
  UI::notice(form, "可选择 .tmk、设计码 TXT、原始蓝图 PNG、设计二维码或旧车辆 JSON。");
  UI::line(form);
  UI::label(form, "车辆设计码", 18);
  TextField& code = form.add<TextField>("code");
  code.set_many_lines(true);
  code.set_placeholder("粘贴以 TMK1: 开头的完整设计码");
  code.set_minimum_size({0, CODE_HEIGHT});
  code.submitted.connect(read);
  UI::button(form, "解析设计码", [&code, read] { read(code.text()); });
  add_arrival(form);
  confirm_ = &UI::prominent(UI::button(*this, "确认导入", [this] { store(); }));
  show_nothing("");
}

void ImportForm::add_arrival(Node& form) {
  arrival_ = &UI::column(form);
  arrival_->set(Look::GAP, 10);
  UI::line(*arrival_);
  UI::label(*arrival_, "保存到社区设计", 21);
  UI::label(*arrival_, "本地车辆名称", 15, UI::MUTED);
  name_ = &arrival_->add<TextField>("name");
  name_->set_limit(ShareBlueprint::LONGEST_TITLE);
  name_->set_minimum_size({0, FIELD_HEIGHT});
  facts_ = &UI::notice(*arrival_, "");
}

void ImportForm::show_nothing(const std::string& why) {
  // parsed_ keeps the previous vehicle here, so store() relies on arrived_ to refuse it.
  arrived_ = false;
  arrival_->set_visible(false);
  confirm_->set_visible(false);
  center_.show_picture(nullptr);
  center_.show("导入预览", "选择文件或粘贴设计码后查看整车。");
  center_.say(why);
}

void ImportForm::show(const ParsedBlueprint& result) {
  // Counted before the error check, so a picture still being drawn for the previous vehicle is
  // dropped even when the new input fails.
  ++arrivals_;
  if (!result.error.empty()) return show_nothing(result.error);
  parsed_ = result;
  arrived_ = true;
  arrival_->set_visible(true);
  confirm_->set_visible(true);
  const ShareMeta& meta = parsed_.meta;
  const CardMetrics metrics = ShareCard::metrics(parsed_.design);

  std::string about =
      metrics.category + "  ·  " + ShareBlueprint::attribution(ShareBlueprint::source_record(parsed_));
  if (!meta.origin.id.empty())
    about += (meta.remix ? "\n二次设计  ·  " : "\n来源设计  ·  ") + meta.origin.name;
  if (!meta.description.empty()) about += "\n" + meta.description;
  center_.show(meta.name, about);
  // Only a suggestion: import_design() looks for a free name again when storing, as the archive or
  // the text may have changed by then.
  name_->set_text(Library::available_name(meta.name));

  std::string facts = parsed_.via + "  ·  " + (parsed_.game.empty() ? "旧存档" : "游戏 v" + parsed_.game);
  facts += std::string("\n资产兼容  ·  ") + (metrics.ready ? "可直接试车" : "可继续编辑的草稿");
  for (const CardFigure figure : {CardFigure::WEIGHT, CardFigure::ENGINE, CardFigure::CREW, CardFigure::SIZE})
    if (const auto& [label, value] = metrics[figure]; !label.empty()) facts += "\n" + label + "  " + value;
  facts_->set_text(facts);

  center_.show_picture(parsed_.image);
  center_.say(parsed_.image.empty() ? CONFIRM : std::string("当前预览来自蓝图附图。") + CONFIRM);
  if (parsed_.image.empty()) draw_picture(arrivals_);
}

// The vehicle may have given way to another one until its picture is there.
Task ImportForm::draw_picture(int arrival) {
  // Without a thumbnail service the preview stays as show() left it.
  if (!center_.thumbnails) co_return;
  const std::optional<Image> picture = co_await center_.thumbnails->preview(parsed_.design);
  if (picture && arrival == arrivals_) center_.show_picture(*picture);
}

void ImportForm::store() {
  if (!arrived_) return;
  // The name field may be empty: import_design() then falls back to the name in the parsed
  // vehicle.
  const Library::Imported stored = Library::import_design(parsed_, name_->text());
  if (stored.error.empty())
    center_.imported.emit(stored.id, stored.name);
  else
    center_.say(stored.error);
}

}  // namespace tess
