/*
 * Operates the settings pages by click, key and tap, finding controls by the text they show. Edits
 * gather in a draft; applying it writes settings.cfg and the live preferences, and a failed save
 * leaves the live values as they were and keeps the draft. Most checks therefore compare three
 * places: the page, Preferences::live and the file. The apply button tells whether the draft
 * differs from what is in force.
 */
#include "ui/shell/settings_screen.hpp"

#include "engine/core/settings_file.hpp"
#include "engine/system/fake_phone.hpp"
#include "support/full_disk.hpp"
#include "ui/kit/fresh_stage.hpp"
#include "ui/shell/main_menu.hpp"

namespace tess {
namespace {

class SettingsScreen : public FreshStage {
 protected:
  Settings& open() {
    auto& settings = stage.add<Settings>();
    settings.dismissed.connect([this] { ++dismissed; });
    stage.frames(2);
    return settings;
  }
  // Throws when the name is missing or belongs to another type of control, so a test stops there
  // with the name in the message instead of using a null pointer.
  template <class T>
  T& control(std::string_view name) {
    auto* found = dynamic_cast<T*>(stage.find(name));
    if (!found) throw std::runtime_error("no control " + std::string(name));
    return *found;
  }
  // Entries are chosen by position, not by text, so a new entry in the middle of a list shifts the
  // numbers in the tests. Choosing may rebuild the page; fetch controls again afterwards.
  void choose(std::string_view picker, int entry) {
    control<OptionPicker>(picker).menu().choose(entry);
    stage.frames(2);
  }
  bool can_apply() { return !control<Button>("应用设置").disabled(); }
  // Reads the file itself, so it shows what was written and not what is in memory.
  Dict saved(const char* section) {
    return SettingsFile::load(Files::user("settings.cfg")).content.dict(section);
  }

