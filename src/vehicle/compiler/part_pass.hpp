#pragma once

// The compiler's walk over all parts of a vehicle: what each weighs and where, and
// the figures of the report that follow from the parts alone.

#include "vehicle/compiler/blueprint.hpp"
#include "vehicle/weapons/plate.hpp"

namespace tess::Compiler {

struct PartPass {
  PartPass(const DesignContext& of, const Weapons& profiles, bool with_rows);

  const DesignContext& context;
  const Dict& design;
  const Weapons& weapons;
  Shared<MountFrames> frames;
  bool breakdown;  // rows are asked for

  std::vector<MassSample> samples;
  Report report;
  Issues warnings;
  Issues clearance;  // of composite modules: the blueprint lists them among its issues too

  double lowest_armor = INF;    // y of the lowest point of add-on armour
  double lowest_shell = INF;    // likewise of free structures and what stands on them
  Vec2 thickness{INF, 0};       // mm, thinnest and thickest armour so far
  Vec3 drive_center{0.0};       // where the gearbox drives the tracks or wheels
  double gearbox_distance = 0;  // m from there
  Vec3 fuel_moment{0.0};        // litres × position
  Vec4 interior_moment{0.0};    // of interior fittings: kg × position, kg

  void add(const Vec3& at, double kg) { samples.emplace_back(at.x, at.y, at.z, kg); }
  void warn(std::string_view page, std::string text, int index = -1, const Vec3& point = Vec3(0.0));
  void armor_mm(double mm) { thickness = {std::min(thickness.x, mm), std::max(thickness.y, mm)}; }

  // Every item ends with its row, which takes the samples added since the last one.
  template <class Make>
  void row(Make make) {
    if (breakdown) {
      MassRow item = make();
      item.samples.assign(samples.begin() + row_start_, samples.end());
      report.mass_breakdown.push_back(std::move(item));
    }
    row_start_ = samples.size();
  }

 private:
  std::size_t row_start_ = 0;
};

// All parts, in the order of the breakdown.
void weigh_parts(PartPass& pass);

// Its chapters.
void weigh_structures(PartPass& pass);
void weigh_guns(PartPass& pass);
void weigh_armor(PartPass& pass);
void weigh_wheeled_chassis(PartPass& pass);
void weigh_tracked_gear(PartPass& pass);
void weigh_modules(PartPass& pass);

}  // namespace tess::Compiler
