// The outline of what is selected, and what is planned.

#include <map>

#include "vehicle/body/vehicle_body.hpp"
#include "vehicle/compiler/clearance.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/model/armor/composite_art.hpp"
#include "vehicle/model/armor/external_art.hpp"
#include "vehicle/model/armor/structural_armor.hpp"
#include "vehicle/structure/cast.hpp"
#include "vehicle/structure/free.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"
#include "workshop/hall/gun_riders.hpp"
#include "workshop/hall/picking.hpp"
#include "workshop/hall/seams.hpp"

namespace tess {

namespace {

constexpr double LIFT = 0.007;  // m that lines stand off

const Color SELECTED = hex_color("ffc26a"), SELECTED_FILL = hex_color("c9985a").with_alpha(0.2);
constexpr std::string_view OUTLINE = "Selected";  // of the overlays that show it

// The last point is joined to the first, so loops come without a repeated end.
void add_loop(MeshSurface& lines, std::span<const Vec3> loop, const Color& color) {
  for (std::size_t i = 0; i < loop.size(); ++i) add_line(lines, loop[i], loop[(i + 1) % loop.size()], color);
}

// A flat outline, not closed by a repeated point. A normal of zero marks a face without area,
// which `add_edges` and `faces_of` leave out.
struct Face {
  std::vector<Vec3> points;
  Vec3 normal{0.0};
};

// Takes three corners at a time; one or two left over at the end are ignored.
void add_triangles(std::vector<Face>& faces, std::span<const Vec3> corners) {
  for (std::size_t i = 0; i + 2 < corners.size(); i += 3)
    faces.push_back({{corners[i], corners[i + 1], corners[i + 2]}, Free::normal(corners.subspan(i, 3))});
}

// The sides that only one face has, and those along which two meet sharply.
void add_edges(MeshSurface& lines, const std::vector<Face>& faces) {
  // About 37 degrees: faces that meet at 30 (cosine 0.87) hide their common side, at 45 (0.71)
  // they show it.
  constexpr double SMOOTH = 0.8;  // cosine: what is round has no edges
  using Point = std::array<long, 3>;
  // Snaps corners to a grid of 0.2 mm, so that two faces find their common side even if its ends
  // differ by rounding.
  const auto key = [](const Vec3& p) {
    return Point{std::lround(p.x * 5000), std::lround(p.y * 5000), std::lround(p.z * 5000)};
  };
  struct Side {
    Vec3 from{0.0}, to{0.0}, normal{0.0};
    bool shown = true;
  };
  std::map<std::pair<Point, Point>, Side> sides;
  for (const Face& face : faces) {
    // Its dot product with any neighbor would be 0, which would pass for a sharp edge.
    if (face.normal == Vec3(0.0)) continue;
    for (std::size_t i = 0; i < face.points.size(); ++i) {
      const Vec3 &from = face.points[i], &to = face.points[(i + 1) % face.points.size()];
      const Point a = key(from), b = key(to);
      // A side whose ends fall on one grid point has no length worth drawing.
      if (a == b) continue;
      // The ends are put in order, since neighboring faces usually run along their common side in
      // opposite directions.
      const auto [side, is_new] = sides.try_emplace(std::minmax({a, b}), Side{from, to, face.normal});
      // A side starts out shown and is judged anew whenever another face has it, each time against
      // the normal of the first one.
      if (!is_new) side->second.shown = dot(side->second.normal, face.normal) < SMOOTH;
    }
  }
  for (const auto& [ends, side] : sides) {
    const Vec3 lift = side.normal * LIFT;
    if (side.shown) add_line(lines, side.from + lift, side.to + lift, SELECTED);
  }
}

// Returns null for an empty surface, so a caller that wants to place the mesh has to test for it.
// Shading and fog are switched off whatever `look` says.
MeshNode* draw(Node3D& parent, std::string_view name, MeshSurface surface, Material look) {
  if (surface.positions.empty()) return nullptr;
  look.unshaded = true;
  look.fog = false;
  MeshNode& shown =
      overlay(parent, name).add<MeshNode>("Mesh", Mesh::make(std::move(surface), Material::make(look)));
  shown.shadow = Casting::OFF;
  return &shown;
}

void outline_box(Node3D& node) {
  const Box box = seen_bounds(node);
  if (!box.has_volume()) return;
  MeshSurface lines{.kind = MeshSurface::Kind::LINES};
  for (const auto& [a, b] : box.grown(0.018).edges()) add_line(lines, a, b, SELECTED);
  // Faintly through whatever hides it: a new part may stand behind the turret.
  draw(node, OUTLINE, lines,
       {.albedo = Color(1, 1, 1, 0.3),
        .vertex_colors = true,
        .mixing = Material::Mixing::ALPHA,
        .depth_test = false});
  // Drawn again at full strength where nothing hides it. The faint pass above took a copy of the
  // lines; only this last use may move them.
  draw(node, OUTLINE, std::move(lines), {.vertex_colors = true});
}

// ---- What a change takes away and adds

std::vector<Face> faces_of(const Dict& design, int host) {
  // Cuts the panels of one host into single faces, ports left out, all facing the way their panel
  // does.
  std::vector<Face> faces;
  for (const ArmorPanel& panel : Hull::panel_pieces(Hull::solids(design, host))) {
    if (panel.port) continue;
    // A triangulated panel gives a face for every three points, any other a single face of all its
    // points. The test for `step > 0` matters for a panel without points, on which the loop would
    // never end.
    const std::size_t step = panel.triangles ? 3 : panel.points.size();
    for (std::size_t i = 0; i + step <= panel.points.size() && step > 0; i += step) {
      Face face{{panel.points.begin() + std::ptrdiff_t(i), panel.points.begin() + std::ptrdiff_t(i + step)}};
      face.normal = Free::normal(face.points);
      if (face.normal == Vec3(0.0)) continue;
      // Points and normal are turned together, so that the order of the corners still agrees with
      // the normal.
      if (dot(face.normal, panel.normal) < 0) {
        std::ranges::reverse(face.points);
        face.normal = -face.normal;
      }
      faces.push_back(std::move(face));
    }
  }
  return faces;
}

// Equal for faces in the same plane that look the same way. With a normal of (0, 1, 0) at a height
// of 1.5 it is {0, 500, 0, 750}; the underside at that height has another key, because its normal
// is negative.
std::array<long, 4> plane_key(const Vec3& normal, const Vec3& point) {
  const auto snapped = [](double x) { return std::lround(x / 0.002); };
  return {snapped(normal.x), snapped(normal.y), snapped(normal.z), snapped(dot(normal, point))};
}
std::array<long, 4> plane_key(const Face& face) {
  return plane_key(face.normal, face.points[0]);
}

// Of its pieces, which lie in one plane.
void outline_plate(MeshSurface& lines, const std::vector<const ArmorPanel*>& pieces) {
  // Flattens along the axis nearest to the normal, where the shape is squeezed least. For (0.2,
  // 0.9, 0.4) that is Y, and points keep Z and X. `pieces` must not be empty.
  const Vec3 way = glm::abs(pieces[0]->normal);
  const int across = way.x > std::max(way.y, way.z) ? 0 : way.y > way.z ? 1 : 2;
  const auto flat = [&](const Vec3& point) { return Vec2(point[(across + 1) % 3], point[(across + 2) % 3]); };
  std::vector<Polygon> shapes;
  for (const ArmorPanel* piece : pieces) {
    Polygon& shape = shapes.emplace_back();
    for (const Vec3& point : piece->points) shape.push_back(flat(point));
  }
  for (const ArmorPanel* piece : pieces) {
    const Vec3 lift = piece->normal * LIFT;
    for (std::size_t i = 0; i < piece->points.size(); ++i) {
      const Vec3 &a = piece->points[i], &b = piece->points[(i + 1) % piece->points.size()];
      // Each side is tested against all pieces of the plate, so that seams between them need not
      // be drawn. The result is used as shares from `a` to `b`, which hold in space as well
      // because flattening keeps proportions.
      for (const Vec2& part : rim_of(flat(a), flat(b), shapes))
        add_line(lines, lerp(a, b, part.x) + lift, lerp(a, b, part.y) + lift, SELECTED);
    }
  }
}

// What no face of `others` in the same plane covers.
std::vector<Face> uncovered(const std::vector<Face>& faces, const std::vector<Face>& others) {
  // Grouping by plane means a face is cut only by those lying in its own plane and looking the
  // same way. A wall moved by 1 cm lands five steps away in the key and counts as wholly gone and
  // wholly new.
  std::map<std::array<long, 4>, std::vector<const Face*>> planes;
  for (const Face& other : others) planes[plane_key(other)].push_back(&other);
  std::vector<Face> left;
  for (const Face& face : faces) {
    // Starts as the whole face and is cut down by one covering piece after another; what remains
    // at the end is uncovered.
    std::vector<std::vector<Vec3>> rest{face.points};
    for (const Face* other : planes[plane_key(face)]) {
      for (const std::vector<Vec3>& piece : Free::fragments(other->points)) {
        const std::vector<Plane> prism = Free::prism_planes(piece, other->normal);
        std::vector<std::vector<Vec3>> next;
        for (const std::vector<Vec3>& part : rest)
          for (std::vector<Vec3>& strip : Free::difference(part, prism).strips)
            next.push_back(std::move(strip));
        // The next piece must cut what this one left, not the whole face again; otherwise covered
        // areas would return.
        rest = std::move(next);
      }
      if (rest.empty()) break;
    }
    for (std::vector<Vec3>& part : rest) left.push_back({std::move(part), face.normal});
  }
  return left;
}

}  // namespace

// ---- What is selected

namespace {

// Empty for the hull and for anything that is not found. A part may have several nodes, and all
// that share its collection, index and side are returned.
std::vector<Node3D*> nodes_of(const WorkshopSpace& space, const ScenePick& part) {
  std::vector<Node3D*> nodes;
  const VehicleModel& model = *space.model();
  if (part.kind == ScenePick::Kind::TURRET) {
    for (const TurretFrame& turret : model.body().turrets())
      if (turret.id == part.turret) nodes = {turret.exterior, turret.interior};
  } else if (part.kind == ScenePick::Kind::ADD_ON) {
    const std::vector<Handle<Node3D>>& plates = model.add_on.nodes;
    // A negative index turns into a huge one in the cast and fails the same test as one past the
    // end.
    if (std::size_t(part.face) < plates.size() && plates[part.face]) nodes = {plates[part.face].get()};
  } else if (part.kind == ScenePick::Kind::PART) {
    for (const ScenePick& known : pickable_parts(space))
      if (known.collection == part.collection && known.index == part.index && known.side == part.side)
        nodes.push_back(known.node.get());
  }
  return nodes;
}

}  // namespace

// Moves parts for display and remembers where they stood. Each call first puts back what the last
// one moved, so shifts count from the original places and do not add up; an empty list just puts
// everything back.
void WorkshopSpace::carry(std::span<const Shift> parts) {
  if (!model_) return;
  const auto put = [&](Node3D& node, const Transform& stands) {
    // Riders are recorded before the gun's pitch node moves and set back when this goes out of
    // scope, after `set_world`. Sights and tiles on the gun thus stay where they were.
    std::optional<GunRiders> riders;
    for (const GunFrame& gun : model_->body().guns())
      if (&node == gun.outer.pitch || &node == gun.inner.pitch) riders.emplace(*model_, node);
    node.set_world(stands);
  };
  for (const auto& [node, stood] : std::exchange(carried_, {}))
    if (node) put(*node, stood);
  const Transform& vehicle = model_->body().world();
  for (const auto& [part, way] : parts) {
    for (Node3D* node : nodes_of(*this, part)) {
      carried_.push_back({node, node->world()});
      // The shift is given in vehicle space: the node is taken there, shifted and taken back. A
      // shift along the vehicle's X therefore follows its X however it stands in the world.
      put(*node, vehicle * way * vehicle.inverse() * node->world());
    }
  }
}

void WorkshopSpace::highlight(const ScenePick& selected) {
  if (!model_) return;
  VehicleBody& body = model_->body();
  // Outlines may hang below turrets or single parts, not just the body, so all levels are
  // searched. The overlay test spares a node of the model that happens to have the same name.
  for (Node3D* old : body.below<Node3D>(OUTLINE))
    if (is_overlay(*old)) old->free();
  // Gives each glazed drawable back the overlay it had before `fill`.
  for (const auto& [node, before] : std::exchange(filled_, {}))
    if (node) node->overlay = before;

  // Comes after the clean-up, so that selecting nothing still clears the old outline. A cutaway
  // view shows none for the structure.
  if (!selected || (sight_.cutaway && selected.structure())) return;
  if (selected.kind == ScenePick::Kind::PART) {
    for (Node3D* node : nodes_of(*this, selected)) {
      outline_box(*node);
      fill(*node);
    }
    return;
  }

  selected.structure() ? outline_structure(selected) : outline_add_on(selected.face);
}

void WorkshopSpace::outline_structure(const ScenePick& selected) {
  VehicleBody& body = model_->body();
  MeshSurface lines{.kind = MeshSurface::Kind::LINES};
  const int host = selected.kind == ScenePick::Kind::HULL ? 0 : selected.turret;
  const bool cast = host > 0 && Cast::uses(body.context().structure(host));
  std::vector<Face> round;
  std::map<std::pair<int, std::array<long, 4>>, std::vector<const ArmorPanel*>> plates;
  // Kept in a variable to the end, because `plates` holds pointers into it.
  const std::vector<StructuralArmor::Piece> pieces = StructuralArmor::pieces(body.context());
  for (const StructuralArmor::Piece& piece : pieces) {
    const ArmorPanel& panel = piece.panel;
    // A negative `panel` selects all panels of the host.
    if (piece.host != host || (selected.panel >= 0 && panel.panel != selected.panel)) continue;
    // Triangulated panels and cast turrets go to `add_edges`, which shows only sharp or open
    // sides. Flat plates are grouped by panel and plane, so that each group gets one rim.
    if (panel.triangles)
      add_triangles(round, panel.points);
    else if (cast)
      round.push_back({panel.points, panel.normal});
    else if (!panel.points.empty())
      plates[{panel.panel, plane_key(panel.normal, panel.points[0])}].push_back(&panel);
  }
  for (const auto& [key, plate] : plates) outline_plate(lines, plate);
  add_edges(lines, round);
  // The lines are in vehicle space but hang on the turret, so its own transform has to be undone.
  // For the hull the holder is the body itself and the pose comes out as none.
  Node3D* holder = &body;
  for (const TurretFrame& turret : body.turrets())
    if (turret.id == host) holder = turret.exterior;  // it goes along where that is dragged
  if (MeshNode* outline = draw(*holder, OUTLINE, std::move(lines), {.vertex_colors = true}))
    outline->set_pose(holder->world().inverse() * body.world());
}

// The index counts in the design's armor list and in the model's nodes alike, so it has to fit
// both.
void WorkshopSpace::outline_add_on(int index) {
  const Array armor = design_.array("armor");
  const auto at = std::size_t(index);
  if (index < 0 || at >= armor.size() || at >= model_->add_on.nodes.size()) return;
  const Handle<Node3D>& node = model_->add_on.nodes[at];
  if (!node || !node->visible_in_tree()) return;
  const Dict part = armor.dict(at);
  // Comes before the test for a cutaway, in which the part keeps its glaze but loses its lines.
  // Composite and reactive parts keep their box there too.
  fill(*node);
  if (part.has("composite") || part.has("era")) return outline_box(*node);
  if (sight_.cutaway) return;
  MeshSurface lines{.kind = MeshSurface::Kind::LINES};
  if (part.has("external")) {
    // Outline points are shares of width and height, so they are scaled by the plate before `pose`
    // places them. The lines hang on the part's node: a single plate needs no pose, while each
    // wing of a corner has its own.
    const auto add_outline = [&](const Dict& plate, const Transform& pose) {
      std::vector<Vec3> loop;
      for (const Vec2& share : External::outline(plate))
        loop.push_back(pose * Vec3{share.x * plate.real("width"), share.y * plate.real("height"),
                                   plate.real("thickness") * 0.0013 + LIFT});
      add_loop(lines, loop, SELECTED);
    };
    if (part.has("corner"))
      for (const External::Wing& wing : External::corner_wings(part)) add_outline(wing.panel, wing.pose);
    else
      add_outline(part, {});
  } else {
    std::vector<Face> slab;
    // Only the last layer is outlined, not the joints between layers.
    add_triangles(slab, Plate::slab_triangles(part, Plate::layers(part) - 1));
    add_edges(lines, slab);
  }
  draw(*node, OUTLINE, std::move(lines), {.vertex_colors = true});
}

// A thin glaze over all that is seen of it.
void WorkshopSpace::fill(const Node3D& node) {
  static const MaterialRef GLAZE =
      Material::make({.albedo = SELECTED_FILL, .unshaded = true, .mixing = Material::Mixing::ALPHA});
  for_each_seen(node, [&](const Drawable& drawn) {
    Drawable& changed = const_cast<Drawable&>(drawn);
    // The former overlay has to be saved before it is replaced, or `highlight` would have nothing
    // to give back.
    filled_.push_back({changed, changed.overlay});
    changed.overlay = GLAZE;
  });
}

// ---- What is planned

void WorkshopSpace::external_preview(const std::vector<Dict>& panels, int group) {
  if (external_ghost_) external_ghost_->free();
  planned_group_ = group;
  if (!model_) return;
  show_protection();
  // An empty plan still gets this far: the old ghost is gone, the group is noted and
  // `show_protection` has run.
  if (panels.empty()) return;
  VehicleBody& body = model_->body();
  const Shared<MountFrames> frames = Plate::frames(body.context(), true);
  external_ghost_ = overlay(body, "Planned panels");
  for (const Dict& plate : panels) {
    const Transform stands = Plate::pose(plate, *frames);
    const Shared<External::Layout> layout = Clearance::external_layout(body.context(), plate, stands);
    // Each plate gets a root of its own at its pose, under which its art is built.
    Node3D& root = external_ghost_->add<Node3D>("Panel");
    root.set_pose(stands);
    ExternalArt::build(root, plate, *layout, External::supports(plate, *frames, stands));
  }
  const MaterialRef ghost = Material::make(
      {.albedo = {0.34, 0.74, 0.67, 0.52}, .unshaded = true, .mixing = Material::Mixing::ALPHA});
  // Runs once all plates are built, since their art brings its own materials. Those set per
  // surface are cleared too, so that only the ghost remains.
  for (Drawable* part : external_ghost_->below<Drawable>()) {
    part->material = ghost;
    part->surface_materials.clear();
    part->shadow = Casting::OFF;
  }
}

void WorkshopSpace::composite_preview(const std::vector<Dict>& planned, bool inside) {
  if (composite_ghost_) composite_ghost_->free();
  if (planned.empty() || !model_) return;
  // Hidden by what stands in front, except for modules inside while there is no cutaway; those
  // would otherwise vanish behind the armor.
  const MaterialRef ghost = Material::make({.albedo = {0.4, 0.79, 0.68, 0.59},
                                            .unshaded = true,
                                            .mixing = Material::Mixing::ALPHA,
                                            .depth_test = !inside || sight_.cutaway});
  composite_ghost_ = overlay(model_->body(), "Planned modules");
  for (const Dict& part : planned) {
    const Shared<Composite::Layout> layout = Composite::layout(model_->body().context(), part);
    const MeshRef casing = layout ? CompositeArt::mesh(layout->covers) : nullptr;
    // Without a layout, or without a mesh for it, the module is passed over and the others still
    // appear.
    if (!casing) continue;
    MeshNode& shown = composite_ghost_->add<MeshNode>("Module", casing, ghost);
    shown.set_pose(layout->pose);
    shown.shadow = Casting::OFF;
  }
}

// Compares the faces of one host both ways: old ones that no new face covers are outlined as
// removed, new ones that no old face covers are filled as added.
void WorkshopSpace::geometry_diff(const Dict& before, const Dict& after, int host) {
  if (!model_) return;
  const std::vector<Face> old = faces_of(before, host), now = faces_of(after, host);
  MeshSurface gone{.kind = MeshSurface::Kind::LINES}, added;
  // Taken from the new design for both sets, so that a host that moved as a whole does not show
  // its old faces at the old place.
  const Transform pose = WeaponLayout::host_pose(after, host);
  Box all;
  const Color removed{0.9, 0.39, 0.24, 0.82};
  for (const Face& face : uncovered(old, now)) {
    add_loop(gone, face.points, removed);
    for (const Vec3& point : face.points) all.add(pose * point);
  }
  for (const Face& face : uncovered(now, old)) {
    const Vec3 lift = face.normal * 0.004;
    // A fan from the first corner: four corners give the triangles 0, 2, 1 and 0, 3, 2. The small
    // lift keeps them off the surface they describe.
    for (std::size_t i = 2; i < face.points.size(); ++i)
      add_triangle(added, face.points[0] + lift, face.points[i] + lift, face.points[i - 1] + lift);
    for (const Vec3& point : face.points) all.add(pose * point);
  }
  // `draw` gives null if nothing was removed or added.
  const auto place = [&](MeshNode* shown) {
    if (shown) shown->set_pose(pose);
  };
  place(draw(
      model_->body(), "Removed faces", std::move(gone),
      {.vertex_colors = true, .mixing = Material::Mixing::ALPHA, .both_faces = true, .depth_test = false}));
  place(draw(model_->body(), "Added faces", std::move(added),
             {.albedo = {0.26, 0.82, 0.69, 0.32}, .mixing = Material::Mixing::ALPHA, .both_faces = true}));
  // The camera moves only for a change whose box has a diagonal under 3.1 m: 2 × 1 × 1 (2.45) is
  // brought into focus, 3 × 1 × 1 (3.32) leaves the view alone. The box is in vehicle space, hence
  // the step to world space.
  if (!all.empty() && length(all.size()) < 3.1) camera.focus_part(model_->body().world() * all.center());
}

}  // namespace tess
