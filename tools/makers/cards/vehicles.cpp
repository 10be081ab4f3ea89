// A portrait of every sample vehicle.

#include "cards/cards.hpp"
#include "kit/outputs.hpp"
#include "showroom/scene.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/compiler/samples.hpp"

namespace tess {

void make_vehicle_pictures() {
  Studio studio;
  for (const Samples::Sample& sample : Samples::SAMPLES) {
    const auto entry = Samples::read(sample.id);
    // `entry` is dereferenced on the next line, so this relies on give_up() not returning. One
    // unreadable sample thus stops the whole run, whereas make_workshop_cards() merely skips it.
    if (!entry) give_up("cannot read " + Samples::design_file(sample));
    const Blueprint blueprint = Compiler::compile(entry->design);
    const Image picture = studio.shoot_scene(480, 270, [&](Node& root) { portray(root, blueprint); });
    save_output(Samples::picture_file(sample), picture.png());
  }
}

}  // namespace tess
