#include "engine/ui/canvas/painter.hpp"

#include <utility>

#include "engine/render/screen_effect.hpp"
#include "engine/ui/canvas/sheet.hpp"

namespace tess {

namespace {

constexpr auto VERTEX = R"(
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

constexpr auto FRAGMENT = R"(
uniform sampler2D picture;
uniform float plain;  // 1: the picture's colours are not multiplied by its alpha
in vec2 at;
in vec4 tint;
out vec4 result;
void main() {
  vec4 texel = texture(picture, at);
  texel.rgb *= mix(1.0, texel.a, plain);
  result = texel * tint;
}
)";

const Program& program() {
  static Program made;
  if (!made.ok()) made = Program("canvas", VERTEX, FRAGMENT);
  return made;
}

// What was drawn into a target is multiplied by its alpha already.
bool is_target(const Texture& texture) {
  return texture.image().empty() && texture.path().empty();
}

}  // namespace

void Painter::clear() {
  corners_.clear();
  indices_.clear();
  calls_.clear();
  moves_ = false;
  loaded_in_ = 0;
}

void Painter::add(const Drawing& drawing, const Vec2& corner, const Color& tint, const Rect& clip) {
  const Rect extent{drawing.extent.low + corner, drawing.extent.high + corner};
  const Rect shown = extent.intersection(clip);
  if (drawing.parts.empty() || tint.a <= 0 || shown.empty()) return;
  const auto base = std::uint32_t(corners_.size());
  const float x = float(corner.x), y = float(corner.y);
  const bool tinted = !(tint == Color{1, 1, 1, 1});
  const std::uint32_t factors[4] = {std::uint32_t(tint.r * 256), std::uint32_t(tint.g * 256),
                                    std::uint32_t(tint.b * 256), std::uint32_t(tint.a * 256)};
  for (Drawing::Corner moved : drawing.corners) {
    moved.x += x;
    moved.y += y;
    if (tinted)
      for (int i = 0; i < 4; ++i)
        moved.rgba[i] = std::uint8_t(std::min(255U, moved.rgba[i] * factors[i] >> 8));
    corners_.push_back(moved);
  }

  const bool clipped = shown != extent;
  std::uint32_t first = 0;
  for (const auto& part : drawing.parts) {
    for (auto i = first; i < part.end; ++i) indices_.push_back(drawing.indices[i] + base);
    first = part.end;
    moves_ = moves_ || part.effect || (part.texture && is_target(*part.texture));
    if (part.effect) {
      calls_.push_back({nullptr, clip, clipped, std::uint32_t(indices_.size()), part.effect,
                        part.area.moved(corner), tint});
      continue;
    }
    const bool joins = !calls_.empty() && !calls_.back().effect && calls_.back().texture == part.texture &&
                       calls_.back().clipped == clipped && (!clipped || calls_.back().clip == clip);
    if (!joins) calls_.push_back({part.texture, clip, clipped, 0});
    calls_.back().end = std::uint32_t(indices_.size());
  }
}

void Painter::paint(const Vec2& size) {
  if (calls_.empty() || !Gpu::ready()) return;
  if (loaded_in_ != Gpu::run()) stream_.load(corners_, indices_);
  loaded_in_ = Gpu::run();
  std::uint32_t first = 0;
  bool prepared = false;
  for (const auto& call : calls_) {
    if (call.clipped)
      Gpu::set_scissor(call.clip);
    else
      Gpu::clear_scissor();
    if (call.effect) {
      fill(call.area, *call.effect, call.tint);
      prepared = false;
      continue;
    }
    if (!std::exchange(prepared, true)) {
      Gpu::set({.blend = Blend::PREMULTIPLIED});
      program().use();
      program().set("to_clip", Vec4(2 / size.x, -2 / size.y * Gpu::up(), -1, Gpu::up()));
      program().set("picture", 0);
    }
    if (call.texture)
      call.texture->bind(0);
    else
      Sheet::shared().bind(0);
    program().set("texel", call.texture ? Vec2(1, 1) : 1.0 / Sheet::shared().size());
    program().set("plain", call.texture && !is_target(*call.texture) ? 1.0 : 0.0);
    stream_.draw(Primitive::TRIANGLES, int(first), int(call.end - first));
    first = call.end;
  }
  Gpu::clear_scissor();
}

}  // namespace tess
