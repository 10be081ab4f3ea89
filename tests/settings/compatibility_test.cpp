/*
 * Checks what the diagnostics say about the device, first as a desktop and then as a phone played
 * by fake Android services. The summary and the report are built from state shared by the whole
 * program, such as the version, the device record and the graphics settings, so the fixture clears
 * what it has touched.
 */
#include "settings/compatibility.hpp"

#include "engine/core/json.hpp"
#include "engine/system/fake_phone.hpp"
#include "engine/system/main_loop.hpp"
#include "fresh_run.hpp"
#include "settings/device_capabilities.hpp"

using namespace tess;

class Diagnostics : public FreshRun {
 protected:
  Diagnostics() { RunFacts::set_version("1.2.3"); }
  // These values are static and would otherwise colour the tests that run after this one.
  ~Diagnostics() override {
    RunFacts::set_version({});
    Compatibility::device = Compatibility::render_info = DeviceCapabilities::android_startup = {};
    Compatibility::reset_error = false;
  }
};

TEST_F(Diagnostics, JudgeAStartLowOnMemory) {
  struct Row {
    const char* device;
    bool low;
  };
  // low_ram decides alone, whatever the total. Otherwise the total must be small: 4000 is, 4500 is
  // not, even with the system's own warning. A small one counts as low with 1000 available or with
  // that warning; 0 available is taken as not known, not as nothing left.
  const Row rows[] = {{R"({"low_ram": true, "total_mib": 8000})", true},
                      {R"({"total_mib": 4000, "avail_mib": 1000})", true},
                      {R"({"total_mib": 4000, "avail_mib": 0, "low_memory": false})", false},
                      {R"({"total_mib": 4000, "avail_mib": 3000, "low_memory": true})", true},
                      {R"({"total_mib": 4500, "low_memory": true})", false},
                      {"{}", false}};
  for (const Row& row : rows)
    EXPECT_EQ(Compatibility::low_memory_start(Json::parse(row.device)->dict()), row.low) << row.device;
}

TEST_F(Diagnostics, TellAPhoneFromADesktop) {
  MainLoop::set_frame_cap(0);
  EXPECT_EQ(Compatibility::bridge(), nullptr);
  std::string text = Compatibility::summary();
  EXPECT_TRUE(text.starts_with("Tessmark 1.2.3\n"));
  EXPECT_TRUE(text.ends_with("\ndesktop · OpenGL · 中 · 系统默认 FPS"));
  EXPECT_NE(Compatibility::report().find("未取得"), std::string::npos);

  // Both switches last until the end of the test, so all that follows sees a phone.
  const FeatureSwitch android("android", true), mobile("mobile", true);
  tree.add_service<FakeAndroid>(AndroidSystem::NAME, Dict{{"sdk", 33}, {"thermal", 2}});
  const Dict device{
      {"model", "TP-1"}, {"soc", "S8"}, {"android", "13"}, {"total_mib", 4000}, {"avail_mib", 900}};
  auto& native = tree.add_service<FakeStability>(
      TessmarkStability::NAME,
      Dict{{"device", device}, {"build_number", 77}, {"last_abnormal_exit", "ANR\nmore"}});
  // The summary works from the stored record, so the device has to be read before the text is
  // asked for.
  Compatibility::read_device(native);
  Compatibility::reset_error = true;
  Graphics::safe_mode = true;
  Preferences::apply_frame_limit();
  native.startup_stage("首个引擎渲染帧", "", false);

  text = Compatibility::summary();
  EXPECT_TRUE(text.starts_with("Tessmark 1.2.3 (77)\nTP-1 · S8 · "));
  // Safe mode brings the lowest quality and 30 frames. Of the abnormal exit the summary gives the
  // first line only, ANR; the report below has the whole of it.
  EXPECT_TRUE(text.ends_with("\nMobile · OpenGL · 安全模式／超低 · 30 FPS\nANR"));
  const std::string path = Compatibility::prepare_report();
  ASSERT_FALSE(path.empty());
  const std::string report = Files::read_text(path).content;
  // What the device record lacks is written as 未取得, not left out or shown as zero: here the API,
  // the ABI, the low memory flag and the thermal state.
  for (const char* part : {"Android 13 · API 未取得 · ABI 未取得 · 可用逻辑核 ",
                           "启动时设备内存 4000 MiB · 当前可用 900 MiB · 低内存 未取得 · 热状态 未取得\n",
                           "生效的画质参数\nscale 0 · msaa 0 · lod 0 · ", "\n\n启动阶段\n首个引擎渲染帧",
                           "\n\n最近一次系统异常退出\nANR\nmore\n未能写入图形默认值，已保留原设置文件。\n"})
    EXPECT_NE(report.find(part), std::string::npos) << part << "\nin\n" << report;

  DeviceCapabilities capabilities;
  // Nothing can be sampled before capture() has run; the same call afterwards gives the three
  // values.
  EXPECT_TRUE(capabilities.sample_system().empty());
  const Dict record = capabilities.capture({1600, 720});
  EXPECT_EQ(record.text("viewport"), "(1600, 720)");
  EXPECT_EQ(record.text("android_vulkan"), "1.1");
  EXPECT_TRUE(record.flag("performance_hint_service"));
  EXPECT_EQ(capabilities.sample_system(), (Dict{{"power_saver", 0}, {"thermal", 2}, {"pss_kib", 812345}}));
}
