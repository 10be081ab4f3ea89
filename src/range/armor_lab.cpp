#include "range/armor_lab.hpp"

#include <algorithm>
#include <cmath>

#include "combat/hits/damage_view.hpp"
#include "combat/hits/hit_report.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/core/text.hpp"
#include "ground/surfaces.hpp"
#include "range/test_range.hpp"
#include "ui/kit/screen_root.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {

namespace {

constexpr double LOWEST_MUZZLE = 0.06, SHOWN_FLIGHT = 6.5, BEHIND = 0.5;  // m
constexpr double SHORTEST_PAUSE = 0.8;                                    // s
constexpr Color CROSS = rgb(0xffd499), FLIGHT = rgb(0xe7ae64);

struct TestGun {
  std::string_view name;
  double caliber, length;  // mm, calibres
  int pattern;
};
constexpr TestGun GUNS[]{{"轻型试验炮", 45, 42, 0}, {"中型试验炮", 75, 38, 1}, {"重型试验炮", 105, 48, 2}};
constexpr std::string_view OWN_GUN = "当前驾驶火炮";
constexpr TestGun USUAL{"", 75, 38, 0};  // when nobody has a gun

Dict make_gun(const TestGun& test) {
  Dict gun = WeaponLayout::new_gun(0);
  gun.set("size", test.caliber);
  gun.set("calibers", test.length);
  gun.set("profile", double(test.pattern));
  return gun;
}

}  // namespace

ArmorLab::ArmorLab(TestRange& range)
    : range_(range),
      lines_(add<MeshNode>("Guide")),
      look_(Material::make({.vertex_colors = true,
                            .unshaded = true,
                            .fog = false,
                            .mixing = Material::Mixing::ALPHA,
                            .depth_test = false,
                            .priority = 12})) {
  lines_.shadow = Casting::OFF;
}

// ---- The controls

void ArmorLab::ready() {
  frame_ = &UI::root(*this, UI::LABORATORY);
  frame_->layer().set_visible(false);
  frame_->layer().leave_keys();  // space fires, whatever was clicked last
  Column& page = UI::column(*frame_);
  build_header(page);
  Row& content = UI::row(page);
  content.expand(true, true);
  build_result(content);
  UI::spacer(content);
  build_parameters(content);
  range_.camera().tapped.connect(this, &ArmorLab::pick);
  choose_gun(1);
}

void ArmorLab::build_header(Node& parent) {
  Panel& rail = UI::panel(parent, UI::BACK);
  header_ = &rail;
  rail.set_fit(Fit::CENTER, Fit::BEGIN);
  Row& row = UI::row(rail);
  UI::button(row, "退出实验", [this] { range_.leave_lab(); });
  targets_ = &UI::options(row, {}, -1, [this](int entry) { select_target(target_ids_[entry]); });
  targets_->set_minimum_size({154, 44});
  fold_ = &UI::button(row, "收起参数", [this] {
    parameters_->set_visible(!parameters_->visible());
    fold_->set_text(parameters_->visible() ? "收起参数" : "展开参数");
  });
  fold_->set_minimum_size({92, 44});
  UI::button(row, "恢复车辆", [this] { restore(); });
}

void ArmorLab::build_result(Node& parent) {
  Panel& panel = UI::panel(parent, UI::BACK);
  result_ = &panel;
  panel.set_fit(Fit::BEGIN, Fit::BEGIN);
  Column& column = UI::column(panel);
  UI::label(column, "来弹结果", 19);
  text_ = &column.add<LongText>("Report");
  UI::set_font_size(*text_, 14);
  more_ = &UI::button(column, "展开命中详情", [this] {
    details_ = !details_;
    show_result();
  });
  UI::quiet(UI::button(column, "重看弹道", [this] { review(); }));
  UI::button(column, "清除记录和标记", [this] { clear(); });
  panel.set_visible(false);
}

