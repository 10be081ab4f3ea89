/*
 * Collects what is known about the device and the graphics in use and words it as a short summary
 * and a long diagnostics text. Where the plugin exists, read_device() has to run first, because it
 * fills the two records that both texts draw on. Values pass through known() and shown(), so a gap
 * in the records becomes a fixed placeholder. report() begins with summary(), and prepare_report()
 * writes the result to a file.
 */
#include "settings/compatibility.hpp"

#include "engine/core/files.hpp"
#include "engine/core/json.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/core/text.hpp"
#include "engine/system/device.hpp"
#include "engine/system/main_loop.hpp"
#include "engine/system/window.hpp"
#include "settings/device_capabilities.hpp"
#include "settings/graphics.hpp"

namespace tess::Compatibility {

namespace {

constexpr const char* UNKNOWN = "未取得";
constexpr const char* DOT = " · ";

// Declared ahead because known() and shown() call each other for the parts of an array.
std::string shown(const Value& value);

// An empty result means unknown, which is what a kind without a branch here yields. False is still
// an answer and gets its own word. Parts of an array go through shown(), so an unknown part leaves
// a placeholder instead of vanishing.
std::string known(const Value& value) {
  std::string text;
  if (value.is_text()) text = value.text();
  if (value.kind() == Kind::BOOL) text = value.flag() ? "是" : "否";
  if (value.is_number())
    text = value.is_whole() ? std::to_string(value.whole()) : Text::format("%s", value.real());
  if (value.is_array()) {
    std::vector<std::string> parts;
    for (const Value& part : value.array()) parts.push_back(shown(part));
    text = Text::join(parts, DOT);
  }
  return text;
}

std::string shown(const Value& value) {
  const std::string text = known(value);
  return text.empty() ? UNKNOWN : text;
}

// The order of the list is the order of preference: the first value with a text wins.
std::string first_known(std::initializer_list<Value> values) {
  for (const Value& value : values)
    if (const std::string text = known(value); !text.empty()) return text;
  return UNKNOWN;
}

std::string texture_formats() {
  std::vector<std::string> names;
  // This entry is recorded only once the GPU is ready. Without it each flag reads as false, so
  // "not recorded" and "none supported" both end as unknown.
  const Dict formats = render_info.dict("texture_formats");
  for (const auto& [key, name] : {std::pair{"etc2", "ETC2"}, {"astc", "ASTC"}, {"s3tc", "S3TC"}})
    if (formats.flag(key)) names.push_back(name);
  return names.empty() ? UNKNOWN : Text::join(names, ", ");
}

std::string levels() {
  std::vector<std::string> entries;
  for (int i = 0; i < Graphics::OPTION_COUNT; ++i)
    entries.push_back(Text::format("%s %d", Graphics::OPTIONS[i].key, Graphics::level(Graphics::Option(i))));
  return Text::join(entries, DOT);
}

Dict described_by(TessmarkStability& native) {
  const std::optional<Value> answer = Json::parse(native.device_capabilities());
  // An answer that does not parse counts as an empty description, on which report() falls back to
  // the one from the start.
  return answer ? answer->dict() : Dict();
}

}  // namespace

TessmarkStability* bridge() {
  return plugin<TessmarkStability>();
}

void read_device(TessmarkStability& native) {
  device = described_by(native);
  // Has to come before the capture, whose Android part looks here for the Vulkan version.
  DeviceCapabilities::android_startup = device;
  // Without a window the viewport is passed on as a default Vec2.
  render_info = DeviceCapabilities().capture(Window::current() ? Window::current()->size() : Vec2{});
}

// The system's own `low_ram` flag decides alone. Otherwise the total must be known and below 4500
// MiB, and memory must be short as well: 4096 total with 1000 available counts, 6000 with 500 does
// not. An available amount of 0 is taken as unknown, not as short.
bool low_memory_start(const Dict& capabilities) {
  if (capabilities.flag("low_ram")) return true;
  const double total = capabilities.real("total_mib"), available = capabilities.real("avail_mib");
  return total > 0 && total < 4500 &&
         (capabilities.flag("low_memory") || (available > 0 && available < 1100));
}

std::string actual_renderer() {
  const std::string method = Graphics::renderer();
  // Only two names are respelled; others, such as "desktop", pass through as they are.
  const std::string name = method == "mobile"          ? "Mobile"
                           : method == "compatibility" ? "Compatibility"
                                                       : method;
  return name + DOT + Graphics::DRIVER;
}

std::string summary() {
  TessmarkStability* native = bridge();
  std::vector<std::string> lines{"Tessmark " + RunFacts::version()};
  if (native) lines[0] += Text::format(" (%d)", native->build_number());
  // The plugin's description is preferred; general system facts fill in for a missing model or
  // chip.
  lines.push_back(first_known({device["model"], Device::facts().system}) + DOT +
                  first_known({device["soc"], device["platform"]}) + DOT + shown(render_info["gpu"]));
  // A cap of 0 or less is worded as the system's default.
  const int cap = MainLoop::frame_cap();
  lines.push_back(actual_renderer() + DOT +
                  (Graphics::safe_mode ? "安全模式／超低" : Graphics::NAMES[Graphics::tier]) + DOT +
                  (cap > 0 ? std::to_string(cap) : "系统默认") + " FPS");
  // Only the first line of the exit record, to keep the summary short; report() appends the whole
  // of it.
  if (native) lines.emplace_back(Text::split(native->last_abnormal_exit(), "\n").front());
  return Text::join(lines, "\n");
}

std::string report() {
  TessmarkStability* native = bridge();
  // Asks the plugin again, so that available memory and heat are those of this moment. The total
  // still comes from `device`, as its line in the report says "at the start".
  Dict data = native ? described_by(*native) : Dict();
  if (data.empty()) data = device;
  // A rate that is not positive is shown as unknown.
  const double refresh = render_info.real("refresh");
  std::vector<std::string> lines{
      summary(),
      std::string(RunFacts::TITLE) + " Engine " + RunFacts::version(),
      Text::format("Android %s · API %s · ABI %s · 可用逻辑核 %s", shown(data["android"]), shown(data["api"]),
                   shown(data["abis"]), first_known({data["cores"], Device::facts().cores})),
      Text::format("启动时设备内存 %s MiB · 当前可用 %s MiB · 低内存 %s · 热状态 %s",
                   shown(device["total_mib"]), shown(data["avail_mib"]), shown(data["low_memory"]),
                   shown(data["thermal"])),
      Text::format("设备声明 Vulkan %s · OpenGL ES %s", shown(data["vulkan"]), shown(data["gles"])),
      Text::format("GPU 厂商 %s · 图形 API %s · 驱动 %s", shown(render_info["gpu_vendor"]),
                   shown(render_info["api"]), shown(render_info["driver_info"])),
      Text::format("屏幕 %s · 刷新率 %s · 引擎报告的纹理格式 %s", shown(render_info["screen"]),
                   refresh > 0 ? Text::format("%.1f Hz", refresh) : UNKNOWN, texture_formats()),
      "生效的画质参数",
      levels()};
  if (native) {
    lines.insert(lines.end(), {"", "启动阶段", native->startup_report(), "", "最近一次系统异常退出",
                               native->last_abnormal_exit()});
  }
  // Tells the player that the graphics defaults could not be written and the old settings file
  // remains.
  if (reset_error) lines.emplace_back("未能写入图形默认值，已保留原设置文件。");
  return Text::join(lines, "\n") + "\n";
}

std::string prepare_report() {
  const std::string path = Files::user("blueprint_share/tessmark-diagnostics.txt");
  // The empty path is the only sign of failure, so callers must check it before offering the file.
  return Files::write(path, report()) == FileError::NONE ? path : "";
}

}  // namespace tess::Compatibility
