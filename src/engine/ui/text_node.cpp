/*
 * Draws a text into a texture off screen and shows it on a quad in the scene. shown_mesh does so
 * on demand and keeps the mesh together with the style and Gpu run it was made for, until one of
 * them differs. Picture and quad take their size from the same function, so one pixel of the
 * picture covers style.pixel metres.
 */
#include "engine/ui/text_node.hpp"

#include "engine/render/gpu.hpp"
#include "engine/render/shapes.hpp"
#include "engine/ui/canvas/canvas.hpp"
#include "engine/ui/canvas/painter.hpp"

namespace tess {

namespace {

constexpr double MARGIN = 2;  // pixels of air around the letters, for smooth edges

TextLayout layout_of(const TextNode::Style& style) {
  const auto font = style.font ? style.font : Font::platform();
  return {shape(font, style.text), {.size = style.size, .align = Align::CENTER}};
}

Vec2 picture_size(const TextNode::Style& style, const TextLayout& layout) {
  // Outline and margin count on both sides, then whole pixels are filled: a width of 100.4 with
  // outline 6 gives 116.4, so 117.
  return glm::ceil(layout.size() + 2 * (style.outline + MARGIN));
}

// The canvas mixes letters over nothing, which leaves colours multiplied by their alpha.
void divide_by_alpha(Image& image) {
  // Colour 64 at alpha 128 becomes 64 * 255 / 128 = 127. Pixels with alpha 0 are left alone, as
  // there is nothing to divide by.
  std::span<std::uint8_t> bytes = image.bytes();
  for (std::size_t i = 0; i + 3 < bytes.size(); i += 4)
    for (std::size_t k = 0; k < 3 && bytes[i + 3] > 0; ++k)
      bytes[i + k] = std::uint8_t(std::min(255, bytes[i + k] * 255 / bytes[i + 3]));
}

TextureRef picture(const TextNode::Style& style) {
  TextLayout layout = layout_of(style);
  Vec2 size = picture_size(style, layout);
  Drawing drawing;
  Canvas canvas(drawing, {}, layout.text()->font);
  TextLook look{.color = style.color, .outline = style.outline, .outline_color = style.outline_color};
  canvas.text(Vec2(style.outline + MARGIN), layout, look);

  // Remembered before the target takes over and set again after reading, so that the caller's
  // drawing goes on where it was.
  Gpu::Output output = Gpu::output();
  Target target(int(size.x), int(size.y));
  target.begin();
  Gpu::clear({0, 0, 0, 0});
  Painter painter;
  painter.add(drawing, {0, 0}, {1, 1, 1}, Rect::at({0, 0}, size));
  painter.paint(size);
  Image image = target.read();
  Gpu::set_output(output);
  divide_by_alpha(image);
  return Texture::make(std::move(image), {.filter = Texture::Filter::MIPMAPS});
}

}  // namespace

Mesh* TextNode::shown_mesh() const {
  if (shown_.mesh && shown_.style == style && shown_.run == Gpu::run()) return shown_.mesh.get();
  // Drops the old mesh first, so an empty text leaves none behind.
  shown_ = {style, Gpu::run(), nullptr};
  if (style.text.empty()) return nullptr;
  Vec2 size = picture_size(style, layout_of(style)) * style.pixel;
  MaterialRef paint = Material::make(Material{.name = "Text",
                                              .unshaded = true,
                                              .fog = false,
                                              .mixing = Material::Mixing::ALPHA,
                                              .both_faces = style.faces_camera,  // else mirrored from behind
                                              .depth_test = !style.over_everything,
                                              .priority = style.over_everything ? 12 : 0,
                                              .faces_camera = style.faces_camera});
  // Without a ready Gpu the quad still gets its full size, so measured_bounds can answer.
  if (Gpu::ready()) paint->albedo_texture = picture(style);
  shown_.mesh = Mesh::make(Shapes::quad(size), paint);
  return shown_.mesh.get();
}

std::unique_ptr<Drawable> TextNode::same() const {
  auto twin = std::make_unique<TextNode>();
  // The cached mesh is not handed on; the twin makes its own when asked.
  twin->style = style;
  return twin;
}

Box TextNode::measured_bounds() const {
  Mesh* mesh = shown_mesh();
  return mesh ? mesh->bounds() : Box();
}

}  // namespace tess
