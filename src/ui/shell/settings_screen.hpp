#pragma once

// The settings: five tabs, two of them with a page of details. The player edits a draft,
// and nothing counts before he applies it.

#include "engine/audio/sound_player.hpp"
#include "engine/core/kind_table.hpp"
#include "engine/system/plugins.hpp"
#include "ui/shell/settings_draft.hpp"
#include "ui/shell/settings_form.hpp"

namespace tess {

class Settings : public Node {
 public:
  Settings();

  Signal<> dismissed;  // it wants to close: whoever opened it frees it
  Signal<> privacy_requested, quality_test_requested;

  void go_back();                             // out of the layout editor, a page of details or the settings
  void refresh_quality_result(bool applied);  // a quality test has ended

 private:
  enum Page { GRAPHICS, AUDIO, CONTROLS, INTERFACE, GAME, CUSTOM_GRAPHICS, VOICE_CREDITS };
  static constexpr int TAB_COUNT = GAME + 1;
  struct PageInfo {
    const char* title;
    Page tab;
    const char* icon;           // of the tab
    void (Settings::*build)();  // fills the form
  };
  static const PerKind<Page, PageInfo> PAGES;

  // ---- The frame around the pages

  void ready() override;
  void late_input(InputEvent& event) override;
  void add_tabs(Node& parent);
  void add_page(Node& parent);
  void add_footer(Node& parent);
  void show(Page page);
  void restore_defaults();
  void update_status(std::string_view text = {}, const Color& color = UI::MUTED);
  void apply();
  void close();

  // ---- The pages

  void build_graphics();
  void build_custom_graphics();
  void build_audio();
  void build_voice_credits();
  void build_controls();
  void build_interface();
  void build_game();
  void add_tier_picker();
  void add_diagnostics();
  void add_return(std::string_view text, Page page);

  void play_voice_sample();
  void hand_out_report(bool share);
  void edit_layout();

  SettingsDraft draft_;
  Page page_ = GRAPHICS;
  bool report_pending_ = false;  // the system has not answered yet

  Handle<TessmarkStability> stability_;
  Handle<TessmarkShare> share_;
  SoundPlayer& voice_;
  Handle<Node> layout_editor_;

  std::vector<Button*> tabs_;
  Label* title_ = nullptr;
  Scroll* scroll_ = nullptr;
  SettingsForm* form_ = nullptr;
  Label* status_ = nullptr;
  Button* apply_ = nullptr;
};

}  // namespace tess
