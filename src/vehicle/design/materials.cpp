/*
 * Builds, resizes, checks and stores layered armour schemes. Changes are made on a copy of the
 * scheme: scaled() and change_layer() work out what thickness is left for the layers and let
 * distribute() share it out, and an empty Dict reports that it cannot be done. valid() is the
 * common rule for changed layers and for what library() offers. The library file is read anew on
 * each call, and save() rewrites it whole.
 */
#include "vehicle/design/materials.hpp"

#include <algorithm>

#include "engine/core/json.hpp"
#include "engine/core/text.hpp"
#include "vehicle/design/record.hpp"

namespace tess::Materials {

// clang-format off
const std::array<Material, 8> TYPES = std::to_array<Material>({
    {"rolled",   "轧制钢",       "929681", 7850, {1.0, 1.0, 1.0},    1.0,  "early",     "metal"},
    {"hard",     "高硬度钢",     "718897", 7910, {1.14, 0.96, 1.05}, 0.91, "early",     "metal"},
    {"cast",     "铸造钢",       "827f6b", 7700, {0.91, 0.93, 0.95}, 1.08, "early",     "metal"},
    {"ceramic",  "陶瓷材料",     "c8aa79", 3600, {0.79, 1.18, 0.61}, 0.63, "composite", "ceramic"},
    {"fiber",    "纤维复合材料", "8ba18a", 1960, {0.32, 0.67, 0.73}, 0.86, "composite", "fiber"},
    {"aluminum", "铝合金",       "acb8c0", 2750, {0.34, 0.42, 0.49}, 0.85, "early",     "metal"},
    {"elastic",  "弹性材料",     "706872", 1180, {0.11, 0.25, 0.44}, 0.78, "composite", "elastic"},
    {"air",      "空气间隔",     "344c58", 0,    {0, 0, 0},          0,    "early",     "space"},
});
// clang-format on

const Material* find(std::string_view key) {
  const auto type = std::ranges::find(TYPES, key, &Material::key);
  return type == TYPES.end() ? nullptr : &*type;
}

namespace {

Dict layer(std::string_view material, double mm) {
  return {{"material", material}, {"mm", mm}};
}

double layers_mm(const Dict& scheme) {
  double sum = 0;
  for (const Dict& layer : records(scheme, "layers")) sum += layer.real("mm");
  return sum;
}

}  // namespace

std::vector<Dict> presets() {
  const auto scheme = [](const char* name, double shell, const Array& layers) {
    return Dict{{"name", name}, {"shell", shell}, {"layers", layers}};
  };
  return {
      scheme("基础复合", 6, {layer("rolled", 28), layer("fiber", 23)}),
      scheme("均衡复合", 8,
             {layer("hard", 16), layer("ceramic", 36), layer("elastic", 9), layer("fiber", 17)}),
      scheme("轻量化复合", 4, {layer("aluminum", 19), layer("ceramic", 24), layer("fiber", 23)}),
      scheme("单层附加钢板", 0, {layer("rolled", 24)}),
  };
}

double thickness(const Dict& scheme) {
  // The shell counts twice, outside and inside: the first preset has 2 * 6 + 28 + 23 = 63 mm.
  return 2 * scheme.real("shell") + layers_mm(scheme);
}

std::vector<Layer> stack(const Dict& scheme) {
  // The skins are always of the first entry of TYPES, so that entry has to stay the rolled steel.
  // With no shell, neither skin is listed.
  const Layer skin{.material = &TYPES[0], .mm = scheme.real("shell"), .shell = true};
  std::vector<Layer> layers;
  if (skin.mm > 0) layers.push_back(skin);
  for (const Dict& layer : records(scheme, "layers"))
    layers.push_back({.material = find(layer.text("material")), .mm = layer.real("mm")});
  if (skin.mm > 0) layers.push_back(skin);
  return layers;
}

// ---- Changing thicknesses

namespace {

constexpr double ROUNDING = 0.0001;  // mm

// Shares a thickness out over layers in proportion to what they have, but at least the
// thinnest that is made. False when there is too little of it.
bool distribute(std::span<const Dict> layers, double budget) {
  // No layers can only take up nothing. This is what change_layer() meets when it holds the size
  // of a scheme with a single layer.
  if (layers.empty()) return std::abs(budget) < ROUNDING;
  const double least = MIN_MM * double(layers.size());
  if (budget + ROUNDING < least) return false;

  double total = 0, thinnest = INF;
  for (const Dict& layer : layers) {
    total += layer.real("mm");
    thinnest = std::min(thinnest, layer.real("mm"));
  }
  // Plain proportion is used while it leaves the thinnest layer at MIN_MM or more: 10 and 30 mm
  // given 20 become 5 and 15. Given 6, the thinnest would get 1.5, so each layer first gets 2 and
  // the remaining 2 mm are shared 1 to 3, which makes 2.5 and 3.5.
  const bool proportional = thinnest * budget / total >= MIN_MM;
  for (Dict layer : layers) {
    const double share = layer.real("mm") / total;
    layer.set("mm", proportional ? budget * share : MIN_MM + (budget - least) * share);
  }
  return true;
}

std::vector<Dict> layers_of(const Dict& scheme) {
  std::vector<Dict> layers;
  for (const Dict& layer : records(scheme, "layers")) layers.push_back(layer);
  return layers;
}

}  // namespace

Dict scaled(const Dict& scheme, double mm) {
  Dict copy = scheme.copy();
  const std::vector<Dict> layers = layers_of(copy);
  double shell = scheme.real("shell");
  if (shell > 0) {
    // The most that each skin may take while every layer can still have MIN_MM. Below MIN_MM for a
    // skin the size is impossible: with a shell and two layers that is anything under 8 mm. The
    // test also keeps the clamp's lower bound from passing its upper one.
    const double room = (mm - MIN_MM * double(layers.size())) / 2;
    if (room < MIN_MM) return {};
    // The shell scales with the whole, within its limits. The first preset brought from 63 to 31.5
    // mm gets skins of 3, and its layers share 25.5 as 14 and 11.5.
    shell = clamp(shell * mm / thickness(scheme), MIN_MM, std::min(MAX_SHELL_MM, room));
  }
  copy.set("shell", shell);
  return distribute(layers, mm - 2 * shell) ? copy : Dict{};
}

Dict change_layer(const Dict& scheme, int index, double mm, bool keep_size) {
  // The entries of `layers` refer to the records inside this copy, so setting them changes the
  // copy and not the caller's scheme. `index` is not checked and must be that of an existing
  // layer.
  const Dict copy = scheme.copy();
  std::vector<Dict> layers = layers_of(copy);
  layers[index].set("mm", mm);
  if (keep_size) {
    // Takes the changed layer out of the list to share over, not out of the scheme. The others
    // then make up the difference: with 28 and 23 mm, setting the first to 30 leaves 21 for the
    // second.
    layers.erase(layers.begin() + index);
    if (!distribute(layers, layers_mm(scheme) - mm)) return {};
  }
  return valid(copy) ? copy : Dict{};
}

bool valid(const Value& value) {
  constexpr double TOTAL_ROUNDING = 0.001;  // mm
  if (!value.is_dict()) return false;
  const Dict scheme = value.dict();
  const Value &name = scheme["name"], &shell = scheme["shell"], &layers = scheme["layers"];
  if (!name.is_text() || Text::length(name.text()) > MAX_NAME) return false;
  if (!layers.is_array() || layers.array().empty() || layers.array().size() > MAX_LAYERS) return false;
  if (!shell.is_number() || shell.real() < 0 || shell.real() > MAX_SHELL_MM) return false;
  // A shell is either absent, at 0, or at least MIN_MM thick.
  if (shell.real() > 0 && shell.real() < MIN_MM) return false;

  // A scheme needs something solid: air alone passes only inside a shell.
  bool solid = shell.real() > 0;
  for (const Value& entry : layers.array()) {
    if (!entry.is_dict()) return false;
    const Dict layer = entry.dict();
    const Material* material = find(layer.text("material"));
    // The tolerance lets through a layer that distribute() left a hair under MIN_MM.
    if (!material || layer.real("mm") < MIN_MM - ROUNDING) return false;
    solid |= material->density > 0;
  }
  return solid && thickness(scheme) <= MAX_MM + TOTAL_ROUNDING;
}

// ---- The library

namespace {

std::string library_path() {
  return Files::user("armor_schemes.json");
}

// All that is stored, also what only a later version of the game can build.
Array stored() {
  const Loaded<Value> file = Json::load(library_path());
  // Json that is no array yields no schemes here, and save() would write over it, so the file is
  // handed over for keeping first.
  if (file && !file.content.is_array()) Files::keep_before_writing(library_path());
  return file.content.array();
}

}  // namespace

std::vector<Dict> library() {
  std::vector<Dict> schemes;
  for (const Value& scheme : stored())
    if (valid(scheme)) schemes.push_back(scheme.dict());
  return schemes;
}

FileError save(const Dict& scheme, std::string_view caption) {
  const std::string name(Text::first(Text::trim(caption), MAX_NAME));
  if (name.empty()) return FileError::INVALID;
  // Held until the function returns, so that the reading and the writing below count as one turn.
  const std::shared_ptr<const void> alone = Files::turn(Files::user());
  Array schemes;
  // Goes through stored() and not library(), so entries that valid() refuses survive the
  // rewriting.
  for (const Value& known : stored())
    if (!known.dict().is("name", name)) schemes.push(known);
  // The name is set on a copy, which leaves the caller's scheme with its own.
  Dict copy = scheme.copy();
  copy.set("name", name);
  schemes.push(copy);
  return Json::save(library_path(), schemes);
}

}  // namespace tess::Materials
