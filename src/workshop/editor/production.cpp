#include "workshop/editor/production.hpp"

#include <algorithm>

#include "audio/game_audio.hpp"
#include "engine/core/text.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/compiler/handicaps.hpp"
#include "workshop/editor/workshop.hpp"

namespace tess {

namespace {

std::string report_line(const Report& report) {
  return Text::format(
      "车辆已生成  %.2f t  /  %.1f kW·t⁻¹  /  估算 %.1f km/h  /  %s\n"
      "燃油 %.1f / %.1f L  ·  巡航约 %.0f km  /  装甲 %.0f–%.0f mm  /  乘员 %d  /  弹药 %d\n"
      "重心 X %.2f  Y %.2f  Z %.2f m  /  车体舱 %.2f  炮塔舱 %.2f m³",
      report.mass * 0.001, report.power_weight, report.estimated_kph,
      report.gearbox_index >= 0 ? "四挡传动" : "基础传动", report.fuel, report.fuel_capacity, report.range_km,
      report.armor.x, report.armor.y, report.crew, report.ammo, report.center.x, report.center.y,
      report.center.z, report.cabin_volume, report.turret_volume);
}

bool has_composite(const Dict& design) {
  return std::ranges::any_of(design.array("armor"),
                             [](const Value& part) { return part.dict().has("composite"); });
}

// What makes the vehicle useless, though it may be tried out, and what keeps it from battles.
Issues shortcomings(const Blueprint& made) {
  Issues found = Design::handicaps(made);
  const Issue unfit = Design::unfit_for_battle(made);
  const bool told = std::ranges::find(found, unfit.page, &Issue::page) != found.end();
  if (!unfit.text.empty() && !told) found.push_back(unfit);
  return found;
}

}  // namespace

// ---- The status

void Production::build_status(Node& parent) {
  Panel& panel = UI::panel(parent);
  panel.set_fit(Fit::BEGIN, Fit::FILL);  // the vehicle keeps the rest
  Row& line = UI::row(panel);
  status_ = &UI::label(line, "", 15);
  status_->set_name("Status");
  status_->set_fit(Fit::BEGIN, Fit::CENTER);
  toggle_ = &UI::button(line, "装配提示", [this] { list_->set_visible(!list_->visible()); });
  toggle_->set_fit(Fit::FILL, Fit::CENTER);
  toggle_->set_visible(false);

  list_ = &UI::form_scroll(parent);
  list_->set_minimum_size({0, 142});
  list_->set_visible(false);
  rows_ = &UI::column(*list_);
  rows_->expand(true, false);
}

void Production::message(std::string_view text) {
  if (!status_) return;
  status_->set_text(text);
  status_->above<Panel>()->set_visible(!text.empty());
}
void Production::page_turned() {
  if (!blueprint() && !lists_issues()) message("");
}
std::string Production::shown() const {
  return status_ ? status_->text() : std::string();
}

// ---- Generating

void Production::generate() {
  if (editor_.refuses_unconfirmed()) return;
  if (editor_.form()) editor_.form()->generating();
  auto made = std::make_shared<Blueprint>(Compiler::compile(editor_.design));
  if (!made->ready()) {
    GameAudio::get().ui("error");
    editor_.steps->built.reset();
    show_issues(made->issues, false);
    return editor_.refresh_buttons();
  }
  GameAudio::get().workshop("mount");
  editor_.steps->built = made;
  show_report();
}

bool Production::take_up() {
  if (blueprint()) show_report();
  return blueprint() != nullptr;
}

const Shared<Blueprint>& Production::blueprint() const {
  return editor_.steps->built;
}

void Production::show_report() {
  clear_issues();
  const Shared<Blueprint> made = blueprint();
  const Report& report = *made->report;
  std::string text = report_line(report);
  if (has_composite(made->design)) {
    const ArmorMass& armor = report.armor_mass;
    text +=
        Text::format("\n装甲 %.1f t · 占整车 %.1f%% · 内置／外置／间隙 %.0f／%.0f／%.0f kg",
                     armor.total * 0.001, armor.fraction * 100, armor.internal, armor.external, armor.spaced);
  }
  message(text);
  editor_.refresh_buttons();
  if (made->warnings.empty() && shortcomings(*made).empty()) return editor_.refresh_preview();
  show_issues(made->warnings, true);
}

void Production::outdate() {
  if (blueprint()) message("车辆设计已修改。请重新生成后进入测试。");
  editor_.steps->built.reset();
  if (lists_issues()) {
    clear_issues();
    message("已修改设计。再次制造可重新检查。");
  }
  editor_.refresh_buttons();
}

void Production::amend(const std::function<void(Dict)>& change) {
  if (blueprint()) change(blueprint()->design);
}

// ---- Issues

void Production::show_issues(const Issues& issues, bool generated) {
  clear_issues();
  Issues sorted = issues;
  const auto rest = std::ranges::stable_partition(sorted, [](const Issue& issue) { return issue.blocking; });
  const std::size_t blocking = sorted.size() - rest.size();
  const Issues grave = generated ? shortcomings(*blueprint()) : Issues();  // no mere hints
  std::string first;
  for (const Issue& issue : grave) {
    first += issue.text + "\n";
    std::erase_if(sorted, [&](const Issue& same) { return same.text == issue.text; });
  }
  sorted.insert(sorted.begin(), grave.begin(), grave.end());
  toggle_->set_text(Text::format("%d 项装配提示", sorted.size()));
  toggle_->set_visible(true);
  list_->set_visible(!generated);
  message(generated ? first + Text::format("可试车 · %d 项装配提示\n%s", sorted.size(), shown())
                    : Text::format("制造未通过 · %d 项需修正。点选问题可定位，当前设计已保留。\n%s", blocking,
                                   sorted.front().text));
  for (std::size_t i = 0; i < sorted.size(); ++i) {
    const Issue& issue = sorted[i];
    const bool hint = !issue.blocking && i >= grave.size();
    Button& row = UI::button(*rows_, (hint ? "提示 · " : "") + issue.text, [this, issue] { locate(issue); });
    row.set_align(Align::BEGIN);
    row.set_ellipsis(true);
    if (i < grave.size()) row.set(Look::TEXT, UI::WARN);
  }
  editor_.refresh_preview();
}

void Production::clear_issues() {
  toggle_->set_visible(false);
  list_->set_visible(false);
  editor_.preview.issue = {};
  rows_->free_children();
}

void Production::locate(const Issue& issue) {
  editor_.selection.cleared = editor_.selection.dismissed = false;
  if (!issue.page.empty()) {
    editor_.reset_forms();
    editor_.turn_to(issue.page == "road_wheels" ? "running" : issue.page);
    editor_.selected = std::max(0, issue.index);
    if (issue.side >= 0) editor_.side = issue.side;
    const Dict armor =
        Pages::is_composite(editor_.page) ? editor_.selection.part("armor").dict("composite") : Dict();
    if (!armor.empty()) editor_.selection.direct = true;
    if (Pages::is_module(editor_.page) || armor.flag("inside"))
      editor_.show_interior(true);
    else if (Pages::is_outside(editor_.page))
      editor_.show_interior(false);

    ScenePick found;  // as if the player had tapped it
    found.kind = ScenePick::Kind::PART;
    found.collection =
        issue.page == "road_wheels" ? "road_wheels" : std::string(Pages::collection(editor_.page));
    found.index = editor_.selected;
    found.side = issue.side;
    if (editor_.page == "base_armor") {
      const Array turrets = editor_.design.array("turrets");
      editor_.selection.armor_host = int(turrets.dict(std::size_t(editor_.selected)).whole("id"));
      editor_.selection.armor_face = editor_.selection.armor_panel = -1;
    } else if (editor_.form()) {
      editor_.form()->opened(found);
    }
    editor_.navigation.open_properties();
    editor_.navigation.refresh();
    editor_.rebuild_form(true);
  }
  editor_.preview.issue = issue;
  message(issue.text);
  editor_.refresh_preview();
}

}  // namespace tess
