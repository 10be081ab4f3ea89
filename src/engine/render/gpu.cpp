/*
 * Keeps what is known of the one running OpenGL context in a single global record, and passes
 * drawing, objects, shader programs and vertex buffers through it. `start` has to come first and
 * gives the context a number; a GpuName remembers the number it was made under, so a name from an
 * ended context reads as 0 and is neither used nor deleted. The record also holds the last draw
 * state, which saves repeated calls, and the output, which decides which way y runs. Programs
 * begin to build when constructed and are checked at the first question.
 */
#include "engine/render/gpu.hpp"

#include <epoxy/gl.h>
#ifdef __GLIBC__
#include <malloc.h>
#endif

#include <optional>
#include <utility>

#include "engine/core/log.hpp"

namespace tess {

namespace {

struct Current {
  unsigned run = 0;  // 0: no context
  Gpu::Facts facts;
  std::optional<DrawState> state;  // unknown at first
  Gpu::Output output;
  std::size_t memory = 0;  // bytes
  int made = 0;
  std::vector<std::string> programs;
};
Current current;
// Lives outside `current`, which is reset with every context: the second one gets 2, so names made
// under 1 don't come back to life.
unsigned runs = 0;

std::string text(GLenum name) {
  auto* answer = reinterpret_cast<const char*>(glGetString(name));
  // glGetString gives null when it fails, and a std::string can't be made from that.
  return answer ? answer : "";
}

int number(GLenum name) {
  GLint answer = 0;
  glGetIntegerv(name, &answer);
  return answer;
}

void enable(GLenum what, bool on) {
  on ? glEnable(what) : glDisable(what);
}

void set_blend(Blend blend) {
  enable(GL_BLEND, blend != Blend::OFF);
  switch (blend) {
    case Blend::OFF:
      break;
    case Blend::ALPHA:
      // Alpha has its own factors, so that the result is true coverage: 0.5 over 0.5 gives 0.5 +
      // 0.5 × 0.5 = 0.75. With the colour's factors it would be 0.5.
      glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
      break;
    case Blend::PREMULTIPLIED:
      glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
      break;
    case Blend::ADD:
      // Zero and one for alpha leave the alpha that is already there, here and in MULTIPLY.
      glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE, GL_ZERO, GL_ONE);
      break;
    case Blend::MULTIPLY:
      glBlendFuncSeparate(GL_DST_COLOR, GL_ZERO, GL_ZERO, GL_ONE);
      break;
  }
}

// A software renderer fetches memory for every picture. If the C library gave it back in
// between, a third of the time would go into fetching it again.
void keep_memory() {
#ifdef __GLIBC__
  // Up to 256 MiB of free memory stay at the top of the heap, and each time it grows it takes 32
  // MiB more than asked.
  mallopt(M_TRIM_THRESHOLD, 256 << 20);
  mallopt(M_TOP_PAD, 32 << 20);
#endif
}

std::string_view prologue() {
  if (epoxy_is_desktop_gl()) return "#version 330 core\n";
  // GLSL ES has no default precision for floats in fragment shaders, nor for shadow samplers:
  // without these lines such shaders don't compile.
  return "#version 300 es\nprecision highp float;\nprecision highp int;\nprecision highp sampler2D;\n"
         "precision highp sampler2DShadow;\nprecision highp samplerCube;\n";
}

unsigned compile(GLenum kind, std::string_view source) {
  GLuint shader = glCreateShader(kind);
  const char* parts[] = {prologue().data(), source.data()};
  // Lengths are passed because a string_view need not end in a zero. The prologue goes first, as
  // #version must precede all other code.
  const GLint lengths[] = {GLint(prologue().size()), GLint(source.size())};
  glShaderSource(shader, 2, parts, lengths);
  // Whether it worked is not asked here, since the answer would make the driver finish first;
  // `settle` asks later.
  glCompileShader(shader);
  return shader;
}

}  // namespace

