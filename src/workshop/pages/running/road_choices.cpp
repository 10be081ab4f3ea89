/*
 * Builds the pickers for tyres and suspension that the page for one axle and the page for the
 * whole vehicle share. The caller decides what is affected, through a callback for the tyres and
 * through a list of axles for the suspension. Both report the change and then rebuild the form.
 */
#include "workshop/pages/running/road_choices.hpp"

#include "engine/core/files.hpp"
#include "engine/core/text.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/running/road_layout.hpp"
#include "workshop/editor/workshop.hpp"

namespace tess::RoadChoices {

namespace {

// Indexed by the tyre's place in RoadLayout::TIRES, so the two lists have to keep the same order.
constexpr std::string_view ABOUT[]{"低滚阻 · 硬路优先", "硬路与碎石的均衡配置",
                                   "泥地抓地更强 · 较重且硬路滚阻较高"};

}  // namespace

void draw_tires(Workshop& editor, std::string_view title, const Dict& shown,
                std::function<void(int tire)> choose) {
  Column& page = editor.sections();
  UI::notice(page, title, UI::ACCENT);
  Row& tiles = UI::row(page);
  // Kept within the list, because it also serves as the index into ABOUT below.
  const int active = int(shown["tire"].whole(0, 0, RoadLayout::TIRES.size() - 1));
  for (int i = 0; i < int(RoadLayout::TIRES.size()); ++i) {
    const RoadLayout::Tire& tire = RoadLayout::TIRES[i];
    Column& tile = UI::column(tiles);
    tile.expand(true, false);
    Button& picture = UI::button(tile, "", [&editor, choose, i] {
      // `choose` comes first, as the form is rebuilt from what it stored.
      choose(i);
      editor.changed();
      editor.rebuild_form();
    });
    picture.set_name("Tire" + std::to_string(i));
    picture.set_spoken_name(tire.name);
    picture.set_tooltip(tire.name);
    picture.set_minimum_size({66, 50});
    picture.set_toggles(true);
    picture.set_on(i == active);
    const std::string file = Text::format("assets/wheeled/%s.png", tire.file);
    // Without its picture the button still works, and the short name below tells which tyre it is.
    if (Files::has_data(file)) {
      picture.set_icon(Texture::load(file, {.filter = Texture::Filter::MIPMAPS}));
      picture.set(Look::ICON_WIDTH, 62);
    }
    UI::label(tile, tire.name_short, 13, i == active ? UI::TEXT : UI::MUTED).set_align(Align::CENTER);
  }
  UI::notice(page, ABOUT[active]);
}

void draw_suspension(Workshop& editor, const std::vector<Dict>& axles) {
  // There has to be at least one axle, and its type stands for all.
  const int chosen = int(axles.front().whole("susp"));
  UI::options(editor.sections(), UI::names(RoadLayout::SUSPENSIONS), chosen, [&editor, axles](int entry) {
    const RoadLayout::Suspension& type = RoadLayout::SUSPENSIONS[entry];
    // The copied Dicts still point into the design. Rest length and travel are overwritten along
    // with the type, so values set by hand are lost.
    for (Dict axle : axles)
      axle.merge({{"susp", double(entry)}, {"rest", type.rest}, {"travel", type.travel}});
    editor.changed();
    editor.rebuild_form();
  }).set_name("RoadSuspension");
}

}  // namespace tess::RoadChoices
