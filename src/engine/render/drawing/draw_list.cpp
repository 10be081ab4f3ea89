/*
 * Sorts draw items, joins equal neighbours into instanced calls and issues them. The order is
 * sort_opaque() or sort_transparent(), then prepare(), which fills FrameData with blocks and
 * instances, then fingerprint() if draw() is to choose by print, then draw(). Calls keep only
 * places within that FrameData, so fingerprint() and draw() must be given the same one.
 */
#include "engine/render/drawing/draw_list.hpp"

#include <algorithm>
#include <bit>

namespace tess::drawing {

namespace {

// The block of shaders/draw.glsl.
struct DrawBlock {
  float rows[3][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}};
  float options[4];
  std::int32_t lights[16] = {};
};

// A hash of the address, without the low bits that alignment makes alike. Two addresses may share
// a value; that can only cost a joined call, as joins() compares the pointers themselves.
std::uint64_t bits(const void* pointer, int count) {
  return (reinterpret_cast<std::uintptr_t>(pointer) >> 4) * 0x9e3779b97f4a7c15ull >> (64 - count);
}

DrawState state_of(const DrawItem& item, Pass pass, bool soft_cuts) {
  const Material& material = *item.material;
  DrawState state;
  if (!material.both_faces && item.buffers->kind() == MeshSurface::Kind::TRIANGLES)
    state.faces = Faces::FRONT;
  state.mirrored = item.mirrored;
  if (pass == Pass::DEPTH) {
    state.depth_test = state.depth_write = true;
    state.color_write = false;
    return state;
  }
  bool blends = material.mixing == Material::Mixing::ALPHA || item.opacity < 1;
  state.depth_test = material.depth_test;
  // What lets the background through must not hide what is drawn behind it later.
  state.depth_write = material.depth_write && !material.transparent() && !blends;
  state.blend = material.mixing == Material::Mixing::ADDITIVE ? Blend::ADD
                : blends                                      ? Blend::ALPHA
                                                              : Blend::OFF;
  state.alpha_covers = soft_cuts && material.mixing == Material::Mixing::CUTOUT;
  return state;
}

}  // namespace

void DrawList::clear() {
  items_.clear();
  order_.clear();
  calls_.clear();
}

bool DrawList::any(bool (*is)(const Material&)) const {
  return std::any_of(items_.begin(), items_.end(), [&](auto& item) { return is(*item.material); });
}

void DrawList::sort_opaque() {
  order_.clear();
  for (std::uint32_t i = 0; i < items_.size(); ++i) {
    DrawItem& item = items_[i];
    // The key from the top: 5 bits of priority (-16 to 15), 1 for cut-outs, 8 for the exponent of
    // the distance, 25 for the material, 21 for the buffers, 3 for detail, 1 for mirrored. Things
    // from 4 m to just under 8 m share an exponent, so among them equal looks come together and
    // can be joined. The distance must not be negative, or its sign would fall on the cut-out bit.
    auto priority = std::uint64_t(std::clamp(item.material->priority + 16, 0, 31)) << 59;
    // From near to far, as the exponent tells it: what is near hides what is behind it, except for leaves.
    std::uint64_t cut_out = item.material->mixing == Material::Mixing::CUTOUT,
                  away = std::bit_cast<std::uint32_t>(item.distance) >> 23;
    std::uint64_t looks =
        bits(item.material, 25) << 25 | bits(item.buffers, 21) << 4 | std::uint64_t(item.detail & 7) << 1;
    order_.push_back({priority | cut_out << 58 | away << 50 | looks | std::uint64_t(item.mirrored), i});
  }
  std::sort(order_.begin(), order_.end());
}

void DrawList::sort_transparent() {
  order_.clear();
  for (std::uint32_t i = 0; i < items_.size(); ++i) {
    auto priority = std::uint64_t(std::clamp(items_[i].material->priority + 16, 0, 31)) << 32;
    // Bits of positive floats sort like the numbers.
    std::uint32_t nearness = ~std::bit_cast<std::uint32_t>(std::max(items_[i].distance, 0.f));
    // Nearness is inverted distance, so the far come first and the near blend over them: 8 m sorts
    // before 2 m.
    order_.push_back({priority | nearness, i});
  }
  std::sort(order_.begin(), order_.end());
}

const Program& DrawList::program_of(const DrawItem& item, Pass pass, Conditions& conditions) {
  conditions.lamps = item.lights != 0;
  conditions.lamp_shadows = (item.lights & conditions.mapped_lamps) != 0;
  return program_for(*item.material, item.buffers->kind(), pass, conditions);
}

void DrawList::order_programs(Pass pass, Conditions conditions) const {
  for (const DrawItem& item : items_) program_of(item, pass, conditions);
}

