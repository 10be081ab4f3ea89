/*
 * Turns a material, an effect or a screen pass into a linked shader program, and supplies the
 * numbers and textures that it reads. What a surface needs becomes a set of feature bits; they are
 * part of the key under which its program is cached and, when it has to be built, become the
 * #define lines before the joined shader parts. connect() ties blocks and samplers to fixed
 * places, and bind_textures() and send_inputs() have to fill the same ones. note_look() adds to a
 * fingerprint what tells whether a material's textures may look different from before.
 */
#include "engine/render/drawing/programs.hpp"

#include <epoxy/gl.h>

#include <cstring>
#include <unordered_map>

#include "engine/core/text.hpp"
#include "engine/render/drawing/shader_sources.hpp"

namespace tess::drawing {

namespace {

// Each is a word that the shaders ask for with #ifdef.
struct Feature {
  std::uint32_t bit;
  const char* word;
};
// Single bits, so that a whole set fits into the lower 32 bits of the key in program_for().
enum : std::uint32_t {
  ALBEDO_MAP = 1,
  NORMAL_MAP = 2,
  EMISSION_MAP = 4,
  PROJECTED = 8,
  OWN_SPACE = 16,
  CUTOUT = 32,
  UNSHADED = 64,
  CLEAR_AIR = 128,
  ADDITIVE = 256,
  FACES_CAMERA = 512,
  LINES = 1024,
  DEPTH_ONLY = 2048,
  STANDARD = 4096,
  SHAPED = 8192,
  LOG_DEPTH = 16384,
  READS_DRAWN = 32768,
  READS_DEPTH = 65536,
  SHADOWS = 1 << 17,
  SHADOW_BLEND = 1 << 18,
  LAMPS = 1 << 19,
  MIRRORS = 1 << 20,
  LAMP_SHADOWS = 1 << 21,
  SOFT_CUT = 1 << 22,
  MATT = 1 << 23,
};
// A bit without a row here would give a program a key of its own but no #define. defines() and
// title() keep this order.
constexpr Feature FEATURES[] = {
    {ALBEDO_MAP, "ALBEDO_MAP"},
    {NORMAL_MAP, "NORMAL_MAP"},
    {EMISSION_MAP, "EMISSION_MAP"},
    {PROJECTED, "PROJECTED"},
    {OWN_SPACE, "OWN_SPACE"},
    {CUTOUT, "CUTOUT"},
    {UNSHADED, "UNSHADED"},
    {CLEAR_AIR, "CLEAR_AIR"},
    {ADDITIVE, "ADDITIVE"},
    {FACES_CAMERA, "FACES_CAMERA"},
    {LINES, "LINES"},
    {DEPTH_ONLY, "DEPTH_ONLY"},
    {STANDARD, "STANDARD"},
    {SHAPED, "SHAPED"},
    {LOG_DEPTH, "LOG_DEPTH"},
    {READS_DRAWN, "READS_DRAWN"},
    {READS_DEPTH, "READS_DEPTH"},
    {SHADOWS, "SHADOWS"},
    {SHADOW_BLEND, "SHADOW_BLEND"},
    {LAMPS, "LAMPS"},
    {MIRRORS, "MIRRORS"},
    {LAMP_SHADOWS, "LAMP_SHADOWS"},
    {SOFT_CUT, "SOFT_CUT"},
    {MATT, "MATT"},
};

// PROJECTED is set for any mapping other than UV, and OWN_SPACE comes on top for OBJECT. Without a
// texture neither is set, so plain materials share a program whatever their mapping.
std::uint32_t standard_features(const Material& material) {
  std::uint32_t features = STANDARD;
  if (material.albedo_texture) features |= ALBEDO_MAP;
  if (material.normal_map) features |= NORMAL_MAP;
  if (material.emission_texture) features |= EMISSION_MAP;
  bool mapped = features & (ALBEDO_MAP | NORMAL_MAP | EMISSION_MAP);
  if (mapped && material.mapping != Material::Mapping::UV) features |= PROJECTED;
  if (mapped && material.mapping == Material::Mapping::OBJECT) features |= OWN_SPACE;
  // A normal map only changes how light falls, so an unshaded material does without it.
  if (material.unshaded) features = (features | UNSHADED) & ~NORMAL_MAP;
  return features;
}

// An effect that asks for tangents gets NORMAL_MAP, the same bit that a standard material's normal
// map sets.
std::uint32_t effect_features(const Effect& effect) {
  std::uint32_t features = 0;
  if (!effect.vertex_code().empty()) features |= SHAPED;
  if (effect.flag("unshaded")) features |= UNSHADED;
  if (effect.flag("matt")) features |= MATT;
  if (effect.flag("own_space")) features |= OWN_SPACE;
  if (effect.flag("tangents")) features |= NORMAL_MAP;
  if (effect.flag("reads_drawn")) features |= READS_DRAWN;
  if (effect.flag("reads_depth")) features |= READS_DEPTH;
  return features;
}

// Rough surfaces blur the sky so much that the light from all around will do.
bool mirrors(const Material& material) {
  if (material.effect) return material.effect->flag("mirrors");
  // At roughness 0.7 a material with metallic 0.5 mirrors and one with 0.2 does not; below 0.55
  // metallic no longer matters.
  return material.roughness < 0.55 || (material.metallic > 0.3 && material.roughness < 0.8);
}

// Starts from what the material needs by itself. For colour it then adds what the conditions
// offer; for any other pass it takes away what does not change the outline. Bits that make no
// difference have to stay out, as each new combination is another program to build.
std::uint32_t features_of(const Material& material, MeshSurface::Kind kind, Pass pass,
                          const Conditions& conditions) {
  std::uint32_t features = material.effect ? effect_features(*material.effect) : standard_features(material);
  if (reads_depth(material)) features |= READS_DEPTH;
  if (material.mixing == Material::Mixing::CUTOUT) features |= CUTOUT;
  if (material.mixing == Material::Mixing::ADDITIVE) features |= ADDITIVE;
  if (!material.fog) features |= CLEAR_AIR;
  if (material.faces_camera) features |= FACES_CAMERA;
  if (kind == MeshSurface::Kind::LINES)
    features = (features | LINES | UNSHADED) & ~(NORMAL_MAP | FACES_CAMERA);
  if (!Gpu::facts().reversed_depth) features |= LOG_DEPTH;
  if (pass == Pass::COLOR) {
    if (features & CUTOUT && conditions.soft_cuts) features |= SOFT_CUT;
    // Unlit surfaces leave here, before shadows, lamps and sky could split them into more
    // programs.
    if (features & UNSHADED) return features;
    if (conditions.shadows) features |= SHADOWS;
    if (conditions.shadows && conditions.blended_shadows) features |= SHADOW_BLEND;
    if (conditions.lamps) features |= LAMPS;
    if (conditions.lamps && conditions.lamp_shadows) features |= LAMP_SHADOWS;
    if (conditions.sky && mirrors(material)) features |= MIRRORS;
    return features;
  }

  // A shadow only needs the outline: most materials share one program for it.
  features &= ~(NORMAL_MAP | EMISSION_MAP | UNSHADED | MATT | CLEAR_AIR | ADDITIVE | LOG_DEPTH | READS_DRAWN |
                READS_DEPTH);
  // Textures matter to an outline only where a cutout takes its holes from them. A textured,
  // unshaded standard material thus ends as STANDARD | DEPTH_ONLY, 4096 + 2048 = 6144, just like a
  // plain one.
  if (!(features & CUTOUT)) features &= ~(ALBEDO_MAP | PROJECTED | OWN_SPACE);
  return features | DEPTH_ONLY;
}

std::string with_effect(std::string_view text, std::string_view declarations, std::string_view code) {
  return Text::replace(text, "//{effect}", std::string(declarations) + "#line 1\n" + std::string(code));
}

std::string_view part(std::string_view name) {
  return shader_source("engine/render/shaders/" + std::string(name));
}

std::string defines(std::uint32_t features) {
  std::string lines;
  for (const Feature& feature : FEATURES)
    if (features & feature.bit) lines += std::string("#define ") + feature.word + "\n";
  return lines;
}

// Tells the program where its blocks and textures are.
void connect(const Program& program, const Effect* effect) {
  auto place_block = [&](const char* name, int place) {
    GLuint index = glGetUniformBlockIndex(program.id(), name);
    // A program that does not use a block has no index for it, which is no error.
    if (index != GL_INVALID_INDEX) glUniformBlockBinding(program.id(), index, GLuint(place));
  };
  place_block("Frame", Block::FRAME);
  place_block("Draw", Block::DRAW);
  place_block("Inputs", Block::INPUTS);
  program.use();
  program.set("sun_map", Unit::SUN_MAP);
  program.set("lamp_map", Unit::LAMP_MAP);
  program.set("sky_map", Unit::SKY_MAP);
  program.set("drawn_picture", Unit::DRAWN);
  program.set("drawn_depth", Unit::DRAWN_DEPTH);
  // An effect's textures take the units given by `place`; 0, 1 and 2 are those that
  // bind_textures() uses for standard materials.
  if (effect) {
    for (const Effect::Input& input : effect->inputs())
      if (input.type == Effect::Type::TEXTURE) program.set(input.name.c_str(), input.place);
  } else {
    program.set("albedo_map", 0);
    program.set("normal_map", 1);
    program.set("emission_map", 2);
  }
}

// Holds the bare pointer, so the effect has to live until the program has called this.
Program::Linked connected_to(const Effect* effect) {
  return [effect](const Program& program) { connect(program, effect); };
}

// "standard: MATT LAMPS"
std::string title(std::string_view name, std::uint32_t features) {
  std::string all(name);
  for (const Feature& feature : FEATURES)
    if (features & feature.bit) all.append(all.size() == name.size() ? ": " : " ").append(feature.word);
  return all;
}

// The defines come first, because the parts after them ask for these words. Both stages share the
// frame and draw parts; the light part joins only for lit colour programs. A standard material
// goes the same way as an effect, with its own block and code put in at the marker.
Program build_surface(const Effect* effect, std::uint32_t features) {
  std::string vertex = defines(features).append(part("frame")).append(part("draw")), fragment = vertex;
  fragment.append(part("tone")).append(part("look")).append(part("drawn"));
  if (!(features & (UNSHADED | DEPTH_ONLY))) fragment += part("light");
  if (effect) {
    vertex += with_effect(part("vertex"), effect->declarations(), effect->vertex_code());
    fragment += with_effect(part("fragment"), effect->declarations(), effect->fragment_code());
  } else {
    vertex += with_effect(part("vertex"), part("standard_block"), "");
    fragment += with_effect(part("fragment"), part("standard_block"), part("standard"));
  }
  return {title(effect ? effect->name() : "standard", features), vertex, fragment, connected_to(effect)};
}

// A sky gets the frame part; any other kind is built as a screen effect and does without it.
Program build_fill(const Effect& effect) {
  std::uint32_t features =
      effect_features(effect) | (Gpu::facts().reversed_depth ? 0u : std::uint32_t(LOG_DEPTH));
  std::string shared = defines(features).append(effect.kind() == Effect::Kind::SKY ? part("frame") : "");
  auto kind = std::string(effect.kind() == Effect::Kind::SKY ? "sky" : "screen");
  return {effect.name(), shared + std::string(part(kind + "_vertex")),
          shared + with_effect(part(kind), effect.declarations(), effect.fragment_code()),
          connected_to(&effect)};
}

// Programs are made when first asked for, and again in every new context.
template <class Key>
class Programs {
 public:
  template <class Build>
  const Program& get(const Key& key, Build build) {
    // Program names belong to the context they were made in, so a new run empties the cache, and
    // references given out before become invalid. Within a run they stay good, since an
    // unordered_map does not move its elements when it grows.
    if (run_ != Gpu::run()) programs_.clear();
    run_ = Gpu::run();
    auto found = programs_.find(key);
    return (found != programs_.end() ? found : programs_.emplace(key, build()).first)->second;
  }

