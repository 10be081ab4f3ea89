/*
 * Reads the catalogue of liveries and keeps, resolves and checks a design's choice among them. The
 * catalogue loads on the first call of presets(), and find() searches that one list for title()
 * and for the checks. A design stores one livery for the whole vehicle plus optional ones for
 * single hosts, which selection() resolves.
 */
#include "vehicle/design/livery_catalog.hpp"

#include <algorithm>

#include "engine/core/json.hpp"
#include "engine/core/log.hpp"
#include "vehicle/design/checks.hpp"
#include "vehicle/design/record.hpp"

namespace tess::LiveryCatalog {

namespace {

Preset read_preset(const std::string& id, const Dict& record) {
  Preset preset{.id = id,
                .name = record.text("name"),
                .description = record.text("description"),
                .series = record.text("series"),
                .era = int(record["era"].whole(0, 0, std::ssize(ERAS) - 1)),
                .use = record.text("use"),
                .pattern = record.text("pattern", "solid"),
                .meters = record["meters"].real(1, 0.01, 100)};
  for (const Value& color : record.array("colors")) preset.colors.push_back(color.color());
  // A preset holds at least one colour, so its first can be read without a test.
  if (preset.colors.empty()) preset.colors.emplace_back();
  return preset;
}

std::vector<Preset> read_catalog() {
  const Loaded<Value> file = Json::load(Files::data(std::string(PATH) + "catalog.json"));
  if (!file) Log::error("the livery catalogue cannot be read");
  std::vector<Preset> presets;
  for (const auto& [id, record] : file.content.dict().dict("presets"))
    if (record.is_dict()) presets.push_back(read_preset(id.written(), record.dict()));
  return presets;
}

bool known(const Value& id) {
  return id.is_text() && (id.text() == CLASSIC || find(id.text()));
}

bool has_host(const Dict& design, const std::string& host) {
  return host == "0" || std::ranges::any_of(design.array("turrets"), [&](const Value& turret) {
           return std::to_string(id_of(turret.dict())) == host;
         });
}

}  // namespace

const std::vector<Preset>& presets() {
  // Filled once, on first use, and const after that, so pointers from find() stay valid while the
  // program runs.
  static const std::vector<Preset> PRESETS = read_catalog();
  return PRESETS;
}

const Preset* find(std::string_view id) {
  const auto found = std::ranges::find(presets(), id, &Preset::id);
  return found == presets().end() ? nullptr : &*found;
}

Dict config(const Dict& design) {
  return design.dict(FIELD);
}

std::string selection(const Dict& configured, int host) {
  const Dict hosts = configured.dict("hosts");
  // A host's own entry wins, even when it names CLASSIC; a host without one shows `id`.
  const Value* own = hosts.find(std::to_string(host));
  return own ? own->text() : configured.text("id");
}

std::string title(std::string_view id) {
  const Preset* preset = find(id);
  return preset ? preset->name : "经典涂装";
}

std::string thumbnail(std::string_view id) {
  return std::string(PATH) + "thumbnails/" + std::string(id) + ".png";
}

void set_config(Dict design, const Dict& configured) {
  // The plain choice is stored as a missing field, which validate() accepts at once.
  if (configured.text("id") == CLASSIC && configured.dict("hosts").empty())
    design.remove(FIELD);
  else
    design.set(FIELD, configured.copy());
}

bool validate(Dict design) {
  if (!design.has(FIELD)) return true;
  if (!design[FIELD].is_dict()) return false;
  Dict livery = config(design);
  const Value wear = livery.has("wear") ? livery["wear"] : Value(1);
  if (!known(livery["id"]) || !whole_within(wear, 0, WEAR.size() - 1)) return false;

  if (livery.has("hosts")) {
    const Dict hosts = livery.dict("hosts");
    // One entry for each turret and one for host "0", which needs no turret: two turrets allow
    // three entries.
    if (!livery["hosts"].is_dict() || hosts.size() > design.array("turrets").size() + 1) return false;
    for (const auto& [host, id] : hosts)
      if (!known(id) || !has_host(design, host.text())) return false;
  }
  // Stored last, so a design that is refused keeps its `wear` as it was.
  livery.set("wear", wear.whole());
  return true;
}

}  // namespace tess::LiveryCatalog