// ---- The context

void Gpu::start(bool reversed_depth) {
  // A new context is only taken up after `stop`, which sets the number back to 0.
  if (ready()) return;
  current = {};
  current.run = ++runs;
  Gpu::Facts& facts = current.facts;
  facts.adapter = text(GL_RENDERER);
  facts.vendor = text(GL_VENDOR);
  facts.version = text(GL_VERSION);
  for (const char* name : {"llvmpipe", "softpipe", "SwiftShader", "Software", "Microsoft Basic Render"})
    facts.software |= facts.adapter.find(name) != std::string::npos;
  if (facts.software) keep_memory();
  facts.largest_texture = number(GL_MAX_TEXTURE_SIZE);
  facts.most_samples = number(GL_MAX_SAMPLES);
  // Software renderers take twenty times as long for it.
  if (!facts.software && epoxy_has_gl_extension("GL_EXT_texture_filter_anisotropic"))
    facts.anisotropy = number(GL_MAX_TEXTURE_MAX_ANISOTROPY_EXT);
  // ETC2 is part of GLES 3.0 itself; desktop GL has it through the extension.
  facts.etc2 = !epoxy_is_desktop_gl() || epoxy_has_gl_extension("GL_ARB_ES3_compatibility");
  facts.astc = epoxy_has_gl_extension("GL_KHR_texture_compression_astc_ldr");
  facts.s3tc = epoxy_has_gl_extension("GL_EXT_texture_compression_s3tc");
  // Without clip control depth runs from −1 to 1 and is then mapped to 0 … 1, which rounds away
  // the fine steps that floats have near 0.
  facts.reversed_depth = reversed_depth && (epoxy_has_gl_extension("GL_ARB_clip_control") ||
                                            epoxy_has_gl_extension("GL_EXT_clip_control"));
  if (facts.reversed_depth) {
    (epoxy_is_desktop_gl() ? glClipControl : glClipControlEXT)(GL_LOWER_LEFT, GL_ZERO_TO_ONE);
    // Far is 0 here, so depth is cleared to 0 and what is nearer has the greater value. The other
    // branch keeps GL's own clear value of 1.
    glDepthFunc(GL_GEQUAL);
    glClearDepthf(0);
  } else {
    glDepthFunc(GL_LEQUAL);
  }
  // Rows are taken as packed without gaps. With GL's default of 4, a row of 5 RGB pixels, 15
  // bytes, would be read as 16 and each following row would shift.
  glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
  glPixelStorei(GL_PACK_ALIGNMENT, 1);
}

void Gpu::stop() {
  // Deletes no GL objects. It sets the number to 0, so owners that live on find their names void
  // and make no GL calls for them.
  current = {};
}

bool Gpu::ready() {
  return current.run != 0;
}

const Gpu::Facts& Gpu::facts() {
  return current.facts;
}

std::size_t Gpu::memory() {
  return current.memory;
}

int Gpu::made() {
  return current.made;
}

const std::vector<std::string>& Gpu::programs() {
  return current.programs;
}

unsigned Gpu::run() {
  return current.run;
}

// ---- Drawing

void Gpu::set(const DrawState& state) {
  std::optional<DrawState>& last = current.state;
  // Whoever changes one of these settings directly in GL makes the remembered state wrong, and a
  // later call may then return here too early. At first nothing is remembered and everything gets
  // set.
  if (last == state) return;
  if (!last || last->blend != state.blend) set_blend(state.blend);
  enable(GL_CULL_FACE, state.faces == Faces::FRONT);
  glFrontFace(state.mirrored ? GL_CCW : GL_CW);
  // A test that always passes still lets depth be written.
  enable(GL_DEPTH_TEST, state.depth_test || state.depth_write);
  if (state.depth_test || state.depth_write)
    glDepthFunc(!state.depth_test ? GL_ALWAYS : current.facts.reversed_depth ? GL_GEQUAL : GL_LEQUAL);
  glDepthMask(state.depth_write);
  auto color = GLboolean(state.color_write);
  glColorMask(color, color, color, color && !state.alpha_covers);
  enable(GL_SAMPLE_ALPHA_TO_COVERAGE, state.alpha_covers);
  last = state;
}

