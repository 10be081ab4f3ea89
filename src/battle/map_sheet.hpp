#pragma once

// A battlefield that has no picture yet, as a sheet of paper would show it: where the
// teams start and what they fight for.

#include "engine/ui/control.hpp"
#include "ui/pages/battle_maps.hpp"

namespace tess {

class MapSheet : public Control {
 public:
  explicit MapSheet(bool named) : named_(named) { set_touch(Touch::IGNORE); }
  void show_map(const BattleMaps::Entry& map);

 protected:
  void draw(Canvas& canvas) override;

 private:
  void draw_start(Canvas& canvas, const Vec2& way, std::string_view name) const;

  const BattleMaps::Entry* map_ = nullptr;
  bool named_;  // large enough for names
};

}  // namespace tess
