#include "cards/cards.hpp"

#include "engine/core/text.hpp"
#include "kit/outputs.hpp"
#include "vehicle/design/decoration_catalog.hpp"
#include "vehicle/design/track_wheel_catalog.hpp"

namespace tess {

void make_decoration_cards() {
  Studio studio;
  for (const std::string_view kind : Decor::kinds()) {
    const std::string stem = Decor::stem(kind);
    if (kind == "dec073" || kind == "dec074") continue;  // they show another one's card
    stand(studio, dressed_model(Decor::model_file(kind)));
    const bool helmet = kind == "dec013" || kind == "dec014" || kind == "dec015";
    const Bytes card = studio.shoot({.from = {helmet ? -12.0 : -24.0, helmet ? 218.0 : 33.0, 0}}).png();
    save_output("assets/decorations/cards/" + stem + ".png", card);
    if (const std::string icon = Decor::card_file(kind); !icon.ends_with(stem + ".png"))
      save_output(icon, card);
  }
}

void make_wheel_cards() {
  Studio studio;
  for (const TrackWheelCatalog::Model& wheel : TrackWheelCatalog::MODELS) {
    const std::string folder(TrackWheelCatalog::DIRECTORY), id(wheel.id);
    stand(studio, dressed_model(folder + id + ".glb"), scaled({wheel.width, wheel.radius, wheel.radius}));
    save_output(folder + "thumbs/" + id + ".png", studio.shoot({.from = {-12, 62, 0}}).png());
  }
}

}  // namespace tess