  int dismissed = 0;
};

TEST_F(SettingsScreen, NothingCountsBeforeItIsApplied) {
  auto& settings = open();
  EXPECT_FALSE(can_apply());
  stage.click("界面");
  stage.click("显示帧数");
  EXPECT_TRUE(can_apply());
  EXPECT_TRUE(stage.find("有未应用的修改"));
  // Switching back takes the change away again: the draft is compared by value, and having been
  // touched doesn't count.
  stage.click("显示帧数");
  EXPECT_FALSE(can_apply());

  stage.click("操作");
  auto& shake = control<Slider>("镜头震动");
  shake.grab_focus();
  stage.key(KeyCode::RIGHT);
  EXPECT_TRUE(can_apply());
  // One step is 0.05, so the slider goes from 0.75 to 0.8 and back. Plain adding and subtracting
  // can miss the old value by a rounding error, and the draft would then seem changed.
  stage.key(KeyCode::LEFT);
  EXPECT_FALSE(can_apply()) << "0.75 is reached again to the last bit";
  stage.key(KeyCode::LEFT);
  stage.click("界面");
  choose("字体大小", 2);
  // Leaving neither applies nor drops the draft: the same page can still apply it below.
  settings.go_back();
  EXPECT_EQ(dismissed, 1);
  EXPECT_EQ(Preferences::live, Preferences());
  EXPECT_FALSE(Files::exists(Files::user("settings.cfg")));

  // Meanwhile a favourite was added elsewhere.
  Preferences::live.decor_favorites = {"crate"};
  // Only the settings of these pages may be taken over. Writing back the whole copy made on
  // opening would lose the new favourite.
  stage.click("应用设置");
  EXPECT_TRUE(stage.find("已应用"));
  EXPECT_FALSE(can_apply());
  EXPECT_EQ(saved("game").real("camera_shake"), 0.7);
  EXPECT_EQ(saved("interface").whole("font_size"), 2);
  EXPECT_EQ(saved("decorations").array("favorites"), Array{"crate"});
  EXPECT_EQ(UI::font_size(16), 18);
}

TEST_F(SettingsScreen, OwnGraphicsBeginWithTheTierThatWasChosen) {
  auto& settings = open();
  choose("画质档位", 3);  // 高
  // Custom starts with a copy of the levels of high, which is why grass shows 3. After grass is
  // lowered, trees still keep their 3.
  choose("画质档位", 5);  // 自定义
  stage.click("编辑自定义画质");
  EXPECT_EQ(control<OptionPicker>("草地与灌木").selected(), 3);
  choose("草地与灌木", 0);
  stage.click("应用设置");
  EXPECT_EQ(Graphics::level(Graphics::GRASS), 0);
  EXPECT_EQ(Graphics::level(Graphics::TREES), 3);

  settings.go_back();
  EXPECT_EQ(dismissed, 0) << "out of the details first";
  EXPECT_TRUE(stage.find("画质档位"));
  stage.click("恢复默认");
  stage.click("应用设置");
  EXPECT_EQ(Graphics::tier, Graphics::MEDIUM);
  // Back at the defaults, the custom levels vanish from the file as well.
  EXPECT_FALSE(saved("game").has("custom_graphics"));
}

// Every setting of a page, without being told which.
TEST_F(SettingsScreen, DefaultsComeBackPageByPage) {
  open();
  // Clicks the page's tab first, then each switch on it, so every name must be on that page
  // itself.
  const auto press = [&](std::string_view page, std::initializer_list<const char*> switches) {
    stage.click(page);
    for (const char* name : switches) stage.click(name);
  };
  choose("帧率上限", 2);
  press("音频", {"开启车组语音", "允许粗俗语言"});
  choose("车组语言", 2);
  control<Slider>("车组语音").set_value(0);
  press("操作", {"反转 X 轴", "反转 Y 轴"});
  choose("触屏移动方式", 1);
  press("界面", {"显示帧数"});
  choose("整体界面大小", 2);
  stage.click("应用设置");
  EXPECT_EQ(Preferences::live.crew_language, "de");
  EXPECT_TRUE(Preferences::live.direction_buttons);

  stage.click("音频");
  // The credits are a page within the audio page. Restoring defaults from there must reset the
  // audio settings without leaving it.
  control<Button>("第三方语音鸣谢").grab_focus();
  stage.key(KeyCode::ENTER);
  stage.click("恢复默认");
  EXPECT_TRUE(stage.find("返回音频")) << "the page stays";
  for (const char* page : {"图形", "操作", "界面"}) press(page, {"恢复默认"});
  // Restoring defaults only changes the draft, like any other edit.
  EXPECT_TRUE(can_apply());
  stage.click("应用设置");
  EXPECT_EQ(Preferences::live, Preferences());
}

TEST_F(SettingsScreen, KeysAlwaysHaveSomethingToPress) {
  // The spoken name goes first and the visible text is the fallback, so controls without a spoken
  // name can be told apart too.
  const auto focused = [&] {
    auto* control = stage.interface().focused();
    return !control ? "nothing" : control->spoken_name().empty() ? control->text() : control->spoken_name();
  };
  const auto press = [&](KeyCode key, int times = 1) {
    for (int i = 0; i < times; ++i) stage.key(key);
  };
  auto& menu = stage.add<MainMenu>();
  stage.frames(2);
  press(KeyCode::DOWN, 3);
  EXPECT_EQ(focused(), "设置");
  press(KeyCode::ENTER);
  EXPECT_EQ(focused(), "图形");

  // There and back again leaves nothing to apply.
  choose("画质档位", 5);  // 自定义
  EXPECT_TRUE(can_apply());
  // Entry 2 is medium, the tier in force, so the draft equals the live settings again.
  choose("画质档位", 2);
  EXPECT_FALSE(can_apply());

  choose("画质档位", 5);
  control<Button>("编辑自定义画质").grab_focus();
  press(KeyCode::ENTER);
  EXPECT_EQ(focused(), "返回图形");
  press(KeyCode::DOWN);   // stays on the page
  press(KeyCode::ENTER);  // a list
  // Loading a preset rebuilds the page and with it the control that had the focus. The focus must
  // land on its successor, or the keys would have nothing to act on.
  press(KeyCode::DOWN);
  press(KeyCode::ENTER);
  EXPECT_EQ(focused(), "从预设载入") << "though the page was made anew";
  // A successful apply disables this very button, and a disabled button cannot keep the focus, so
  // it moves to the first tab.
  control<Button>("应用设置").grab_focus();
  press(KeyCode::ENTER);
  EXPECT_EQ(focused(), "图形") << "the button went dim";
  // The first press leaves the graphics details, the second the settings. The focus then returns
  // to the menu entry that opened them.
  press(KeyCode::ESCAPE, 2);
  EXPECT_FALSE(stage.find("应用设置"));
  EXPECT_EQ(focused(), "设置");
  menu.free();
}

TEST_F(SettingsScreen, WhatCannotBeSavedIsTakenBack) {
  open();
  choose("帧率上限", 2);
  {
    // The disk is full only within this block. Its message adds the cause, while the unusable
    // folder below gives the general one.
    const FullDisk full;
    stage.click("应用设置");
    EXPECT_TRUE(stage.find("保存失败，请重试。磁盘空间不足。"));
  }
  Files::set_user_folder("/dev/null/nowhere");
  stage.click("应用设置");
  EXPECT_TRUE(stage.find("保存失败，请重试"));
  // The new limit must not stay in force when it could not be saved: the preferences and the main
  // loop both show the old one.
  EXPECT_EQ(Preferences::live.frame_limit, 0);
  EXPECT_EQ(MainLoop::frame_cap(), 0);
  EXPECT_TRUE(can_apply()) << "the draft stays";
}

TEST_F(SettingsScreen, AQualityTestChangesOnlyWhatItMeasured) {
  auto& settings = open();
  stage.click("界面");
  stage.click("显示帧数");
  stage.click("图形");
  // This choice is not applied and gets replaced by the measured tier, while the frame counter
  // switched on above survives in the draft.
  choose("画质档位", 0);
  Graphics::tier = Graphics::HIGH;
  Preferences::live.frame_limit = 60;
  Preferences::live.quality_result =
      Dict{{"fps", 60}, {"tier", 3}, {"applied", true}, {"date", "2026-11-22"}};
  settings.refresh_quality_result(true);
  stage.frames();
  EXPECT_TRUE(stage.find("最近检测　高 · 60 FPS　已应用　2026-11-22"));
  EXPECT_EQ(control<OptionPicker>("画质档位").text(), "高");
  EXPECT_EQ(control<OptionPicker>("帧率上限").text(), "60 FPS");
  EXPECT_TRUE(can_apply()) << "the other changes stay";
}

TEST_F(SettingsScreen, PhonesChooseARendererAndHandOutDiagnostics) {
  auto& desktop = open();
  EXPECT_FALSE(stage.find("启动渲染器"));
  EXPECT_FALSE(stage.find("复制诊断摘要"));
  // The desktop page goes before the phone's features are switched on, so the names looked up
  // below belong to the new page.
  desktop.free();

  const FeatureSwitch android("android", true), mobile("mobile", true);
  auto& stability = stage.tree().add_service<FakeStability>(TessmarkStability::NAME, Dict());
  stage.tree().add_service<FakeShare>(TessmarkShare::NAME, Dict());
  open();
  choose("启动渲染器", 2);
  // The renderer is stored by the phone's service, apart from the settings file. One can fail
  // while the other succeeds, and then only the renderer is left to apply.
  stability.script.set("read_only", true);
  stage.tap("应用设置");
  EXPECT_TRUE(stage.find("其他设置已保存。渲染器保存失败，请重试。"));
  EXPECT_TRUE(can_apply());
  stability.script.set("read_only", false);
  stage.tap("应用设置");
  EXPECT_TRUE(stage.find("渲染器已保存，重新打开游戏后生效"));
  EXPECT_EQ(stability.renderer_preference(), 2);

  stage.tap("导出诊断");
  // Tapped while the export is still running, so it must be ignored: no shared file appears.
  stage.tap("分享诊断");  // one at a time
  pass(0.5);
  EXPECT_TRUE(stage.find("文件已保存。"));
  EXPECT_TRUE(Files::exists(Files::user("phone/saved/Tessmark-diagnostics.txt")));
  EXPECT_FALSE(Files::exists(Files::user("phone/shared/Tessmark-diagnostics.txt")));
}

}  // namespace
}  // namespace tess
