/*
 * Builds the page on which a vehicle is imported or shared, and gives its form calls to fill the
 * picture, the captions and the status line. Setup picks the import or the export form by whether
 * the given entry has an id, so the public fields must be set before the node enters the tree.
 * Sharing also pauses background thumbnails until the page leaves.
 */
#include "sharing/share_center.hpp"

#include "engine/core/run_facts.hpp"
#include "sharing/export_form.hpp"
#include "sharing/import_form.hpp"
#include "ui/kit/screen_root.hpp"
#include "ui/kit/widgets.hpp"

namespace tess {

namespace {

constexpr double MARGIN = 18, FORM_WIDTH = 338, STAGE_SHARE = 1.65;
constexpr Color STAGE = rgb(0x171d1b), BAY = rgb(0x111716);

}  // namespace

void ShareCenter::ready() {
  auto& frame = UI::root(*this, UI::SHEET, MARGIN);
  UI::shade(frame);
  files_ = &add<ShareFiles>();
  files_->frame = frame;

  auto& page = UI::column(frame);
  page.set(Look::GAP, 10);
  add_header(page);
  auto& middle = UI::row(page);
  middle.set(Look::GAP, 12);
  middle.expand();
  add_stage(middle);
  auto& side = UI::panel(middle);
  side.set_minimum_size({FORM_WIDTH, 0});
  UI::fill(side);
  status_bar_ = &UI::panel(page, UI::BACK);
  status_ = &UI::notice(*status_bar_, "");
  status_->set_wrap(Wrap::WORDS_FIRST, 2);
  status_->set_ellipsis(true);
  say("");

  // The form comes last because it is handed this page, whose labels, picture and file node have
  // to exist by then.
  if (imports()) {
    side.add<ImportForm>({}, *this);
    // Deferred, so that reading starts after this setup has returned.
    if (received) call_later(files_, &ShareFiles::read_incoming);
    return;
  }
  // Only a pause made here is undone in leaving(). One already in force belongs to someone else
  // and stays.
  if (thumbnails && !thumbnails->background_suspended()) {
    thumbnails->suspend_background(true);
    resumes_thumbnails_ = true;
  }
  side.add<ExportForm>({}, *this);
}

void ShareCenter::leaving() {
  if (resumes_thumbnails_ && thumbnails) thumbnails->suspend_background(false);
  resumes_thumbnails_ = false;
}

void ShareCenter::add_header(Node& page) {
  auto& header = UI::row(UI::panel(page, UI::BACK));
  header.set(Look::GAP, 14);
  UI::with_icon(UI::button(header, "返回仓库", [this] { dismiss(); }), "back");
  UI::label(header, imports() ? "导入车辆" : "分享设计", 28);
  UI::spacer(header);
  UI::label(header, "本地蓝图  ·  v" + RunFacts::version(), 14, UI::MUTED);
}

void ShareCenter::add_stage(Node& parent) {
  auto& stage = UI::panel(parent, STAGE);
  UI::fill(stage);
  stage.set_stretch(STAGE_SHARE);
  auto& column = UI::column(stage);
  auto& bay = column.add<Margins>();
  UI::fill(bay);
  bay.add<ColorRect>({}, BAY);
  picture_ = &bay.add<PictureBox>();
  caption_ = &UI::label(column, "", 25);
  caption_->set_ellipsis(true);
  about_ = &UI::notice(column, "");
  about_->set_wrap(Wrap::WORDS_FIRST, 5);
  about_->set_ellipsis(true);
}

void ShareCenter::late_input(InputEvent& event) {
  if (!event.struck(KeyCode::ESCAPE)) return;
  event.handled = true;
  dismiss();
}

// Escape and the back button both end here, so with a file dialog open the first press closes that
// and the next one leaves.
void ShareCenter::dismiss() {
  if (files_->dialog_is_open())
    files_->close_dialog();
  else
    dismissed.emit();
}

void ShareCenter::say(std::string_view line) {
  status_->set_text(line);
  status_bar_->set_visible(!line.empty());
}

void ShareCenter::show(std::string_view caption, std::string_view about) {
  caption_->set_text(caption);
  about_->set_text(about);
}

void ShareCenter::show_picture(TextureRef picture) {
  picture_->set_texture(std::move(picture));
}

// An empty image turns into a null texture, which clears the picture.
void ShareCenter::show_picture(const Image& picture) {
  show_picture(picture.empty() ? nullptr : Texture::make(picture, {.filter = Texture::Filter::MIPMAPS}));
}

}  // namespace tess
