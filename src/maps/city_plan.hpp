#pragma once

// What the files of the Greybay district say, read and checked as a whole. Touches nothing
// of the game: a worker may load it.

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/core/geometry.hpp"
#include "engine/core/value.hpp"
#include "engine/render/image.hpp"
#include "engine/render/model.hpp"
#include "ground/surfaces.hpp"
#include "maps/lanes.hpp"

namespace tess {

struct CityPlan {
  static const std::string FOLDER, KIT;

  // Shared by all who hold it. Null, and a line in the log, when the plan is missing or broken. A model
  // may be missing: then nothing is seen of it.
  static std::shared_ptr<const CityPlan> load();

  struct House {
    std::string model;
    Vec2 at;
    double yaw;  // degrees
    Vec3 size;   // it is stretched to that
  };
  struct Prop {
    std::string model;
    Vec2 at;
    double yaw, scale, base;  // degrees; m above the street
  };
  struct Solid {  // of a prop at scale 1
    Vec3 size;
    SurfaceKind surface;
  };
  struct Block {  // of the ring around the district
    std::vector<House> front, background;
    std::vector<Prop> details;
  };
  struct Marking {
    Rect area;
    double white, dark;
  };
  struct Start {
    Vec2 at;
    double yaw;
  };

  Rect bounds;
  double outskirts_span = 0;  // m along the side of the whole street surface
  std::vector<House> houses;
  std::vector<Prop> props;
  std::map<std::string, Solid, std::less<>> solids;
  std::vector<Block> outskirts;
  std::vector<Marking> markings;
  std::vector<Vec2> trees;
  Vec2 objective;
  double objective_radius = 0;
  Start teams[2][3], alone[4];
  std::vector<Vec2> patrol;
  Vec2 support[2];
  Lanes lanes;

  Image surface, outskirts_surface;  // red: pavement, green: concrete, blue: lawn, alpha: open sky
  Image ground;                      // the first one, small, to be asked in every step
  std::map<std::string, ModelRef, std::less<>> models;

 private:
  std::string read();  // what is wrong; empty when all is well
  std::string read_layout(const Dict& layout);
};

}  // namespace tess
