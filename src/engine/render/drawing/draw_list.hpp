#pragma once

// Surfaces on their way to the graphics card. They are sorted, and neighbours
// that differ only in pose and colour become one call (batching).

#include <cstdint>
#include <functional>
#include <vector>

#include "engine/render/drawing/frame_data.hpp"
#include "engine/render/drawing/programs.hpp"

namespace tess::drawing {

struct PaintCounts {
  int calls = 0;
  std::int64_t triangles = 0;
};

struct DrawItem {
  const SurfaceBuffers* buffers = nullptr;
  const Material* material = nullptr;
  const OwnInputs* own = nullptr;  // null when there are none
  InstanceRun run;                 // count 0: a single one, at `instance`
  Instance instance;               // its pose is the node's, seen from the camera
  bool mirrored = false;           // the pose turns faces inside out
  int detail = 0;                  // of the surface's reduced forms
  float stretch = 1;               // how much longer things are drawn than in the mesh
  std::uint32_t lights = 0;        // a bit for each of the frame's lights that reach it
  bool over = false;               // an overlay: drawn after what lies below it, even when opaque
  float shown = 1;                 // share drawn, by dithering; negative: the pixels that +share leaves out
  float opacity = 1;
  float distance = 0;  // m from the camera
};

class DrawList {
 public:
  void clear();
  void add(const DrawItem& item) { items_.push_back(item); }
  bool empty() const { return items_.empty(); }
  bool any(bool (*is)(const Material&)) const;

  void sort_opaque();       // roughly from near to far; what one call can draw stands together
  void sort_transparent();  // by priority, then from far to near, then as added

  // The programs that it takes: handed to the driver, who may take his time.
  void order_programs(Pass pass, Conditions conditions = {}) const;
  // Makes the calls; nothing is drawn yet.
  void prepare(FrameData& data, Pass pass, Conditions conditions = {});
  // Adds a number for every call: two that are equal draw the same, if all that the
  // pass has in common is the same, too.
  void fingerprint(const FrameData& data, int pass, std::vector<std::uint64_t>& prints);
  using Choice = std::function<bool(std::uint64_t print)>;
  void draw(const FrameData& data, PaintCounts& counts, const Choice& wanted = {}) const;

 private:
  static const Program& program_of(const DrawItem& item, Pass pass, Conditions& conditions);
  struct Order {
    std::uint64_t key;
    std::uint32_t item;
    bool operator<(const Order& other) const {
      return key != other.key ? key < other.key : item < other.item;
    }
  };
  struct Call {
    const Program* program;
    const Material* material;
    const SurfaceBuffers* buffers;
    DrawState state;
    FrameData::Place inputs, draw;
    InstanceRun run;
    int detail;
    bool own_inputs;
    std::uint64_t print = 0;
  };
  void add_call(FrameData& data, Pass pass, const DrawItem& item, const Program& program,
                const Conditions& conditions);
  bool joins(const DrawItem& item, const DrawItem& before, const Program& program) const;

  std::vector<DrawItem> items_;
  std::vector<Order> order_;
  std::vector<Call> calls_;
};

}  // namespace tess::drawing
