#pragma once

// The shader programs of materials: one for every combination of features that
// is really used, made when first needed.

#include "engine/render/drawing/fingerprint.hpp"
#include "engine/render/gpu.hpp"
#include "engine/render/material.hpp"
#include "engine/render/mesh_surface.hpp"

namespace tess::drawing {

// Where the shaders find what they read.
namespace Block {
inline constexpr int FRAME = 0, DRAW = 1, INPUTS = 2;
}
namespace Unit {  // the material's own textures come first; OpenGL promises sixteen in all
inline constexpr int SUN_MAP = Effect::MOST_TEXTURES, LAMP_MAP = SUN_MAP + 1, SKY_MAP = SUN_MAP + 2,
                     DRAWN = SUN_MAP + 3, DRAWN_DEPTH = SUN_MAP + 4;
}

// Which pass a program is for.
enum class Pass : std::uint8_t { COLOR, DEPTH };

// What a program must know of the picture it draws.
struct Conditions {
  bool shadows = false, blended_shadows = false;  // of the sun
  bool lamps = false, lamp_shadows = false;
  std::uint32_t mapped_lamps = 0;  // a bit for each lamp of the frame that throws shadows
  bool sky = false;                // smooth surfaces mirror it
  bool soft_cuts = false;          // alpha decides how many of a pixel's samples a cut-out surface covers
};

const Program& program_for(const Material& material, MeshSurface::Kind kind, Pass pass,
                           const Conditions& conditions);
const Program& program_for(const Effect& effect);  // a sky, or a fill of the screen
// shaders/NAME.glsl over the whole picture, with a word that it asks for by #ifdef.
const Program& screen_program(const char* name, const char* feature = nullptr);

// Whether it looks at what has been drawn before, and at how far away that is.
bool reads_drawn(const Material& material);
bool reads_depth(const Material& material);

// The numbers of a material as its program wants them.
int block_size(const Material& material);
void write_block(const Material& material, std::uint8_t* out);
void write_input(const Effect& effect, std::string_view input, const EffectValue& value, std::uint8_t* block);
void bind_textures(const Material& material);
// All about its look that is not in its numbers.
void note_look(const Material& material, Fingerprint& print);
void send_inputs(const Material& effect);  // for what is drawn by itself, without a frame's data

}  // namespace tess::drawing
