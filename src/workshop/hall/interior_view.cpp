/*
 * Shows the inside of a vehicle by hiding or ghosting layers of its model, and draws guides over
 * it: regions, measurements, gaps, planned fittings and sections. begin() ties the view to a model
 * and hangs a guide node on its body; without that node nothing is drawn or filtered. Changes to
 * the model go through show() and apply(), which note the earlier visibility and material so that
 * reset() can put them back. The drawing methods only add nodes below the guides, which vanish
 * together when reset() frees them.
 */
#include "workshop/hall/interior_view.hpp"

#include <algorithm>
#include <cmath>

#include "engine/core/text.hpp"
#include "engine/render/shapes.hpp"
#include "engine/ui/text_node.hpp"
#include "vehicle/body/vehicle_body.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/model/common/art_marks.hpp"
#include "vehicle/model/inside/interior_art.hpp"
#include "vehicle/weapons/weapon_layout.hpp"
#include "workshop/hall/workshop_space.hpp"

namespace tess {

namespace {

// These index layers, so their order is the order of that array.
enum LayerId {
  HULL,
  TURRETS,
  BOLTED,
  BOARDS,
  LINERS,
  ENGINE,
  GEARBOX,
  AMMO,
  FUEL,
  CREW,
  DEVICES,
  ACCESSORIES
};

// Crew is sorted out before the switch, and any kind not named there counts as a device, so a new
// kind lands in DEVICES until it gets a case.
LayerId layer_of(ModuleKind kind) {
  if (is_crew(kind)) return CREW;
  switch (kind) {
    case ModuleKind::ENGINE:
    case ModuleKind::RADIATOR:
      return ENGINE;
    case ModuleKind::GEARBOX:
      return GEARBOX;
    case ModuleKind::AMMO:
    case ModuleKind::ROUND:
    case ModuleKind::CAROUSEL_LOADER:
    case ModuleKind::BUSTLE_LOADER:
      return AMMO;
    case ModuleKind::FUEL:
      return FUEL;
    default:
      return DEVICES;
  }
}

MaterialRef paint(bool depth_test) {
  return Material::make({.vertex_colors = true,
                         .unshaded = true,
                         .fog = false,
                         .mixing = Material::Mixing::ALPHA,
                         .both_faces = true,
                         .depth_test = depth_test,
                         .priority = depth_test ? 2 : 8});
}
// One material serves all guides, since the colour sits in the vertices. Changing it would change
// everything drawn with it.
const MaterialRef& solid_paint() {
  static const MaterialRef PAINT = paint(true);
  return PAINT;
}
const MaterialRef& clear_paint() {  // seen through whatever stands before it
  static const MaterialRef PAINT = paint(false);
  return PAINT;
}

// Gives two points for each edge, the pairing that wire() expects.
std::vector<Vec3> edges(const Box& box, const Transform& pose = {}) {
  std::vector<Vec3> lines;
  for (const auto& [a, b] : box.edges()) {
    lines.push_back(pose * a);
    lines.push_back(pose * b);
  }
  return lines;
}

template <class T>
bool holds(const std::vector<Handle<T>>& nodes, const Node3D& node) {
  return std::ranges::any_of(nodes, [&](const Handle<T>& known) { return known.get() == &node; });
}

}  // namespace

// ---- Beginning and end

void InteriorView::begin(VehicleModel& model) {
  // Undoes the changes to the former model before the new one takes its place; otherwise that one
  // would keep its glass and hidden parts.
  reset();
  model_ = &model;
  guides_ = &overlay(model.body(), "Interior workshop guides");
}

// Nodes may have gone in the meantime, so each handle is tested first. Calling this twice does no
// harm, as the lists are empty the second time.
void InteriorView::reset() {
  if (guides_) guides_->free();
  guides_ = nullptr;
  for (const auto& [node, paint] : painted_)
    if (node) node->material = paint;
  for (const auto& [node, shown] : shown_)
    if (node) node->set_visible(shown);
  painted_.clear();
  shown_.clear();
}

// ---- Layers

void InteriorView::filter() {
  // reset() leaves model_ set, so it is the missing guide node that tells that the view has ended.
  if (!model_ || !guides_) return;
  // Any nonzero mode counts here, which relies on USUAL being 0. One changed shell layer is enough
  // to rework the whole shell.
  if (layers[HULL] || layers[TURRETS] || layers[BOLTED] || layers[ACCESSORIES]) filter_shell();
  const VehicleBody& body = model_->body();
  std::size_t index = 0;
  for (const Dict& part : records(body.design(), "modules")) {
    const int mode = layers[layer_of(module_kind(part))];
    // Records and built modules are matched by position, so the index must advance for untouched
    // ones too. Records beyond the built modules are passed over.
    if (mode != USUAL && index < body.modules().size()) apply(*body.modules()[index], mode);
    ++index;
  }
  for (auto& [id, entry] : model_->interior.entries) {
    const int mode = layers[entry.fitting.liner ? LINERS : BOARDS];
    if (mode != USUAL && entry.anchor) apply(*entry.anchor, mode);
  }
}

// The cutaway has hidden the shell: it comes back, and of it only what is wanted.
void InteriorView::filter_shell() {
  // Visits only direct children of the shell or of a turret's exterior. The exteriors themselves
  // are left alone, as hiding one would take its whole turret along. A skin part belongs to the
  // hull or the turrets by its parent; a part that is neither skin, bolted on nor an accessory is
  // hidden.
  const VehicleBody& body = model_->body();
  Node3D& shell = body.shell();
  show(shell, true);
  const auto is_turret = [&body](const Node* node) {
    return std::ranges::find(body.turrets(), node, &TurretFrame::exterior) != body.turrets().end();
  };
  for (Node3D* part : shell.below<Node3D>()) {
    const Node* parent = part->parent();
    if (is_turret(part) || (parent != &shell && !is_turret(parent))) continue;
    // USUAL hides in apply(), so if only the bolted parts are asked for, the skin stays out of
    // sight as in the cutaway.
    if (part->marks().flag(ArtMarks::SKIN))
      apply(*part, layers[parent == &shell ? HULL : TURRETS]);
    else if (!filter_part(*part))
      apply(*part, USUAL);
  }
  // What hangs deeper, on gun mounts for instance.
  for (const Handle<Node3D>& part : model_->add_on.nodes)
    if (part && layers[BOLTED] != USUAL) filter_part(*part);
}

// Tells whether the part belonged to either list, so that the caller can deal with the rest. Being
// bolted on goes before being an accessory.
bool InteriorView::filter_part(Node3D& part) {
  if (holds(model_->add_on.nodes, part))
    apply(part, layers[BOLTED]);
  else if (holds(model_->accessories.nodes, part))
    apply(part, layers[ACCESSORIES]);
  else
    return false;
  return true;
}

void InteriorView::show(Node3D& node, bool shown) {
  // Only the first visibility is noted. A hidden shell that is shown and then changed again is
  // still put back to hidden.
  if (std::ranges::none_of(shown_, [&](const auto& known) { return known.first.get() == &node; }))
    shown_.emplace_back(&node, node.visible());
  node.set_visible(shown);
}

// Any mode but GHOST and SHOWN hides the node, USUAL included, so callers that want a node
// untouched must not call this. Leaving GHOST doesn't take the glass off; reset() does that.
void InteriorView::apply(Node3D& node, int mode) {
  show(node, mode == GHOST || mode == SHOWN);
  if (mode != GHOST) return;
  static const MaterialRef GLASS = Material::make(
      {.albedo = {0.55, 0.63, 0.61, 0.25}, .mixing = Material::Mixing::ALPHA, .both_faces = true});
  const auto fade = [this](Drawable& drawn) {
    // Without this test a second pass would note the glass as the original material, and reset()
    // would leave the part ghosted.
    if (drawn.material == GLASS) return;
    painted_.emplace_back(&drawn, drawn.material);
    drawn.material = GLASS;
  };
  if (auto* drawn = dynamic_cast<Drawable*>(&node)) fade(*drawn);
  for (Drawable* drawn : node.below<Drawable>()) fade(*drawn);
}

// ---- Lines, faces and words

void InteriorView::wire(std::span<const Vec3> lines, const Color& color, bool seen_through) {
  if (lines.empty() || !guides_) return;
  MeshSurface surface{.kind = MeshSurface::Kind::LINES};
  // Points are taken two by two, and an odd last one is dropped: five points give two lines.
  for (std::size_t i = 1; i < lines.size(); i += 2) add_line(surface, lines[i - 1], lines[i], color);
  MeshNode& node = guides_->add<MeshNode>("Lines", Mesh::make(std::move(surface)),
                                          seen_through ? clear_paint() : solid_paint());
  node.shadow = Casting::OFF;
}

void InteriorView::fill(const Transform& pose, MeshSurface surface, const Color& color) {
  // The paint takes its colour from the vertices, so every one of them needs an entry.
  surface.colors.assign(surface.positions.size(), color);
  MeshNode& node = guides_->add<MeshNode>("Space", Mesh::make(std::move(surface)), solid_paint());
  node.set_pose(pose);
  node.shadow = Casting::OFF;
}

void InteriorView::box(const Transform& pose, const Box& box, const Color& color) {
  wire(edges(box, pose), color);
}

void InteriorView::label(const Vec3& point, std::string_view text, const Color& color) {
  if (!guides_) return;
  TextNode& node = guides_->add<TextNode>("Label");
  // The colour goes 24% of the way to white with its alpha kept: a channel of 0.5 becomes 0.62.
  node.style = {.text = std::string(text),
                .size = 28,
                .outline = 8,
                .pixel = 0.005,
                .color = lerp(color, {1, 1, 1, color.a}, 0.24),
                .over_everything = true};
  node.set_position(point);
  node.shadow = Casting::OFF;
}

void InteriorView::region(const Dict& region, bool selected, bool named) {
  if (!guides_) return;
  const Transform pose = InteriorLayout::placement(model_->body().context(), region);
  const Vec3 size = region.vec3("size");
  const Color color = region["color"].color();
  fill(pose, Shapes::box(size), color.with_alpha(selected ? 0.17 : 0.08));
  box(pose, Box::around(Vec3(0.0), size), color.with_alpha(selected ? 1.0 : 0.64));
  // The name floats 0.045 above the middle of the top face and follows the region's turn: at a
  // height of 1.2 it sits 0.645 from the centre.
  if (named) label(pose * Vec3(0, size.y / 2 + 0.045, 0), region.text("name"), color);
}

// Works while points are still being picked: one gives only its letter, two add the line and the
// distance at its middle. From (0, 0, 0) to (3, 4, 0) it reads "5.00 m" at (1.5, 2, 0). Further
// points are ignored.
void InteriorView::measurement(std::span<const Vec3> points) {
  constexpr Color MARK = rgb(0xf2ce7b);
  if (points.empty()) return;
  label(points[0], "A", MARK);
  if (points.size() < 2) return;
  label(points[1], "B", MARK);
  wire(points.first(2), MARK, true);
  label((points[0] + points[1]) * 0.5, Text::format("%.2f m", distance(points[0], points[1])), MARK);
}

// ---- Bulkheads and liners

InteriorView::Gap InteriorView::gap_state(double gap) {
  constexpr double CLOSE = 0.035;
  // Must come first, as an infinite gap would otherwise pass for FREE. Of the finite ones, 0.02
  // and -0.02 are both ALIGNED, 0.035 is FREE and -0.035 is THROUGH.
  if (!std::isfinite(gap)) return NO_WALL;
  if (std::abs(gap) < CLOSE) return ALIGNED;
  return gap > 0 ? FREE : THROUGH;
}

void InteriorView::board_guides(const Dict& board, const InteriorGeometry::Readout& readout) {
  if (!model_) return;
  const Transform pose = InteriorLayout::placement(model_->body().context(), board);
  for (std::size_t side = 0; side < InteriorGeometry::SIDES.size(); ++side) {
    const double wall = readout.stops[side], gap = readout.gaps[side];
    if (!std::isfinite(wall)) continue;
    // Stops and gaps are measured along the side's direction in the board's own plane. A wall at
    // 0.80 with a gap of 0.12 gives a line from 0.68 to 0.80; a gap of -0.05 puts the edge at
    // 0.85, beyond the wall. A gap of 0 would have no length, so it is drawn from 0.75.
    double edge = wall - gap;
    if (std::abs(gap) < 0.01) edge -= 0.05;  // a short tick, so that one sees that it fits
    const Vec3 way(InteriorGeometry::SIDES[side], 0);
    wire(std::array{pose * (way * edge), pose * (way * wall)}, COLORS[gap_state(gap)], true);
  }
}

void InteriorView::previews(std::span<const InteriorLayout::Fitting> fittings, bool solid) {
  if (!guides_) return;
  static const MaterialRef PLANNED = Material::make(
      {.albedo = {0.16, 0.78, 0.55, 0.4}, .mixing = Material::Mixing::ALPHA, .both_faces = true});
  for (const InteriorLayout::Fitting& fitting : fittings) {
    Node3D& anchor = guides_->add<Node3D>("Planned fitting");
    // A fitting's pose is relative to its host, so the host's pose goes in front.
    anchor.set_pose(WeaponLayout::host_pose(model_->body().context(), int(fitting.part.whole("host"))) *
                    fitting.pose);
    // Solid previews keep the material they were built with, except overhead liners, which get the
    // roof inspection one; the others turn translucent green.
    MeshNode& mesh = InteriorArt::build(anchor, fitting, true);
    if (!solid)
      mesh.material = PLANNED;
    else if (fitting.liner && fitting.liner->overhead)
      mesh.material = InteriorArt::roof_inspection_material();
  }
}

// ---- Sections

void InteriorView::section(const InteriorGeometry::Section& section, SectionMode mode, double at,
                           std::span<const InteriorGeometry::ModuleBox> modules) {
  if (!guides_) return;
  const int axis = SECTION_AXES[mode];
  Vec3 center = section.bounds.center();
  center[axis] = at;
  // The sheet is 12% larger than the bounds and at least 1.1 wide: an extent of 2.0 gives 2.24,
  // one of 0.5 gives 1.1.
  const Vec3 size = glm::max(Vec3(0.55), section.bounds.size() * 0.56) * 2.0;
  // Taking the axes in turn keeps the basis right-handed with the cut's axis as the sheet's
  // normal: axis 1 gives 2 across and 0 up.
  const int across = (axis + 1) % 3, up = (axis + 2) % 3;
  const Basis axes(1.0);
  fill({{axes[across], axes[up], axes[axis]}, center}, Shapes::quad({size[across], size[up]}),
       rgb(0x7db9c7).with_alpha(0.12));
  wire(section.lines, rgb(0x98e8e5), true);
  for (const InteriorGeometry::ModuleBox& module : modules) {
    // A turned module is outlined by the upright box around it, not by its own edges.
    Box flat = transformed(module.bounds, module.pose);
    if (at < flat.low[axis] || at > flat.high[axis]) continue;
    // Squeezed to 0.002 about the plane, the box's edges look like a single outline.
    flat.low[axis] = at - 0.001;
    flat.high[axis] = at + 0.001;
    wire(edges(flat), rgb(0xdfb873));
  }
  // Hidden fittings get no cut, so filter() has to run before this for the section to agree with
  // the layers.
  for (const auto& [id, entry] : model_->interior.entries)
    if (entry.anchor && entry.anchor->visible()) cut(entry, axis, at);
}

void InteriorView::cut(const InteriorFittings::Entry& entry, int axis, double at) {
  // Takes the fitting from its anchor's space into the body's, where the guides are drawn and the
  // plane is given.
  const Transform pose = model_->body().world().inverse() * entry.anchor->world();
  const Box around = transformed(entry.bounds, pose);
  if (at < around.low[axis] || at > around.high[axis]) return;
  std::vector<Vec3> triangles;
  // A board is flat, so its points get a depth of 0. An entry without a board must have a liner,
  // which is read untested.
  if (entry.fitting.board)
    for (const Vec2& point : entry.fitting.board->triangles) triangles.push_back(pose * Vec3(point, 0));
  else
    for (const Vec3& point : entry.fitting.liner->triangles) triangles.push_back(pose * point);
  wire(InteriorGeometry::section_lines(triangles, axis, at), rgb(entry.fitting.board ? 0xf2c17b : 0x9ad692),
       true);
}

}  // namespace tess