ArmorLab::Dial ArmorLab::add_dial(Node& parent, std::string_view name, std::string_view title, double low,
                                  double high, double start, std::function<void(double)> effect) {
  Row& row = UI::row(parent);
  UI::label(row, title, 13, UI::MUTED);
  UI::spacer(row);
  Dial dial{.value = &UI::label(row, "", 13, UI::ACCENT), .slider = &parent.add<Slider>(name)};
  dial.slider->set_minimum_size({0, 28});
  dial.slider->set_range(low, high, 1);
  dial.set(start);
  dial.slider->changed.connect(this, [this, dial, effect = std::move(effect)](double value) {
    dial.set(value);
    effect(value);
    guide();
  });
  return dial;
}

void ArmorLab::Dial::set(double number) const {
  slider->set_value(number);
  value->set_text(Text::format("%.0f", number));
}

void ArmorLab::build_parameters(Node& parent) {
  Panel& panel = UI::panel(parent, UI::BACK);
  parameters_ = &panel;
  panel.set_fit(Fit::END, Fit::FILL);
  Scroll& scroll = UI::form_scroll(panel);
  scroll.set_minimum_size({300, 0});
  Column& form = UI::column(scroll);
  form.expand(true, false);
  form.set(Look::GAP, 5);
  UI::label(form, "来弹参数", 18, UI::ACCENT);

  std::vector<std::string> guns;
  for (const TestGun& gun : GUNS) guns.emplace_back(gun.name);
  guns.emplace_back(OWN_GUN);
  OptionPicker& gun = UI::options(form, guns, 1, [this](int entry) { choose_gun(entry); });
  caliber_ = add_dial(form, "Caliber", "口径 / 毫米", 30, Arms::MAIN_GUN_MAX_MM, 75,
                      [this](double mm) { choose_caliber(mm); });
  std::vector<std::string> rounds;
  for (const RoundKind kind : Arms::MAIN_GUN_TYPES) rounds.emplace_back(Arms::ammo_name(kind));
  OptionPicker& round = UI::options(form, rounds, 0, [this](int entry) {
    round_ = Arms::MAIN_GUN_TYPES[entry];
    guide();
  });
  for (OptionPicker* picker : {targets_, &gun, &round}) {
    picker->menu().about_to_show.connect(this, [this] { range_.camera().clear_gesture(); });
    range_.overlays.watch(picker->menu());
  }
  add_dial(form, "ShotDistance", "射击距离 / 米", 5, 220, distance_,
           [this](double meters) { distance_ = meters; });
  UI::button(form, "采用当前观察方向", [this] {
    lock_from_camera();
    guide();
  });
  UI::button(form, "独立水平角与俯仰角", [this] { turning_->set_visible(!turning_->visible()); });
  Column& turning = UI::column(form);
  turning_ = &turning;
  azimuth_ = add_dial(turning, "Azimuth", "水平角 / 度", -180, 180, angles_.x, [this](double x) {
    turn({x, angles_.y});
  });
  elevation_ = add_dial(turning, "Elevation", "俯仰角 / 度", -15, 80, angles_.y, [this](double y) {
    turn({angles_.x, y});
  });
  turning.set_visible(false);

  Flow& row = form.add<Flow>();
  single_ = &UI::prominent(UI::button(row, "单发", [this] { fire(); }));
  series_ = &UI::button(row, "连续射击", [this] { fire_on(); });
  see_inside_ = &UI::button(row, "内构", [this] { set_inside(!inside_); });
  see_inside_->set_toggles(true);
  notice_ = &UI::notice(form, "");
  notice_->set_maximum_size({285, INF});
}

void ArmorLab::input(InputEvent& event) {
  if (event.struck(KeyCode::SPACE)) {
    event.handled = true;
    fire();
  } else if (event.struck(KeyCode::R)) {
    event.handled = true;
    restore();
  } else if (event.is_pointer()) {
    const bool covered = std::ranges::any_of(std::array{header_, parameters_, result_}, [&](Control* panel) {
      return panel->visible_in_tree() && panel->covers(event.at);
    });
    event.handled = range_.camera().handle(event, !covered);
  }
}

