#pragma once

// Lays spall liners on the walls of the cabins: one, several, a region's or all of a host.

#include <string>
#include <vector>

#include "vehicle/interior/interior_layout.hpp"

namespace tess {

class InteriorTools;

class LinerLaying {
 public:
  explicit LinerLaying(InteriorTools& tools) : tools_(tools) {}

  bool picking() const { return picking_; }
  void draw();                  // the controls for new ones
  void draw_liner(Dict liner);  // those of the selected one
  void draw_walls();            // in the picture: what is chosen and what is planned
  void toggle(const std::string& site);
  void drop_preview();
  void drop();  // all that was begun

 private:
  enum Method { BY_HAND, ONE_WALL, WALLS, REGION, ALL };
  void draw_sites(const InteriorLayout::Sites& sites);
  bool draw_regions();
  std::vector<Dict> candidates(const InteriorLayout::Sites& sites) const;
  void stage();
  void apply();
  void draw_surface(const Dict& liner, const InteriorLayout::Sites& sites);

  InteriorTools& tools_;
  int method_ = BY_HAND;
  std::vector<std::string> chosen_;  // sites, in this order
  int region_ = 0;                   // id
  bool picking_ = false;             // taps choose sites
  std::vector<InteriorLayout::Fitting> staged_;
  std::string status_;
};

}  // namespace tess