void DrawList::prepare(FrameData& data, Pass pass, Conditions conditions) {
  calls_.clear();
  const DrawItem* before = nullptr;
  for (auto& [key, index] : order_) {
    DrawItem& item = items_[index];
    const Program& program = program_of(item, pass, conditions);
    // before stays at the last item that got into a call, so it matches the calls_.back() that
    // joins() looks at.
    if (!program.ok()) continue;
    if (before && joins(item, *before, program)) {
      // Its instance lands right behind the others of the call, since no other call has come
      // between.
      data.instances().push_back(item.instance);
      ++calls_.back().run.count;
    } else {
      add_call(data, pass, item, program, conditions);
    }
    before = &item;
  }
}

// Whatever goes into the shared DrawBlock or decides the state must be equal; only the instance
// may differ.
bool DrawList::joins(const DrawItem& item, const DrawItem& before, const Program& program) const {
  return item.buffers == before.buffers && item.material == before.material && !item.own && !before.own &&
         item.run.count == 0 && before.run.count == 0 && item.mirrored == before.mirrored &&
         item.detail == before.detail && item.lights == before.lights && item.shown == before.shown &&
         item.opacity == before.opacity && calls_.back().program == &program;
}

void DrawList::add_call(FrameData& data, Pass pass, const DrawItem& item, const Program& program,
                        const Conditions& conditions) {
  const Material& material = *item.material;
  DrawState state = state_of(item, pass, conditions.soft_cuts);
  Call call{&program, &material, item.buffers, state, 0, 0, item.run, item.detail, item.own != nullptr};

  // Neighbours in one material share a block, unless either has inputs of its own written into it.
  bool same_inputs =
      !calls_.empty() && calls_.back().material == &material && !item.own && !calls_.back().own_inputs;
  if (same_inputs) {
    call.inputs = calls_.back().inputs;
  } else if (block_size(material) > 0) {
    std::uint8_t* block = data.make_block(block_size(material), call.inputs);
    write_block(material, block);
    // After the material's values, so that the node's own win.
    if (item.own && material.effect)
      for (auto& [name, value] : *item.own) write_input(*material.effect, name, value, block);
  }

  DrawBlock draw;
  if (item.run.count > 0) {
    // The run's instances lie in a buffer of their own, so the node's pose goes into the block
    // instead.
    std::memcpy(draw.rows, item.instance.rows, sizeof draw.rows);
  } else {
    call.run = {0, data.instances().size(), 1};
    data.instances().push_back(item.instance);
  }
  int count = 0;
  // Each turn clears the lowest set bit: lights 0b1010 gives 1, then 3. Beyond 16 the rest is left
  // out.
  for (std::uint32_t lights = item.lights; lights != 0 && count < 16; lights &= lights - 1)
    draw.lights[count++] = std::countr_zero(lights);
  draw.options[0] = item.shown;
  draw.options[1] = state.blend == Blend::OFF ? -1 : item.opacity;
  draw.options[2] = float(count);
  draw.options[3] = float(std::popcount(item.lights & conditions.mapped_lamps));
  call.draw = data.add_block(draw);
  calls_.push_back(call);
}

void DrawList::fingerprint(const FrameData& data, int pass, std::vector<std::uint64_t>& prints) {
  for (Call& call : calls_) {
    const Material& material = *call.material;
    Fingerprint print;
    print.add(pass);
    print.add(call.program);
    print.add(call.buffers->version());
    print.add(call.detail);
    print.add(call.state);
    // Contents, not places: a block may lie elsewhere in the next picture and still hold the same.
    print.add(data.block(call.draw), sizeof(DrawBlock));
    print.add(data.block(call.inputs), std::size_t(block_size(material)));
    note_look(material, print);
    if (call.run.buffer) {
      print.add(call.run.buffer);
      print.add(call.run.first);
      print.add(call.run.count);
    } else {
      print.add(data.instance(call.run.first), std::size_t(call.run.count) * sizeof(Instance));
    }
    call.print = print.value();
    prints.push_back(call.print);
  }
}

void DrawList::draw(const FrameData& data, PaintCounts& counts, const Choice& wanted) const {
  const Program* program = nullptr;
  const Material* material = nullptr;
  for (const Call& call : calls_) {
    if (wanted && !wanted(call.print)) continue;
    ++counts.calls;
    counts.triangles += std::int64_t(call.run.count) * call.buffers->triangles(call.detail);
    if (call.program != program) call.program->use();
    // A new program has the textures bound again too, so program and material are updated only
    // after both tests.
    if (call.material != material || call.program != program) bind_textures(*call.material);
    program = call.program;
    material = call.material;
    Gpu::set(call.state);
    if (int size = block_size(*material); size > 0) data.bind(Block::INPUTS, call.inputs, size);
    data.bind(Block::DRAW, call.draw, sizeof(DrawBlock));
    // 0 marks instances that prepare() put into the frame's own buffer.
    std::uint32_t buffer = call.run.buffer ? call.run.buffer : data.instance_buffer();
    call.buffers->draw(buffer, call.run.first, call.run.count, call.detail);
  }
}

}  // namespace tess::drawing
