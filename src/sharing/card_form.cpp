/*
 * Builds the column of pickers and check boxes for a share card and writes each choice straight
 * into settings_. Most controls store their value first and then emit changed, so a listener that
 * reads settings() finds the new state. The form picked also decides which of two extra boxes can
 * be seen, without touching what they hold.
 */
#include "sharing/card_form.hpp"

#include "audio/game_audio.hpp"
#include "ui/kit/widgets.hpp"

namespace tess {

namespace {

constexpr double CAPTION_WIDTH = 103, BOX_HEIGHT = 36;

}  // namespace

CardForm::CardForm(const Vec3& workshop_angle) : workshop_angle_(workshop_angle) {
  set(Look::GAP, 8);
  std::vector<std::string> forms;
  for (const ShareCard::Form& form : ShareCard::FORMS) forms.emplace_back(form.name);
  add_choice("卡片模板", forms, 0, [this](int index) {
    settings_.form = index;
    show_boxes();
  });
  // Entry 0 leaves the backdrop to the form and is stored as -1; the others count from 0.
  add_choice("背景", {"随模板", "深色工业", "蓝图网格", "浅灰展台", "完整车间"}, 0,
             [this](int index) { settings_.backdrop = index - 1; });
  add_choice("视角", {"随模板", "斜前方", "斜后方", "正侧面", "正前方", "俯视", "当前车间"}, 0,
             [this](int index) {
               const int angles = int(ShareCard::ANGLES.size());
               // A zero vector stands for the form's own angle. The entries after it take ANGLES
               // in order, and the one past its end is the angle the workshop had when this form
               // was made.
               settings_.angle = index == 0        ? Vec3(0.0)
                                 : index <= angles ? ShareCard::ANGLES[index - 1]
                                                   : workshop_angle_;
             });
  add_choice("导出分辨率", {"标准", "高清", "超清"}, quality_, [this](int index) { quality_ = index; });

  Grid& boxes = add<Grid>({}, 2);
  // The callback keeps a reference into settings_, so the form must stay where it was built.
  const auto add_shown = [&](const char* text, bool& shown) {
    add_box(boxes, text, true, [this, &shown](bool on) {
      shown = on;
      changed.emit();
    }).expand(true, false);
  };
  CardSettings::Shown& shown = settings_.shown;
  add_shown("作者署名", shown.author);
  add_shown("车辆介绍", shown.description);
  add_shown("车体尺寸", shown.dimensions);
  add_shown("动力参数", shown.power);
  add_shown("武器配置", shown.weapons);
  add_shown("车组人数", shown.crew);
  add_shown("工程数据", shown.engineer);
  add_shown("游戏版本", shown.version);

  const auto add_wish = [this](const char* text, bool& wish) -> CheckBox& {
    return add_box(*this, text, false, [this, &wish](bool on) {
      wish = on;
      changed.emit();
    });
  };
  add_wish("纯展示画面", settings_.clean);
  regions_ = &add_wish("显示已规划舱室", settings_.regions);
  qr_ = &add_wish("附完整设计二维码", wants_qr_);
  // Has to come last: show_boxes() uses both box pointers unchecked, and they are set just above.
  show_boxes();
}

// The box keeps its tick while another form hides it, so the tick alone is not enough. Going back
// to the community form brings the code back.
bool CardForm::wants_qr() const {
  return wants_qr_ && settings_.form == ShareCard::COMMUNITY && !settings_.clean;
}

void CardForm::set_embedded(bool embedded) {
  settings_.embedded = embedded;
  changed.emit();
}

CheckBox& CardForm::add_box(Node& parent, std::string_view text, bool on, std::function<void(bool)> changed) {
  CheckBox& box = parent.add<CheckBox>({}, text);
  box.set_minimum_size({0, BOX_HEIGHT});
  // Set before the handler is connected, so the starting state makes no sound and reports no
  // change.
  box.set_on(on);
  box.toggled.connect([changed = std::move(changed)](bool now) {
    GameAudio::get().ui();
    changed(now);
  });
  return box;
}

void CardForm::add_choice(const char* caption, const std::vector<std::string>& entries, int active,
                          std::function<void(int)> chosen) {
  Row& row = UI::row(*this);
  UI::label(row, caption, 15, UI::MUTED).set_minimum_size({CAPTION_WIDTH, 0});
  OptionPicker& choice = UI::options(row, entries, active, [this, chosen = std::move(chosen)](int index) {
    // The choice is stored before the signal goes out; listeners would otherwise read the old
    // settings.
    chosen(index);
    changed.emit();
  });
  choice.set_spoken_name(caption);
  choice.expand(true, false);
}

void CardForm::show_boxes() {
  regions_->set_visible(settings_.form == ShareCard::INTERIOR);
  qr_->set_visible(settings_.form == ShareCard::COMMUNITY);
}

}  // namespace tess
