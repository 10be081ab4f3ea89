/*
 * Reads an effect's shader text, takes the inputs out of it and packs their values into the bytes
 * that the shader reads. Effect::named() finds the text, fills in its included parts and keeps the
 * result; the constructor then sorts the lines into inputs, vertex code and fragment code. Each
 * input gets a place there, a byte in a std140 block or a texture number. EffectValues relies on
 * these places when it stores a material's values, so it must be used with the effect it was made
 * for.
 */
#include "engine/render/effect.hpp"

#include <algorithm>
#include <array>
#include <cstring>
#include <map>
#include <memory>

#include "engine/core/log.hpp"
#include "engine/core/text.hpp"
#include "engine/render/drawing/shader_sources.hpp"

namespace tess {

namespace {

using Type = Effect::Type;

// A vec3 is aligned to 16 bytes but fills only 12, so a float may follow in its last four.
struct TypeRow {
  std::string_view name;
  Type type;
  int parts, align;  // numbers it holds; alignment in a std140 block, in bytes
};
constexpr TypeRow TYPES[] = {
    {"bool", Type::WHOLE, 1, 4},    {"int", Type::WHOLE, 1, 4},         {"float", Type::REAL, 1, 4},
    {"vec2", Type::VEC2, 2, 8},     {"vec3", Type::VEC3, 3, 16},        {"vec4", Type::VEC4, 4, 16},
    {"mat4", Type::MATRIX, 16, 16}, {"sampler2D", Type::TEXTURE, 0, 0},
};

int parts_of(Type type) {
  for (const TypeRow& row : TYPES)
    if (row.type == type) return row.parts;
  return 0;
}

// Returns what stands before the mark, trimmed, and leaves in `text` what follows it. Without the
// mark it takes everything and leaves `text` empty, so optional pieces of a declaration simply
// come out empty.
std::string_view cut_before(std::string_view& text, char mark) {
  std::size_t end = std::min(text.find(mark), text.size());
  std::string_view part = text.substr(0, end);
  text.remove_prefix(std::min(end + 1, text.size()));
  return Text::trim(part);
}

// "0.5", "true", "vec3(1.0)" and "vec2(0.2, 0.4)".
EffectValue default_of(const TypeRow& row, std::string_view text) {
  if (row.type == Type::TEXTURE) return TextureRef();
  if (row.type == Type::MATRIX) return Transform();
  if (std::size_t open = text.find('('); open != text.npos)
    text = text.substr(open + 1, text.rfind(')') - open - 1);
  // What is missing or can't be read counts as 0, and numbers after the fourth are dropped.
  std::array<double, 4> parts{};
  int count = 0;
  for (std::string_view part : Text::split(text, ",")) {
    part = Text::trim(part);
    if (count < 4) parts[count++] = part == "true" ? 1 : Text::to_real(part).value_or(0);
  }
  // A single number stands for all parts, as in GLSL: vec3(1.0) is 1, 1, 1.
  if (count == 1) parts.fill(parts[0]);
  // Told apart by name, because bool and int share the type WHOLE.
  if (row.name == "bool") return parts[0] != 0;
  switch (row.type) {
    case Type::WHOLE:
      return int(parts[0]);
    case Type::VEC2:
      return Vec2(parts[0], parts[1]);
    case Type::VEC3:
      return Vec3(parts[0], parts[1], parts[2]);
    case Type::VEC4:
      return Vec4(parts[0], parts[1], parts[2], parts[3]);
    default:
      return parts[0];
  }
}

// `uniform vec4 plots[8];` or `uniform vec4 tint : color = vec4(1.0);`, without the first word.
std::optional<Effect::Input> parse_input(std::string_view line) {
  std::string_view rest = line.substr(0, line.find(';'));
  // Cut from the outside in: `vec4 tint : color = vec4(1.0)` gives the default `vec4(1.0)`, then
  // the hint `color`, then the words `vec4` and `tint`.
  std::string_view left = cut_before(rest, '=');
  std::string_view names = cut_before(left, ':');
  std::vector<std::string_view> words = Text::words(names);
  // Anything but one type and one name is no input, nor is a type that TYPES lacks. Such a line
  // stays in the code as an ordinary uniform.
  if (words.size() != 2) return {};
  auto* row = std::find_if(std::begin(TYPES), std::end(TYPES), [&](auto& r) { return r.name == words[0]; });
  if (row == std::end(TYPES)) return {};

  Effect::Input input;
  std::string_view name = words[1];
  input.type = row->type;
  input.color = Text::trim(left) == "color";
  input.name = cut_before(name, '[');
  // `plots[8]` leaves `8]` after the first cut and `8` after the second. An array ignores any
  // default in the text.
  input.count = int(Text::to_whole(cut_before(name, ']')).value_or(0));
  if (input.count > 0)
    input.fallback = std::vector<Vec4>(input.count);
  else
    input.fallback = default_of(*row, Text::trim(rest));
  return input;
}

// Any kind of value as plain numbers; a texture or a list has none.
std::array<double, 16> numbers_of(const EffectValue& value) {
  struct Reader {
    std::array<double, 16> out{};
    void operator()(std::monostate) {}
    void operator()(bool flag) { out[0] = flag; }
    void operator()(int number) { out[0] = number; }
    void operator()(double number) { out[0] = number; }
    void operator()(const Vec2& v) { out = {v.x, v.y}; }
    void operator()(const Vec3& v) { out = {v.x, v.y, v.z}; }
    void operator()(const Vec4& v) { out = {v.x, v.y, v.z, v.w}; }
    void operator()(const Color& c) { out = {c.r, c.g, c.b, c.a}; }
    void operator()(const Transform& t) {
      const Basis& b = t.basis;
      out = {b[0].x, b[0].y, b[0].z, 0, b[1].x,     b[1].y,     b[1].z,     0,
             b[2].x, b[2].y, b[2].z, 0, t.origin.x, t.origin.y, t.origin.z, 1};
    }
    void operator()(const TextureRef&) {}
    void operator()(const std::vector<Vec4>&) {}
  } reader;
  std::visit(reader, value);
  return reader.out;
}

template <class Number>
void put(std::uint8_t* place, double value) {
  auto number = Number(value);
  std::memcpy(place, &number, sizeof number);
}

// Puts the text of other files in the place of lines like `#include "world/ground"`.
std::string with_parts(std::string_view source) {
  std::string whole;
  for (std::string_view line : Text::split(source, "\n")) {
    std::vector<std::string_view> words = Text::words(line);
    const bool part = words.size() == 2 && words[0] == "#include";
    whole += part ? with_parts(drawing::shader_source(words[1].substr(1, words[1].size() - 2)))
                  : std::string(line);
    whole += '\n';
  }
  return whole;
}

}  // namespace

const Effect* Effect::named(std::string_view name, int level) {
  // Each level is an effect of its own. Failures are kept as null, so they are logged once, and
  // the pointers handed out stay valid because entries are never removed.
  static std::map<std::pair<std::string, int>, std::unique_ptr<Effect>> known;
  const std::pair key(std::string(name), level);
  if (auto found = known.find(key); found != known.end()) return found->second.get();
  std::string_view source = drawing::shader_source(name);
  if (source.empty()) Log::error("no effect is called " + std::string(name));
  std::unique_ptr<Effect> effect =
      source.empty() ? nullptr : std::make_unique<Effect>(name, with_parts(source), level);
  if (effect && effect->texture_count() > MOST_TEXTURES) {
    Log::error("the effect " + std::string(name) + " has more than " + std::to_string(MOST_TEXTURES) +
               " textures");
    effect.reset();
  }
  return known.emplace(key, std::move(effect)).first->second.get();
}

Effect::Effect(std::string_view name, std::string_view source, int level)
    : name_(name), declarations_("#define LEVEL " + std::to_string(level) + "\n") {
  static int made = 0;
  number_ = ++made;
  std::string block;
  bool in_vertex = true, in_fragment = true;
  for (std::string_view line : Text::split(source, "\n")) {
    std::vector<std::string_view> words = Text::words(line);
    if (words.size() > 1 && words[0] == "#pragma") {
      flags_.emplace_back(words[1]);
      in_vertex = words[1] == "vertex" || (in_vertex && words[1] != "fragment");
      in_fragment = words[1] == "fragment" || (in_fragment && words[1] != "vertex");
    }
    std::optional<Effect::Input> input = !words.empty() && words[0] == "uniform"
                                             ? parse_input(line.substr(line.find("uniform") + 7))
                                             : std::nullopt;
    // The lines keep their numbers, so that the compiler's complaints point at the file.
    if (in_vertex && !input) code_[0] += line;
    if (in_fragment && !input) code_[1] += line;
    for (std::string& code : code_) code += '\n';
    if (!input) continue;

    // Always found: parse_input() has just accepted the same type name.
    auto* row = std::find_if(std::begin(TYPES), std::end(TYPES), [&](auto& r) { return r.name == words[1]; });
    if (input->type == Type::TEXTURE) {
      input->place = texture_count_++;
      declarations_ += "uniform sampler2D " + input->name + ";\n";
    } else {
      // In std140 the elements of an array stand 16 bytes apart, even floats; write() steps the
      // same way.
      int align = input->count > 0 ? 16 : row->align,
          size = input->count > 0 ? 16 * input->count : 4 * row->parts;
      // Rounded up to the alignment. After a float at 0, a vec3 goes to 16 and ends at 28, and
      // another float fits at 28.
      input->place = (block_size_ + align - 1) / align * align;
      block_size_ = input->place + size;
      std::string length = input->count > 0 ? "[" + std::to_string(input->count) + "]" : "";
      block += "  " + std::string(row->name) + " " + input->name + length + ";\n";
    }
    inputs_.push_back(std::move(*input));
  }
  block_size_ = (block_size_ + 15) / 16 * 16;
  // GLSL allows no empty block, and samplers can't stand in one, so textures are declared on their
  // own. As the block has no instance name, the code uses its inputs by their plain names.
  if (!block.empty()) declarations_ += "layout(std140) uniform Inputs {\n" + block + "};\n";
  if (flag("sky")) kind_ = Kind::SKY;
  // With both flags, the later one counts: SCREEN.
  if (flag("screen")) kind_ = Kind::SCREEN;
  if (!flag("vertex")) code_[0].clear();
}

int Effect::find(std::string_view input) const {
  for (std::size_t i = 0; i < inputs_.size(); ++i)
    if (inputs_[i].name == input) return int(i);
  return -1;
}

bool Effect::flag(std::string_view name) const {
  return std::find(flags_.begin(), flags_.end(), name) != flags_.end();
}

// The input's type, not the value's, decides how many numbers are written and in which form.
// `block` must have room for block_size() bytes.
void Effect::write(int index, const EffectValue& value, std::uint8_t* block) const {
  const Input& input = inputs_[index];
  if (input.type == Type::TEXTURE) return;
  auto* list = std::get_if<std::vector<Vec4>>(&value);
  int parts = parts_of(input.type);
  for (int i = 0; i < std::max(input.count, 1); ++i) {
    std::array<double, 16> numbers = numbers_of(value);
    // A list that is too short is filled up with zeros, and one that is too long is cut. A single
    // value given to an array is repeated in every element.
    if (list) numbers = numbers_of(std::size_t(i) < list->size() ? (*list)[i] : Vec4(0.0));
    // Only the first three parts are converted; alpha is no light.
    if (input.color)
      for (int k = 0; k < 3; ++k) numbers[k] = linear_light(numbers[k]);
    for (int k = 0; k < parts; ++k) {
      std::uint8_t* place = block + input.place + 16 * i + 4 * k;
      input.type == Type::WHOLE ? put<std::int32_t>(place, numbers[k]) : put<float>(place, numbers[k]);
    }
  }
}

// Sizes come first, since set() writes into all three lists. Setting each fallback leaves the
// block complete before a material changes anything.
EffectValues::EffectValues(const Effect& effect)
    : values_(effect.inputs().size()), block_(effect.block_size()), textures_(effect.texture_count()) {
  for (std::size_t i = 0; i < values_.size(); ++i) set(effect, int(i), effect.inputs()[i].fallback);
}

// `index` must be one that the effect has; find() gives −1 for unknown names, which is not checked
// here.
void EffectValues::set(const Effect& effect, int index, EffectValue value) {
  values_[index] = std::move(value);
  const Effect::Input& input = effect.inputs()[index];
  if (input.type == Type::TEXTURE) {
    // A value of another kind clears the texture instead of keeping the old one.
    auto* texture = std::get_if<TextureRef>(&values_[index]);
    textures_[input.place] = texture ? *texture : nullptr;
  } else {
    effect.write(index, values_[index], block_.data());
  }
}

}  // namespace tess
