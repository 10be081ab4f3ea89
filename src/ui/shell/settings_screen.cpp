/*
 * Builds the frame of the settings once, with tabs, a scrolled form and a footer, and then swaps
 * the form's contents whenever show() turns to another page. Controls write into draft_, and
 * update_status() compares that draft with what is in force to enable the apply button. apply()
 * puts the draft in force, saves it and only then refreshes scale, audio and graphics, taking the
 * values back if saving fails. The tabs, title, form and footer must exist before the first
 * show(), which uses them all.
 */
#include "ui/shell/settings_screen.hpp"

#include "audio/game_audio.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/render/scene_view.hpp"
#include "engine/ui/interface.hpp"
#include "settings/compatibility.hpp"
#include "ui/kit/screen_root.hpp"
#include "ui/kit/unwritten.hpp"

namespace tess {

namespace {

constexpr Vec2 CARD_SIZE{875, 642};  // at most
constexpr double TAB_WIDTH = 132;

}  // namespace

// Rows stand in the order of the enum Page, which indexes them. The second entry is the tab to
// light up, and for a page of details also the page that go_back() returns to: CUSTOM_GRAPHICS
// leads to GRAPHICS, VOICE_CREDITS to AUDIO.
constexpr PerKind<Settings::Page, Settings::PageInfo> Settings::PAGES({
    {"图形", GRAPHICS, "inspect", &Settings::build_graphics},
    {"音频", AUDIO, "detail", &Settings::build_audio},
    {"操作", CONTROLS, "settings", &Settings::build_controls},
    {"界面", INTERFACE, "parts", &Settings::build_interface},
    {"游戏", GAME, "workshop", &Settings::build_game},
    {"自定义画质", GRAPHICS, "", &Settings::build_custom_graphics},
    {"第三方语音鸣谢", AUDIO, "", &Settings::build_voice_credits},
});

// The share plugin is looked for only when the bridge exists. This relies on stability_ being
// declared before share_, since members are initialised in that order.
Settings::Settings()
    : stability_(Compatibility::bridge()),
      share_(stability_ ? plugin<TessmarkShare>() : nullptr),
      voice_(add<SoundPlayer>("Voice")) {}

// ---- The frame around the pages

void Settings::ready() {
  ScreenFrame& frame = UI::root(*this, UI::SETTINGS, 20);
  UI::shade(frame, 0.92);
  Column& content = UI::large_card(frame, CARD_SIZE);

  Row& header = UI::row(content);
  UI::label(header, "设置", 27).expand(true, false);
  UI::quiet(UI::with_icon(UI::button(header, "关闭", [this] { close(); }), "close"));

  Row& middle = UI::row(content);
  middle.set(Look::GAP, 12);
  middle.expand(false, true);
  add_tabs(middle);
  add_page(middle);
  add_footer(content);

  if (share_) {
    share_->blueprint_saved.connect(this, [this](const std::string& message) {
      // The signal can also tell of something other than a report, so it is shown only when one is
      // awaited, and the flag is cleared in the same step.
      if (std::exchange(report_pending_, false)) update_status(message);
    });
  }
  show(GRAPHICS);
  if (!RunFacts::has("mobile")) tabs_.front()->grab_focus();
}

void Settings::add_tabs(Node& parent) {
  Column& column = UI::column(parent);
  column.set_minimum_size({TAB_WIDTH, 0});
  for (int tab = 0; tab < TAB_COUNT; ++tab) {
    Button& button = UI::button(column, PAGES[tab].title, [this, tab] { show(Page(tab)); });
    UI::with_icon(button, PAGES[tab].icon);
    button.set_align(Align::BEGIN);
    tabs_.push_back(&button);
  }
}

void Settings::add_page(Node& parent) {
  Panel& card = UI::panel(parent);
  UI::fill(card);
  Column& page = UI::column(card);
  Row& header = UI::row(page);
  title_ = &UI::label(header, "", 20, UI::ACCENT);
  title_->expand(true, false);
  UI::quiet(UI::button(header, "恢复默认", [this] { restore_defaults(); }));
  UI::line(page);

  scroll_ = &UI::form_scroll(page);
  UI::fill(*scroll_);
  // The form works on the draft's values by reference, so an edit lands in draft_ at once and
  // update_status() can compare it.
  form_ = &scroll_->add<SettingsForm>("form", draft_.values);
  form_->edited.connect(this, [this] { update_status(); });
}

void Settings::add_footer(Node& parent) {
  Row& footer = UI::row(parent);
  status_ = &UI::notice(footer, "");
  status_->expand(true, false);
  UI::quiet(UI::button(footer, "取消", [this] { close(); }));
  apply_ = &UI::prominent(UI::button(footer, "应用设置", [this] { apply(); }));
}

void Settings::show(Page page) {
  voice_.stop();
  Interface& interface = *form_->surface()->interface();
  // Asked before the old controls are freed and page_ changes: if the focus was inside the form
  // and the page is a different one, it has to be put into the new form at the end, or keyboard
  // and gamepad would lose their place.
  const bool turns = page != page_ && interface.focused() && interface.focused()->is_below(*form_);
  page_ = page;
  for (int tab = 0; tab < TAB_COUNT; ++tab) tabs_[tab]->show_pressed(tab == PAGES[page].tab);
  title_->set_text(PAGES[page].title);
  form_->free_children();
  (this->*PAGES[page].build)();
  scroll_->set_offset({0, 0});
  update_status();
  if (turns) interface.enter(*form_);
}

// The handlers that restore are connected by the page being shown, so a page has to stand in the
// form when the signal goes out. The second show() then displays the restored values and leads
// back to where the player was.
void Settings::restore_defaults() {
  const Page page = page_;
  if (page == VOICE_CREDITS) show(AUDIO);  // it has no settings of its own
  form_->restoring.emit();
  show(page);
}

// A given text wins over the hint about unapplied changes, but the button depends on the draft
// alone. With changes and no text, the hint appears in the accent colour.
void Settings::update_status(std::string_view text, const Color& color) {
  const bool changed = draft_.changed();
  apply_->set_disabled(!changed);
  status_->set_text(text.empty() && changed ? "有未应用的修改" : text);
  status_->set(Look::TEXT, text.empty() && changed ? UI::ACCENT : color);
}

// ---- What the player decides

void Settings::apply() {
  // Both snapshots must be taken before the draft goes in force: `before` is what a failed save
  // returns to, `seen` tells whether the graphics need applying.
  const SettingsDraft before;
  const Graphics::Choice seen = Graphics::current();
  draft_.put_in_force();
  if (const FileError error = Preferences::save_values(); error != FileError::NONE) {
    // The live values go back, but draft_ keeps the player's edits, so he can try again.
    before.put_in_force();
    GameAudio::get().ui("error");
    return update_status(UI::unwritten(error, "保存失败，请重试"), UI::WARN);
  }
  const bool new_renderer = stability_ && draft_.renderer != before.renderer;
  // The bridge is called only for a changed renderer; an unchanged one counts as kept.
  const bool renderer_kept = !new_renderer || stability_->set_renderer_preference(draft_.renderer);

  UI::apply_scale(Preferences::live.font_size_index, Preferences::live.ui_size_index);
  Preferences::apply_frame_limit();
  Preferences::apply_audio();
  GameAudio::get().crew_voice.settings_changed();
  if (Graphics::current() != seen) Graphics::apply(SceneView::main());

  GameAudio::get().ui("save");
  if (renderer_kept && apply_->has_focus()) tabs_[PAGES[page_].tab]->grab_focus();  // the button goes dim
  if (!renderer_kept) return update_status("其他设置已保存。渲染器保存失败，请重试。", UI::WARN);
  update_status(new_renderer ? "渲染器已保存，重新打开游戏后生效" : "已应用");
}

void Settings::close() {
  voice_.stop();
  GameAudio::get().ui("back");
  dismissed.emit();
}

void Settings::go_back() {
  // The innermost thing closes first: the layout editor, then a page of details, then the
  // settings.
  if (layout_editor_) return layout_editor_->free();
  if (page_ >= TAB_COUNT) return show(PAGES[page_].tab);
  close();
}

void Settings::late_input(InputEvent& event) {
  if (!event.struck(KeyCode::ESCAPE)) return;
  event.handled = true;
  go_back();
}

// A result that was applied has changed the live values behind the draft. Tier, custom levels and
// frame limit are copied over, while unapplied edits elsewhere stay; without this the next apply()
// would undo the result.
void Settings::refresh_quality_result(bool applied) {
  if (applied) {
    const SettingsDraft live;
    draft_.tier = live.tier;
    draft_.custom = live.custom;
    draft_.values.frame_limit = live.values.frame_limit;
  }
  if (page_ == GRAPHICS) show(page_);
}

}  // namespace tess
