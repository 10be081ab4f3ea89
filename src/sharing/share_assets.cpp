/*
 * Lists the catalogue ids a design refers to, grouped by kind, and checks such a list against what
 * this game has. `of` walks the design and fills a Manifest. `missing` runs `of` again on the
 * received design, so a declared list can add ids to look up but cannot hide one that the design
 * uses. Both sides meet in the kind strings, which `known` maps to a catalogue, so a new kind has
 * to be added in `of` and in `known`.
 */
#include "sharing/share_assets.hpp"

#include <algorithm>
#include <vector>

#include "engine/core/files.hpp"
#include "engine/core/text.hpp"
#include "sharing/share_blueprint.hpp"
#include "vehicle/crew/crew_languages.hpp"
#include "vehicle/design/livery_catalog.hpp"
#include "vehicle/design/module_kind.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/design/track_wheel_catalog.hpp"
#include "vehicle/interior/interior_layout.hpp"
#include "vehicle/outside/addon_catalog.hpp"
#include "vehicle/outside/era.hpp"

namespace tess::ShareAssets {

namespace {

constexpr std::size_t LONGEST_ID = 72, MOST_NAMED = 4;

// Ids written after open() go to the kind opened last. kind_ refers to the dictionary that
// make_dict() placed in all_, which is how they turn up in all(). Repeated ids fall together,
// since each is a key.
class Manifest {
 public:
  void open(std::string_view kind) { kind_ = all_.make_dict(kind); }
  void add(const Value& id) {
    if (id.is_text() && !id.text().empty()) kind_.set(id.text(), true);
  }
  void add_each(const Dict& owner, std::string_view list, std::string_view field) {
    for (const Value& record : owner.array(list)) add(record.dict()[field]);
  }
  const Dict& all() const { return all_; }

 private:
  Dict all_, kind_;
};

void add_wheels(Manifest& manifest, const Array& sides) {
  for (const Value& side : sides)
    for (const Value& wheel : side.array()) manifest.add(wheel.dict()["model"]);
}

bool has_model(const ERA::Model& model) {
  return !model.model.empty() && Files::has_data(model.model);
}

// The last return serves reactive armour without naming its kind, so a new kind without a branch
// of its own would be looked up among armour models.
bool known(std::string_view kind, std::string_view id) {
  if (kind == "livery") return LiveryCatalog::find(id);
  if (kind == "wheel") return TrackWheelCatalog::find(id);
  if (kind == "accessory") return Addons::spec(id);
  if (kind == "module") return module_kind(id) != ModuleKind::UNKNOWN;
  if (kind == "bulkhead")
    return std::ranges::count(InteriorLayout::BOARD_KINDS, id, &InteriorLayout::BoardKind::id) > 0;
  if (kind == "liner") return std::ranges::count(InteriorLayout::LINER_IDS, id) > 0;
  if (kind == "crew_voice") return CrewLanguages::supported(id);
  return ERA::chevron_known(id) || std::ranges::any_of(ERA::MODELS, [&](const ERA::Model& model) {
           return model.asset_id == id && has_model(model);
         });
}

}  // namespace

Dict of(const Dict& design) {
  Manifest manifest;
  const Dict livery = LiveryCatalog::config(design), interior = design.dict(InteriorLayout::FIELD);
  manifest.open("livery");
  manifest.add(livery["id"]);
  for (const auto& [host, id] : livery.dict("hosts")) manifest.add(id);
  manifest.open("wheel");
  add_wheels(manifest, design.array("wheels"));
  add_wheels(manifest, design.dict("running").array("end_wheels"));
  manifest.add_each(design, "accessories", "decor_wheel");
  manifest.open("accessory");
  manifest.add_each(design, "accessories", "type");
  manifest.open("module");
  manifest.add_each(design, "modules", "type");
  manifest.open("bulkhead");
  manifest.add_each(interior, InteriorLayout::BOARDS, "kind");
  manifest.open("liner");
  manifest.add_each(interior, InteriorLayout::LINERS, "kind");
  manifest.open("crew_voice");
  manifest.add(design["crew_language"]);

  // Older games know nothing of these; a file without any stays readable for them.
  Manifest reactive;
  reactive.open("reactive_asset");
  for (const Value& value : design.array("armor")) {
    const Dict part = value.dict();
    reactive.add(part["era_asset"]);
    // Without a whole number this is -1, which becomes the largest size_t, so the one comparison
    // below rejects negative and too large indices alike.
    const auto model = std::size_t(part["era"].whole(-1));
    if (model < ERA::MODELS.size() && has_model(ERA::MODELS[model]))
      reactive.add(ERA::MODELS[model].asset_id);
  }
  Dict all = manifest.all();
  // The kind is added only when it has entries, because missing() refuses a declared kind that its
  // own of() does not produce, even an empty one.
  if (!reactive.all().dict("reactive_asset").empty()) all.merge(reactive.all());
  return all;
}

std::string missing(const Dict& design, const Value& declared) {
  if (!declared.is_dict()) return "蓝图缺少资产清单。";
  const Dict needed = of(design), stated = declared.dict();
  std::vector<std::string> lacking;

  const auto look_up = [&](std::string_view kind, const std::string& id) {
    // Once four entries are noted, further ids are not even looked up, which keeps the message
    // short.
    if (lacking.size() == MOST_NAMED) return;
    // An overlong id is not repeated to the player; a fixed text takes its place.
    if (Text::length(id) > LONGEST_ID)
      lacking.push_back("无效编号");
    else if (!known(kind, id))
      lacking.push_back(id);
  };

  for (const auto& [kind, value] : needed) {
    const Value& more = stated[kind];
    if (stated.has(kind) && !more.is_dict()) return "蓝图资产清单无效。";
    const Dict ids = value.dict();
    for (const auto& [id, named] : ids) look_up(kind.text(), id.text());
    // Ids of the design were looked up just above; skipping them here keeps one id from being
    // named twice.
    for (const auto& [id, named] : more.dict())
      if (!ids.has(id)) look_up(kind.text(), id.text());
  }
  if (!lacking.empty()) return "当前游戏缺少所需资产 · " + Text::join(lacking, ", ");
  // This comes after the report on single ids, so lacking assets are named before an unsupported
  // kind. The kind's text comes from the file and is therefore cleaned and cut.
  for (const auto& [kind, ids] : stated)
    if (!needed.has(kind))
      return "当前游戏不支持蓝图中的资产类别 · " + ShareBlueprint::clean(kind.text(), 32);
  return {};
}

}  // namespace tess::ShareAssets
