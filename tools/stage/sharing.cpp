// The archive, and vehicles on their way in and out.

#include <filesystem>

#include "engine/core/text.hpp"
#include "engine/render/scene_view.hpp"
#include "engine/ui/layer.hpp"
#include "pages.hpp"
#include "sharing/share_card.hpp"
#include "sharing/share_center.hpp"
#include "sharing/share_png.hpp"
#include "sharing/warehouse.hpp"
#include "workshop/editor/thumbnail_service.hpp"

namespace tess {

namespace {

// Not the developer's own.
void fill_archive(int vehicles) {
  const std::string folder = std::filesystem::temp_directory_path() / "tessmark-stage";
  // Has to come before the first use of Library, or the samples would go to whatever folder was
  // set before. Removing the folder then lets each run begin with an empty archive.
  Files::set_user_folder(folder);
  Files::remove(folder);
  const auto samples = Samples::catalog();
  for (int i = 0; i < vehicles; ++i) {
    // Starts over with the first sample when more vehicles are wanted than there are.
    const auto& sample = samples[std::size_t(i) % samples.size()];
    // Vehicles 1, 4, 7 and so on are packed and imported again, so the archive holds shared
    // vehicles with author and description beside plain ones.
    if (i % 3 == 1) {
      const ShareMeta meta = ShareBlueprint::metadata(sample.design, sample.name, "林间听雪",
                                                      "山地巡逻用，车体低矮，炮塔紧凑。");
      (void)Library::import_design(ShareBlueprint::from_bytes(ShareBlueprint::pack(sample.design, meta)), "");
    } else {
      (void)Library::add(sample.design, sample.name);
    }
    // Marks whichever vehicle is first in the list at that moment.
    if (i % 4 == 0) (void)Library::toggle_favorite(Library::ids().front());
  }
}

const Page WAREHOUSE{"warehouse", "the archive; --subject says how many vehicles are in it",
                     [](Stage& stage) {
                       // Nine vehicles when the subject is empty or not a number.
                       fill_archive(int(Text::to_whole(wish.subject).value_or(9)));
                       auto warehouse = std::make_unique<Warehouse>();
                       // Set before the move below, which leaves this pointer empty.
                       warehouse->thumbnails = stage.add<ThumbnailService>();
                       stage.tree().top().add(std::move(warehouse));
                     }};

void open_center(Stage& stage, const Library::Entry& entry) {
  auto center = std::make_unique<ShareCenter>();
  center->entry = entry;
  center->thumbnails = stage.add<ThumbnailService>();
  stage.tree().top().add(std::move(center));
}

const Page SHARE{"share", "what exports a vehicle of the archive", [](Stage& stage) {
                   fill_archive(2);
                   // Relies on the archive just filled: one of its two vehicles must have the id
                   // 2.
                   open_center(stage, *Library::read(2));
                 }};
const Page IMPORT{"import", "what imports vehicles", [](Stage& stage) {
                    fill_archive(2);
                    // An empty entry, as there is no vehicle to export.
                    open_center(stage, {});
                  }};

Task show_card(Node& stage, Thumbnails& thumbnails, int form) {
  // Each form shows another sample: form 0 takes index 2 and form 1 index 4, wrapped at the end of
  // the list.
  const auto entry = Samples::catalog()[std::size_t(form * 2 + 2) % Samples::SAMPLES.size()];
  ShareMeta meta =
      ShareBlueprint::metadata(entry.design, entry.name, "林间听雪",
                               "山地巡逻用，车体低矮，炮塔紧凑。\n火炮俯角十度，适合反斜面射击。");
  const CardMetrics metrics = ShareCard::metrics(entry.design);
  // Makes the card as wide as the main view: a form 900 wide in a view of 1800 is drawn at 2.
  const double scale = SceneView::main().size.x / ShareCard::FORMS[form].size.x;
  const auto qr = wish.inside ? SharePng::make_qr("TMK1:" + std::string(2000, 'A')) : Image();
  const auto card = co_await ShareCard::render(stage, &thumbnails, entry.design, metrics, meta,
                                               {.form = form, .regions = true, .embedded = true}, scale, qr);
  // Rendering may yield no card; the page then stays empty.
  if (card) stage.add<PictureBox>({}, Texture::make(*card)).fill_parent();
}

const Page CARD{
    "share-card", "a share card; --subject 0 … 5 is its form, --inside 1 adds a QR code", [](Stage& stage) {
      auto& layer = stage.add<Layer>();
      // The card may still be rendering when this lambda returns, so show_card is given nodes of
      // the stage, not locals.
      show_card(layer, stage.add<ThumbnailService>(), int(Text::to_whole(wish.subject).value_or(0)));
    }};

}  // namespace

}  // namespace tess
