// The four hulls that a new vehicle can start from.

#include "vehicle/compiler/design.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/hull.hpp"

namespace tess::Design {

namespace {

// The rows below fill these fields by position, so a field added or moved here must be added or
// moved in each row.
struct Template {
  double length, width, height;  // m
  double nose, tail, roof;
  double recess, shoulder;
  double front_upper, front_lower, rear_upper, rear_lower;  // °
  double armor;                                             // mm
  // In the order front x, front z, rear x, rear z, as hull_template unpacks them.
  std::array<double, 4> corners;                            // cut off the outline; none on the plain box
  double track_offset;                                      // m
  double wheels, wheel_radius;
};
// clang-format off
constexpr std::array<Template, 4> TEMPLATES{{
    {4.24, 2.02, 1.16, 0.21, 0.04, 0.09, 0.16, 0.38, 32, 22,  7, 16, 18, {0.17, 0.23, 0.04, 0.05},  1.02, 5, 0.29},
    {5.68, 2.7,  1.48, 0.11, 0.06, 0.07, 0.31, 0.49, 24, 18,  5, 14, 30, {0.12, 0.15, 0.06, 0.09},  1.42, 7, 0.33},
    {6.92, 3.56, 1.73, 0.04, 0.04, 0.08, 0.48, 0.38, 15, 29, 12, 21, 52, {0.055, 0.09, 0.11, 0.17}, 1.84, 8, 0.39},
    {5.65, 2.62, 1.48, 0,    0,    0,    0,    0.43,  0,  0,  0,  0, 28, {},                        1.49, 8, 0.36},
}};
// clang-format on

}  // namespace

// The index is not checked and must be 0 to 3. It starts from blank, so whatever the table lacks
// keeps the value given there.
Dict hull_template(int index) {
  const Template& shape = TEMPLATES[index];
  Dict design = blank();
  Dict hull = design.dict("hull");
  // hull refers to the dict inside design, so this merge reaches the returned record. The last row
  // has blank's length, width and height, but its zeros replace blank's front angles of 12 and 16.
  // The plating is rebuilt, since blank made it for 28.
  hull.merge({{"length", shape.length},
              {"width", shape.width},
              {"height", shape.height},
              {"nose", shape.nose},
              {"tail", shape.tail},
              {"roof", shape.roof},
              {"recess", shape.recess},
              {"shoulder", shape.shoulder},
              {"front_upper", shape.front_upper},
              {"front_lower", shape.front_lower},
              {"rear_upper", shape.rear_upper},
              {"rear_lower", shape.rear_lower},
              {"armor", shape.armor},
              {"plating", Armor::initial(shape.armor)}});
  // Only front_x decides: the last row has 0 there and gets no outline.
  if (const auto& [front_x, front_z, rear_x, rear_z] = shape.corners; front_x > 0)
    hull.set("outline", Hull::encoded(Hull::chamfer(front_x, front_z, rear_x, rear_z)));
  // The other running fields stay, among them blank's layout_spacing of 0.7.
  design.dict("running").merge({{"offset", shape.track_offset},
                                {"layout_count", shape.wheels},
                                {"layout_radius", shape.wheel_radius}});
  return design;
}

}  // namespace tess::Design