void Gpu::set_scissor(const Rect& pixels) {
  // Both edges are rounded before the size is taken, so neighbours meet without gap or overlap: 0
  // … 10.4 and 10.4 … 20 become 0 … 10 and 10 … 20. A reversed rectangle gets size 0, as GL
  // refuses negative ones.
  Vec2 low = glm::round(pixels.low), size = glm::max(glm::round(pixels.high) - low, Vec2(0.0));
  // GL counts from the bottom of the window: at height 600, a box 50 high starting 100 from the
  // top has its bottom at 450. In a target the first row is the top one, so low.y fits as it is.
  // The output must be set before the scissor.
  double bottom = current.output.frame == 0 ? current.output.height - low.y - size.y : low.y;
  glEnable(GL_SCISSOR_TEST);
  glScissor(int(low.x), int(bottom), int(size.x), int(size.y));
}

void Gpu::clear_scissor() {
  glDisable(GL_SCISSOR_TEST);
}

// glClear obeys the write masks, so colour and depth writing are switched on first. A scissor that
// is still set limits what gets cleared.
void Gpu::clear(const Color& color) {
  set({.depth_write = true});
  glClearColor(float(color.r), float(color.g), float(color.b), float(color.a));
  glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
}

void Gpu::draw_corners(int count) {
  // Core profiles draw nothing without a vertex array bound, even when no attribute is read.
  // `make` creates a new one when the context has changed.
  static GpuName nothing(GpuName::Kind::VERTEX_ARRAY);
  glBindVertexArray(nothing.make());
  glDrawArrays(GL_TRIANGLE_STRIP, 0, count);
}

void Gpu::draw_to_window(int width, int height) {
  set_output({0, width, height});
}

// Refers to the record itself, which `set_output` overwrites: to come back later, keep a copy.
const Gpu::Output& Gpu::output() {
  return current.output;
}

void Gpu::set_output(const Output& output) {
  glBindFramebuffer(GL_FRAMEBUFFER, output.frame);
  glViewport(0, 0, output.width, output.height);
  current.output = output;
}

float Gpu::up() {
  return current.output.frame == 0 ? 1 : -1;
}

// ---- Objects

GpuName::GpuName(GpuName&& other) noexcept
    : kind_(other.kind_),
      id_(std::exchange(other.id_, 0)),
      run_(other.run_),
      bytes_(std::exchange(other.bytes_, 0)) {}

// The old object moves into `other` and is deleted when that is destroyed or released. The kind is
// swapped as well, because it picks the delete function.
GpuName& GpuName::operator=(GpuName&& other) noexcept {
  std::swap(kind_, other.kind_);
  std::swap(id_, other.id_);
  std::swap(run_, other.run_);
  std::swap(bytes_, other.bytes_);
  return *this;
}

unsigned GpuName::get() const {
  return run_ == current.run ? id_ : 0;
}

unsigned GpuName::make() {
  // Returns 0 without a context. A name from an earlier one counts as not made, so it gets a new
  // object.
  if (get() != 0 || !Gpu::ready()) return get();
  unsigned id = 0;
  switch (kind_) {
    case Kind::BUFFER:
      glGenBuffers(1, &id);
      break;
    case Kind::VERTEX_ARRAY:
      glGenVertexArrays(1, &id);
      break;
    case Kind::TEXTURE:
      glGenTextures(1, &id);
      break;
    case Kind::FRAME:
      glGenFramebuffers(1, &id);
      break;
    case Kind::RENDER_BUFFER:
      glGenRenderbuffers(1, &id);
      break;
    case Kind::PROGRAM:
      id = glCreateProgram();
      break;
    case Kind::QUERY:
      glGenQueries(1, &id);
      break;
  }
  take(id);
  return id;
}

