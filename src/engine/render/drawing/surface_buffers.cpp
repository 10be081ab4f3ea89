/*
 * Turns a mesh surface into vertex and index buffers on the graphics card and draws many instances
 * of it in one call. load() converts triangles or lines into packed vertices and uploads them with
 * the indices of all detail levels; draw() picks one level's range of those indices. The part
 * tables tell the card how the vertex structs are laid out, so struct and table have to change
 * together. Since surfaces of a kind share a vertex array, draw() sets its buffers and pointers
 * anew on each call.
 */
#include "engine/render/drawing/surface_buffers.hpp"

#include <epoxy/gl.h>

#include <cstddef>
#include <span>

namespace tess::drawing {

namespace {

// What a surface has no list for keeps these defaults: white, and zero for the rest.
struct Vertex {
  float position[3];
  std::uint32_t normal = 0, tangent = 0;  // 10 bits a part, signed; the tangent's side in the last two
  std::uint8_t color[4] = {255, 255, 255, 255};
  float uv[2] = {0, 0}, uv2[2] = {0, 0};
};

// Both ends of a line at each of the four corners of its strip.
struct LineVertex {
  float position[3], other[3];
  std::uint8_t color[4];
  float side;  // ±1: which edge of the strip
};

// Rounds each part to −511…511 and keeps its low ten bits, x lowest, as GL_INT_2_10_10_10_REV
// wants them. A part of −1 becomes −511 and is stored as 513; a `last` of −1 is stored as binary
// 11, which a signed field of two bits reads as −1.
std::uint32_t packed(const Vec3& direction, int last) {
  auto part = [](double x) { return std::uint32_t(std::lround(clamp(x, -1, 1) * 511)) & 1023; };
  return part(direction.x) | part(direction.y) << 10 | part(direction.z) << 20 |
         std::uint32_t(last & 3) << 30;
}

// Clamped first, as a part above 1 would otherwise wrap around in its eight bits.
void write(std::uint8_t (&out)[4], const Color& color) {
  const double parts[] = {color.r, color.g, color.b, color.a};
  for (int i = 0; i < 4; ++i) out[i] = std::uint8_t(std::lround(clamp(parts[i], 0, 1) * 255));
}

void write(float (&out)[3], const Vec3& v) {
  out[0] = float(v.x);
  out[1] = float(v.y);
  out[2] = float(v.z);
}

// Each list but the positions may be empty. One that is not must be as long as the positions, for
// the same index reads them all.
std::vector<Vertex> triangle_vertices(const MeshSurface& surface) {
  std::vector<Vertex> vertices(surface.positions.size());
  for (std::size_t i = 0; i < vertices.size(); ++i) {
    Vertex& vertex = vertices[i];
    write(vertex.position, surface.positions[i]);
    if (!surface.normals.empty()) vertex.normal = packed(surface.normals[i], 0);
    if (!surface.tangents.empty()) {
      const Vec4& t = surface.tangents[i];
      vertex.tangent = packed(Vec3(t.x, t.y, t.z), t.w < 0 ? -1 : 1);
    }
    if (!surface.colors.empty()) write(vertex.color, surface.colors[i]);
    if (!surface.uv.empty()) vertex.uv[0] = float(surface.uv[i].x), vertex.uv[1] = float(surface.uv[i].y);
    if (!surface.uv2.empty())
      vertex.uv2[0] = float(surface.uv2[i].x), vertex.uv2[1] = float(surface.uv2[i].y);
  }
  return vertices;
}

std::vector<LineVertex> line_vertices(const MeshSurface& surface) {
  std::vector<LineVertex> vertices;
  vertices.reserve(surface.corner_count() * 2);
  for (std::size_t i = 0; i < surface.corner_count(); ++i) {
    LineVertex vertex;
    bool is_end = i % 2 == 1;
    // Corners go in pairs: 0 with 1, 2 with 3. A last corner without a partner takes itself as the
    // other end, and load() makes no triangles of its two vertices.
    std::uint32_t self = surface.corner(i),
                  other = surface.corner(is_end ? i - 1 : std::min(i + 1, surface.corner_count() - 1));
    write(vertex.position, surface.positions[self]);
    write(vertex.other, surface.positions[other]);
    write(vertex.color, surface.colors.empty() ? Color{1, 1, 1} : surface.colors[self]);
    // Seen from the other end, left and right change places.
    for (float side : {-1.f, 1.f}) {
      vertex.side = is_end ? -side : side;
      vertices.push_back(vertex);
    }
  }
  return vertices;
}

struct Part {
  int slot, count;
  GLenum type;
  bool normalized;
  std::size_t offset;
};
constexpr Part TRIANGLE_PARTS[] = {
    {Slot::POSITION, 3, GL_FLOAT, false, offsetof(Vertex, position)},
    {Slot::NORMAL, 4, GL_INT_2_10_10_10_REV, true, offsetof(Vertex, normal)},
    {Slot::TANGENT, 4, GL_INT_2_10_10_10_REV, true, offsetof(Vertex, tangent)},
    {Slot::COLOR, 4, GL_UNSIGNED_BYTE, true, offsetof(Vertex, color)},
    {Slot::UV, 2, GL_FLOAT, false, offsetof(Vertex, uv)},
    {Slot::UV2, 2, GL_FLOAT, false, offsetof(Vertex, uv2)},
};
// Lines have no normals or texture places, so the other end travels in the place of the normal and
// the strip's edge in that of UV.
constexpr Part LINE_PARTS[] = {
    {Slot::POSITION, 3, GL_FLOAT, false, offsetof(LineVertex, position)},
    {Slot::NORMAL, 3, GL_FLOAT, false, offsetof(LineVertex, other)},
    {Slot::COLOR, 4, GL_UNSIGNED_BYTE, true, offsetof(LineVertex, color)},
    {Slot::UV, 1, GL_FLOAT, false, offsetof(LineVertex, side)},
};

void set_part(const Part& part, std::size_t stride, std::size_t start) {
  glVertexAttribPointer(GLuint(part.slot), part.count, part.type, part.normalized, GLsizei(stride),
                        reinterpret_cast<const void*>(start + part.offset));
}

// All surfaces of a kind share one vertex array. With one for each, software renderers
// work out their shaders twice: for arrays that stand still, and for those that change.
void bind_array(MeshSurface::Kind kind, std::span<const Part> parts) {
  static GpuName arrays[] = {GpuName(GpuName::Kind::VERTEX_ARRAY), GpuName(GpuName::Kind::VERTEX_ARRAY)};
  GpuName& array = arrays[kind == MeshSurface::Kind::LINES];
  // Asked before make() gives the array its name. Enabled places and divisors are remembered by
  // the vertex array, so setting them once is enough.
  bool is_new = array.get() == 0;
  glBindVertexArray(array.make());
  if (!is_new) return;
  for (const Part& part : parts) glEnableVertexAttribArray(GLuint(part.slot));
  for (int slot = Slot::ROWS; slot <= Slot::NUMBER; ++slot) {
    glEnableVertexAttribArray(GLuint(slot));
    // These places move on once per instance instead of once per vertex.
    glVertexAttribDivisor(GLuint(slot), 1);
  }
}

template <class Element>
void upload(GpuName& buffer, const std::vector<Element>& elements) {
  glBindBuffer(GL_ARRAY_BUFFER, buffer.make());
  glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(elements.size() * sizeof(Element)), elements.data(),
               GL_STATIC_DRAW);
  buffer.holds(elements.size() * sizeof(Element));
}

}  // namespace

