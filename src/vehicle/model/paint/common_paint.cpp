/*
 * Lets many parts of a vehicle share one material by moving what sets their paints apart into
 * their vertices. of() picks the shared material, or null for a scarred livery; dress_of() notes
 * colours, sides and brightness, and dressed() writes them into a surface. dress_of() needs the
 * original paint, because the shared material for a livery has its brightness and sides reset.
 */
#include "vehicle/model/paint/common_paint.hpp"

#include <algorithm>
#include <array>
#include <map>
#include <numeric>

#include "engine/core/cache.hpp"
#include "vehicle/model/common/painted_value.hpp"
#include "vehicle/model/paint/livery_art.hpp"
#include "vehicle/model/paint/visual_batches.hpp"

namespace tess::CommonPaint {

namespace {

// Two caches work in turn: `known` spares a finish seen before the copying, and `looks` folds
// copies that have become equal into one. Trim finishes of one livery and wear with paint_value
// 1.25 and 1.5625 differ in nothing else, so both end up with the same material.
MaterialRef common_finish(const MaterialRef& finish) {
  using Look = std::tuple<const Effect*, std::vector<std::uint8_t>, std::vector<TextureRef>>;
  static Cache<MaterialRef, MaterialRef> known(160);
  static Cache<Look, MaterialRef> looks(64);
  return known.get(finish, [&] {
    const MaterialRef plain = finish->copy();
    plain->set("preserve_value", false);
    plain->set("paint_value", 1.0);
    plain->both_faces = false;
    return looks.get({plain->effect, plain->values.block(), plain->values.textures()}, [&] { return plain; });
  });
}

// Colours hold the light that reaches them, and in their alpha how bright the paint itself is.
void note_value(MeshSurface& surface, double value) {
  surface.colors.resize(surface.positions.size(), {1, 1, 1});
  for (Color& color : surface.colors) {
    // Luminance 0.5 at value 1.5 gives 0.75 for both parts. Above 1 the light stops at 1, while
    // the alpha is still worked out from the full figure.
    const double bright = value * color.luminance(), open = std::min(bright, 1.0);
    color = {open, open, open, painted_value(bright)};
  }
}

// Which vertices belong to sheets: to what has an open rim somewhere.
std::vector<bool> find_sheets(const MeshSurface& surface) {
  // Vertices are joined by exact position, since those split for their normals or colours would
  // otherwise look like rims.
  std::map<std::tuple<float, float, float>, std::uint32_t> places;
  std::vector<std::uint32_t> place;  // of each vertex, numbered
  for (const Vec3& at : surface.positions)
    place.push_back(places.try_emplace({float(at.x), float(at.y), float(at.z)}, std::uint32_t(places.size()))
                        .first->second);
  std::vector<std::uint32_t> body(places.size());  // one place of each leads to the next, the last to itself
  std::iota(body.begin(), body.end(), 0u);
  const auto body_of = [&](std::uint32_t at) {
    while (body[at] != at) at = body[at] = body[body[at]];
    return at;
  };
  std::map<std::pair<std::uint32_t, std::uint32_t>, int> sides;  // forward and back along each
  // A side shared by two triangles wound alike is walked once each way and sums to 0, while a rim
  // keeps 1 or −1. In a quad of two triangles the diagonal cancels and four sides stay. One such
  // side is enough to make its whole connected body a sheet.
  for (std::size_t i = 0; i + 2 < surface.corner_count(); i += 3) {
    for (std::size_t k = 0; k < 3; ++k) {
      const std::uint32_t from = place[surface.corner(i + k)], to = place[surface.corner(i + (k + 1) % 3)];
      body[body_of(from)] = body_of(to);
      if (from != to) sides[std::minmax(from, to)] += from < to ? 1 : -1;
    }
  }
  std::vector<bool> open(places.size());
  for (const auto& [side, left] : sides)
    if (left != 0) open[body_of(side.first)] = true;
  std::vector<bool> sheets;
  for (const std::uint32_t at : place) sheets.push_back(open[body_of(at)]);
  return sheets;
}

// The backs of sheets become faces of their own, so that their neighbours need none.
void add_backs(MeshSurface& surface) {
  using Corners = std::vector<std::uint32_t>;
  const std::vector<bool> sheets = find_sheets(surface);
  if (std::ranges::find(sheets, true) == sheets.end()) return;
  const auto count = std::uint32_t(sheets.size());
  const auto add_turned = [&](Corners& corners) {
    const std::size_t fronts = corners.size();
    for (std::size_t i = 0; i + 2 < fronts; i += 3) {
      if (!sheets[corners[i]]) continue;
      for (const std::size_t corner : {i, i + 2, i + 1}) corners.push_back(corners[corner] + count);
    }
  };
  // The corners are read before add_surface() and put back after it, so that only turned sheet
  // triangles use the added vertices. A quad of 0 1 2 and 0 2 3 gains 4 6 5 and 4 7 6.
  Corners corners;
  for (std::size_t i = 0; i < surface.corner_count(); ++i) corners.push_back(surface.corner(i));
  MeshSurface back = surface;
  for (Vec3& normal : back.normals) normal = -normal;
  for (Vec4& mean : back.tangents) mean = Vec4(-Vec3(mean), mean.w);
  add_surface(surface, back);
  surface.indices = std::move(corners);
  add_turned(surface.indices);
  for (MeshSurface::Reduced& form : surface.reduced) add_turned(form.indices);
}

}  // namespace

MaterialRef of(const MaterialRef& paint) {
  if (!LiveryArt::is_finish(paint)) return VisualBatches::common(paint);
  return LiveryArt::is_scarred(paint) ? nullptr : common_finish(paint);
}

Dress dress_of(const MaterialRef& paint) {
  const Material& own = paint ? *paint : *Material::plain();
  Dress dress{.paint = {.albedo = own.albedo,
                        .vertex_colors = own.vertex_colors,
                        .vertex_colors_linear = own.vertex_colors_linear,
                        .both_faces = own.both_faces},
              .livery = LiveryArt::is_finish(paint)};
  if (dress.livery && std::get<bool>(own.get("preserve_value")))
    dress.value = std::get<double>(own.get("paint_value"));
  return dress;
}

MeshSurface dressed(MeshSurface surface, const Dress& dress) {
  if (!dress.livery) {
    surface = VisualBatches::colored(surface, dress.paint);
  } else {
    if (dress.value > 0) note_value(surface, dress.value);
    surface.tangents.resize(surface.positions.size(), Vec4(0.0));  // no sharp edge is known
  }
  // common_finish() turns both_faces off, so the sheets of a livery need backs of their own. This
  // comes last because the backs copy the finished colours and tangents.
  if (dress.paint.both_faces) add_backs(surface);
  return surface;
}

}  // namespace tess::CommonPaint
