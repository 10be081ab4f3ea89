#include "workshop/planning/edit.hpp"

#include <gtest/gtest.h>

#include "vehicle/compiler/samples.hpp"
#include "vehicle/compiler/storage.hpp"
#include "vehicle/kit/battle_tank.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/running/track_wheels.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {
namespace {

constexpr std::array<std::string_view, 6> LISTS{"modules", "armor", "accessories",
                                                "hatches", "guns",  "turrets"};

// Tries something with every part of the vehicles that come with the game, and of one that has
// some of everything. The edit gets a design of its own each time.
template <class Edit>
void with_every_part(Edit edit) {
  std::vector<std::pair<std::string_view, Dict>> designs{{"battle tank", battle_tank()}};
  for (const Samples::Sample& sample : Samples::SAMPLES) {
    designs.emplace_back(sample.stem, Samples::read(sample.id)->design);
  }
  for (const auto& [name, design] : designs) {
    for (const std::string_view list : LISTS) {
      for (int i = 0; i < int(design.array(list).size()); ++i) {
        SCOPED_TRACE(testing::Message()
                     << name << ": " << list << " " << i << " " << design.array(list).dict(i).text("type"));
        edit(design.copy(), list, i);
        if (testing::Test::HasFailure()) return;
      }
    }
  }
}

void expect_loads(const Dict& design) {
  EXPECT_FALSE(Design::decode(design.copy()).empty()) << "it would be refused when it is loaded";
}

TEST(Edit, MirrorsEveryPartOnceOnly) {
  int mirrored = 0;
  with_every_part([&](const Dict& design, std::string_view list, int index) {
    if (!Edit::sync_part(design, list, index)) return;
    ++mirrored;
    expect_loads(design);
    const Dict once = design.copy();
    EXPECT_TRUE(Edit::sync_part(design, list, index));
    EXPECT_EQ(design, once);
  });
  EXPECT_GT(mirrored, 100);
}

}  // namespace
}  // namespace tess
