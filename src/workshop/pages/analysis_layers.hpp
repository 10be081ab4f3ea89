#pragma once

// The figures of an analysis, drawn over the vehicle: where its mass hangs, what it stands on,
// how its wheels are loaded.

#include <array>
#include <optional>
#include <vector>

#include "engine/render/drawable.hpp"
#include "workshop/planning/engineering_analysis.hpp"

namespace tess {

enum AnalysisTab {
  MASS,
  REGIONS_TAB,
  SUSPENSION,
  STABILITY,
  POWER,
  PRESSURE,
  PARTS,
  INERTIA,
  DIAGNOSES,
  INSIDE
};

class AnalysisLayers : public Node3D {
 public:
  AnalysisLayers();

  struct Shown {
    enum Flag { CENTER, SUPPORT, LOADS, TAB };  // layers that the player switches
    int tab = MASS;
    std::array<bool, 4> flags{true, false, false, true};
    Balance::Stability projected;  // the centre of mass as gravity pulls now
    std::optional<MassRow::Category> focus;
    std::optional<Analysis::Part> part;
    Vec2 quarter{0.0};       // m, how far the quarters' areas reach
    std::vector<Box> boxes;  // of the category in focus
  };
  void draw(const Analysis::Result& result, const Shown& shown);

 private:
  void fill(const Polygon& polygon, const Color& color);
  void outline(const Polygon& polygon, const Color& color);
  void line(const Vec3& a, const Vec3& b, const Color& color) { add_line(lines_, a, b, color); }
  void ring(const Vec3& center, double radius, const Vec3& first, const Vec3& second, const Color& color);
  void orb(const Vec3& center, double radius, const Color& color);
  void dashes(const Vec3& a, const Vec3& b, const Color& color);
  void cross(const Vec3& at, double half, const Color& color);
  Vec3 on_floor(const Vec2& at) const;

  void draw_regions(const Analysis::Result& result, const Vec2& quarter);
  void draw_center(const Analysis::Result& result, const Shown& shown, const Color& tone);
  void draw_loads(const Balance::Result& balance);

  MeshNode& mesh_;
  const MaterialRef look_;
  const Balance::Result* balance_ = nullptr;  // while drawing
  MeshSurface lines_, faces_;
};

}  // namespace tess
