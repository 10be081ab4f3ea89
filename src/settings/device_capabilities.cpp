/*
 * Gathers facts about the system, the GPU and the screen into one record, and on request samples
 * power saving, heat and memory use. capture() must come before sample_system() on the same
 * object: on Android it learns the SDK level, without which a sample stays empty. What the system
 * does not tell is left out or given a neutral value, so readers have to allow for gaps.
 */
#include "settings/device_capabilities.hpp"

#include "engine/core/run_facts.hpp"
#include "engine/core/text.hpp"
#include "engine/render/gpu.hpp"
#include "engine/system/device.hpp"
#include "engine/system/plugins.hpp"
#include "settings/graphics.hpp"

namespace tess {

namespace {

constexpr int FIRST_SDK_WITH_THERMAL = 29, FIRST_SDK_WITH_VULKAN = 24;

std::string size_text(const Vec2& size) {
  return Text::format("(%d, %d)", size.x, size.y);
}

// Compares in lower case but returns the spelling of the list, so "mali-g78" gives "Mali". The
// first match wins, and an adapter of another family gives an empty text.
std::string gpu_family(std::string_view adapter) {
  const std::string name = Text::lower(adapter);
  for (const char* family : {"Adreno", "Immortalis", "Mali"})
    if (name.find(Text::lower(family)) != name.npos) return family;
  return "";
}

std::string abi(std::string_view architecture) {
  static const Dict ABIS{
      {"arm64", "arm64-v8a"}, {"arm32", "armeabi-v7a"}, {"x86_64", "x86_64"}, {"x86_32", "x86"}};
  return ABIS.text(architecture);
}

// "4.5 (Core Profile) Mesa 22.3.6": the version ends with the word that has the
// number; what follows is the driver's.
void split_version(std::string_view text, Dict& record) {
  // Words before the number stay with the version: in "OpenGL ES 3.2 v1" the first digit is at 10
  // and the next space at 13, so `api` becomes "OpenGL ES 3.2" and "v1" is left for the driver.
  const std::size_t number = text.find_first_of("0123456789");
  // The min covers a missing space, and a text without digits too: both searches then give npos,
  // and the whole text becomes the version.
  const std::size_t end = std::min(text.find(' ', number), text.size());
  record.set("api", text.substr(0, end));
  // Stays an empty array when nothing follows the version, which the report then shows as unknown.
  Array driver;
  if (const std::string_view rest = Text::trim(text.substr(end)); !rest.empty()) driver.push(rest);
  record.set("driver_info", driver);
}

}  // namespace

Dict DeviceCapabilities::capture(const Vec2& viewport_size) {
  const Device::Facts device = Device::facts();
  const Gpu::Facts& gpu = Gpu::facts();
  Dict record{{"os", device.system},
              {"os_version", device.system_version},
              {"architecture", device.architecture},
              {"cpu", device.processor},
              {"cores", device.cores},
              {"gpu", gpu.adapter},
              {"gpu_vendor", gpu.vendor},
              {"gpu_family", gpu_family(gpu.adapter)},
              {"ram", device.memory},
              {"renderer", Graphics::renderer()},
              {"driver", Graphics::DRIVER}};
  split_version(gpu.version, record);
  record.set("screen", size_text(device.screen));
  record.set("viewport", size_text(viewport_size));
  record.set("refresh", device.refresh_rate);
  record.set("mobile", RunFacts::has("mobile"));
  // -1 stands for unknown here. sample_system() does not fill these in; it returns a record of its
  // own with the same keys.
  record.set("thermal", -1);
  record.set("power_saver", -1);
  // Until the GPU is ready these entries are absent altogether, so that unknown is not recorded as
  // unsupported.
  if (Gpu::ready()) {
    record.set("texture_formats", Dict{{"etc2", gpu.etc2}, {"astc", gpu.astc}, {"s3tc", gpu.s3tc}});
    record.set("rd_capabilities", Dict{{"max_texture_2d", gpu.largest_texture},
                                       {"ray_query", false},
                                       {"buffer_device_address", false}});
  }
  // Comes after the fields above because it reads `architecture` back from the record.
  if (RunFacts::has("android")) capture_android(record);
  return record;
}

void DeviceCapabilities::capture_android(Dict& record) {
  record.set("abi", abi(record.text("architecture")));
  AndroidSystem* system = plugin<AndroidSystem>();
  // Leaves the SDK level at 0, which keeps later samples empty.
  if (!system) return;
  sdk_level_ = system->sdk_level();
  record.set("android_sdk", sdk_level_);
  record.set("performance_hint_service", sdk_level_ >= 31 && system->has_performance_hints());
  // The description from the start takes precedence. Only without it is the version put together
  // from the minor number, 3 giving "1.3"; a negative minor leaves the text empty.
  std::string vulkan = android_startup.text("vulkan");
  if (vulkan.empty() && sdk_level_ >= FIRST_SDK_WITH_VULKAN && system->vulkan_minor() >= 0)
    vulkan = Text::format("1.%d", system->vulkan_minor());
  record.set("android_vulkan", vulkan);
}

Dict DeviceCapabilities::sample_system() const {
  AndroidSystem* system = sdk_level_ > 0 ? plugin<AndroidSystem>() : nullptr;
  Dict sample;
  if (!system) return sample;
  // A negative answer is not recorded, while 0 is a real state and is. For the process size below,
  // 0 also counts as no answer.
  if (const int saver = system->power_saver(); saver >= 0) sample.set("power_saver", saver);
  if (const int thermal = system->thermal_status(); thermal >= 0 && sdk_level_ >= FIRST_SDK_WITH_THERMAL)
    sample.set("thermal", thermal);
  if (const int size = system->process_kib(); size > 0) sample.set("pss_kib", size);
  return sample;
}

}  // namespace tess
