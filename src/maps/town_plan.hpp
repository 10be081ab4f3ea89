#pragma once

// What the files of the border town say, read and checked as a whole. Touches nothing of
// the game: a worker may load it.

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "engine/core/height_grid.hpp"
#include "engine/core/value.hpp"
#include "engine/render/model.hpp"
#include "world/surface_plan.hpp"

namespace tess {

struct TownPlan {
  static const std::string FOLDER;

  // Shared by all who hold it. Null, and a line in the log, when a file is missing or broken.
  static std::shared_ptr<const TownPlan> load();

  struct Junction {
    std::string name;
    Vec2 at;
  };
  struct Road {
    double width;
    bool dirt;
    std::vector<int> way;  // numbers of junctions
  };
  struct Thing {  // a house or what stands in the street
    std::string model;
    Vec2 at;
    double yaw;           // degrees
    Vec2 footprint{0.0};  // of houses
  };
  struct Grove {
    Vec2 at, reach;
    int trees;
  };

  Rect bounds;
  Vec2 market;
  double market_radius = 0;
  Vec2 spawns[2][3];
  std::vector<Junction> junctions;
  std::vector<Road> roads;
  std::vector<Thing> buildings, props;
  std::vector<Grove> groves;
  std::vector<Vec2> yard_trees;

  HeightGrid heights;  // a square around the bounds, on a lattice of eighths of a metre
  Image cover;         // of the ground, as SurfacePlan has it
  std::map<std::string, ModelRef, std::less<>> models;

  Vec2 junction(std::string_view name) const;  // one that is known to be there
  Color cover_at(const Vec2& point) const;

 private:
  std::string read();  // what is wrong; empty when all is well
  std::string read_layout(const Dict& layout);
  std::string read_heights(int cells);
};

}  // namespace tess
