/*
 * Gives models the finishes they have in the game, so that the cards don't show them bare. A model
 * file and a freshly built form both end as a mesh in the private dressed(), which decides by the
 * names of the materials: a wheel is tinted by its vertices, known steel parts get the vehicle's
 * paint, and decorations get a texture by slot. stand() then puts the result on the stage. Paths
 * are resolved from the working directory, which must be the one that holds assets.
 */
#include <filesystem>

#include "cards/cards.hpp"
#include "engine/core/text.hpp"
#include "engine/render/model.hpp"
#include "kit/model_file.hpp"
#include "kit/outputs.hpp"

namespace tess {

namespace {

constexpr const char* STEEL = "coated-steel";

TextureRef finish_texture(const std::string& name) {
  return Texture::load_pattern(std::filesystem::absolute("assets/finish/" + name + ".png").string());
}

// Of a decoration's material slot.
TextureRef slot_texture(std::int64_t slot) {
  // The order matters: with 0 to 4 gone, `slot <= 8` below means 5 to 8. Slots such as 12 or 15
  // match nothing and stay without a texture.
  if (slot <= 4) return finish_texture(STEEL);
  if (slot >= 9 && slot <= 11) return finish_texture("wood-grain");
  const bool cloth = slot <= 8 || slot == 14 || (slot >= 17 && slot <= 19);
  return cloth ? finish_texture("field-canvas") : nullptr;
}

// What the vehicle's own paint replaces.
MaterialRef vehicle_paint() {
  return Material::make({.albedo = hex_color("777d63"),
                         .albedo_texture = finish_texture(STEEL),
                         .vertex_colors = true,
                         .vertex_colors_linear = true,
                         .metallic = 0.27,
                         .roughness = 0.72,
                         .mapping = Material::Mapping::OBJECT,
                         .uv_scale = Vec3(0.8)});
}

// The vertices' alpha is the share of paint.
MeshRef painted_wheel(const Mesh& mesh) {
  const Color tint = linear_light(hex_color("777d63"));
  MeshSurface surface = mesh.surface(0);
  // Alpha 0 keeps the colour, 1 tints it fully and 0.5 goes halfway. It is then set to 1, as it
  // was a share and not transparency.
  for (Color& color : surface.colors) color = lerp(color, color * tint, color.a).with_alpha(1);
  const MaterialRef finish = mesh.material(0)->copy();
  finish->albedo_texture = finish_texture(STEEL);
  return Mesh::make(std::move(surface), finish);
}

MeshRef dressed(const MeshRef& mesh) {
  if (mesh->material(0)->name == "Wheel") return painted_wheel(*mesh);
  // A copy, so that the mesh passed in keeps its own materials.
  const MeshRef result = mesh->copy();
  for (int i = 0; i < mesh->size(); ++i) {
    const std::string& name = mesh->material(i)->name;
    if (name == "Sight enamel" || name == "Panel steel" || name == "Woven steel" || name == "Reactive casing")
      result->set_material(i, vehicle_paint());
    if (!name.starts_with("MAT_DEC")) continue;
    const MaterialRef finish = mesh->material(i)->copy();
    // The two digits after the seven letters of "MAT_DEC" are the slot. If they can't be read,
    // slot 1 is used, which is steel.
    finish->albedo_texture = slot_texture(Text::to_whole(name.substr(7, 2)).value_or(1));
    finish->both_faces = true;
    result->set_material(i, finish);
  }
  return result;
}

}  // namespace

MeshRef dressed_model(const std::string& path) {
  const ModelRef model = Model::load(std::filesystem::absolute(path).string());
  if (!model || !model->first_mesh()) give_up("cannot read " + path);
  return dressed(model->first_mesh());
}

MeshRef dressed(const Form& form) {
  // Written as a GLB in memory and read back, so a form is treated just like a model from a file.
  return dressed(Model::read(ModelFile{{{"Form", &form}}}.glb(), "form")->first_mesh());
}

MeshNode& stand(Studio& studio, const MeshRef& mesh, const Transform& pose) {
  auto& node = studio.stage().add<MeshNode>("Model", mesh);
  node.set_pose(pose);
  return node;
}

}  // namespace tess
