#include "vehicle/model/outfit/decoration_art.hpp"

#include <algorithm>
#include <cstdlib>

#include "engine/core/cache.hpp"
#include "engine/core/files.hpp"
#include "engine/core/text.hpp"
#include "engine/render/model.hpp"
#include "vehicle/design/decor.hpp"
#include "vehicle/model/outfit/accessory_art.hpp"
#include "vehicle/model/running/track_wheel_art.hpp"
#include "vehicle/model/running/tracks_art.hpp"

namespace tess::DecorationArt {

namespace {

constexpr std::string_view PREFIX = "MAT_DEC", UNTINTED = "ffffff",
                           MOTION = "vehicle/model/paint/decoration_motion",
                           CLOTH_MOTION = "vehicle/model/paint/cloth_motion";
constexpr int CLOTH = 18;  // the slot that shows a flag's pattern

int slot_of(const MaterialRef& material) {
  if (!material || !material->name.starts_with(PREFIX)) return 1;
  return int(Text::to_whole(material->name.substr(PREFIX.size(), 2)).value_or(1));
}

const char* texture_of(int slot) {
  if (slot <= 4) return "coated-steel";
  if (slot >= 9 && slot <= 11) return "wood-grain";
  return slot <= 8 || slot == 14 || (slot >= 17 && slot <= 19) ? "field-canvas" : nullptr;
}

bool takes_tint(int slot) {
  constexpr std::array TINTED{1, 5, 6, 7, 9, 12, 17, 18, 19};
  return std::ranges::find(TINTED, slot) != TINTED.end();
}

TextureRef diamonds() {
  static const TextureRef PICTURE = [] {
    constexpr int SIZE = 64, REACH = 20;
    Image image(SIZE, SIZE, Image::Format::RGB, hex_color("686b55"));
    for (int y = 0; y < SIZE; ++y)
      for (int x = 0; x < SIZE; ++x)
        if (std::abs(x - SIZE / 2) + std::abs(y - SIZE / 2) < REACH)
          image.set_pixel(x, y, hex_color("d6c9a1"));
    return Texture::make(std::move(image), {.filter = Texture::Filter::MIPMAPS, .repeat = true});
  }();
  return PICTURE;
}

// The first material that asks gives the look its name, metallic and roughness.
MaterialRef slot_finish(const MaterialRef& source, std::string_view tint, Flag flag) {
  static Cache<std::tuple<int, std::string, Flag>, MaterialRef> known(128);
  const int slot = slot_of(source);
  if (!takes_tint(slot)) tint = UNTINTED;
  if (slot != CLOTH) flag = Flag::CLASSIC;
  return known.get({slot, std::string(tint), flag}, [&] {
    const MaterialRef finish = Material::make({.albedo = hex_color(tint, {1, 1, 1}),
                                               .vertex_colors = flag == Flag::CLASSIC,
                                               .vertex_colors_linear = true,
                                               .both_faces = true});
    if (source) {
      finish->name = source->name;
      finish->metallic = source->metallic;
      finish->roughness = source->roughness;
    }
    if (flag == Flag::DIAMONDS)
      finish->albedo_texture = diamonds();
    else if (const char* texture = texture_of(slot))
      finish->albedo_texture = Texture::load(Text::format("assets/finish/%s.png", texture),
                                             {.filter = Texture::Filter::MIPMAPS, .repeat = true});
    return finish;
  });
}

// ---- What is no imported model

// A strip of spare links along x, or along z when it hangs lengthwise.
void add_links(Node& parent, std::string_view kind, const Dict& part, const Vec3& size) {
  const bool hung = kind == "spare", lengthwise = part.flag("decor_track_long");
  const int count = int(part["decor_links"].whole(hung ? 5 : 7, 1, 12));
  const int style = int(part["decor_track"].whole(hung ? 0 : 1, 0, 3));
  const double span = lengthwise ? size.z : size.x, step = span / count;
  const Transform link = lengthwise ? scaled({size.x, size.y, step})
                                    : Transform{rotation(UP, PI / 2), {}} * scaled({size.z, size.y, step});
  for (int i = 0; i < count; ++i) {
    const double along = (i + 0.5) * step - span / 2;
    const Vec3 at = (lengthwise ? BACK : RIGHT) * along + UP * (0.33 * size.y);
    parent.add<MeshNode>("Decoration mesh", TracksArt::spare_shoe(style)).set_pose(link.moved(at));
  }
}

// It lies flat.
void add_wheel(Node& parent, const Dict& part, const Vec3& size) {
  const Dict wheel{{"model", part.text("decor_wheel")},
                   {"disc_layout", part.flag("decor_dual") ? "twin" : "single"}};
  MeshNode& node = parent.add<MeshNode>("Decoration mesh", TrackWheelArt::mesh_for(wheel));
  const Transform lying{rotation(BACK, PI / 2), UP * (size.y / 2)};
  node.set_pose(lying * scaled({size.y, size.x / 2, size.z / 2}));
}

// ---- What sways

std::vector<MaterialRef> add_motion(MeshNode& node, std::string_view kind, const Dict& part,
                                    const Vec3& size) {
  const double clamp_height = kind == "dec039"   ? 0.142
                              : kind == "dec040" ? 0.215
                              : kind == "dec041" ? 0.077
                                                 : 0.1;
  const bool banner = kind == "dec070" || kind == "dec071";
  const double phase = remainder(dot(part.vec3("p"), {7310, 17930, 28370}), 1024) * TAU / 1024;
  node.cull_margin = 0.18;
  std::vector<MaterialRef> swaying;
  for (int i = 0; i < node.mesh->size(); ++i) {
    const Material& source = *node.mesh->material(i);
    const int slot = slot_of(node.mesh->material(i));
    const bool cloth = banner && (slot == CLOTH || slot == 8);
    const MaterialRef paint = Material::make(Effect::named(cloth ? CLOTH_MOTION : MOTION));
    paint->name = source.name;
    paint->both_faces = source.both_faces;
    paint->set("tint", source.albedo);
    paint->set("metal", source.metallic);
    paint->set("rough", source.roughness);
    paint->set("use_vertex_color", source.vertex_colors);
    paint->set("textured", source.albedo_texture != nullptr);
    if (source.albedo_texture) paint->set("finish_map", source.albedo_texture);
    paint->set("flex_span", Vec2(clamp_height, std::max(0.08, size.y - clamp_height)));
    if (cloth) {
      paint->set("cloth_span", Vec2(-0.45 * size.x, size.x));
      paint->set("phase", phase);
    }
    node.set_surface_material(i, paint);
    swaying.push_back(paint);
  }
  return swaying;
}

}  // namespace

std::vector<MaterialRef> build(Node& parent, std::string_view kind, const Dict& part, const Vec3& size,
                               bool battle) {
  constexpr double SMALL = 0.48;  // m
  if (Decor::track_stowage(kind)) {
    add_links(parent, kind, part, size);
    return {};
  }
  if (kind == "spare_wheel" && part.has("decor_wheel")) {
    add_wheel(parent, part, size);
    return {};
  }
  MeshRef mesh = model_mesh(kind, battle, part.text("decor_color", UNTINTED),
                            Flag(part["decor_flag"].whole(0, 0, int(Flag::DIAMONDS))));
  if (!mesh) mesh = AccessoryArt::mesh(kind);
  if (mesh->size() == 0) return {};
  MeshNode& node = parent.add<MeshNode>("Decoration mesh", mesh);
  if (battle && std::max({size.x, size.y, size.z}) < SMALL) node.shadow = Casting::OFF;
  return Decor::flexible(kind) ? add_motion(node, kind, part, size) : std::vector<MaterialRef>();
}

MeshRef model_mesh(std::string_view kind, bool battle, std::string_view tint, Flag flag) {
  if (std::ranges::count(Decor::ORIGINAL_MODELS, kind)) return AccessoryArt::mesh(kind);
  static Cache<std::tuple<std::string, bool, std::string, Flag>, MeshRef> known(200);
  const std::tuple key{std::string(kind), battle, std::string(tint), flag};
  if (const MeshRef* mesh = known.find(key)) return *mesh;

  MeshRef source;
  if (tint != UNTINTED || flag != Flag::CLASSIC) {
    source = model_mesh(kind, battle);
  } else if (const std::string file = model_file(kind, battle); !file.empty()) {
    const ModelRef model = Model::load(file);
    source = model ? model->first_mesh() : nullptr;
  }
  if (!source) return nullptr;
  const MeshRef mesh = source->copy();
  for (int i = 0; i < mesh->size(); ++i) mesh->set_material(i, slot_finish(source->material(i), tint, flag));
  return known.add(key, mesh);
}

std::string model_file(std::string_view kind, bool battle) {
  const bool made_here = std::ranges::count(Decor::ORIGINAL_MODELS, kind) || Decor::track_stowage(kind);
  return made_here ? "" : Files::data(Decor::model_file(kind, battle));
}

MaterialRef scorched(const MaterialRef& paint) {
  static Cache<MaterialRef, MaterialRef> known(96);
  if (!paint) return paint;
  if (paint->effect) {
    const std::string& name = paint->effect->name();
    if (name == MOTION || name == CLOTH_MOTION) paint->set("scorched", true);
    return paint;
  }
  if (!paint->name.starts_with(PREFIX) || paint->name.ends_with(" scorched")) return paint;
  return known.get(paint, [&] {
    const MaterialRef burnt = paint->copy();
    burnt->name += " scorched";
    burnt->albedo = burnt->albedo * hex_color("413a35");
    burnt->metallic *= 0.1;  // soot doesn't shine
    burnt->roughness = std::max(burnt->roughness, 0.9);
    return burnt;
  });
}

}  // namespace tess::DecorationArt
