/*
 * Opens font files and turns their letters into coverage pictures. Font::load() builds a chain of
 * faces, the wanted file first and the platform's files behind it; face_for() picks the first that
 * has a character, and picture() draws a glyph of that face, plain or grown by an outline.
 * Face::open() opens one file in both FreeType and HarfBuzz with the same face index, so that a
 * glyph number means the same letter in both. Files and fonts are kept by path through weak
 * pointers, so they are shared while in use and closed after the last user.
 */
#include "engine/ui/text/font.hpp"

#include <hb-ot.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <map>

#include "engine/core/files.hpp"
#include "engine/core/math.hpp"
#include "engine/ui/text/font_face.hpp"
#include FT_GLYPH_H
#include FT_OUTLINE_H
#include FT_STROKER_H

namespace tess {

namespace {

constexpr double LARGEST_PICTURE = 512;  // pixels; a bigger letter is one of these enlarged

constexpr std::array PLATFORM_FONTS = {
    "/usr/share/fonts/opentype/noto/NotoSansCJK-Regular.ttc",
    "/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf",
    "/system/fonts/NotoSansCJK-Regular.ttc",
    "/system/fonts/Roboto-Regular.ttf",
};

// A collection holds one face a country; the Simplified Chinese one is wanted.
int chinese_face(const std::string& file) {
  FT_Face face = nullptr;
  // Index -1 opens no particular face but tells how many there are. A file that cannot be read
  // gives 0, and open() then meets the failure itself.
  if (FT_New_Face(font_library(), file.c_str(), -1, &face)) return 0;
  const auto count = int(face->num_faces);
  FT_Done_Face(face);
  for (int i = 0; count > 1 && i < count; ++i) {
    if (FT_New_Face(font_library(), file.c_str(), i, &face)) continue;
    const std::string family = face->family_name ? face->family_name : "";
    FT_Done_Face(face);
    // A family such as "Noto Sans CJK SC" fits; the first that does is taken, and without one the
    // first face serves.
    if (family.ends_with(" SC")) return i;
  }
  return 0;
}

GlyphPicture picture_of(const FT_Bitmap& bitmap, int left, int top) {
  // FreeType counts the top upwards from the baseline, here y runs down: a top of 12 becomes -12.
  GlyphPicture result{left, -top, int(bitmap.width), int(bitmap.rows), {}};
  result.coverage.resize(std::size_t(result.width) * result.height);
  // Copied row by row, because a row in FreeType's bitmap may be longer than the picture is wide.
  for (int y = 0; y < result.height; ++y)
    std::copy_n(bitmap.buffer + std::ptrdiff_t(y) * bitmap.pitch, result.width,
                result.coverage.begin() + std::ptrdiff_t(y) * result.width);
  return result;
}

GlyphPicture missing_box(double size) {
  // At size 20 the box is 10 by 14 and stands on the baseline. The least measures, 3 by 4, still
  // leave a hollow inside.
  const int width = std::max(3, int(size * 0.5)), height = std::max(4, int(size * 0.7));
  GlyphPicture box{1, -height, width, height, std::vector<std::uint8_t>(std::size_t(width) * height, 0)};
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x)
      if (x == 0 || y == 0 || x == width - 1 || y == height - 1)
        box.coverage[std::size_t(y) * width + x] = 255;
  return box;
}

}  // namespace

FT_Library font_library() {
  // Opened at the first use and not closed again, so that faces destroyed late still have their
  // library.
  static const FT_Library opened = [] {
    FT_Library made = nullptr;
    FT_Init_FreeType(&made);
    return made;
  }();
  return opened;
}

// ---- Faces

Font::Face::~Face() {
  if (placing) hb_font_destroy(placing);
  if (drawing) FT_Done_Face(drawing);
}

std::shared_ptr<Font::Face> Font::Face::open(const std::string& path) {
  // A weak pointer does not keep a face open. A path that failed leaves an empty entry and is
  // tried anew at the next call.
  static std::map<std::string, std::weak_ptr<Face>> opened;
  if (std::shared_ptr<Face> known = opened[path].lock()) return known;

  auto face = std::make_shared<Face>();
  const int index = chinese_face(path);
  if (FT_New_Face(font_library(), path.c_str(), index, &face->drawing)) return nullptr;
  // Sizes are chosen freely, so a face with bitmaps only is refused; the destructor closes it.
  if (!FT_IS_SCALABLE(face->drawing)) return nullptr;

  hb_blob_t* blob = hb_blob_create_from_file(path.c_str());
  hb_face_t* placed = hb_face_create(blob, unsigned(index));
  face->placing = hb_font_create(placed);
  hb_ot_font_set_funcs(face->placing);
  // The font keeps its own hold on the face, and the face on the blob, so these two can be let go
  // here.
  hb_face_destroy(placed);
  hb_blob_destroy(blob);

  const double em = face->drawing->units_per_EM;
  // As shares of the em: an ascender of 880 in 1000 units is 0.88. FreeType's descender is
  // negative below the baseline, so its sign is turned.
  face->ascent = face->drawing->ascender / em;
  face->descent = -face->drawing->descender / em;
  opened[path] = face;
  return face;
}

