/*
 * Draws markers, the chosen plate and the thickness map as extra nodes on the vehicle's body, none
 * of which casts a shadow. Highlight and map are each built anew from StructuralArmor::pieces() on
 * every call: the old node is dropped first, then the pieces are gathered into one surface and
 * drawn. Issue markers are not kept in a handle, so later calls leave them standing.
 */
#include "vehicle/model/armor_display.hpp"

#include "engine/render/shapes.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/structure/armor.hpp"

namespace tess {

namespace {

using StructuralArmor::Piece;

// Brightness in the thickness map goes by the angle to this direction: 1 for a plate that faces
// it, 0.85 edge-on, 0.7 turned away.
const Vec3 FROM_ABOVE = normalize(Vec3(0.45, 0.8, -0.4));

// Drawn faces wind the other way round than those of armour; cut away, their normals are
// turned already. `lift`: m off the plate, so that it does not flicker.
void add_piece(MeshSurface& surface, const ArmorPanel& panel, bool cutaway, double lift) {
  const std::size_t corners = panel.points.size();
  const Vec3 raised = panel.normal * lift;
  const auto add = [&](std::size_t a, std::size_t b, std::size_t c) {
    if (!cutaway) std::swap(b, c);
    add_triangle(surface, panel.points[a] + raised, panel.points[b] + raised, panel.points[c] + raised);
    surface.normals.insert(surface.normals.end(), 3, panel.normal);
  };
  // Triangles come as a plain list, three points each. Other panels are outlines, fanned out from
  // point 0: five corners give 0-1-2, 0-2-3 and 0-3-4, which needs a convex outline.
  if (panel.triangles)
    for (std::size_t i = 0; i + 2 < corners; i += 3) add(i, i + 1, i + 2);
  else
    for (std::size_t i = 1; i + 1 < corners; ++i) add(0, i, i + 1);
}

void drop(Handle<MeshNode>& node) {
  if (node) node->free();
  node = nullptr;
}

}  // namespace

MeshNode* ArmorDisplay::draw(std::string_view name, MeshSurface surface, const Material& look) {
  // Callers store this null as it is; drop() accepts an empty handle.
  if (surface.positions.empty()) return nullptr;
  MeshNode& node = model_.body().add<MeshNode>(name, Mesh::make(std::move(surface)), Material::make(look));
  node.shadow = Casting::OFF;
  return &node;
}

void ArmorDisplay::mark_issue(const Issue& issue) {
  if (issue.index < 0) return;
  MeshNode* marker = draw("Conflict marker", Shapes::sphere(0.1, 0.2),
                          {.albedo = hex_color("ffac72"), .unshaded = true, .depth_test = false});
  marker->set_position(issue.point);
}

void ArmorDisplay::highlight(const Choice& plate, const StructuralArmor::Sight& sight) {
  // Comes before the check, so that face −1 clears the last choice.
  drop(highlight_);
  if (plate.face < 0) return;
  MeshSurface surface;
  for (const Piece& piece : StructuralArmor::pieces(model_.body().context(), sight)) {
    if (piece.host != plate.host || piece.panel.face != plate.face) continue;
    if (plate.panel >= 0 && piece.panel.panel != plate.panel) continue;
    // A millimetre higher than the thickness map, so that the choice lies on top of it.
    add_piece(surface, piece.panel, sight.cutaway, 0.003);
  }
  highlight_ = draw("Selected structural armor", std::move(surface),
                    {.albedo = {1, 0.58, 0.16, 0.49}, .unshaded = true, .mixing = Material::Mixing::ALPHA});
}

void ArmorDisplay::show_thickness(bool shown, const StructuralArmor::Sight& sight) {
  drop(thickness_);
  const DesignContext& context = model_.body().context();
  const Array& armor = model_.add_on.shown();
  // Measured on the outer skin whatever `sight` says, so that a colour means the same thickness in
  // a cutaway.
  const Vec2 limits = StructuralArmor::limits(context, armor);
  // This and the next call run before the early return, since hiding the map has to reach trim and
  // plates too.
  model_.show_trim(!shown);
  model_.add_on.plates.show_thickness(shown ? std::optional(limits) : std::nullopt);
  if (!shown) return;

  MeshSurface surface;
  for (const Piece& piece : StructuralArmor::pieces(context, sight)) {
    add_piece(surface, piece.panel, sight.cutaway, 0.002);
    // Plates of one thickness differ a little by how they lie: else the vehicle loses its form.
    const double lit = 0.85 + 0.15 * dot(piece.panel.normal, FROM_ABOVE);
    const Color color = Armor::zone_color(StructuralArmor::thickness(context, piece), limits);
    // Fills only the vertices that add_piece() has just appended; earlier pieces keep their
    // colours.
    surface.colors.resize(surface.positions.size(), color * Color(lit, lit, lit));
  }
  thickness_ = draw("Armor thickness map", std::move(surface),
                    {.vertex_colors = true, .unshaded = true, .both_faces = true});
}

}  // namespace tess
