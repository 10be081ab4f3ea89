#pragma once

// Where vehicles fit between what stands on a map: a plan of small cells (a navigation grid), surveyed once.
// Roads lead across the map; this leads from a road into a yard and out again.

#include <vector>

#include "world/battlefield.hpp"

namespace tess {

class OpenGround {
  enum Space : char { CLOSED, NARROW, WIDE };

 public:
  struct Wreck {
    Transform pose;
    Vec2 size{3, 6};  // m, seen from above: width and length
  };

  void survey(const Battlefield& map, bool heavy = false);  // once everything stands there; for whom
  void place_wrecks(const std::vector<Wreck>& wrecks);      // the only ones

  // Without a survey everything is open.
  bool open(const Vec3& at) const;       // and there is a way to it from the rest of the map
  bool roomy(const Vec3& at) const;      // one can turn there, too
  Vec3 beside(const Vec3& place) const;  // the nearest open one; itself when it is open
  bool straight(const Vec3& from, const Vec3& to) const;
  bool wide(const Vec3& from, const Vec3& to) const { return all(WIDE, from, to); }
  static int passed(const Vec3& from, const Vec3& to, const std::vector<Vec3>& places);  // too near
  // Corners to drive to in turn, the last one `to`; empty when there is no way. Where it can, it
  // keeps away from walls and leads `round` these places; who names one twice means it.
  std::vector<Vec3> way(const Vec3& from, const Vec3& to, const std::vector<Vec3>& round = {}) const;

 private:
  struct Cell {
    int x = 0, z = 0;
  };
  Space space(const Vec3& at) const;
  bool all(Space least, const Vec3& from, const Vec3& to) const;  // of the cells between them
  std::vector<Vec3> corners(const Vec3& from, const std::vector<Vec3>& cells,
                            const std::vector<Vec3>& round) const;
  Cell cell(const Vec3& at) const;
  int index(const Cell& cell) const { return cell.z * width_ + cell.x; }
  bool inside(const Cell& cell) const {
    return cell.x >= 0 && cell.z >= 0 && cell.x < width_ && cell.z < depth_;
  }
  bool climbs(int from, int to) const;
  int nearest_open(const Vec3& from) const;  // its index; −1: none near
  Vec3 middle(int index) const;
  void close_gullies();
  void keep_largest_area();

  Vec2 corner_{0.0};
  int width_ = 0, depth_ = 0;
  std::vector<Space> surveyed_, spaces_;  // without and with wrecks
  std::vector<float> heights_;
};

}  // namespace tess