std::uint32_t Font::Face::glyph(char32_t character) const {
  hb_codepoint_t found = 0;
  if (placing) hb_font_get_nominal_glyph(placing, character, &found);
  return found;
}

// ---- Fonts

std::shared_ptr<Font> Font::load(const std::string& path) {
  static std::map<std::string, std::weak_ptr<Font>> loaded;
  if (std::shared_ptr<Font> known = loaded[path].lock()) return known;
  std::vector<std::string> chain{path};
  chain.insert(chain.end(), PLATFORM_FONTS.begin(), PLATFORM_FONTS.end());
  std::shared_ptr<Font> font(new Font);
  for (const std::string& file : chain) {
    if (!Files::exists(file)) continue;
    if (std::shared_ptr<Font::Face> face = Face::open(file)) font->faces_.push_back(std::move(face));
  }
  // faces_[0] is read without a test elsewhere, so a face without a file stands in when no other
  // opened.
  if (font->faces_.empty()) font->faces_.push_back(std::make_shared<Face>());
  loaded[path] = font;
  return font;
}

std::shared_ptr<Font> Font::platform() {
  return load({});
}

Font::~Font() = default;

double Font::ascent(double size) const {
  // Taken from the first face alone, so a line stays as high when other faces help out. With
  // shares of 0.88 and 0.22, size 16 gives 14 above and 4 below.
  return std::round(faces_[0]->ascent * size);
}

double Font::descent(double size) const {
  return std::round(faces_[0]->descent * size);
}

int Font::face_for(char32_t character) const {
  for (std::size_t i = 0; i < faces_.size(); ++i)
    if (faces_[i]->glyph(character)) return int(i);
  return 0;
}

GlyphPicture Font::picture(int face, std::uint32_t glyph, double size, double shift, double outline) const {
  // Although this method is const, it sets the size and the glyph slot of a face that several
  // fonts may share, so calls must not overlap.
  FT_Face drawing = faces_[face]->drawing;
  size = clamp(size, 1, LARGEST_PICTURE);
  if (!drawing) return missing_box(size);

  // FreeType counts in 64ths, and at 72 dots an inch a point is a pixel: size 16 becomes 1024.
  FT_Set_Char_Size(drawing, 0, std::lround(size * 64), 72, 72);
  // Light hinting sharpens the horizontal strokes and leaves the widths alone.
  if (FT_Load_Glyph(drawing, glyph, FT_LOAD_TARGET_LIGHT | FT_LOAD_NO_BITMAP)) return {};
  if (drawing->glyph->format != FT_GLYPH_FORMAT_OUTLINE) return {};
  // Moved after hinting and before drawing, so that the edges are smoothed for the shifted place;
  // 0.25 becomes 16.
  FT_Outline_Translate(&drawing->glyph->outline, std::lround(shift * 64), 0);

  if (outline <= 0) {
    if (FT_Render_Glyph(drawing->glyph, FT_RENDER_MODE_NORMAL)) return {};
    return picture_of(drawing->glyph->bitmap, drawing->glyph->bitmap_left, drawing->glyph->bitmap_top);
  }

  FT_Glyph shape = nullptr;
  FT_Stroker stroker = nullptr;
  if (FT_Get_Glyph(drawing->glyph, &shape) || FT_Stroker_New(font_library(), &stroker)) return {};
  FT_Stroker_Set(stroker, std::lround(outline * 64), FT_STROKER_LINECAP_ROUND, FT_STROKER_LINEJOIN_ROUND, 0);
  GlyphPicture result;
  // Both calls put a new glyph in place of shape and free the old one, so the one FT_Done_Glyph()
  // below suits success and failure alike. The border asked for is the outer one, which makes the
  // letter grow.
  if (!FT_Glyph_StrokeBorder(&shape, stroker, 0, 1) &&
      !FT_Glyph_To_Bitmap(&shape, FT_RENDER_MODE_NORMAL, nullptr, 1)) {
    const auto* drawn = reinterpret_cast<FT_BitmapGlyph>(shape);
    result = picture_of(drawn->bitmap, drawn->left, drawn->top);
  }
  FT_Stroker_Done(stroker);
  FT_Done_Glyph(shape);
  return result;
}

}  // namespace tess
