/*
 * Brings a mesh into GPU buffers and draws many instances of it with one call. load() packs the
 * vertices, writes the indices of all levels of detail one after the other into one buffer, and
 * describes the layout in a vertex array. Lines become strips of two triangles, so draw() treats
 * both kinds alike. detail_for() picks the level whose number draw() takes, and the data for each
 * instance comes from a buffer that the caller names, laid out as write_rows() fills it.
 */
#include "engine/render/surface_buffers.hpp"

#include <epoxy/gl.h>

#include <cstddef>

namespace tess {

namespace {

// The layout goes to the GPU as it stands, and describe_triangles() has to name the type of each
// field. The values given here stay wherever a mesh lacks that part, so one without colors is
// white.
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

// Negative numbers keep their low bits: −1 becomes −511 and is stored as 513, which the GPU reads
// as signed again. In the last two bits −1 is stored as 3.
std::uint32_t packed(const Vec3& direction, int last) {
  auto part = [](double x) { return std::uint32_t(std::lround(clamp(x, -1, 1) * 511)) & 1023; };
  return part(direction.x) | part(direction.y) << 10 | part(direction.z) << 20 |
         std::uint32_t(last & 3) << 30;
}

void write(std::uint8_t (&out)[4], const Color& color) {
  const double parts[] = {color.r, color.g, color.b, color.a};
  for (int i = 0; i < 4; ++i) out[i] = std::uint8_t(std::lround(clamp(parts[i], 0, 1) * 255));
}

void write(float (&out)[3], const Vec3& v) {
  out[0] = float(v.x);
  out[1] = float(v.y);
  out[2] = float(v.z);
}

// Each optional list must be empty or as long as the positions, since it is read by the same
// index.
std::vector<Vertex> triangle_vertices(const MeshSurface& surface) {
  std::vector<Vertex> vertices(surface.positions.size());
  for (std::size_t i = 0; i < vertices.size(); ++i) {
    auto& vertex = vertices[i];
    write(vertex.position, surface.positions[i]);
    if (!surface.normals.empty()) vertex.normal = packed(surface.normals[i], 0);
    if (!surface.tangents.empty()) {
      auto& t = surface.tangents[i];
      // Only the sign of w is kept, and 0 counts as positive.
      vertex.tangent = packed(Vec3(t.x, t.y, t.z), t.w < 0 ? -1 : 1);
    }
    if (!surface.colors.empty()) write(vertex.color, surface.colors[i]);
    if (!surface.uv.empty()) vertex.uv[0] = float(surface.uv[i].x), vertex.uv[1] = float(surface.uv[i].y);
    if (!surface.uv2.empty())
      vertex.uv2[0] = float(surface.uv2[i].x), vertex.uv2[1] = float(surface.uv2[i].y);
  }
  return vertices;
}

// Corners go in pairs, one pair for each line, and each corner gives two vertices, one for either
// edge of the strip. With an odd number the last corner has no partner and names itself; load()
// makes no triangles for it.
std::vector<LineVertex> line_vertices(const MeshSurface& surface) {
  std::vector<LineVertex> vertices;
  vertices.reserve(surface.corner_count() * 2);
  for (std::size_t i = 0; i < surface.corner_count(); ++i) {
    LineVertex vertex;
    bool is_end = i % 2 == 1;
    auto self = surface.corner(i),
         other = surface.corner(is_end ? i - 1 : std::min(i + 1, surface.corner_count() - 1));
    write(vertex.position, surface.positions[self]);
    write(vertex.other, surface.positions[other]);
    write(vertex.color, surface.colors.empty() ? Color{1, 1, 1} : surface.colors[self]);
    // Seen from the other end, left and right change places.
    for (float side : {-1.f, 1.f}) {
      // The direction to `other` is reversed at the end of a line. With the sign changed too, the
      // four vertices of a line run left, right, left, right in space, the order on which the
      // indices in load() rely.
      vertex.side = is_end ? -side : side;
      vertices.push_back(vertex);
    }
  }
  return vertices;
}

// OpenGL takes the pointer as an offset into the buffer bound to GL_ARRAY_BUFFER at this moment,
// so that has to be bound before.
void attribute(int slot, int count, GLenum type, bool normalized, std::size_t stride, std::size_t offset) {
  glEnableVertexAttribArray(slot);
  glVertexAttribPointer(slot, count, type, normalized, GLsizei(stride),
                        reinterpret_cast<const void*>(offset));
}

void describe_triangles() {
  constexpr auto SIZE = sizeof(Vertex);
  attribute(Slot::POSITION, 3, GL_FLOAT, false, SIZE, offsetof(Vertex, position));
  attribute(Slot::NORMAL, 4, GL_INT_2_10_10_10_REV, true, SIZE, offsetof(Vertex, normal));
  attribute(Slot::TANGENT, 4, GL_INT_2_10_10_10_REV, true, SIZE, offsetof(Vertex, tangent));
  attribute(Slot::COLOR, 4, GL_UNSIGNED_BYTE, true, SIZE, offsetof(Vertex, color));
  attribute(Slot::UV, 2, GL_FLOAT, false, SIZE, offsetof(Vertex, uv));
  attribute(Slot::UV2, 2, GL_FLOAT, false, SIZE, offsetof(Vertex, uv2));
}

// Lines borrow slots: the other end travels as the normal and the side as uv, and a shader for
// lines must read them so.
void describe_lines() {
  constexpr auto SIZE = sizeof(LineVertex);
  attribute(Slot::POSITION, 3, GL_FLOAT, false, SIZE, offsetof(LineVertex, position));
  attribute(Slot::NORMAL, 3, GL_FLOAT, false, SIZE, offsetof(LineVertex, other));
  attribute(Slot::COLOR, 4, GL_UNSIGNED_BYTE, true, SIZE, offsetof(LineVertex, color));
  attribute(Slot::UV, 1, GL_FLOAT, false, SIZE, offsetof(LineVertex, side));
}

template <class Element>
void upload(GLenum kind, GpuName& buffer, const std::vector<Element>& elements) {
  glBindBuffer(kind, buffer.make());
  glBufferData(kind, GLsizeiptr(elements.size() * sizeof(Element)), elements.data(), GL_STATIC_DRAW);
  buffer.holds(elements.size() * sizeof(Element));
}

}  // namespace

// Turns columns into rows, each with its part of the origin as the fourth number. The last row of
// such a matrix is 0 0 0 1 and isn't sent.
void write_rows(Instance& instance, const Transform& pose) {
  for (int row = 0; row < 3; ++row) {
    for (int column = 0; column < 3; ++column) instance.rows[row][column] = float(pose.basis[column][row]);
    instance.rows[row][3] = float(pose.origin[row]);
  }
}

void SurfaceBuffers::load(const MeshSurface& surface) {
  if (!Gpu::ready()) return;
  kind_ = surface.kind;
  std::vector<std::uint32_t> indices;
  std::size_t vertex_count = 0;
  details_.clear();
  // Bound before the uploads, because the vertex array remembers both the attributes and the index
  // buffer.
  glBindVertexArray(array_.make());

  if (kind_ == MeshSurface::Kind::LINES) {
    auto vertices = line_vertices(surface);
    vertex_count = vertices.size();
    upload(GL_ARRAY_BUFFER, vertices_, vertices);
    describe_lines();
    // The two triangles share the edge between the second and third vertex of the strip.
    for (std::uint32_t i = 0; i + 3 < vertices.size(); i += 4)
      indices.insert(indices.end(), {i, i + 1, i + 2, i + 1, i + 3, i + 2});
    details_.push_back({0, 0, int(indices.size())});
  } else {
    auto vertices = triangle_vertices(surface);
    vertex_count = vertices.size();
    upload(GL_ARRAY_BUFFER, vertices_, vertices);
    describe_triangles();
    for (std::size_t i = 0; i < surface.corner_count(); ++i) indices.push_back(surface.corner(i));
    details_.push_back({0, 0, int(indices.size())});
    for (auto& reduced : surface.reduced) {
      // Reduced meshes use the same vertices and add only indices: after 300 of the full mesh, one
      // with 120 starts at 300. Level 0 is the full mesh, with an error of 0.
      details_.push_back({reduced.error, int(indices.size()), int(reduced.indices.size())});
      indices.insert(indices.end(), reduced.indices.begin(), reduced.indices.end());
    }
  }

  // 65536 vertices still fit, as the highest index is then 65535.
  short_indices_ = vertex_count <= 65536;
  if (short_indices_) {
    upload(GL_ELEMENT_ARRAY_BUFFER, indices_, std::vector<std::uint16_t>(indices.begin(), indices.end()));
  } else {
    upload(GL_ELEMENT_ARRAY_BUFFER, indices_, indices);
  }
  for (int slot = Slot::ROWS; slot <= Slot::NUMBER; ++slot) {
    glEnableVertexAttribArray(slot);
    // Advances once for each instance instead of each vertex. Where the data lies is told only in
    // draw(), as the buffer may differ from call to call.
    glVertexAttribDivisor(slot, 1);
  }
}

// Takes the last level within the error, so the reduced meshes should go from fine to coarse. With
// errors of 0, 0.01 and 0.05, asking for 0.02 gives level 1; if none fits, the full mesh remains.
int SurfaceBuffers::detail_for(double error) const {
  int best = 0;
  for (int i = 1; i < int(details_.size()); ++i)
    if (details_[i].error <= error) best = i;
  return best;
}

void SurfaceBuffers::draw(unsigned instances, std::size_t first, int count, int detail) const {
  auto& part = details_[detail];
  if (!alive() || count == 0 || part.count == 0) return;
  glBindVertexArray(array_.get());
  glBindBuffer(GL_ARRAY_BUFFER, instances);
  for (int slot = Slot::ROWS; slot <= Slot::NUMBER; ++slot) {
    // The draw call has no parameter for the first instance, so the attributes start there
    // instead. Each slot lies four floats after the one before: with `first` at 10, the second row
    // begins 16 bytes into instance 10.
    auto place = first * sizeof(Instance) + (slot - Slot::ROWS) * 4 * sizeof(float);
    glVertexAttribPointer(slot, slot == Slot::NUMBER ? 1 : 4, GL_FLOAT, false, sizeof(Instance),
                          reinterpret_cast<const void*>(place));
  }
  auto type = short_indices_ ? GL_UNSIGNED_SHORT : GL_UNSIGNED_INT;
  // Counted in bytes: an index that starts at 300 lies at 600 with short indices, else at 1200.
  auto offset = std::uintptr_t(part.first) * (short_indices_ ? 2 : 4);
  glDrawElementsInstanced(GL_TRIANGLES, part.count, type, reinterpret_cast<const void*>(offset), count);
}

}  // namespace tess
