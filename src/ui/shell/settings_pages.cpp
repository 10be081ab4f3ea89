// What stands on the pages of the settings.

#include "audio/game_audio.hpp"
#include "engine/core/json.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/core/text.hpp"
#include "engine/system/desktop.hpp"
#include "engine/ui/controls/long_text.hpp"
#include "settings/compatibility.hpp"
#include "ui/pages/combat_layout_screen.hpp"
#include "ui/shell/settings_screen.hpp"
#include "vehicle/crew/crew_languages.hpp"

namespace tess {

namespace {

constexpr const char* WIDE_SPACE = "\u3000";
constexpr double VOICE_SAMPLE_DB = -1;
constexpr const char* CREDITS = "assets/legal/crew_voice.txt";

// The order here is the order of the volume sliders, since build_audio() walks this table from top
// to bottom.
constexpr std::pair<Preferences::Channel, const char*> AUDIO_NAMES[] = {
    {Preferences::MUSIC, "音乐"},         {Preferences::VEHICLE, "车辆"},
    {Preferences::WEAPONS, "武器"},       {Preferences::ENVIRONMENT, "环境"},
    {Preferences::UI, "界面音效"},        {Preferences::CREW_VOICE, "车组语音"},
    {Preferences::RADIO_VOICE, "无线电"},
};

// A value that is missing from the list gives the list's length, one past the last index, and not
// -1.
template <class List, class T>
int place_of(const List& list, const T& value) {
  return int(std::ranges::find(list, value) - std::begin(list));
}

// "最近检测　中 · 60 FPS　已应用　2026-11-22"; empty without a result that can be shown.
std::string quality_line() {
  const Dict& result = Preferences::live.quality_result;
  const std::int64_t tier = result["tier"].whole(-1, 0, Graphics::TIER_COUNT - 1);
  // The tier is an index into NAMES below, so a negative one has to leave here first.
  if (tier < 0) return "";
  const std::int64_t fps = result.whole("fps");
  // Without a positive frame rate there is no measurement to quote, so the text names the lowest
  // quality as a fallback and leaves out the tier and the rate.
  const std::string outcome =
      fps <= 0 ? "超低画质（备用推荐）" : Text::format("%s · %d FPS", Graphics::NAMES[tier], fps);
  return Text::join(
      {"最近检测", outcome, result.flag("applied") ? "已应用" : "保留现有设置", result.text("date")},
      WIDE_SPACE);
}

}  // namespace

// ---- Graphics

void Settings::build_graphics() {
  add_tier_picker();
  form_->picker("帧率上限", UI::texts(Preferences::FRAME_LIMIT_NAMES), &Preferences::frame_limit,
                Preferences::FRAME_LIMITS);
  UI::notice(*form_, std::string("当前渲染器") + WIDE_SPACE + Compatibility::actual_renderer());
  // The choice of renderer goes through the stability bridge, so without that bridge neither this
  // picker nor the diagnostics at the end are built.
  if (stability_) {
    form_->picker("启动渲染器", UI::texts(Compatibility::RENDERERS), draft_.renderer);
    UI::notice(*form_, "应用后重新打开游戏。自动推荐优先 Mobile Vulkan，初始化不可用时由引擎回退。");
  }
  if (Graphics::safe_mode)
    UI::notice(*form_, "本次安全启动使用超低画质和 30 FPS。保存的图形设置在正常启动时生效。");
  else
    UI::button(*form_, "智能画质检测", [this] { quality_test_requested.emit(); });
  if (const std::string line = quality_line(); !line.empty()) UI::notice(*form_, line);
  if (stability_) add_diagnostics();
}

void Settings::add_tier_picker() {
  const auto& order = Graphics::MENU_ORDER;
  // Menu order is not taken to be tier order: place_of() turns the drafted tier into a menu index,
  // and the handler below turns a chosen index back through MENU_ORDER. The picker is tied to no
  // field, because a choice also changes the description and the button for details.
  OptionPicker& picker =
      form_->picker("画质档位", Graphics::tier_names(order), place_of(order, draft_.tier), {});
  Label& description = UI::notice(*form_, Graphics::DESCRIPTIONS[draft_.tier]);
  Button& details = UI::button(*form_, "编辑自定义画质", [this] { show(CUSTOM_GRAPHICS); });
  details.set_visible(draft_.tier == Graphics::CUSTOM);
  // The captured references hold as long as the picker does, for all three controls stand in the
  // form and go together when show() empties it.
  picker.chosen.connect(this, [this, &description, &details](int index) {
    const Graphics::Tier tier = Graphics::MENU_ORDER[index];
    draft_.choose(tier);
    description.set_text(Graphics::DESCRIPTIONS[tier]);
    details.set_visible(tier == Graphics::CUSTOM);
    update_status();
  });
  // The form outlives its pages, so this handler is bound to the picker, which goes with the page.
  // It changes the draft alone; restore_defaults() rebuilds the page right afterwards, and the
  // controls then read the new values.
  form_->restoring.connect(&picker, [this] {
    draft_.tier = Graphics::MEDIUM;
    draft_.custom = {};
    draft_.renderer = 0;
  });
}

void Settings::add_diagnostics() {
  Row& row = UI::row(*form_);
  UI::button(row, "复制诊断摘要", [this] {
    Desktop::copy(Compatibility::summary());
    update_status("已复制诊断摘要");
  });
  if (share_) {
    UI::button(row, "导出诊断", [this] { hand_out_report(false); });
    UI::button(row, "分享诊断", [this] { hand_out_report(true); });
  }
  if (Compatibility::reset_error)
    UI::notice(*form_, "恢复默认图形时未能写入设置文件。本次已使用安全画质，原设置留在本机。");
}

void Settings::hand_out_report(bool share) {
  // One report at a time: the flag stays up until the blueprint_saved handler in ready() takes it
  // down and shows the answer.
  if (report_pending_) return;
  const std::string path = Compatibility::prepare_report();
  // This leaves before the flag is raised, so a failed preparation does not block the next try.
  if (path.empty()) return update_status("无法准备诊断文本");
  // Raised before the call, so that an answer arriving during the call already finds it set.
  report_pending_ = true;
  if (share)
    share_->share_blueprint(path, Compatibility::REPORT_NAME, "text/plain");
  else
    share_->save_blueprint(path, Compatibility::REPORT_NAME, "text/plain");
}

void Settings::build_custom_graphics() {
  add_return("返回图形", GRAPHICS);
  const auto& presets = Graphics::PRESET_ORDER;
  // The picker starts at -1, with nothing chosen, because the levels may match no preset. A choice
  // replaces the whole custom profile, and the page is built again so that the pickers below show
  // the loaded levels.
  OptionPicker& preset = form_->picker("从预设载入", Graphics::tier_names(presets), -1, [this](int index) {
    draft_.custom = Graphics::profile_from({}, Graphics::PRESET_ORDER[index]);
    show(CUSTOM_GRAPHICS);
  });
  // This handler resets the custom levels and leaves the drafted tier and renderer alone, unlike
  // the one in add_tier_picker().
  form_->restoring.connect(&preset, [this] { draft_.custom = Graphics::profile_from({}); });
  for (int i = 0; i < Graphics::OPTION_COUNT; ++i) {
    const Graphics::OptionInfo& option = Graphics::OPTIONS[i];
    // The names for antialiasing come from a function, those of the other options from the table
    // OPTIONS.
    const std::vector<std::string> names =
        i == Graphics::MSAA ? Graphics::antialiasing_names() : UI::texts(option.names);
    // The picker is handed the level inside the draft itself, so the profile needs no copying back
    // when the page is left.
    form_->picker(option.label, names, draft_.custom.levels[i]);
  }
}

// ---- Sound

void Settings::build_audio() {
  OptionPicker& picker = form_->picker("车组语言", UI::texts(CrewLanguages::NATIVE_NAMES),
                                       &Preferences::crew_language, CrewLanguages::IDS);
  // A sample still playing would be in the language just left.
  picker.chosen.connect(this, [this] { voice_.stop(); });
  // Placed in the picker's own parent, so that the button stands beside the language it plays.
  Button& listen = UI::button(*picker.parent(), "试听", [this] { play_voice_sample(); });
  listen.set_disabled(!draft_.values.crew_enabled);
  // The button follows the draft and not the settings in force; switching the voices off also cuts
  // a running sample.
  form_->toggle("开启车组语音", &Preferences::crew_enabled).toggled.connect(this, [this, &listen](bool on) {
    listen.set_disabled(!on);
    if (!on) voice_.stop();
  });
  form_->toggle("允许粗俗语言", &Preferences::crew_explicit);
  form_->slider("主音量", &Preferences::volume, 0, 1);
  // The channels share one slider recipe. The accessor returns a reference, so the slider can both
  // read and write the channel, and the upper end is asked for channel by channel.
  for (const auto& [channel, name] : AUDIO_NAMES)
    form_->slider(
        name, [channel](Preferences& values) -> double& { return values.channels[channel]; }, 0,
        Preferences::channel_volume_max(channel));
  UI::quiet(UI::button(*form_, "第三方语音鸣谢", [this] { show(VOICE_CREDITS); }));
}

// Plays the language and loudness of the draft, so the player hears a choice before applying it.
// The language's folder holds lines.json, whose "preview" entry names the clip without its ending;
// an empty name or a clip that does not load ends in the error sound.
void Settings::play_voice_sample() {
  const std::string folder = CrewVoice::ROOT + draft_.values.crew_language + "/";
  const std::string name = Json::load(Files::data(folder + "lines.json")).content.dict().text("preview");
  const Clip clip = name.empty() ? Clip() : Clip::load_anew(folder + name + ".ogg");
  if (!clip) return GameAudio::get().ui("error");
  // Channel and main volume multiply, as in 0.5 * 0.8 = 0.4, which gives about -8 dB and, with the
  // sample's own -1, about -9 dB. The floor of 0.001 stands for -60 dB and keeps a volume of zero
  // away from the logarithm, which would be minus infinity.
  const double gain = draft_.values.channels[Preferences::CREW_VOICE] * draft_.values.volume;
  voice_.set_clip(clip);
  voice_.set_volume(20 * std::log10(std::max(0.001, gain)) + VOICE_SAMPLE_DB);
  voice_.play();
}

void Settings::build_voice_credits() {
  add_return("返回音频", AUDIO);
  LongText& text = form_->add<LongText>();
  UI::fill(text);
  text.set_text(Files::read_text(Files::data(CREDITS)).content);
  text.link_pressed.connect(&text, [](const std::string& address) { Desktop::open_link(address); });
}

// ---- Controls, interface, game

void Settings::build_controls() {
  // The two names stand for the two values in the same order: the round stick is false, the arrow
  // keys are true.
  form_->picker("触屏移动方式", {"圆形摇杆", "方向键"}, &Preferences::direction_buttons,
                std::array{false, true});
  form_->slider("镜头灵敏度", &Preferences::sensitivity, Preferences::MIN_SENSITIVITY,
                Preferences::MAX_SENSITIVITY);
  form_->slider("火炮瞄准镜灵敏度", &Preferences::scope_sensitivity, Preferences::MIN_SENSITIVITY,
                Preferences::MAX_SENSITIVITY);
  form_->toggle("反转 X 轴", &Preferences::invert_x);
  form_->toggle("反转 Y 轴", &Preferences::invert_y);
  form_->slider("镜头震动", &Preferences::camera_shake, 0, 1);
  UI::button(*form_, "编辑战斗按键布局", [this] { edit_layout(); });
  if (!RunFacts::has("mobile"))
    UI::notice(*form_, "WASD 驾驶 · 空格 开火 · Z 火炮瞄准镜 · T 切换弹药 · F 维修 · K 灭火");
}

void Settings::edit_layout() {
  // A second press while the editor is open must not stack another one on top. The editor is freed
  // when it is dismissed, and go_back() can free it too, which is why a handle is kept and not a
  // bare pointer.
  if (layout_editor_) return;
  CombatLayoutScreen& editor = add<CombatLayoutScreen>();
  editor.dismissed.connect(&editor, &Node::free);
  layout_editor_ = &editor;
}

void Settings::build_interface() {
  form_->picker("字体大小", UI::texts(Preferences::SCALE_NAMES), &Preferences::font_size_index);
  form_->picker("整体界面大小", UI::texts(Preferences::SCALE_NAMES), &Preferences::ui_size_index);
  form_->toggle("显示帧数", &Preferences::show_fps);
  form_->toggle("默认展开损伤详情", &Preferences::detailed_hud);
  form_->slider("仪表背景不透明度", &Preferences::hud_opacity, 0.4, 1);
  // On mobile the toggle is still built but hidden, as the touch controls are not a choice there.
  form_->toggle("桌面显示触屏驾驶控件", &Preferences::show_touch_controls)
      .set_visible(!RunFacts::has("mobile"));
}

void Settings::build_game() {
  // No list of values is given, so the position counts: 0 is full help, 1 is hints, 2 is off.
  // Reordering the names would change what a stored setting means.
  form_->picker("工程造车辅助", {"全面辅助", "仅提示", "关闭"}, &Preferences::engineering_assist);
  UI::button(*form_, "隐私政策与账号", [this] { privacy_requested.emit(); });
}

// The target page is captured by value, because the button is pressed long after this call has
// returned.
void Settings::add_return(std::string_view text, Page page) {
  Button& button = UI::quiet(UI::button(*form_, text, [this, page] { show(page); }));
  UI::with_icon(button, "back").set_fit(Fit::BEGIN, Fit::FILL);
}

}  // namespace tess
