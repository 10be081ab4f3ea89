#pragma once

// Effects: surfaces, skies and screen fills with a shader of their own.
//
// An effect lives in a file of shader text beside the code that uses it and is
// named by its path: src/ballistics/tracer.glsl is "ballistics/tracer".
// shaders/effects.md tells how to write one. Its inputs are declared with their
// defaults in that file:
//
//   uniform float shell_heat = 0.0;
//   uniform vec4 tint : color = vec4(1.0);
//   uniform sampler2D steel_map : color;

#include <cstdint>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "engine/core/color.hpp"
#include "engine/core/math.hpp"
#include "engine/render/texture.hpp"

namespace tess {

using EffectValue = std::variant<std::monostate, bool, int, double, Vec2, Vec3, Vec4, Color, Transform,
                                 TextureRef, std::vector<Vec4>>;

// An input that a node sets for itself.
struct OwnInput {
  std::string name;
  EffectValue value;
};
using OwnInputs = std::vector<OwnInput>;

class Effect {
 public:
  enum class Kind : std::uint8_t { SURFACE, SKY, SCREEN };
  enum class Type : std::uint8_t { WHOLE, REAL, VEC2, VEC3, VEC4, MATRIX, TEXTURE };

  struct Input {
    std::string name;
    Type type = Type::REAL;
    int count = 0;       // of an array; 0 for a single value
    bool color = false;  // given as seen on the screen, wanted as linear light
    int place = 0;       // byte in the block of numbers, or the texture's number
    EffectValue fallback;
  };

  // More would take the places of shadow maps and of what has been drawn already. Inputs
  // count wherever they stand in the text, also behind an `#if`.
  static constexpr int MOST_TEXTURES = 11;

  // Null, and one line in the log, when there is none or it has too many textures. What the
  // text does under `#if LEVEL >= 2` is built for such levels only: an `if` would cost what it skips.
  static const Effect* named(std::string_view name, int level = 0);

  Effect(std::string_view name, std::string_view source, int level = 0);

  const std::string& name() const { return name_; }
  int number() const { return number_; }  // 1, 2, … in the order they were made
  Kind kind() const { return kind_; }
  const std::vector<Input>& inputs() const { return inputs_; }
  int find(std::string_view input) const;  // −1 when it has no such input
  int block_size() const { return block_size_; }
  int texture_count() const { return texture_count_; }
  // Puts a value where the shader reads it; textures are not part of the block.
  void write(int input, const EffectValue& value, std::uint8_t* block) const;

  // Shader text: the inputs' declarations, and the code for either stage.
  const std::string& declarations() const { return declarations_; }
  const std::string& vertex_code() const { return code_[0]; }  // empty: the mesh keeps its form
  const std::string& fragment_code() const { return code_[1]; }
  bool flag(std::string_view name) const;  // given by a line `#pragma NAME`

 private:
  std::string name_, declarations_, code_[2];
  std::vector<std::string> flags_;
  std::vector<Input> inputs_;
  Kind kind_ = Kind::SURFACE;
  int number_ = 0, block_size_ = 0, texture_count_ = 0;
};

// The inputs of one material, kept as given and as the shader reads them.
class EffectValues {
 public:
  EffectValues() = default;
  explicit EffectValues(const Effect& effect);

  void set(const Effect& effect, int input, EffectValue value);
  const EffectValue& get(int input) const { return values_[input]; }

  const std::vector<std::uint8_t>& block() const { return block_; }
  const std::vector<TextureRef>& textures() const { return textures_; }

 private:
  std::vector<EffectValue> values_;
  std::vector<std::uint8_t> block_;  // laid out by the std140 rules
  std::vector<TextureRef> textures_;
};

}  // namespace tess
