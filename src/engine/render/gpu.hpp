#pragma once

// The small layer over OpenGL that the 3D renderer and the 2D canvas draw with:
// 3.3 core, kept to what GLES 3.0 has too.
//
//   Gpu::start();                            // the window's context is current
//   Program program("sheet", VERTEX, FRAGMENT);
//   Vertices vertices({{0, 2}, {1, 4}});     // vec2 position, vec4 colour
//   vertices.load(corners, indices);
//   target.begin();
//   Gpu::set({.blend = Blend::ALPHA});
//   program.use();
//   program.set("size", Vec2(w, h));
//   vertices.draw(Primitive::TRIANGLES, 0, 6);
//
// Whatever is made here belongs to the context that was current then. It may
// outlive that context: from then on it draws nothing.

#include <cstdint>
#include <functional>
#include <initializer_list>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/color.hpp"
#include "engine/core/geometry.hpp"
#include "engine/core/math.hpp"
#include "engine/render/gpu_types.hpp"

namespace tess {

enum class Blend : std::uint8_t {
  OFF,
  ALPHA,          // colour as it is, weighed by its alpha
  PREMULTIPLIED,  // colour already multiplied by its alpha
  ADD,            // weighed by alpha, on top of what is there
  MULTIPLY
};
enum class Faces : std::uint8_t { BOTH, FRONT };  // that are drawn; the front winds clockwise
enum class Primitive : std::uint8_t { TRIANGLES, TRIANGLE_STRIP, LINES };

struct DrawState {
  Blend blend = Blend::OFF;
  Faces faces = Faces::BOTH;
  bool mirrored = false;  // what is drawn winds the other way
  bool depth_test = false, depth_write = false;
  bool color_write = true;
  bool alpha_covers = false;  // alpha is the share of a pixel's samples that are drawn, and is not written
  bool operator==(const DrawState&) const = default;
};

namespace Gpu {

struct Facts {
  std::string adapter, vendor, version;
  bool software = false;  // the processor draws: every pixel counts
  int largest_texture = 0;
  int most_samples = 0;
  double anisotropy = 1;                          // strongest that pays
  bool etc2 = false, astc = false, s3tc = false;  // compressed textures it can read
  bool reversed_depth = false;  // depth may run from 1 near to 0 far without losing precision
};

// With the context that is current; calling it again changes nothing. Tests may ask
// for the depth that cards without clip control get.
void start(bool reversed_depth = true);
void stop();   // before that context is closed
bool ready();  // false in a headless run: nothing can be drawn
const Facts& facts();
std::size_t memory();  // bytes that textures, targets and buffers hold
int made();            // shader programs, textures, vertex buffers … so far; a smooth picture makes none
const std::vector<std::string>& programs();  // among them, by name
unsigned run();                              // a new number for every context started; 0 when there is none

void set(const DrawState& state);
void set_scissor(const Rect& pixels);  // from the top left of what is being drawn into
void clear_scissor();
void clear(const Color& color);  // parts are written as given

// A strip without vertex data: the shader makes its corners from gl_VertexID. Three
// are one triangle, which may cover everything.
void draw_corners(int count = 3);

void draw_to_window(int width, int height);

// What is being drawn into, to come back to it after drawing something else.
struct Output {
  unsigned frame = 0;  // 0: the window
  int width = 0, height = 0;
};
const Output& output();
void set_output(const Output& output);

// +1 when y up on the screen is y up in clip space, −1 when drawing into a Target,
// whose first row is the top one: multiply clip y by it.
float up();

}  // namespace Gpu

// A vertex and a fragment shader. The sources start without a #version line; it
// and the float precision are added to suit the context.
//
// Who needs many programs makes them all before he asks any of them a question: the driver
// then builds them side by side, and only the first question waits.
class Program {
 public:
  using Linked = std::function<void(const Program&)>;

  Program() = default;
  // `linked` hears of it once, before the program is first used.
  Program(std::string_view name, std::string_view vertex, std::string_view fragment, Linked linked = {});

  bool ok() const;  // what was wrong has been logged
  void use() const;
  int find(const char* uniform) const;  // −1 when the program has no use for it

  // Into the program in use; unknown names do nothing. Texture units are whole numbers.
  void set(const char* uniform, int value) const { set(find(uniform), value); }
  void set(const char* uniform, double value) const { set(find(uniform), value); }
  void set(const char* uniform, const Vec2& value) const { set(find(uniform), value); }
  void set(const char* uniform, const Vec3& value) const { set(find(uniform), value); }
  void set(const char* uniform, const Vec4& value) const { set(find(uniform), value); }
  void set(const char* uniform, const Color& value) const { set(find(uniform), value); }
  void set(const char* uniform, const Matrix& value) const { set(find(uniform), value); }
  static void set(int place, int value);
  static void set(int place, double value);
  static void set(int place, const Vec2& value);
  static void set(int place, const Vec3& value);
  static void set(int place, const Vec4& value);
  static void set(int place, const Color& value);
  static void set(int place, const Matrix& value);

  unsigned id() const { return ok() ? name_.get() : 0; }

 private:
  struct Waiting {  // for the driver
    std::string title;
    unsigned shaders[2];
    Linked linked;
  };
  void settle() const;

  mutable GpuName name_{GpuName::Kind::PROGRAM};
  mutable std::unique_ptr<Waiting> waiting_;
};

struct Attribute {
  enum class Type : std::uint8_t { FLOAT, BYTE };  // bytes arrive in the shader as 0 … 1
  int slot = 0;                                    // layout(location = …)
  int count = 4;
  Type type = Type::FLOAT;
};

// Vertices in one buffer, each with its attributes side by side in the order given.
class Vertices {
 public:
  Vertices(std::initializer_list<Attribute> attributes);

  template <class Vertex>
  void load(std::span<const Vertex> vertices, std::span<const std::uint32_t> indices = {}) {
    load_bytes({reinterpret_cast<const std::uint8_t*>(vertices.data()), vertices.size_bytes()}, indices);
  }
  template <class Vertex>
  void load(const std::vector<Vertex>& vertices, std::span<const std::uint32_t> indices = {}) {
    load(std::span<const Vertex>(vertices), indices);
  }
  void draw(Primitive shape, int first, int count) const;  // of the indices when there are any

 private:
  void load_bytes(std::span<const std::uint8_t> vertices, std::span<const std::uint32_t> indices);

  std::vector<Attribute> attributes_;
  GpuName array_{GpuName::Kind::VERTEX_ARRAY};
  GpuName vertices_{GpuName::Kind::BUFFER}, indices_{GpuName::Kind::BUFFER};
  bool indexed_ = false;
};

}  // namespace tess
