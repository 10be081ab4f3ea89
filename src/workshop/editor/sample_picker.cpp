/*
 * Shows the sample vehicles as a scrolling grid of tiles and reports the player's choice through
 * `picked`, or the way back through `dismissed`. A tile uses its stored picture if that has data;
 * otherwise it asks `thumbnails` and is filled in when the picture arrives. So `thumbnails` has to
 * be set before ready() runs.
 */
#include "workshop/editor/sample_picker.hpp"

#include <algorithm>

#include "engine/core/files.hpp"
#include "engine/core/text.hpp"
#include "ui/kit/screen_root.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {

void SamplePicker::ready() {
  // Connected before the tiles send their requests, so that a picture made at once is not missed.
  // Ids without a waiting tile are ignored.
  if (thumbnails) {
    thumbnails->produced.connect(this, [this](int id, const TextureRef& picture) {
      if (const auto found = pictures_.find(id); found != pictures_.end() && found->second)
        found->second->set_texture(picture);
    });
  }
  ScreenFrame& frame = UI::root(*this, UI::WORKSHOP_START);
  UI::shade(frame, 0.9);
  Column& card = UI::centered_card(frame, 740);
  Row& head = UI::row(card);
  UI::label(head, "选择样车", 26, UI::ACCENT);
  UI::spacer(head);
  UI::button(head, "返回车间", [this] { dismissed.emit(); });

  Scroll& scroll = UI::form_scroll(card, 42);
  // A safe height of 600 gives the list 456; from about 711 up it stays at 540.
  scroll.set_minimum_size({0, std::min(540.0, 0.76 * UI::safe_rect().size().y)});
  Grid& grid = scroll.add<Grid>({}, 3);
  grid.expand(true, false);
  grid.set(Look::GAP, 8);
  grid.set(Look::GAP_DOWN, 8);
  for (const StoredVehicle& sample : Samples::catalog()) add_tile(grid, sample);
}

void SamplePicker::add_tile(Node& grid, const StoredVehicle& sample) {
  Panel& panel = UI::panel(grid);
  panel.set_touch(Touch::PASS);
  panel.set_minimum_size({213, 0});
  Column& tile = UI::column(panel);

  const bool has_picture = !sample.picture.empty() && Files::has_data(sample.picture);
  PictureBox& picture = tile.add<PictureBox>(
      {}, has_picture ? Texture::load(sample.picture, {.filter = Texture::Filter::MIPMAPS}) : nullptr);
  picture.set_touch(Touch::IGNORE);
  picture.set_minimum_size({0, 120});
  if (!has_picture && thumbnails) {
    // Noted before the request, because the handler finds the box by this id.
    pictures_[sample.id] = &picture;
    thumbnails->request(sample);
  }
  UI::label(tile, sample.name, 20);
  const Dict gun = WeaponLayout::gun(sample.design, WeaponLayout::primary(sample.design));
  UI::label(tile,
            Text::format("%.1f t  ·  %s mm %s", sample.summary.real("mass") * 0.001,
                         Text::format(is_machine_gun(gun) ? "%.1f" : "%.0f", gun.real("size")),
                         sample.summary.text("weapon")),
            14, UI::MUTED);
  // The button keeps its own copy of the sample and so does not depend on the reference.
  UI::prominent(UI::button(tile, "载入样车", [this, sample] { picked.emit(sample); }));
}

}  // namespace tess
