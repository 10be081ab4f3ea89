/*
 * Merges the parts of drawings into calls and replays them. add() moves, tints and clips each part
 * into the call that call_for() picks; paint() uploads the corners and indices of the calls as one
 * stream, then draws each call's range in turn. The stream is loaded only when there is none for
 * the current Gpu::run(), and add() does not mark it stale. So a new picture starts with clear(),
 * and its parts are added before the first paint().
 */
#include "engine/ui/canvas/painter.hpp"

#include <algorithm>
#include <utility>

#include "engine/render/screen_effect.hpp"
#include "engine/ui/canvas/sheet.hpp"

namespace tess {

namespace {

using Source = Drawing::Source;

constexpr int MOST_TESTS = 4000;  // of overlap, for one drawing

constexpr const char* VERTEX = R"(
uniform vec4 to_clip;  // factor and shift
uniform vec2 texel;
layout(location = 0) in vec2 corner;
layout(location = 1) in vec2 place;
layout(location = 2) in vec4 color;
out vec2 at;
out vec4 tint;
void main() {
  gl_Position = vec4(corner * to_clip.xy + to_clip.zw, 0.0, 1.0);
  at = place * texel;
  tint = vec4(color.rgb * color.a, color.a);
}
)";

constexpr const char* PLAIN = R"(
in vec2 at;
in vec4 tint;
out vec4 result;
void main() {
  result = tint;
}
)";

constexpr const char* PICTURE = R"(
uniform sampler2D picture;
uniform float straight;  // 1: the picture's colours are not multiplied by its alpha
in vec2 at;
in vec4 tint;
out vec4 result;
void main() {
  vec4 texel = texture(picture, at);
  texel.rgb *= mix(1.0, texel.a, straight);
  result = texel * tint;
}
)";

// Sheet and texture share a program and differ only in uniforms. A program that is not ok is made
// again at the next use.
const Program& program_for(Source source) {
  static Program plain, picture;
  Program& program = source == Source::PLAIN ? plain : picture;
  if (!program.ok()) program = Program("canvas", VERTEX, source == Source::PLAIN ? PLAIN : PICTURE);
  return program;
}

// What was drawn into a target is multiplied by its alpha already.
bool is_target(const Texture& texture) {
  return texture.image().empty() && texture.path().empty();
}

}  // namespace

void Painter::clear() {
  calls_.clear();
  moves_ = false;
  loaded_in_ = 0;
}

void Painter::add(const Drawing& drawing, const Vec2& corner, const Color& tint, const Rect& clip) {
  if (tint.a <= 0) return;
  const float x = float(corner.x), y = float(corner.y);
  const bool tinted = !(tint == Color{1, 1, 1, 1});
  // Fixed point with 256 as one: a tint of 0.5 is 128 and turns 200 into 100, while a tint of 1
  // leaves values as they are.
  const std::uint32_t factors[4] = {std::uint32_t(tint.r * 256), std::uint32_t(tint.g * 256),
                                    std::uint32_t(tint.b * 256), std::uint32_t(tint.a * 256)};
  const Drawing::Corner* corners = drawing.corners.data();
  const std::uint32_t* indices = drawing.indices.data();
  for (const Drawing::Part& part : drawing.parts) {
    // Both pointers move on before the part can be skipped, because the next part's corners and
    // indices follow this one's.
    const std::span own(std::exchange(corners, corners + part.corners), part.corners);
    const std::span triangles(std::exchange(indices, indices + part.indices), part.indices);
    const Rect extent = part.extent.moved(corner), shown = extent.intersection(clip);
    if (shown.empty()) continue;
    Call& call = call_for(part, shown, clip, shown != extent);
    // An effect has a call to itself and fills its whole extent; the scissor does the clipping, so
    // its shape does not change at the edge of the clip.
    if (part.source == Source::EFFECT) call.part.extent = extent;
    call.tint = tint;
    moves_ = moves_ || part.effect || (part.texture && is_target(*part.texture));

    // Indices count from the part's first corner, so they are raised by the corners already in the
    // call.
    const auto base = std::uint32_t(call.corners.size());
    for (std::uint32_t index : triangles) call.indices.push_back(index + base);
    for (Drawing::Corner moved : own) {
      moved.x += x;
      moved.y += y;
      for (int i = 0; tinted && i < 4; ++i)
        moved.rgba[i] = std::uint8_t(std::min(255U, moved.rgba[i] * factors[i] >> 8));
      call.corners.push_back(moved);
    }
  }
}