// Frees what was owned before, then ties the new object to the running context. Objects made
// elsewhere count in `made` too.
void GpuName::take(unsigned id) {
  release();
  id_ = id;
  run_ = current.run;
  ++current.made;
}

void GpuName::holds(std::size_t bytes) {
  if (get() == 0) return;
  // Unsigned, yet right when it shrinks: from 1000 to 400 bytes the difference wraps around, and
  // adding it wraps back to 600 less.
  current.memory += bytes - bytes_;
  bytes_ = bytes;
}

void GpuName::release() {
  // An id from an earlier context is only forgotten, because the same number may now belong to
  // another object. Its bytes went when the record was reset.
  if (auto id = get()) {
    // Must happen while the id still counts, since `holds` does nothing once `get` is 0.
    holds(0);
    switch (kind_) {
      case Kind::BUFFER:
        glDeleteBuffers(1, &id);
        break;
      case Kind::VERTEX_ARRAY:
        glDeleteVertexArrays(1, &id);
        break;
      case Kind::TEXTURE:
        glDeleteTextures(1, &id);
        break;
      case Kind::FRAME:
        glDeleteFramebuffers(1, &id);
        break;
      case Kind::RENDER_BUFFER:
        glDeleteRenderbuffers(1, &id);
        break;
      case Kind::PROGRAM:
        glDeleteProgram(id);
        break;
      case Kind::QUERY:
        glDeleteQueries(1, &id);
        break;
    }
  }
  id_ = 0;
  bytes_ = 0;
}

// ---- Programs

Program::Program(std::string_view name, std::string_view vertex, std::string_view fragment, Linked linked) {
  // Leaves the name at 0 with nothing waiting, so `ok` is false.
  if (!Gpu::ready()) return;
  const std::uint32_t id = name_.make();
  waiting_.reset(new Waiting{std::string(name),
                             {compile(GL_VERTEX_SHADER, vertex), compile(GL_FRAGMENT_SHADER, fragment)},
                             std::move(linked)});
  for (const unsigned shader : waiting_->shaders) glAttachShader(id, shader);
  glLinkProgram(id);
  current.programs.push_back(waiting_->title);
}

bool Program::ok() const {
  // Only the first question gets here; after that the name alone tells, as a failed program has
  // given it up.
  if (waiting_) settle();
  return name_.get() != 0;
}

void Program::settle() const {
  // Taken out before anything else: `linked` may call `find` or `use` on this program, which ask
  // `ok`, and that must not settle a second time.
  const std::unique_ptr<Waiting> waiting = std::move(waiting_);
  const unsigned id = name_.get();
  if (id == 0) return;  // its context has gone
  GLint fine = 0;
  // Here the driver has to finish linking before it can answer.
  glGetProgramiv(id, GL_LINK_STATUS, &fine);
  char problem[2000] = "";
  const auto complain = [&] { Log::error("shader " + waiting->title + ": " + problem); };
  for (const unsigned shader : waiting->shaders) {
    GLint compiled = 1;
    // A program that linked has shaders that compiled, so they are asked only after a failure.
    if (!fine) glGetShaderiv(shader, GL_COMPILE_STATUS, &compiled);
    if (!compiled) {
      glGetShaderInfoLog(shader, sizeof problem, nullptr, problem);
      complain();
    }
    // GL keeps an attached shader until its program is deleted, so this can be done for good and
    // bad ones alike.
    glDeleteShader(shader);
  }
  if (fine) {
    if (waiting->linked) waiting->linked(*this);
    return;
  }
  // The linker is only heard when no shader has left a message; otherwise it would mostly repeat
  // that a shader is broken.
  if (!problem[0]) {
    glGetProgramInfoLog(id, sizeof problem, nullptr, problem);
    complain();
  }
  // From now on `id` is 0 and `find` gives −1, which glUniform ignores, so callers need no check
  // of their own.
  name_.release();
}