// Without a ready GPU nothing changes, not even the version.
void SurfaceBuffers::load(const MeshSurface& surface) {
  if (!Gpu::ready()) return;
  kind_ = surface.kind;
  // One counter for all surfaces, so that no two loads share a version.
  static std::uint64_t last = 0;
  version_ = ++last;
  std::vector<std::uint32_t> indices;
  std::size_t vertex_count = 0;
  details_.clear();

  if (kind_ == MeshSurface::Kind::LINES) {
    std::vector<LineVertex> vertices = line_vertices(surface);
    vertex_count = vertices.size();
    upload(vertices_, vertices);
    // Vertices i and i + 1 stand at the line's start, i + 2 and i + 3 at its end. Their sides are
    // −1, 1, 1, −1, so i and i + 2 lie on the same edge, and the two triangles fill the strip
    // between the edges.
    for (std::uint32_t i = 0; i + 3 < vertices.size(); i += 4)
      indices.insert(indices.end(), {i, i + 1, i + 2, i + 1, i + 3, i + 2});
    details_.push_back({0, 0, int(indices.size())});
  } else {
    std::vector<Vertex> vertices = triangle_vertices(surface);
    vertex_count = vertices.size();
    upload(vertices_, vertices);
    for (std::size_t i = 0; i < surface.corner_count(); ++i) indices.push_back(surface.corner(i));
    details_.push_back({0, 0, int(indices.size())});
    // Coarser levels use the same vertices and only append indices: after 300 for the full
    // surface, the first of them starts at 300.
    for (const MeshSurface::Reduced& reduced : surface.reduced) {
      details_.push_back({reduced.error, int(indices.size()), int(reduced.indices.size())});
      indices.insert(indices.end(), reduced.indices.begin(), reduced.indices.end());
    }
  }

  // 65536 vertices are numbered up to 65535, the largest number that 16 bits hold.
  short_indices_ = vertex_count <= 65536;
  if (short_indices_)
    upload(indices_, std::vector<std::uint16_t>(indices.begin(), indices.end()));
  else
    upload(indices_, indices);
}

