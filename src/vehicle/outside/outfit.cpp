/*
 * Gives a fitted part its name, its numbered label and its workshop page by looking at the list it
 * comes from and the keys it carries. A part from none of the other three lists is treated as
 * armour, where "era" is tried before "external" and "composite", and plain added armour is what
 * remains. The subject's own module supplies the text where it has one. A separate helper folds a
 * list of names into short lines with counts.
 */
#include "vehicle/outside/outfit.hpp"

#include <algorithm>
#include <set>

#include "engine/core/text.hpp"
#include "vehicle/outside/addons.hpp"
#include "vehicle/outside/composite.hpp"
#include "vehicle/outside/era.hpp"
#include "vehicle/outside/external.hpp"
#include "vehicle/outside/sights.hpp"
#include "vehicle/weapons/hatch.hpp"
#include "vehicle/weapons/observation.hpp"

namespace tess::Outfit {

namespace {

std::string_view accessory_page(const Dict& part) {
  const std::string kind = part.text("type");
  // Smoke is told by its key and wins over whatever the type says; the remaining tests go by type,
  // with the general page last.
  if (part.has("smoke")) return "smoke";
  if (Addons::is_exhaust(kind)) return "exhaust";
  if (kind.ends_with("_rangefinder")) return "rangefinders";
  static constexpr PerKind<Sights::Mode, std::string_view> SIGHTS(
      {"sight_optics", "sight_night", "sight_thermal"});
  if (Sights::contains(kind)) return SIGHTS[Sights::mode(kind)];
  return "accessories";
}

}  // namespace

std::string name(std::string_view list, const Dict& part) {
  if (list == "hatches") return std::string(Hatch::name_of(part));
  if (list == "optics")
    return std::string(Observation::DEVICES[part["type"].whole(0, 0, Observation::DEVICES.size() - 1)].name);
  if (list == "accessories") {
    const AccessoryKind* kind = Addons::spec(part.text("type"));
    // A type without a spec shows its raw id instead of a name.
    return kind ? std::string(kind->name) : part.text("type");
  }
  if (part.has("era")) return std::string(ERA::MODELS[part.whole("era")].name);
  if (part.has("external")) return External::label(part);
  return part.has("composite") ? "复合装甲" : "附加装甲";
}

std::string label(std::string_view list, const Dict& part, int index) {
  // These two make their own labels and ignore index. All other parts are numbered from one, so
  // index 0 reads "#1".
  if (part.has("era")) return ERA::label(part);
  if (part.has("composite")) return Composite::label(part);
  return Text::format("%s #%d", name(list, part), index + 1);
}

std::string_view page(std::string_view list, const Dict& part) {
  if (list == "accessories") return accessory_page(part);
  if (list == "hatches") return Hatch::cupola(part) ? "cupolas" : "hatches";
  if (list == "optics") return "optics";
  if (part.has("era")) return ERA::PAGE;
  if (part.has("external")) return External::page(part);
  return part.has("composite") ? Composite::page(part) : "add_armor";
}

// Names keep the order in which they first appear, and repeats are folded into a count: A, B, A
// gives "A ×2、B". An empty list gives an empty text.
std::string listed(const std::vector<std::string>& names) {
  constexpr std::size_t A_LINE = 4;
  std::string text;
  std::set<std::string> known;
  for (const std::string& name : names) {
    if (!known.insert(name).second) continue;
    // The set already holds this name, so its size less one is the number written before it. The
    // fifth name finds 4 and starts a new line, as does the ninth with 8.
    if (!text.empty()) text += (known.size() - 1) % A_LINE == 0 ? "、\n" : "、";
    const auto count = std::ranges::count(names, name);
    text += count > 1 ? Text::format("%s ×%d", name, count) : name;
  }
  return text;
}

}  // namespace tess::Outfit
