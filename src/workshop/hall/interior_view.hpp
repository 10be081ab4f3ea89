#pragma once

// What the planner of the inside draws into a vehicle: regions, gaps, sections, measures; and
// which of the vehicle's own layers are seen meanwhile.
//
//   view.begin(model);                 // away with what was drawn before
//   view.filter();                     // as `layers` say
//   view.region(item, true, true);
//   view.reset();                      // the vehicle looks as it did
//
// All points lie in vehicle space.

#include <array>
#include <span>
#include <string_view>
#include <vector>

#include "engine/core/kind_table.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "workshop/planning/interior_geometry.hpp"

namespace tess {

class InteriorView {
 public:
  ~InteriorView() { reset(); }

  // ---- Layers

  struct Layer {
    std::string_view name;
    bool outer;  // it belongs to the shell, which a cutaway takes away
  };
  static constexpr std::array<Layer, 12> LAYERS{{{"车体装甲", true},
                                                 {"炮塔装甲", true},
                                                 {"外挂装甲", true},
                                                 {"内部隔板"},
                                                 {"防崩落衬层"},
                                                 {"发动机"},
                                                 {"传动系统"},
                                                 {"弹药"},
                                                 {"油箱"},
                                                 {"乘员"},
                                                 {"电子设备"},
                                                 {"装饰物", true}}};
  enum Mode { USUAL, GHOST, HIDDEN, SHOWN };  // the last one only of outer layers
  std::array<int, 12> layers{};               // their modes

  // ---- Drawing

  void begin(VehicleModel& model);
  void reset();

  void filter();
  void region(const Dict& region, bool selected, bool named);
  void box(const Transform& pose, const Box& box, const Color& color);
  void wire(std::span<const Vec3> lines, const Color& color, bool seen_through = false);  // two points each
  void label(const Vec3& point, std::string_view text, const Color& color);
  void measurement(std::span<const Vec3> points);  // at most two

  // How a bulkhead's side stands to the wall next to it.
  enum Gap { ALIGNED, FREE, OVERLAP, THROUGH, NO_WALL };
  static constexpr PerKind<Gap, Color> COLORS{
      {rgb(0x8ccc87), rgb(0xe5c674), rgb(0xe68f4f), rgb(0xeb6768), rgb(0xa6adb0)}};
  static Gap gap_state(double gap);  // m
  void board_guides(const Dict& board, const InteriorGeometry::Readout& readout);

  // Fittings that are not installed yet. Solid ones look as they will.
  void previews(std::span<const InteriorLayout::Fitting> fittings, bool solid = false);

  enum SectionMode { NO_SECTION, ALONG, ACROSS, LEVEL };
  static constexpr PerKind<SectionMode, int> SECTION_AXES{{0, 0, 2, 1}};  // that the plane is cut across
  void section(const InteriorGeometry::Section& section, SectionMode mode, double at,
               std::span<const InteriorGeometry::ModuleBox> modules);

 private:
  void filter_shell();
  bool filter_part(Node3D& part);  // false: it is neither armour that is bolted on nor an accessory
  void show(Node3D& node, bool shown);
  void apply(Node3D& node, int mode);
  void fill(const Transform& pose, MeshSurface surface, const Color& color);
  void cut(const InteriorFittings::Entry& entry, int axis, double at);

  Handle<VehicleModel> model_;
  Handle<Node3D> guides_;
  std::vector<std::pair<Handle<Node3D>, bool>> shown_;  // what was changed, and what it was
  std::vector<std::pair<Handle<Drawable>, MaterialRef>> painted_;
};

}  // namespace tess