// The last level that fits wins, which is the coarsest only if `reduced` runs from fine to coarse.
// With errors 0, 0.01 and 0.05, a limit of 0.02 gives level 1; level 0 is the answer when no other
// fits.
int SurfaceBuffers::detail_for(double error) const {
  int best = 0;
  for (int i = 1; i < int(details_.size()); ++i)
    if (details_[i].error <= error) best = i;
  return best;
}

void SurfaceBuffers::draw(unsigned instances, std::size_t first, int count, int detail) const {
  const Detail& part = details_[detail];
  if (!alive() || count == 0 || part.count == 0) return;
  bool lines = kind_ == MeshSurface::Kind::LINES;
  std::span<const Part> parts = lines ? std::span<const Part>(LINE_PARTS) : TRIANGLE_PARTS;
  bind_array(kind_, parts);
  // The index buffer's binding belongs to the vertex array, so it must come after bind_array().
  glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, indices_.get());
  glBindBuffer(GL_ARRAY_BUFFER, vertices_.get());
  for (const Part& known : parts) set_part(known, lines ? sizeof(LineVertex) : sizeof(Vertex), 0);
  // A pointer keeps the buffer that is bound when it is set: those above read the vertices, those
  // below the instances.
  glBindBuffer(GL_ARRAY_BUFFER, instances);
  for (int slot = Slot::ROWS; slot <= Slot::NUMBER; ++slot) {
    // Four floats for each place before it: the rows at bytes 0, 16 and 32, tint at 48, custom at
    // 64 and the single number at 80. Instance has to be laid out the same way.
    auto place = std::size_t(slot - Slot::ROWS) * 4 * sizeof(float);
    // Starting the pointers at instance `first` lets a plain instanced call draw from the middle
    // of the buffer.
    set_part({slot, slot == Slot::NUMBER ? 1 : 4, GL_FLOAT, false, place}, sizeof(Instance),
             first * sizeof(Instance));
  }
  int type = short_indices_ ? GL_UNSIGNED_SHORT : GL_UNSIGNED_INT;
  // In bytes: a level that starts at index 300 lies at 600 with short indices, at 1200 with long
  // ones.
  std::size_t offset = std::uintptr_t(part.first) * (short_indices_ ? 2 : 4);
  glDrawElementsInstanced(GL_TRIANGLES, part.count, type, reinterpret_cast<const void*>(offset), count);
}

}  // namespace tess::drawing
