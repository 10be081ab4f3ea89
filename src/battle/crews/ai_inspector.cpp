/*
 * Shows a panel where one picks a crew that no player controls and reads what it does and why,
 * while its route is drawn on the ground. show() builds the widgets on first use and fills the
 * list; refresh() then looks up the picked crew in the battle and renews text and route, but does
 * nothing while the panel is hidden. Until the first show() frame_ is null, which counts as
 * hidden. The picker yields only an index, so numbers_ has to keep the order of its entries.
 */
#include "battle/crews/ai_inspector.hpp"

#include <algorithm>
#include <cmath>

#include "battle/encounter.hpp"
#include "engine/core/text.hpp"
#include "ui/kit/screen_root.hpp"

namespace tess {

namespace {

std::string decision_text(const TankAI& pilot) {
  if (!pilot.status) return "等待第一次决策";
  std::vector<int> ranked;
  // Scores that aren't finite stay out of the ranking; a NaN would also leave the sort without a
  // valid order.
  for (int action = 0; action < TankAI::ACTIONS; ++action)
    if (std::isfinite(pilot.decisions[action])) ranked.push_back(action);
  // Equal scores keep the order of their action numbers: 40, 70, 70 for actions 0, 1, 2 rank as 1,
  // 2, 0.
  std::ranges::stable_sort(ranked, std::greater(), [&](int action) { return pilot.decisions[action]; });
  const auto line = [&](int action) {
    return Text::format("%s %.0f", TankAI::ACTION_NAMES[TankAI::Action(action)], pilot.decisions[action]);
  };
  std::vector<std::string> best;
  for (const int action : ranked)
    if (best.size() < 3) best.push_back(line(action));
  // The action under way needn't be the one that ranks first. If action 2 runs with 65 while
  // action 1 has 70, the note about keeping it appears, as it does when nothing could be ranked.
  const bool stays = ranked.empty() || ranked.front() != pilot.action;
  return Text::format("决策 %s%s\n备选 %s", line(pilot.action), stays ? " · 保持当前动作以免频繁切换" : "",
                      Text::join(best, " / "));
}

}  // namespace

void AiInspector::build() {
  frame_ = &UI::root(*this, UI::BATTLE_EXTRAS);
  Panel& panel = UI::panel(*frame_, UI::BACK);
  panel.set_fit(Fit::BEGIN, Fit::CENTER);
  Column& column = UI::column(panel);
  Row& head = UI::row(column);
  UI::label(head, "AI 调试", 15, UI::ACCENT);
  who_ = &UI::options(head, {}, -1, [](int) {});
  who_->expand(true, false);
  UI::button(head, "关闭", [this] { hide(); });
  Scroll& scroll = UI::form_scroll(column);
  scroll.set_minimum_size({374, 330});
  scroll.set_maximum_size({INF, 382});
  text_ = &UI::notice(scroll, "", UI::TEXT);
  line_ = &add<MeshNode>("Route");
  line_->shadow = Casting::OFF;
}

void AiInspector::show(const std::vector<EncounterPlan::Member>& members) {
  if (!frame_) build();
  std::vector<std::pair<int, std::string>> crews;
  for (const EncounterPlan::Member& member : members)
    if (!member.player) crews.emplace_back(member.number, member.name);
  // Sorts by number, before the pairs are split into two lists that share one index.
  std::ranges::sort(crews);
  numbers_.clear();
  std::vector<std::string> names;
  for (auto& [number, name] : crews) {
    numbers_.push_back(number);
    names.push_back(std::move(name));
  }
  who_->set_entries(names);
  // With −1 for an empty list refresh() returns before it indexes numbers_.
  who_->select(names.empty() ? -1 : 0);
  frame_->layer().set_visible(true);
}

void AiInspector::hide() {
  if (!frame_) return;
  frame_->layer().set_visible(false);
  line_->mesh = nullptr;
  // Forgotten together with the mesh, or draw_route() would take the same route for drawn already
  // and leave it invisible after the next show().
  shown_route_.clear();
}

bool AiInspector::shown() const {
  return frame_ && frame_->layer().visible();
}

void AiInspector::refresh(const Encounter& battle) {
  if (!shown() || who_->selected() < 0) return;
  const int number = numbers_[who_->selected()];
  const auto member = std::ranges::find(battle.members(), number, &EncounterPlan::Member::number);
  // The vehicle in action is among those remaining: 3 remaining with one active leave 2 in
  // reserve, with none active all 3.
  const int reserves = member->remaining() - (member->active_slot >= 0 ? 1 : 0);
  const std::string head = Text::format("%s · 备用 %d\n", member->name, reserves);
  const TankAI* pilot = battle.pilot(number);
  if (!pilot) {
    text_->set_text(head + (reserves > 0 ? "等待出击" : "已淘汰"));
    // The empty route wipes the lines of the crew shown before.
    return draw_route(battle, {});
  }
  const std::string& vehicle = member->slots[member->active_slot].vehicle->entry.name;
  text_->set_text(head + vehicle + " · " + describe(*pilot));
  draw_route(battle, pilot->driver.route.corners);
}

std::string AiInspector::describe(const TankAI& pilot) const {
  const Vehicle& tank = pilot.tank;
  std::string target = "暂无";
  if (const std::optional<Contact>& contact = pilot.contact) {
    target = Text::format("玩家%02d · %.0f m · %s", contact->number,
                          distance(tank.world_position(), contact->point),
                          pilot.seen.contains(contact->number) ? "可见" : "最后目击");
  }
  std::string ammo = "无选中炮";
  if (const WeaponState* gun = tank.gunnery.current_weapon()) {
    ammo = Text::format("%s 余弹 %d · 装填 %.1f s", Arms::ammo_name(gun->kind), gun->stock.count(gun->kind),
                        gun->cooldown);
    const std::string fault = tank.gunnery.gun_failure(gun->id);
    if (!fault.empty()) ammo += " · " + fault;
  }
  std::string way = "当前位置";
  // A goal that isn't finite means that there is none, so the text says it stays where it is.
  if (std::isfinite(pilot.movement_goal.x))
    way = Text::format("前往 X %.0f / Z %.0f · 路点 %d/%d", pilot.movement_goal.x, pilot.movement_goal.z,
                       pilot.driver.route.next, pilot.driver.route.corners.size());
  const std::string mobility =
      Text::format("驱动 %.0f%% / %.0f%% · 转向 %.0f%% · 发动机 %.0f%%", 100 * Drivetrain::side(tank, 0),
                   100 * Drivetrain::side(tank, 1), 100 * (pilot.status ? pilot.status->steer : 1),
                   100 * tank.plant.condition);
  const AiFireControl& fire = pilot.fire;
  std::string text = Text::format("%s\n任务 %s · %s\n目标 %s\n开火 %s · %s\n", pilot.profile.name,
                                  pilot.order ? Tactics::name(pilot.order->role) : "待命", pilot.behaviour,
                                  target, fire.allowed ? "许可" : "等待", fire.reason);
  text += Text::format("有效射程 %.0f m · 射击机会 %.0f%%\n%s\n%s\n", fire.reach, 100 * fire.quality, way,
                       mobility);
  text += Text::format("乘员 %d · 灭火器 %d · %s\n%s\n行动原因 %s\n%s", tank.damage.effective_crew(),
                       tank.work.extinguishers(tank), tank.combat_status(), ammo, pilot.reason,
                       decision_text(pilot));
  if (!pilot.last_engagement.empty()) text += "\n上次观察 · " + pilot.last_engagement;
  return text;
}

void AiInspector::draw_route(const Encounter& battle, const std::vector<Vec3>& route) {
  constexpr double PART = 5, LIFT = 0.3;  // m
  // Corners are compared exactly, so the mesh is rebuilt only when the route changes, however
  // often refresh() runs.
  if (route == shown_route_) return;
  shown_route_ = route;
  static const MaterialRef PAINT = Material::make({.vertex_colors = true, .unshaded = true});
  MeshSurface lines{.kind = MeshSurface::Kind::LINES};
  const Battlefield& map = battle.battlefield();
  for (std::size_t leg = 1; leg < route.size(); ++leg) {
    // A leg of 12 m gets 3 parts of 4 m. At least one part, since at() divides by the number even
    // where two corners coincide.
    const int parts = std::max(1, int(std::ceil(distance(route[leg - 1], route[leg]) / PART)));
    const auto at = [&](int part) {
      const Vec3 point = glm::mix(route[leg - 1], route[leg], double(part) / parts);
      // Only x and z come from the straight leg; the height is the ground's at each point, so that
      // the line follows hills between corners.
      return map.on_ground({point.x, point.z}) + UP * LIFT;
    };
    for (int part = 0; part < parts; ++part) add_line(lines, at(part), at(part + 1), rgb(0x96ddd0));
  }
  // Fewer than two corners give no lines, and the old mesh goes.
  line_->mesh = lines.positions.empty() ? nullptr : Mesh::make(std::move(lines), PAINT);
}

}  // namespace tess