// ---- Coming and going

void ArmorLab::show_for(int id) {
  frame_->layer().set_visible(true);
  std::vector<std::string> names;
  target_ids_.clear();
  for (const Fleet::Item& item : range_.fleet.items()) {
    names.push_back(item.name);
    target_ids_.push_back(item.id);
  }
  targets_->set_entries(names);
  select_target(id);
}

void ArmorLab::close() {
  stop();
  drop_review();
  release_target();
  target_id_ = -1;
  point_.reset();
  inside_ = false;
  see_inside_->set_on(false);
  guide();
  frame_->layer().set_visible(false);
}

void ArmorLab::release_target() {
  if (!target_) return;
  if (!was_inside_) target_->model.cutaway.close();
  target_->halt_motion();
  target_->set_frozen(was_frozen_);
  target_ = nullptr;
}

void ArmorLab::select_target(int id) {
  const Fleet::Item* item = range_.fleet.find(id);
  if (!item || !item->vehicle) return;
  clear();
  release_target();
  target_ = item->vehicle;
  target_id_ = id;
  was_inside_ = target_->model.cutaway.active();
  was_frozen_ = target_->frozen();
  target_->halt_motion();
  target_->set_frozen(true);
  targets_->select(int(std::ranges::find(target_ids_, id) - target_ids_.begin()));

  OrbitCamera& camera = range_.camera();
  const double length = target_->design().dict("hull").real("length");
  camera.follow(*target_, target_->camera_length());
  camera.free_look = camera.selecting = true;
  camera.pitch = 0.36;
  camera.distance = clamp(length * 1.55, 7, 15);
  locked_ = false;
  if (inside_) target_->model.cutaway.open();
  notice_->set_text(RunFacts::has("mobile") ? "轻触车辆选点，拖动旋转，双指缩放。"
                                            : "左键选点，右键旋转，滚轮缩放。");
}

void ArmorLab::restore() {
  const int id = target_id_;
  if (id < 0) return;
  clear();
  target_ = nullptr;
  range_.fleet.rebuild(id, true);
  select_target(id);
  notice_->set_text("已恢复试验车。请重新选择命中点。");
}

void ArmorLab::set_inside(bool shown) {
  inside_ = shown;
  see_inside_->set_on(shown);
  if (target_) {
    if (shown)
      target_->model.cutaway.open();
    else if (!was_inside_)
      target_->model.cutaway.close();
  }
  review();
}

// ---- The gun and its place

void ArmorLab::choose_gun(int entry) {
  const Vehicle* driven = range_.driven();
  const WeaponState* own = driven ? driven->gunnery.current_weapon() : nullptr;
  gun_ = entry < int(std::size(GUNS)) ? make_gun(GUNS[entry]) : own ? own->gun.copy() : make_gun(USUAL);
  caliber_.set(gun_.real("size"));
  choose_caliber(gun_.real("size"));
  guide();
}

void ArmorLab::choose_caliber(double mm) {
  gun_.set("size", mm);
  profile_ = Arms::gun_profile(gun_);
}

void ArmorLab::pick(const Vec2& at) {
  constexpr double REACH = 92, SAME = 0.01;  // m
  if (!target_) return;
  const Sightline ray = range_.camera().ray(at);
  const std::optional<ShotTrace> contact = target_->damage.trace_round(ray.origin, ray.direction, REACH);
  if (!contact) return notice_->set_text("点击目标车辆的车体、炮塔或行走部件。");
  point_ = target_->world().inverse() * (ray.origin + ray.direction * contact->distance);
  surface_ = "目标表面";
  const auto here = [&](double distance) { return std::abs(distance - contact->distance) <= SAME; };
  for (const PathLayer& layer : contact->armor) {
    if (layer.opening || !here(layer.distance)) continue;
    surface_ = layer.label;
    break;
  }
  for (const PartCrossing& part : contact->outside) {
    if (!here(part.distance)) continue;
    surface_ = part.zone->label;
    break;
  }
  if (!locked_) lock_from_camera();
  guide();
}

