// The whole story of a quality test, line by line.

#include "engine/core/run_facts.hpp"
#include "engine/core/text.hpp"
#include "ui/shell/quality_cards.hpp"

namespace tess::QualityCards {

namespace {

// Stands in the text wherever the record has no usable value, so that a gap is not taken for a
// zero.
constexpr const char* UNKNOWN = "不可用";
// The position in the table is the status number: 0 gives the first name, 6 the last. The order
// therefore has to stay, here and in POWER_SAVER.
constexpr const char* THERMAL_STATUS[] = {"正常",       "轻度热限制", "中度热限制", "重度热限制",
                                          "严重热限制", "接近关机",   "关机级别"};
constexpr const char* POWER_SAVER[] = {"关闭", "开启"};

std::string known(const std::string& text) {
  return text.empty() ? UNKNOWN : text;
}

// Asks for the key and not for the value, because QualityMeter::summary() leaves out a reading
// that never came. With "%.1f ms", 4.26 becomes "4.3 ms". The pattern must take exactly one real
// number.
std::string number(const Dict& record, const char* key, const char* pattern) {
  return record.has(key) ? Text::format(pattern, record.real(key)) : UNKNOWN;
}

// The array's length comes from its type, so a longer table needs no change here. For the seven
// thermal names, both -1 and 7 give UNKNOWN.
template <std::size_t N>
std::string name_of(const char* const (&names)[N], std::int64_t index) {
  return index >= 0 && index < std::int64_t(N) ? names[index] : UNKNOWN;
}

// The limits keep the index within NAMES, whatever number the pass holds.
std::string tier_name(const Dict& pass) {
  return Graphics::NAMES[pass["tier"].whole(0, 0, Graphics::TIER_COUNT - 1)];
}

std::string timing(const Dict& record) {
  return Text::format("%.1f s / 最长 %.1f ms", record.real("seconds"), record.real("max"));
}

// Writes what does not depend on a single pass: the device, its state, the settings before the
// test and the preparation.
void tell_device(std::vector<std::string>& lines, const Dict& device, const Before& before) {
  const double memory = device.real("ram");
  lines.push_back(Text::format("%s · %s (%d)", known(device.text("os")), known(device.text("cpu")),
                               device.whole("cores")));
  lines.push_back(Text::format("%s · %s / %s", known(device.text("gpu")), known(device.text("driver")),
                               known(device.text("api"))));
  // Memory is recorded in bytes: 8589934592 divided by 2^30 reads "8.0 GiB". Without a positive
  // amount it is unknown, and a negative refresh rate is shown as 0.0.
  lines.push_back(Text::format("显示 %s · %.1f Hz · 内存 %s", known(device.text("screen")),
                               std::max(0.0, device.real("refresh")),
                               memory > 0 ? Text::format("%.1f GiB", memory / (1 << 30)) : UNKNOWN));
  // The default of -1 turns a missing state into UNKNOWN; a default of 0 would report it as normal
  // or switched off.
  lines.push_back(Text::format("热状态 %s · 省电模式 %s",
                               name_of(THERMAL_STATUS, device.whole("thermal", -1)),
                               name_of(POWER_SAVER, device.whole("power_saver", -1))));
  lines.push_back(Text::format("检测前 %s画质 · %s", Graphics::NAMES[before.tier],
                               before.frame_cap > 0 ? Text::format("%d FPS", before.frame_cap) : "系统默认"));
  if (RunFacts::has("android"))
    lines.push_back(
        Text::format("Android %s · API %d · %s · 系统声明 Vulkan %s", known(device.text("os_version")),
                     device.whole("android_sdk"), known(device.text("abi")),
                     device.text("android_vulkan").empty() ? "未报告" : device.text("android_vulkan")));
  // The process memory is in KiB, so 524288 reads "512.0 MiB". Its line is left out when the
  // system gave no number.
  const Dict start = device.dict("system_at_start"), prepare = device.dict("prepare");
  if (start.has("pss_kib"))
    lines.push_back(Text::format("检测前进程 PSS %.1f MiB", start.real("pss_kib") / 1024));
  lines.push_back(
      Text::format("样车编译 %.1f s · 最长帧 %.1f ms", prepare.real("seconds"), prepare.real("max")));
}

// One stage of a pass in four lines: rate, frame times, where the time went and the load. The last
// two go through number(), since each of their readings may be missing.
void tell_segment(std::vector<std::string>& lines, const std::string& key, const Dict& segment) {
  lines.push_back(Text::format("%s %.1f s / %d 帧 · %.1f FPS", Policy::phase_name(key),
                               segment.real("seconds"), segment.whole("frames"), segment.real("fps")));
  lines.push_back(Text::format("帧时间 平均 %.1f / P95 %.1f / P99 %.1f / 最长 %.1f ms · ≥50 ms %d 帧",
                               segment.real("mean"), segment.real("p95"), segment.real("p99"),
                               segment.real("max"), segment.whole("stutters")));
  lines.push_back(Text::format("物理 %s · CPU 渲染 %s · GPU %s", number(segment, "physics_ms", "%.1f ms"),
                               number(segment, "render_cpu_ms", "%.1f ms"),
                               number(segment, "gpu_ms", "%.1f ms")));
  lines.push_back(Text::format("绘制调用 %s · 图元 %s · 引擎静态内存 %s",
                               number(segment, "draw_calls", "%.0f"), number(segment, "primitives", "%.0f"),
                               number(segment, "memory_mib", "%.1f MiB")));
}

// Each pass opens with an empty line, which sets it off from the block before. Its stages follow
// in the order in which the record holds them, and the coverage of the battle closes it.
void tell_pass(std::vector<std::string>& lines, const Dict& pass) {
  lines.push_back("");
  lines.push_back(Text::format("%s画质 · 加载 %s · 预热 %s", tier_name(pass), timing(pass.dict("loading")),
                               timing(pass.dict("warmup"))));
  const Dict end = pass.dict("system_at_end"), coverage = pass.dict("coverage");
  if (end.has("pss_kib"))
    lines.push_back(Text::format("本轮结束进程 PSS %.1f MiB", end.real("pss_kib") / 1024));
  for (const auto& [key, segment] : pass.dict("stages")) tell_segment(lines, key.text(), segment.dict());
  // The angles are recorded in radians: 1.5708 reads 90°.
  lines.push_back(Text::format("%d 辆车移动 · BVM %.1f m · 转塔 %.0f° · 俯仰 %.0f°", coverage.whole("moved"),
                               coverage.real("bvm_m"), degrees(coverage.real("bvm_yaw")),
                               degrees(coverage.real("bvm_pitch"))));
  lines.push_back(Text::format("发射 %d · 车辆命中 %d · 爆反 %d · 起火 %d · 烟幕 %d", coverage.whole("shots"),
                               coverage.whole("hits"), coverage.whole("era"), coverage.whole("fires"),
                               coverage.whole("smoke")));
}

}  // namespace

// The helpers all append to one list, and the line breaks come in only at the end, so there is
// none after the last line. A record without passes gives the device part alone.
std::string details(const Dict& record, const Before& before) {
  std::vector<std::string> lines;
  tell_device(lines, record.dict("device"), before);
  for (const Value& pass : record.array("passes")) tell_pass(lines, pass.dict());
  return Text::join(lines, "\n");
}

}  // namespace tess::QualityCards
