/*
 * Turns the chosen tier, the custom profile and safe mode into a level for each graphics option,
 * and decides which renderer to use. level() gives the value in effect; it falls back on preset(),
 * which picks the table for the platform. profile_from() makes a complete profile out of stored
 * settings, whatever is missing in them.
 */
#include "settings/graphics.hpp"

#include <algorithm>

#include "engine/core/math.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/render/gpu.hpp"

namespace tess::Graphics {

namespace {

// A tier's place among the presets; the custom one falls back on the middle.
constexpr PerKind<Tier, int> PRESET_COLUMN({0, 1, 2, 3, 2, 4});

// Indexed by the level of PARTICLES, so it needs a share for each level that option can have.
constexpr double PARTICLE_SHARE[] = {0.22, 0.46, 0.76, 1.0, 1.24};

}  // namespace

// In the order of Tier, where custom stands before the highest preset. A list for display passes
// its own order to tier_names().
constexpr PerKind<Tier, const char*> NAMES({"超低", "低", "中", "高", "自定义", "超高"});

constexpr PerKind<Tier, const char*> DESCRIPTIONS({
    "以运行游戏为目标。采用最低 3D 分辨率，关闭阴影和主要天气装饰，保留必要的战斗反馈。",
    "帧率优先。降低 3D 分辨率，缩短植被和阴影距离，减少粒子。",
    "平衡画面与帧率。保留常规环境细节、阴影和战斗特效。",
    "画面优先。提高渲染分辨率、抗锯齿、阴影和远景细节。",
    "自由调整各项画质。可从任一预设载入，再逐项修改。",
    "追求最佳画面。启用超采样、更清晰的阴影和更远的模型细节，显著增加渲染开销。",
});

Dict Profile::record() const {
  Dict record;
  // A negative level means not set and is left out.
  for (int i = 0; i < OPTION_COUNT; ++i)
    if (levels[i] >= 0) record.set(OPTIONS[i].key, levels[i]);
  return record;
}

Choice current() {
  return {tier, tier == CUSTOM ? custom : Profile()};
}

// Safe mode overrides everything, the custom profile included. A custom option that is not set
// takes the medium preset.
int level(Option option) {
  if (safe_mode) return preset(option, ULTRA_LOW);
  if (tier != CUSTOM) return preset(option, tier);
  return custom.levels[option] >= 0 ? custom.levels[option] : preset(option, MEDIUM);
}

int preset(Option option, Tier of) {
  const OptionInfo& info = OPTIONS[option];
  // Tier values are not column numbers: the custom tier reads column 2, the highest tier column 4.
  return (RunFacts::has("android") ? info.android : info.presets)[PRESET_COLUMN[of]];
}

int most(Option option) {
  return int(OPTIONS[option].names.size()) - 1;
}

std::vector<std::string> tier_names(std::span<const Tier> order) {
  std::vector<std::string> names;
  for (const Tier each : order) names.push_back(NAMES[each]);
  return names;
}

Profile profile_from(const Value& stored, Tier base) {
  const Dict values = stored.dict();
  Profile profile;
  for (int i = 0; i < OPTION_COUNT; ++i) {
    const Value& value = values[OPTIONS[i].key];
    const auto option = Option(i);
    // Only whole numbers are taken, and clamped: 9 for an option with three names becomes 2.
    // Anything else, a missing key included, takes the base tier's preset.
    profile.levels[i] = value.kind() == Kind::WHOLE
                            ? int(std::clamp<std::int64_t>(value.whole(), 0, most(option)))
                            : preset(option, base);
  }
  return profile;
}

int particle_count(double count) {
  // At least one particle remains: 1 at level 0 gives 0.22, which rounds to 0 and is raised to 1.
  // A count of 10 there gives 2.
  return std::max(1, int(round_half_up(count * PARTICLE_SHARE[level(PARTICLES)])));
}

// The command line comes first and is returned unchecked, then the stored preference; without
// either, the platform decides.
std::string renderer() {
  if (const std::optional<std::string> wanted = RunFacts::argument_value("--renderer")) return *wanted;
  if (preferred_renderer == 2) return "compatibility";
  return preferred_renderer == 1 || RunFacts::has("mobile") ? "mobile" : "desktop";
}

bool smooths_picture() {
  return renderer() == "mobile" || Gpu::facts().software;
}

std::vector<std::string> antialiasing_names() {
  // Where the picture is smoothed, these names replace those of the MSAA levels, so the same index
  // means another method.
  if (smooths_picture()) return {"关闭", "FXAA", "SMAA"};
  const std::span<const char* const> names = OPTIONS[MSAA].names;
  return {names.begin(), names.end()};
}

}  // namespace tess::Graphics
