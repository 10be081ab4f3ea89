// The kinds of add-on plates.

#include <algorithm>

#include "engine/core/json.hpp"
#include "engine/core/log.hpp"
#include "vehicle/armor/external_armor.hpp"
#include "vehicle/design/hull.hpp"
#include "vehicle/design/plate.hpp"

namespace tess::External {

// clang-format off
const std::array<Profile, 15> PROFILES{{
    {"传统钢制裙甲", "二战", "独立钢板，带挂座和下沿折边。", {0.83, 0.64}, 12, false, false, 0.78, 1.0},
    {"金属网状裙甲", "二战", "双向交织金属网，网眼可以穿过。", {0.93, 0.67}, 21, true, false, 0.55, 0.39},
    {"长条覆盖式裙甲", "二战至早期冷战", "长钢板，端部收高，带连续加强筋。", {1.85, 0.73}, 16, false, false, 0.88, 1.0},
    {"橡胶柔性裙甲", "冷战", "金属压条固定的柔性裙片，重量较低。", {1.06, 0.69}, 24, false, true, 0.53, 0.17},
    {"冷战分段式金属裙甲", "冷战", "冲压加强板和紧固法兰，可逐段更换。", {0.87, 0.7}, 18, false, false, 0.94, 1.0},
    {"横条式格栅装甲", "冷战风格", "横向格条和纵向支撑，适合局部外围安装。", {1.07, 0.65}, 32, true, false, 0.65, 0.51},
    {"方格笼式装甲", "冷战风格", "纵横双层空格与加深边框，可装在车体或炮塔。", {1.0, 0.71}, 39, true, false, 0.73, 0.57},
    {"全长整体式侧裙甲", "整体式", "连续钢制侧裙带顶盖和前后挡板，下方留出履带运动空间。", {5.8, 1.08}, 12, false, false, 0.86, 1.0},
    {"橡胶风格全长侧裙", "整体式", "金属压条固定橡胶包覆件，包住履带上部和前后绕轮处。", {5.8, 1.12}, 24, false, true, 0.57, 0.17},
    {"苏制传统分段式", "全长侧裙", "两端折面与连续侧面，外侧有搭接样式的加强筋。", {1.0, 0.7}, 18, false, false, 0.84, 1.0},
    {"T-80U 风格", "全长侧裙", "前后折面较深，侧面保留提手样式。", {1.0, 0.78}, 24, false, false, 0.86, 1.0},
    {"T-72B3M 风格", "全长侧裙", "较短的尾部折面与盒式挂座外观。", {1.0, 0.79}, 28, false, false, 0.91, 1.0},
    {"T-90A 风格", "全长侧裙", "宽前折面与中段横向压筋。", {1.0, 0.75}, 25, false, false, 0.88, 1.0},
    {"T-90M 现代化长侧裙", "全长侧裙", "较深的连续侧护面、密集挂座与短折角。", {1.0, 0.88}, 32, false, false, 0.96, 1.0},
    {"自由自定义侧裙", "全长侧裙", "平直中段与简洁挂座，适合调整各区域的轮廓。", {1.0, 0.74}, 20, false, false, 0.86, 1.0},
}};
// clang-format on

namespace {

using Assets = std::array<Authored, PROFILES.size()>;

// The entries of `details` and `sections` are read by position, not by name, so their order in the
// JSON matters. In a detail, slot 2 is a text and only the exact word "rubber" sets the flag; a
// section holds an outline followed by two numbers.
Authored read_asset(const Dict& record) {
  Authored asset{.file = record.text("file"), .outline = Hull::decoded(record.array("outline"))};
  for (const Value& value : record.array("details")) {
    const Array detail = value.array();
    asset.details.push_back({detail.real(0), detail[1].vec3(), detail.text(2) == "rubber", detail[3].vec3()});
  }
  for (const Value& value : record.array("sections")) {
    const Array section = value.array();
    asset.sections.push_back({Hull::decoded(section.array(0)), section.real(1), section.real(2)});
  }
  return asset;
}

// Records are matched to PROFILES by position alone: record 3 describes the plate at index 3,
// whatever its name. A differing count is reported, yet every slot of the table is still filled in
// turn.
Assets read_assets() {
  const Loaded<Value> file = Json::load(Files::data(std::string(DIRECTORY) + "profiles.json"));
  const Array records = file.content.array();
  Assets assets;
  bool complete = records.size() == assets.size();
  for (size_t i = 0; i < assets.size(); ++i) {
    assets[i] = read_asset(records.dict(i));
    // An outline that gives no triangles has no area to build a plate from, so such a record falls
    // through to the preset.
    if (!triangulate(assets[i].outline).empty()) continue;
    // The file name is kept, so the model and card paths still follow the record, while its
    // details and sections are dropped along with the outline they belonged to.
    assets[i] = {.file = assets[i].file, .outline = Plate::preset_outline(0)};
    complete = false;
  }
  if (!complete) Log::error("the add-on plates' profiles.json is missing or incomplete");
  return assets;
}

}  // namespace

const Authored& asset(int kind) {
  // Read at the first call and kept until the program ends, so the returned references stay good.
  // `kind` indexes the array directly and must lie in 0 … 14.
  static const Assets ASSETS = read_assets();
  return ASSETS[kind];
}

// The folder and the ending are added here and in card_file, so `file` in the JSON is a bare name
// shared by the model and its card.
std::string model_file(int kind) {
  return std::string(DIRECTORY) + asset(kind).file + ".glb";
}

std::string card_file(int kind) {
  return std::string(DIRECTORY) + "cards/" + asset(kind).file + ".png";
}

}  // namespace tess::External
