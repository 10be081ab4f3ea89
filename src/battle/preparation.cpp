/*
 * Puts a cover over the screen and runs one coroutine behind it that requests the map, prepares
 * the candidate vehicles, draws up the plan and builds prototypes. It ends by emitting either
 * finished, with the plan and the loaded map, or failed, with a line for the player. The cover has
 * to be shown first, because the coroutine writes into the two labels made with it.
 */
#include "battle/preparation.hpp"

#include "battle/battle_ui.hpp"
#include "engine/core/clock.hpp"
#include "engine/core/random.hpp"
#include "engine/core/text.hpp"
#include "engine/render/preparation.hpp"
#include "engine/scene/tween.hpp"
#include "ui/kit/screen_root.hpp"
#include "vehicle/model/prototype.hpp"

namespace tess {

namespace {

constexpr double WIDTH = 390, SHADE = 0.64;
constexpr int SHORTEST = 6000, LONGEST = 15000;  // ms; it takes at least so long, by chance
constexpr double FAREWELL = 0.43;                // s

// What the battle would have to build behind its own cover.
Task build_ahead(Node& owner, const EncounterPlan& plan, std::int64_t until_ms) {
  // Lives in the coroutine's frame, so it holds across every wait below until the task ends.
  const Preparation hidden(SceneView::main());  // vehicles get more of each frame
  for (const EncounterPlan::Member& member : plan.roster) {
    // The time is checked before each build: one begun just short of the limit still runs to its
    // end, and the rest are skipped.
    for (const EncounterPlan::Sortie& sortie : member.slots)
      if (Clock::milliseconds() < until_ms)
        co_await build_prototype(owner, sortie.vehicle->blueprint->context);
  }
}

}  // namespace

BattlePreparation::BattlePreparation(Formation& formation, const BattleMaps::Entry& map,
                                     Formation::Vehicles line_up, std::vector<StoredVehicle> candidates)
    : formation_(formation), map_(map), line_up_(std::move(line_up)), candidates_(std::move(candidates)) {}

void BattlePreparation::ready() {
  show_cover();
  prepare();
}

void BattlePreparation::show_cover() {
  ScreenFrame& frame = UI::root(*this, UI::SHEET);
  BattleUi::cover(frame.layer(), SHADE, BattleUi::map_preview(map_));
  Column& card = UI::centered_card(frame, WIDTH);
  caption_ = &UI::label(card, "正在做最后装备……", 22, UI::ACCENT);
  phase_ = &UI::notice(card, "正在核对参战载具");
  card.set_opacity(0);
  tween(card).glide(card, &Control::opacity, &Control::set_opacity, 1, 0.21);
}

Task BattlePreparation::prepare() {
  Random& chance = Random::common();
  // Counted from before any work, so the work is part of the wait: of 9000 ms drawn, 7000 ms of
  // work leave 2000 to wait, and 12000 leave none.
  const std::int64_t earliest = Clock::milliseconds() + chance.whole(SHORTEST, LONGEST);
  co_await next_frame();  // whoever made this is listening by now

  const std::string path = map_.scene();
  if (!Loader::request(this, path)) {
    failed.emit(Text::format("无法请求《%s》地图资源。", map_.name));
    co_return;
  }
  Formation::Vehicles pool;
  for (const StoredVehicle& candidate : candidates_) {  // one a frame, so that the picture never stands still
    co_await next_frame();
    // A vehicle with a problem is dropped quietly; only an empty pool ends the attempt.
    if (Shared<PreparedVehicle> vehicle = formation_.prepare(candidate); vehicle->problem.empty())
      pool.push_back(std::move(vehicle));
  }
  if (pool.empty()) {
    failed.emit("AI 车辆池中没有符合参战条件的车辆。");
    co_return;
  }
  const std::uint32_t seed = chance.draw();
  const EncounterPlanRef plan =
      std::make_shared<EncounterPlan>(Formation::plan(line_up_, pool, seed, chance.chance(0.5)));
  phase_->set_text("已分配出击位置、编号和备战载具");
  co_await build_ahead(*this, *plan, earliest);
  co_await until([earliest] { return Clock::milliseconds() >= earliest; });
  // The map was requested first and may be there by now. No longer RUNNING doesn't mean success:
  // that shows only in whether take() yields a scene.
  if (Loader::state(path) == Loader::State::RUNNING) {
    phase_->set_text("正在读取地图资源");
    co_await until([this] { return Loader::state(map_.scene()) != Loader::State::RUNNING; });
  }
  const LoadedMap map{path, Loader::take(path)};
  if (!map.scene) {
    failed.emit(Text::format("无法读取《%s》，请返回备战界面重试。", map_.name));
    co_return;
  }
  caption_->set_text("准备完毕");
  phase_->set_text(Text::format("前往%s", map_.name));
  co_await tess::seconds(FAREWELL);
  finished.emit(plan, map);
}

}  // namespace tess
