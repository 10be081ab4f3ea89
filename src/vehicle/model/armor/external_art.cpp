/*
 * Builds the scene nodes of an external plate: a pivot that carries the sheet and its hardware,
 * and brackets that stay fixed to the root. build() takes the sheet from a model file, scaled to
 * the plate, when the layout is standard and the model loads; otherwise it draws the layout's own
 * triangles. Long skirts also get fittings and full-length ones a retaining rail, hung on the
 * pivot so that they swing with the sheet. Several meshes are shared through static stores or the
 * layout itself, so none of those may be altered for the sake of one plate.
 */
#include "vehicle/model/armor/external_art.hpp"

#include <algorithm>
#include <map>

#include "engine/core/cache.hpp"
#include "engine/render/model.hpp"
#include "shapes/geometry.hpp"
#include "vehicle/model/armor/long_skirt_art.hpp"

namespace tess::ExternalArt {

using namespace External;

namespace {

constexpr int CAST = 1;  // material

struct Paints {
  static constexpr const char* TEXTURE = "assets/finish/coated-steel.png";
  MaterialRef steel = Geometry::finish(hex_color("787d62"), TEXTURE, 0.88, 0.31, 0.66);
  MaterialRef cast = Geometry::finish(hex_color("73796e"), TEXTURE, 0.75, 0.23, 0.77);
  MaterialRef rubber = Geometry::finish(hex_color("363835"), TEXTURE, 0.72, 0.04, 0.92);
  MaterialRef hardware = Geometry::finish(hex_color("5f644e"), TEXTURE, 0.88, 0.31, 0.68);
};

const Paints& paints() {
  static const Paints PAINTS;
  return PAINTS;
}

// Cast plates take the owner's colour darkened by 0.09 under a finish of their own. The albedo is
// read only from a standard() material, so without one the plain cast paint is used. Other
// materials wear the owner's paint unchanged.
MaterialRef steel_paint(const Dict& plate, const MaterialRef& owner) {
  if (plate.whole("material") != CAST) return owner ? owner : paints().steel;
  if (!owner || !owner->standard()) return paints().cast;
  return Geometry::finish(owner->albedo.darkened(0.09), Paints::TEXTURE, 1.18, 0.24, 0.76, false);
}

// ---- The panel

MeshRef drawn_mesh(const Layout& layout) {
  // The mesh is kept in the layout, so its surface is built once however often that layout is
  // drawn.
  if (layout.drawn) return layout.drawn;
  MeshSurface surface;
  // Corners and normals go through the same reordering, so each normal stays with its corner.
  surface.positions = reversed_winding(layout.triangles);
  surface.normals = reversed_winding(layout.normals);
  // Texture coordinates come from the position in metres, one unit every 0.71 m or so, which keeps
  // the grain equally large on small and big plates.
  for (const Vec3& point : surface.positions) surface.uv.push_back(Vec2(point) * 1.4);
  return layout.drawn = Mesh::make(std::move(surface));
}

// Null for a layout that is not standard or a model that does not load; make_panel() then falls
// back on the drawn mesh.
MeshRef authored_mesh(const Dict& plate, const Layout& layout) {
  if (!layout.standard) return nullptr;
  const ModelRef model = Model::load(model_file(kind(plate)));
  return model ? model->first_mesh() : nullptr;
}

// What is painted, and the rest, which all panels of a kind share and are drawn with at once.
struct PanelParts {
  MeshRef sheet = Mesh::make(), bolts = Mesh::make();
};
const PanelParts& parts_of(const MeshRef& authored) {
  static std::map<MeshRef, PanelParts> known;
  // The surfaces are sorted only when the mesh is first met. Entries of a std::map stay where they
  // are, so the returned reference outlives later insertions.
  const auto [found, is_new] = known.try_emplace(authored);
  for (int i = 0; is_new && i < authored->size(); ++i) {
    const MaterialRef& own = authored->material(i);
    const bool painted = own && (own->name == "Panel steel" || own->name == "Woven steel");
    (painted ? found->second.sheet : found->second.bolts)->add(authored->surface(i), own);
  }
  return found->second;
}

std::unique_ptr<MeshNode> make_panel(const Dict& plate, const Layout& layout, const MaterialRef& steel) {
  const MeshRef authored = authored_mesh(plate, layout);
  if (!authored)
    return std::make_unique<MeshNode>(drawn_mesh(layout), is_rubber(plate) ? paints().rubber : steel);

  const auto [sheet, bolts] = parts_of(authored);
  auto panel = std::make_unique<MeshNode>(is_rubber(plate) ? authored : sheet);
  const double across = plate.dict("external").flag("flip") ? -1 : 1;
  // A 12 mm plate gets a depth scale of 0.012. The negative width of a flipped plate mirrors the
  // model.
  panel->set_pose(
      scaled({across * plate.real("width"), plate.real("height"), plate.real("thickness") / 1000}));
  if (is_rubber(plate)) return panel;
  // The sheet mesh is shared by panels in different paints, so the paint is set on this node and
  // not in the mesh.
  for (int i = 0; i < sheet->size(); ++i) panel->set_surface_material(i, steel);
  // As a child of the panel, the fittings take on its scale and mirroring and keep their own
  // materials.
  if (bolts->size() > 0) panel->add<MeshNode>("Bare fittings", bolts);
  return panel;
}

// ---- Its hardware

MeshRef skirt_fittings(const Dict& plate) {
  // Plates with equal keys get the same mesh, so whatever changes the fittings has to be part of
  // the key.
  static Cache<std::vector<double>, MeshRef> known(96);
  const Dict external = plate.dict("external"), panel = plate.dict("skirt_panel"),
             cover = plate.dict("skirt_cover");
  std::vector<double> shape{external.real("kind"),      plate.real("width"),        plate.real("height"),
                            plate.real("thickness"),    panel.real("rail_x"),       panel.real("rail_y"),
                            panel.flag("rubber") * 1.0, external.flag("flip") * 1.0};
  // Covered skirts have five more numbers, so their key can never equal that of a skirt without a
  // cover.
  if (plate.has("skirt_cover")) {
    shape.insert(shape.end(), {external.real("side"), cover.real("front_run"), cover.real("rear_run"),
                               cover.real("mid_depth"), cover.real("ribs")});
  }
  return known.get(shape, [&] { return Mesh::make(LongSkirtArt::fittings(plate)); });
}

// The strip that a skirt of one piece hangs from, on its outer sheet.
MeshSurface retaining_rail(const Dict& plate, const Layout& layout) {
  constexpr int ROOF = 1;
  const double width = plate.real("width"), height = plate.real("height");
  Vec3 middle{0, 0, plate.real("thickness") / 2000};
  double span = width - 0.37;
  // With clearance pieces the rail follows the roof piece instead of the whole width: a roof 3 m
  // long gives a rail of 2.84 m, centred on it.
  if (!layout.clearance_pieces.empty()) {
    const Piece& roof = layout.clearance_pieces[ROOF];
    span = std::max(0.25, roof.geometry->bounds.size().x - 0.16);
    middle += layout.rails[0].pose.origin;
    middle.x = roof.pose.origin.x;
  }
  MeshSurface rail;
  Geometry::add_box(rail, {span, 0.054, 0.028}, at(middle + UP * (0.43 * height)));
  // Roughly one stud every 0.42 m: 2.84 m gives 7. The minimum of 3 also keeps the division by
  // studs - 1 below from being by zero.
  const int studs = static_cast<int>(clamp(std::round(span / 0.42), 3, 30));
  for (int i = 0; i < studs; ++i) {
    const Vec3 place{span * lerp(-0.48, 0.48, i / (studs - 1.0)), 0.43 * height, 0.016};
    Geometry::add_box(rail, {0.031, 0.031, 0.018}, pose_at(middle + place, {0, 0, 45}));
  }
  if (!is_rubber(plate))
    Geometry::add_box(rail, {0.78 * width, 0.026, 0.018}, at(Vec3(0, -0.39 * height, middle.z)));
  return rail;
}

// How high a sheet reaches at x, in its own space.
double top_edge(const Layout& sheet, double x) {
  // Beyond either end the height at that end counts, so that some edge is still met.
  x = clamp(x, sheet.bounds.low.x, sheet.bounds.high.x);
  double top = -INF;
  const std::size_t count = sheet.corners.size() / 2;  // the front ones
  for (std::size_t i = 0; i < count; ++i) {
    const Vec3 &a = sheet.corners[i], &b = sheet.corners[(i + 1) % count];
    // The product is zero or less when x lies between a and b, ends included. Vertical edges are
    // skipped, as they would divide by zero. From (0, 0.2) to (1, 0.4), x = 0.25 gives a height of
    // 0.25.
    if (a.x != b.x && (a.x - x) * (b.x - x) <= 0) top = std::max(top, lerp(a, b, (x - a.x) / (b.x - a.x)).y);
  }
  return top;
}

// Brackets beneath the skirt's top cover, where it has one.
std::vector<Brace> covered_braces(const Dict& plate, const Layout& layout, std::span<const Brace> braces) {
  constexpr double HALF_WIDTH = 0.06, RISE = 0.045;  // m, of a channel above its axis
  std::vector<Brace> lowered(braces.begin(), braces.end());
  if (layout.clearance_pieces.empty()) return lowered;
  const Piece& sheet = layout.clearance_pieces[0];
  for (auto& [start, end] : lowered) {
    const Vec3 at = sheet.pose.rigid_inverse() * start;
    // The lower of the heights at the channel's two sides counts, so that neither corner shows
    // above a sloping top.
    const double edge =
        std::min(top_edge(*sheet.geometry, at.x - HALF_WIDTH), top_edge(*sheet.geometry, at.x + HALF_WIDTH));
    const double room = edge - plate.real("thickness") / 1000 - RISE;
    // With an edge at 0.5 m and a 20 mm plate there is room up to 0.435 m: a bracket at 0.47 m
    // drops by 0.035 m, one at 0.4 m stays. Both ends drop alike, which keeps the brace's length
    // and slope.
    const Vec3 drop = UP * std::max(0.0, at.y - room);
    start -= drop;
    end -= drop;
  }
  return lowered;
}

// Panels in a row have equal ones, which are drawn together.
MeshRef channel_mesh(std::span<const BraceMember> members) {
  static Cache<std::vector<int>, MeshRef> known(128);
  std::vector<int> form;  // mm
  const auto add = [&](const Vec3& v) {
    // Rounding lets sets of members that differ only by tiny errors of arithmetic share one mesh;
    // the axes are rounded to thousandths too.
    for (int k = 0; k < 3; ++k) form.push_back(int(std::lround(v[k] * 1000)));
  };
  for (const BraceMember& member : members) {
    add(member.size), add(member.at);
    for (int axis = 0; axis < 3; ++axis) add(member.axes[axis]);
  }
  return known.get(form, [&] {
    constexpr double FLANGE = 0.02;  // m across, at most
    constexpr double UNSEEN = 0.03;  // m of error: they hang behind the panels, so they may go early
    MeshSurface channels;
    std::vector<std::uint32_t> flat;  // without their flanges
    for (const BraceMember& member : members) {
      const std::size_t first = channels.corner_count();
      Geometry::add_box(channels, member.size, {member.axes, member.at});
      for (std::size_t i = first; member.size.x > FLANGE && i < channels.corner_count(); ++i)
        flat.push_back(channels.corner(i));
    }
    // The first reduced level keeps only boxes wider than FLANGE; the second has no indices, so
    // nothing of the channels remains.
    channels.reduced = {{.error = 0.008, .indices = std::move(flat)}, {.error = UNSEEN}};
    return Mesh::make(std::move(channels));
  });
}

}  // namespace

Visual build(Node3D& root, const Dict& plate, const Layout& layout, std::span<const Brace> braces,
             const MaterialRef& owner_paint) {
  Node3D& pivot = root.add<Node3D>("Suspended panel");
  // The panel and its hardware are moved back by the same offset, so at rest they stand where the
  // plate does. For a height of 1 m the pivot is at 0.38 m and the panel at -0.38 m within it.
  const Vec3 hinge = UP * (0.38 * plate.real("height"));
  pivot.set_position(hinge);
  MeshNode& panel = pivot.add(make_panel(plate, layout, steel_paint(plate, owner_paint)));
  panel.set_name("Outer panel");
  panel.set_position(-hinge);

  const MaterialRef& hardware = paints().hardware;
  if (is_long(kind(plate)))
    Geometry::mesh(pivot, "Panel hinges and reinforcement", skirt_fittings(plate), hardware, -hinge);
  if (is_full_length(kind(plate))) {
    const MeshRef rail = Mesh::make(retaining_rail(plate, layout));
    Geometry::mesh(pivot, "Continuous retaining rail and fasteners", rail, hardware, -hinge);
  }
  const std::vector<BraceMember> channels = members(covered_braces(plate, layout, braces));
  // These hang on the root and not on the pivot, so they stay still while the panel swings.
  if (!channels.empty()) Geometry::mesh(root, "Mount channels and shoes", channel_mesh(channels), hardware);
  return {panel, pivot};
}

}  // namespace tess::ExternalArt