Vec3 ArmorLab::aim() const {
  return point_ ? target_->world() * *point_ : target_->world_position() + UP * 0.75;
}

void ArmorLab::lock_from_camera() {
  if (!target_) return;
  outward_ = normalized(range_.camera().world_position() - aim());
  locked_ = true;
  angles_ = {degrees(std::atan2(outward_.x, outward_.z)), degrees(std::asin(outward_.y))};
  azimuth_.set(angles_.x);
  elevation_.set(angles_.y);
}

void ArmorLab::turn(const Vec2& angles) {
  angles_ = angles;
  const double around = radians(angles.x), up = radians(angles.y);
  outward_ = {std::sin(around) * std::cos(up), std::sin(up), std::cos(around) * std::cos(up)};
  locked_ = true;
}

std::optional<Projectile::Solution> ArmorLab::solution() const {
  return Projectile::aim_solution(aim() - muzzle(), Arms::round_profile(profile_, round_));
}

void ArmorLab::guide() {
  lines_.mesh = nullptr;
  if (!point_ || !target_) {
    single_->set_disabled(true);
    series_->set_disabled(true);
    return stop();
  }
  const bool low = muzzle().y < LOWEST_MUZZLE;
  const std::optional<Projectile::Solution> flight = low ? std::nullopt : solution();
  single_->set_disabled(!flight);
  series_->set_disabled(!flight && !firing_);

  std::string text = Text::format("%s\nX %.2f  Y %.2f  Z %.2f", surface_, point_->x, point_->y, point_->z);
  MeshSurface lines{.kind = MeshSurface::Kind::LINES};
  for (int axis = 0; axis < 3; ++axis) {
    Vec3 way(0.0);
    way[axis] = 0.14;
    add_line(lines, aim() - way, aim() + way, CROSS);
  }
  if (flight) {
    draw_flight(lines, *flight);
    text += Text::format("\n预计飞行 %.2f 秒", flight->time);
    const Round round = Arms::round_profile(profile_, round_);
    const double seen = flight->time * std::min(1.0, SHOWN_FLIGHT / distance_);
    const Vec3 from = Projectile::flight_position(muzzle(), flight->velocity, round, flight->time - seen);
    const double reach = distance(from, aim());
    const std::optional<ShotTrace> first =
        target_->damage.trace_round(from, normalized(aim() - from), reach + 0.04);
    if (first && first->distance < reach - 0.15) text += "\n该方向将先命中另一处表面。";
  } else {
    text += low ? "\n发射点低于场地。" : "\n该弹种无法到达指定距离。";
  }
  notice_->set_text(text);
  lines_.mesh = Mesh::make(std::move(lines), look_);
}

// The end of it, as dashes.
void ArmorLab::draw_flight(MeshSurface& lines, const Projectile::Solution& flight) const {
  constexpr int DASHES = 8;
  const Round round = Arms::round_profile(profile_, round_);
  const double seen = flight.time * std::min(1.0, SHOWN_FLIGHT / distance_), start = flight.time - seen;
  const auto at = [&](double dash) {
    return Projectile::flight_position(muzzle(), flight.velocity, round, start + seen * dash / DASHES);
  };
  for (int dash = 0; dash < DASHES; ++dash) add_line(lines, at(dash), at(dash + 0.62), FLIGHT);
}

// ---- Shots