void Program::use() const {
  glUseProgram(id());
}

int Program::find(const char* uniform) const {
  return ok() ? glGetUniformLocation(id(), uniform) : -1;
}

void Program::set(int place, int value) {
  glUniform1i(place, value);
}

void Program::set(int place, double value) {
  glUniform1f(place, float(value));
}

void Program::set(int place, const Vec2& value) {
  glUniform2f(place, float(value.x), float(value.y));
}

void Program::set(int place, const Vec3& value) {
  glUniform3f(place, float(value.x), float(value.y), float(value.z));
}

void Program::set(int place, const Vec4& value) {
  glUniform4f(place, float(value.x), float(value.y), float(value.z), float(value.w));
}

void Program::set(int place, const Color& value) {
  glUniform4f(place, float(value.r), float(value.g), float(value.b), float(value.a));
}

void Program::set(int place, const Matrix& value) {
  // glm stores column after column, as GL expects, so nothing is transposed.
  glUniformMatrix4fv(place, 1, GL_FALSE, &value[0][0]);
}

// ---- Vertices

Vertices::Vertices(std::initializer_list<Attribute> attributes) : attributes_(attributes) {}

void Vertices::load_bytes(std::span<const std::uint8_t> vertices, std::span<const std::uint32_t> indices) {
  if (!Gpu::ready()) return;
  // Has to be asked before `make`, after which the array always looks existing. It is also true
  // for the first load in a new context, when the layout must be described again.
  bool is_new = array_.get() == 0;
  glBindVertexArray(array_.make());
  glBindBuffer(GL_ARRAY_BUFFER, vertices_.make());
  glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(vertices.size()), vertices.data(), GL_DYNAMIC_DRAW);
  vertices_.holds(vertices.size());
  indexed_ = !indices.empty();
  if (indexed_) {
    // The vertex array remembers this binding, so it has to be bound by now; `draw` then binds
    // only the array.
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, indices_.make());
    glBufferData(GL_ELEMENT_ARRAY_BUFFER, GLsizeiptr(indices.size_bytes()), indices.data(), GL_DYNAMIC_DRAW);
    indices_.holds(indices.size_bytes());
  }
  // The layout stays valid on a reload, because the same buffer merely gets new contents.
  if (!is_new) return;

  int stride = 0;
  // Two floats and four floats take 8 + 16 = 24 bytes per vertex, with offsets 0 and 8; four bytes
  // would take only 4.
  auto size = [](const Attribute& a) { return a.count * (a.type == Attribute::Type::FLOAT ? 4 : 1); };
  for (Attribute& attribute : attributes_) stride += size(attribute);
  std::uintptr_t offset = 0;
  for (Attribute& attribute : attributes_) {
    bool bytes = attribute.type == Attribute::Type::BYTE;
    glEnableVertexAttribArray(attribute.slot);
    glVertexAttribPointer(attribute.slot, attribute.count, bytes ? GL_UNSIGNED_BYTE : GL_FLOAT, bytes, stride,
                          reinterpret_cast<const void*>(offset));
    offset += size(attribute);
  }
}

void Vertices::draw(Primitive shape, int first, int count) const {
  if (array_.get() == 0 || count <= 0) return;
  int mode = shape == Primitive::TRIANGLES ? GL_TRIANGLES
             : shape == Primitive::LINES   ? GL_LINES
                                           : GL_TRIANGLE_STRIP;
  glBindVertexArray(array_.get());
  if (indexed_) {
    // GL wants the start in bytes: index 6 lies at 24.
    auto offset = reinterpret_cast<const void*>(std::uintptr_t(first) * sizeof(std::uint32_t));
    glDrawElements(mode, count, GL_UNSIGNED_INT, offset);
  } else {
    glDrawArrays(mode, first, count);
  }
}

}  // namespace tess
