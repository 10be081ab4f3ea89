#pragma once

// How a surface looks. Materials are shared and compared by identity: whoever
// changes one changes it for all its users, and copies it first when that is not
// wanted.
//
//   auto steel = Material::make({.name = "Steel", .albedo = hex_color("777d63"), .metallic = 0.4});
//   auto heat = Material::make(Effect::named("range/thermal_surface"));
//   heat->set("shell_heat", 0.7);

#include <memory>
#include <string>
#include <string_view>

#include "engine/render/effect.hpp"
#include "engine/render/texture.hpp"

namespace tess {

struct Material;
using MaterialRef = std::shared_ptr<Material>;

struct Material {
  enum class Mixing : std::uint8_t {
    OPAQUE,
    ALPHA,
    CUTOUT,   // drawn where alpha reaches `cutout`, with its shadow
    ADDITIVE  // light on top of what is there
  };
  enum class Mapping : std::uint8_t { UV, OBJECT, WORLD };  // the last two triplanar: along all three axes

  std::string name = {};

  // Colours are given as they look on the screen, and kept exactly so.
  Color albedo{1, 1, 1};
  TextureRef albedo_texture = {};     // times the albedo colour
  bool vertex_colors = false;         // times the mesh's colours …
  bool vertex_colors_linear = false;  // … which hold linear light, not screen colours
  double metallic = 0, roughness = 1, specular = 0.5;
  TextureRef normal_map = {};  // green points up the picture
  double normal_strength = 1;
  Color emission{0, 0, 0};
  double emission_strength = 1;
  TextureRef emission_texture = {};

  Mapping mapping = Mapping::UV;
  Vec3 uv_scale{1.0};           // repeats per uv unit, or per metre when projected
  double blend_sharpness = 10;  // between the projections

  bool unshaded = false;
  bool fog = true;

  Mixing mixing = Mixing::OPAQUE;
  double cutout = 0.5;
  bool both_faces = false;            // else back faces are culled
  bool depth_test = true;             // without it, it is drawn over all that is opaque
  bool depth_write = true;            // of opaque ones; transparent ones never write
  int priority = 0;                   // −8 … 12, low first
  double fade_from = 0, fade_to = 0;  // m from the camera: invisible … full; equal: no fading
  double soft = 0;                    // m: a transparent surface fades before it meets what is behind it
  bool faces_camera = false;          // a billboard: turned to it, keeping its scale

  // An effect draws instead of the standard surface; it uses of the above what it asks for.
  const Effect* effect = nullptr;
  EffectValues values = {};

  static MaterialRef make(Material material) { return std::make_shared<Material>(std::move(material)); }
  static MaterialRef make(const Effect* effect);
  static const MaterialRef& plain();  // white, for what has no material at all
  MaterialRef copy() const { return std::make_shared<Material>(*this); }

  bool standard() const { return effect == nullptr; }
  bool transparent() const { return mixing == Mixing::ALPHA || mixing == Mixing::ADDITIVE || !depth_test; }

  // Inputs of the effect. A name that it does not have is ignored.
  void set(std::string_view input, EffectValue value);
  EffectValue get(std::string_view input) const;  // as set, else the effect's default; none when unknown
};

}  // namespace tess