bool ArmorLab::fire() {
  if (!point_ || !target_) return false;
  if (muzzle().y < LOWEST_MUZZLE) {
    notice_->set_text("发射点低于场地，请提高来弹角度或缩短距离。");
    return false;
  }
  const std::optional<Projectile::Solution> flight = solution();
  if (!flight) {
    notice_->set_text("该弹种无法到达指定距离。");
    return false;
  }
  ++shots_;
  notice_->set_text(Text::format("第 %d 发已发射 · %.0f 米", shots_, distance_));
  const Round round = Arms::round_profile(profile_, round_);
  const ShotRecord record{.kind = WeaponKind::MAIN_GUN,
                          .serial = range_.gunfire.next_shot_id++,
                          .point = muzzle(),
                          .direction = normalized(flight->velocity),
                          .velocity = flight->velocity,
                          .ammo = round_};
  range_.gunfire.spawn_shell({.start = muzzle(), .velocity = flight->velocity, .round = round}, record, true);
  return true;
}

void ArmorLab::fire_on() {
  if (firing_) return stop();
  if (!fire()) return;
  firing_ = true;
  wait_ = std::max(SHORTEST_PAUSE, profile_.reload);
  series_->set_text("停止连射");
}

void ArmorLab::stop() {
  firing_ = false;
  wait_ = 0;
  series_->set_text("连续射击");
}

void ArmorLab::tick(double seconds) {
  if (!firing_) return;
  wait_ -= seconds;
  if (wait_ > 0) return;
  if (!fire()) return stop();
  wait_ = std::max(SHORTEST_PAUSE, profile_.reload);
}

void ArmorLab::clear() {
  stop();
  for (Projectile* shell : range_.projectiles().below<Projectile>())
    if (shell->laboratory) shell->retire();
  if (range_.impacts.latest.target == target_) range_.impacts.latest = {};
  drop_review();
  last_.reset();
  blocked_.clear();
  details_ = false;
  shots_ = hits_ = 0;
  point_.reset();
  result_->set_visible(false);
  guide();
}

// ---- Results

void ArmorLab::impact(const ImpactEvent& event) {
  if (!target_ || event.shot.serial == counted_) return;
  const Impact* report = event.result && event.result->impact ? &*event.result->impact : nullptr;
  if (report && event.vehicle == target_) {
    counted_ = event.shot.serial;
    return record(*event.result);
  }
  const bool passed = (report && report->pass_through) || (event.plate && event.plate->pass_through);
  if (!passed) blocked(event);
}

void ArmorLab::record(const CombatResult& result) {
  ++hits_;
  last_ = DamageView::captured(*target_, result);
  blocked_.clear();
  show_result();
  review();
}

void ArmorLab::blocked(const ImpactEvent& event) {
  const std::string_view material = Surfaces::profile(event.surface).label;
  // A large round leaves a hole that the next one may fly through.
  const bool flew_through = distance(muzzle(), event.point) > distance(muzzle(), aim()) + BEHIND;
  notice_->set_text(Text::format(
      flew_through ? "从已有破孔穿过，命中%s。可另选命中点。" : "先命中%s。可改变来弹方向或距离。",
      material));
  last_.reset();
  drop_review();
  blocked_ = Text::format("%s · %s\n弹着 %.0f m/s", Arms::ammo_name(event.round.kind), material, event.speed);
  show_result();
}

void ArmorLab::show_result() {
  result_->set_visible(true);
  more_->set_visible(last_.has_value());
  more_->set_text(details_ ? "收起命中详情" : "展开命中详情");
  text_->set_text(Text::format("本车命中 %d / 已发射 %d\n%s", hits_, shots_,
                               last_ ? hit_report(*target_, *last_, details_) : blocked_));
  constexpr double WIDTH = 260, LEAST = 84, MOST = 320;  // its buttons stay on the screen
  text_->set_minimum_size({WIDTH, std::clamp(text_->whole_height(WIDTH), LEAST, MOST)});
}

void ArmorLab::review() {
  drop_review();
  if (!last_ || !target_) return;
  DamageView& view = target_->add<DamageView>("Experiment", *target_);
  view.show_parts = inside_;
  view.show(*last_);
  review_ = &view;
}

void ArmorLab::drop_review() {
  if (review_) review_->free();
  review_ = nullptr;
}

}  // namespace tess
