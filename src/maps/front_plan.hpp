#pragma once

// What the files of the shattered frontline say, read and checked as a whole. Touches nothing
// of the game: a worker may load it.

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "engine/core/height_grid.hpp"
#include "engine/core/value.hpp"
#include "engine/render/model.hpp"
#include "ground/ground.hpp"
#include "maps/lanes.hpp"

namespace tess {

struct FrontPlan {
  static const std::string FOLDER, KIT;

  // Shared by all who hold it. Null, and a line in the log, when a file is missing or broken.
  static std::shared_ptr<const FrontPlan> load();

  struct Solid {
    Vec3 size;     // m
    Vec2 at{0.0};  // its middle, (x, z) from that of the model
  };
  struct Relic {  // a kind of thing that lies about
    ModelRef model;
    std::vector<Solid> solids;  // none: one drives over it
    SurfaceKind surface = SurfaceKind::SOIL;
    bool has_windows = false;
    bool is_litter = false;  // casts no shadow, and is not seen from afar
  };
  struct Prop {
    const Relic* relic;
    std::string name;
    Vec2 at;
    double yaw, lift, scale;  // radians, m
  };
  struct Puddle {
    Vec2 at;
    double radius;
  };

  Rect bounds;
  HeightGrid heights;
  Image cover;  // of the ground within the bounds: red gravel, green churned soil, blue grit
  std::map<std::string, Relic, std::less<>> relics;
  std::vector<Prop> props;
  std::vector<Puddle> puddles;
  Vec2 spawns[2][3], alone[4];
  Lanes lanes;
  Vec2 objective;
  double objective_radius = 0;

  TravelGround ground_at(const Vec2& point) const;

 private:
  std::string read();  // what is wrong; empty when all is well
  std::string read_layout(const Dict& layout);
  void read_relics();
};

}  // namespace tess
