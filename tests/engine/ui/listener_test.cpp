#include <gtest/gtest.h>

#include "engine/audio/sound_player.hpp"
#include "engine/audio/sound_system.hpp"
#include "engine/render/camera.hpp"
#include "engine/render/offscreen_view.hpp"
#include "engine/ui/stage.hpp"

namespace tess {
namespace {

// Sounds are heard from where the player looks, whatever other pictures are taken.
TEST(Listener, IsTheCameraOfTheMainView) {
  Stage stage(320, 200, Window::Kind::HEADLESS);
  auto& card = stage.add<OffscreenView>("Card");
  card.add<Camera>("Card's camera").set_yaw(180);
  auto& camera = stage.add<Camera>("Camera");
  auto& siren = stage.add<SoundPlayer>("Siren");
  siren.set_clip(Clip::from_samples(std::vector<std::int16_t>(48000, 8000), 48000));
  siren.set_reach(10);
  siren.set_position({20, 0, 0});
  siren.play();
  auto to_the_right = [&] {  // how much louder on that side
    stage.frames(6);
    SoundSystem::get().record();
    stage.frames(2);
    const auto heard = SoundSystem::get().take_recording();
    return heard.back() - heard[heard.size() - 2];
  };
  EXPECT_GT(to_the_right(), 0.01);
  camera.set_yaw(180);
  EXPECT_LT(to_the_right(), -0.01);
}

}  // namespace
}  // namespace tess