 private:
  std::unordered_map<Key, Program> programs_;
  unsigned run_ = 0;
};
// Two maps, because the keys could meet: a fill effect with number 4097 would have the key of a
// standard surface with STANDARD | ALBEDO_MAP.
Programs<std::uint64_t> surface_programs, fill_programs;
Programs<std::string> screen_programs;

// The block of shaders/standard_block.glsl.
struct StandardBlock {
  // Five groups of four floats, 80 bytes; their order has to stay that of the shader's block.
  float albedo[4], emission[4];
  float finish[4], mapping[4], options[4];
};

void write(float (&out)[4], double x, double y, double z, double w) {
  out[0] = float(x);
  out[1] = float(y);
  out[2] = float(z);
  out[3] = float(w);
}

// Stands in where a material's texture is missing.
const Texture& white() {
  static const TextureRef texture = Texture::make(Image(1, 1, Image::Format::RGBA, {1, 1, 1, 1}));
  return *texture;
}

// Asks for the time.
bool moves_by_itself(const Effect& effect) {
  // The code is searched once for each effect number and the answer remembered, so code under the
  // same number must not change. Any mention counts, even one in a shader comment.
  static std::unordered_map<int, bool> known;
  auto [found, is_new] = known.try_emplace(effect.number());
  if (is_new)
    for (const std::string* code : {&effect.vertex_code(), &effect.fragment_code()})
      found->second |= code->find("frame.camera.w") != code->npos;
  return found->second;
}

}  // namespace

const Program& program_for(const Material& material, MeshSurface::Kind kind, Pass pass,
                           const Conditions& conditions) {
  std::uint32_t features = features_of(material, kind, pass, conditions);
  const Effect* effect = material.effect;
  // Effect number above, features below: effect 3 with UNSHADED alone gives 3 * 2^32 + 64. Without
  // an effect the upper half is 0.
  auto key = std::uint64_t(effect ? effect->number() : 0) << 32 | features;
  return surface_programs.get(key, [&] { return build_surface(effect, features); });
}

const Program& program_for(const Effect& effect) {
  return fill_programs.get(std::uint64_t(effect.number()), [&] { return build_fill(effect); });
}

const Program& screen_program(const char* name, const char* feature) {
  std::string word = feature ? std::string("#define ") + feature + "\n" : "";
  // LOG_DEPTH is not in the key, so the kind of depth has to stay the same for as long as
  // Gpu::run() does. The same holds for build_fill().
  return screen_programs.get(name + word, [&] {
    std::string text = word + defines(Gpu::facts().reversed_depth ? 0u : std::uint32_t(LOG_DEPTH));
    text.append(part("frame")).append(part("drawn")).append(part("tone")).append(part(name));
    return Program(name, part("everywhere"), text, connected_to(nullptr));
  });
}

bool reads_drawn(const Material& material) {
  return material.effect && material.transparent() && material.effect->flag("reads_drawn");
}

bool reads_depth(const Material& material) {
  if (!material.transparent()) return false;
  // features_of() asks here, too, so a transparent standard material with `soft` above 0 gets
  // READS_DEPTH without any effect.
  return material.soft > 0 || (material.effect && material.effect->flag("reads_depth"));
}

int block_size(const Material& material) {
  return material.effect ? material.effect->block_size() : int(sizeof(StandardBlock));
}

// `out` needs room for block_size() bytes. An effect's values are already packed and go over as
// they are; those of a standard material are put together here.
void write_block(const Material& material, std::uint8_t* out) {
  if (material.effect) {
    std::memcpy(out, material.values.block().data(), material.values.block().size());
    return;
  }
  StandardBlock block;
  Color albedo = linear_light(material.albedo), emission = linear_light(material.emission);
  double strength = material.emission_strength;
  write(block.albedo, albedo.r, albedo.g, albedo.b, albedo.a);
  // Strength multiplies light that is already linear, so results above 1 are possible: 0.5 at
  // strength 4 gives 2. The fourth number tells of vertex colours: 0 for none, 1 for linear ones,
  // 2 for others.
  write(block.emission, emission.r * strength, emission.g * strength, emission.b * strength,
        !material.vertex_colors         ? 0
        : material.vertex_colors_linear ? 1
                                        : 2);
  write(block.finish, material.metallic, material.roughness, material.specular, material.normal_strength);
  write(block.mapping, material.uv_scale.x, material.uv_scale.y, material.uv_scale.z,
        material.blend_sharpness);
  write(block.options, material.cutout, material.fade_from, material.fade_to, material.soft);
  std::memcpy(out, &block, sizeof block);
}

void write_input(const Effect& effect, std::string_view input, const EffectValue& value,
                 std::uint8_t* block) {
  int index = effect.find(input);
  // A name that the effect does not have is passed over, and the block stays as it was.
  if (index >= 0) effect.write(index, value, block);
}

// Sends the inputs of one effect without a FrameData. Every call with inputs refills the same
// buffer, so it has to come before the draw that uses them and after the draw before that. Without
// inputs the binding stays as it was.
void send_inputs(const Material& effect) {
  static GpuName buffer(GpuName::Kind::BUFFER);
  const std::vector<std::uint8_t>& inputs = effect.values.block();
  if (inputs.empty()) return;
  glBindBuffer(GL_UNIFORM_BUFFER, buffer.make());
  glBufferData(GL_UNIFORM_BUFFER, GLsizeiptr(inputs.size()), inputs.data(), GL_STREAM_DRAW);
  glBindBufferBase(GL_UNIFORM_BUFFER, Block::INPUTS, buffer.get());
}

void bind_textures(const Material& material) {
  auto bind = [](const TextureRef& texture, int unit, Texture::Use use) {
    (texture ? *texture : white()).bind(unit, use);
  };
  if (material.effect) {
    for (const Effect::Input& input : material.effect->inputs()) {
      if (input.type != Effect::Type::TEXTURE) continue;
      // An effect's program may read any of its textures, so gaps are filled with white. A
      // standard material needs no filling: where a texture is missing, its feature bit is
      // missing, too.
      bind(material.values.textures()[input.place], input.place,
           input.color ? Texture::Use::COLOR : Texture::Use::PLAIN);
    }
    return;
  }
  if (material.albedo_texture) material.albedo_texture->bind(0, Texture::Use::COLOR);
  if (material.normal_map) material.normal_map->bind(1);
  if (material.emission_texture) material.emission_texture->bind(2, Texture::Use::COLOR);
}

// The address tells one texture from another, and replaced() tells new contents of the same one.
// The numbers from write_block() are not part of this.
void note_look(const Material& material, Fingerprint& print) {
  static std::uint64_t moment = 0;
  bool moves = material.effect && moves_by_itself(*material.effect);
  auto note = [&](const TextureRef& texture) {
    print.add(texture.get());
    if (!texture) return;
    print.add(texture->replaced());
    moves |= texture->image().empty() && texture->path().empty();  // somebody may draw into it
  };
  if (material.effect)
    for (const TextureRef& texture : material.values.textures()) note(texture);
  else
    for (const TextureRef* texture :
         {&material.albedo_texture, &material.normal_map, &material.emission_texture})
      note(*texture);
  // A number not used before, 1, then 2, then 3, makes this print differ from the one in the last
  // picture. KeptPicture::plan() thus takes such a call for new in every picture, and it is drawn
  // afresh.
  if (moves) print.add(++moment);
}

}  // namespace tess::drawing