// The earliest call that draws alike after all that lies under this part.
Painter::Call& Painter::call_for(const Drawing::Part& part, const Rect& extent, const Rect& clip,
                                 bool clipped) {
  // Walks from the newest call back and stops at the first that draws something under this part,
  // since going before it would change what lies on top. A box added after boxes and text joins
  // the boxes if no text lies beneath it. A call is compared before its overlap is tested, because
  // within a call the new part still comes last.
  Call* found = nullptr;
  int tests = 0;
  for (auto call = calls_.rbegin(); call != calls_.rend() && tests < MOST_TESTS; ++call) {
    if (part.source != Source::EFFECT && call->part.source == part.source &&
        call->part.texture == part.texture && call->clipped == clipped && (!clipped || call->clip == clip))
      found = &*call;
    // Once the limit is reached the best call so far is taken, or a new one: more calls perhaps,
    // but the same picture.
    tests += int(call->extents.size());
    const auto covers = [&](const Rect& other) { return other.overlaps(extent); };
    if (std::any_of(call->extents.begin(), call->extents.end(), covers)) break;
  }
  if (!found) {
    calls_.push_back({part, clip, clipped, {}, {}, {}, {}});
    found = &calls_.back();
  }
  found->extents.push_back(extent);
  return *found;
}

void Painter::load() {
  std::vector<Drawing::Corner> corners;
  std::vector<std::uint32_t> indices;
  for (const Call& call : calls_) {
    const auto base = std::uint32_t(corners.size());
    corners.insert(corners.end(), call.corners.begin(), call.corners.end());
    for (std::uint32_t index : call.indices) indices.push_back(index + base);
  }
  stream_.load(corners, indices);
  triangles_ = indices.size() / 3;
  // When the run changes, the stream counts as lost and is built again from the calls, which keep
  // their data.
  loaded_in_ = Gpu::run();
}

void Painter::paint(const Vec2& size) {
  if (calls_.empty() || !Gpu::ready()) return;
  if (loaded_in_ != Gpu::run()) load();
  // Effects add no triangles to the stream, so passing over them leaves this position right.
  int first = 0;
  for (const Call& call : calls_) {
    const TextureRef& texture = call.part.texture;
    const Drawing::Source source = call.part.source;
    if (call.clipped)
      Gpu::set_scissor(call.clip);
    else
      Gpu::clear_scissor();
    if (source == Source::EFFECT) {
      fill(call.part.extent, *call.part.effect, call.tint);
      continue;
    }
    const Program& program = program_for(source);
    Gpu::set({.blend = Blend::PREMULTIPLIED});
    program.use();
    // Maps 0 … size to -1 … 1 across, and down the page to falling y, turned over by the sign of
    // Gpu::up().
    program.set("to_clip", Vec4(2 / size.x, -2 / size.y * Gpu::up(), -1, Gpu::up()));
    if (source != Source::PLAIN) {
      program.set("picture", 0);
      // Places in the sheet are in pixels and are divided by its present height only here, so they
      // stay valid when it grows.
      program.set("texel", texture ? Vec2(1, 1) : 1.0 / Sheet::shared().size());
      program.set("straight", texture && !is_target(*texture) ? 1.0 : 0.0);
      texture ? texture->bind(0) : Sheet::shared().bind(0);
    }
    stream_.draw(Primitive::TRIANGLES, first, int(call.indices.size()));
    first += int(call.indices.size());
  }
  // Leaves no clip behind for whatever is drawn next.
  Gpu::clear_scissor();
}

}  // namespace tess
