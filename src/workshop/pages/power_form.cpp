/*
 * Edits engines, fuel tanks, gearboxes and radiators, and sums up whether they suit each other.
 * The header offers a catalog while there is no engine, draw_part then shows the controls for the
 * selected module, and refresh_readouts fills the notices that drawing left empty. The choices
 * family_, rating_ and diesel_ describe the engine to come and reach the design through
 * engine_config. preview_power_pack completes a copy of the design with what is lacking and
 * presents it as a proposal, so the design itself stays unchanged until then.
 */
#include "workshop/pages/power_form.hpp"

#include <algorithm>
#include <cmath>

#include "engine/core/files.hpp"
#include "engine/core/text.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/model/inside/powertrain_art.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/shaping/assistance.hpp"

namespace tess {

namespace {

// Share of full load at which consumption is estimated, for the readouts and for the tank of the
// power pack alike.
constexpr double REFERENCE_LOAD = 0.55;
constexpr std::string_view INLINE = "inline";
// The order matters: a false or true diesel flag is used directly as the index.
constexpr std::string_view INLINE_FUELS[]{"直列汽油", "直列柴油"};

// The same limits as the airflow slider of draw_radiator, so a record with a value outside them
// does not distort the sum. A missing value counts as 1.
double clamped_airflow(const Dict& radiator) {
  return std::clamp(radiator.real("capacity", 1), 0.5, 1.5);
}

}  // namespace

// ---- The page

void PowerForm::draw_end() {
  const Dict part = selected_part();
  if (!part.empty() && module_kind(part) == ModuleKind::ENGINE) draw_engine_advice(editor, editor.selected);
}

// One engine at most can be added here, since primary_engine is negative just when there is none;
// the other kinds are not limited by this.
bool PowerForm::can_add() {
  return chosen() != ModuleKind::ENGINE || Power::primary_engine(editor.design.array("modules")) < 0;
}

void PowerForm::draw_header() {
  overview_ = &UI::notice(editor.sections(), "");
  // Made again by draw_engine if an engine is selected; until then refresh_readouts must not write
  // to it.
  engine_readout_ = nullptr;
  if (chosen() == ModuleKind::ENGINE && can_add()) draw_catalog();
  Button& pack = UI::button(editor.sections(), "预览整体动力包", [this] { preview_power_pack(); });
  if (Power::primary_engine(editor.design.array("modules")) < 0) UI::prominent(pack);
  UI::line(editor.sections());
}

void PowerForm::draw_part(Dict part) {
  // Any kind without a case of its own ends up with the radiator's controls, so a new kind needs
  // its case here.
  switch (module_kind(part)) {
    case ModuleKind::ENGINE:
      return draw_engine(part);
    case ModuleKind::FUEL:
      return draw_fuel(part);
    case ModuleKind::GEARBOX:
      return draw_gearbox(part);
    default:
      return draw_radiator(part);
  }
}

void PowerForm::card(const std::string& art) {
  const std::string file = PowertrainArt::card_file(art);
  // A missing picture is simply left out; the controls do not depend on it.
  if (!Files::has_data(file)) return;
  PictureBox& picture =
      editor.sections().add<PictureBox>({}, Texture::load(file, {.filter = Texture::Filter::MIPMAPS}));
  picture.set_minimum_size({0, 110});
  picture.set_touch(Touch::IGNORE);
}

// ---- The engine that is to come

Dict PowerForm::engine_config() const {
  // The catalog, describe and the power pack all use this, so the figures shown belong to the
  // engine that gets installed.
  return Power::engine_config(Power::ENGINE_KEYS[family_], rating_, diesel_);
}

void PowerForm::describe(Design::ModuleRequest& request) {
  if (request.kind == ModuleKind::ENGINE) request.configuration = engine_config();
}

void PowerForm::draw_catalog() {
  Column& page = editor.sections();
  // Each choice rebuilds the form, because the fuel row and the figures depend on it. set is
  // copied into the callback, which outlives this function; a reference would dangle.
  const auto choice = [&](std::span<const std::string_view> names, int active, auto set) {
    UI::options(page, names, active, [this, set](int entry) {
      set(entry);
      editor.rebuild_form();
    });
  };
  UI::notice(page, "发动机母胚");
  choice(Power::ENGINE_NAMES, family_, [this](int entry) { family_ = entry; });
  if (Power::ENGINE_KEYS[family_] == INLINE)
    choice(INLINE_FUELS, diesel_, [this](int entry) { diesel_ = entry == 1; });
  const EngineProfile engine = Power::engine(engine_config());
  card(std::string(engine.art));
  UI::notice(page, "初始功率等级");
  choice(Power::POWER_NAMES, rating_, [this](int entry) { rating_ = entry; });
  UI::label(
      page,
      Text::format("%.0f kW · %.0f kg · 怠速 %.1f L/h", engine.kw, engine.mass, Power::fuel_rate(engine, 0)),
      14, UI::ACCENT);
}

// ---- Engines

void PowerForm::level(Dict part, const char* key, const char* title,
                      std::span<const std::string_view> names) {
  // A part without the key shows entry 1, which is not stored until the player chooses. The
  // callback keeps key and title as bare pointers, so both must be literals.
  UI::notice(editor.sections(), title);
  UI::options(editor.sections(), names, int(part.whole(key, 1)), [this, part, key, title](int entry) mutable {
    part.set(key, double(entry));
    editor.installed(Text::format("已更新%s。", title));
  });
}

void PowerForm::draw_engine(Dict part) {
  Column& page = editor.sections();
  const std::string family = part.text("engine_family");
  // An engine without a family comes from an old blueprint. It gets an extra first entry in the
  // picker and, until a family is chosen, no further controls.
  const bool legacy = family.empty();
  std::vector<std::string> names(Power::ENGINE_NAMES.begin(), Power::ENGINE_NAMES.end());
  if (legacy) names.insert(names.begin(), "旧蓝图兼容配置");
  const auto known = std::ranges::find(Power::ENGINE_KEYS, family);
  const int active = legacy ? 0 : int(known - Power::ENGINE_KEYS.begin());
  UI::options(page, names, active, [this, part, legacy](int entry) {
    // Undoes the shift by the extra entry: on an old engine entry 3 means family 2, and entry 0
    // gives -1, which changes nothing.
    const int next = entry - (legacy ? 1 : 0);
    if (next < 0) return;
    Dict engine = part;
    // Read before the merge below, which writes a new configuration over the record. Rating and
    // size survive the change of family, as do position and direction.
    const double rating = engine.real("power_rating", 1), size = engine.real("engine_size", 1);
    // These describe the old family's engine and would otherwise linger beside the new one, for
    // instance a cylinder count it does not offer.
    for (const char* key : {"model", "mixture", "cylinders", "displacement", "inline_diesel"})
      engine.remove(key);
    engine.merge(Power::engine_config(Power::ENGINE_KEYS[next], int(rating)));
    engine.set("engine_size", size);
    editor.installed("已更换发动机母胚，保留位置和方向。");
  }).set_name("EnginePreset");
  card(PowertrainArt::key_for(part));
  engine_readout_ = &UI::notice(page, "", UI::ACCENT);
  if (legacy) {
    UI::notice(page, "沿用旧蓝图的功率、重量和安装空间。选择正式母胚可编辑气缸数及尺寸。");
    return;
  }

  if (family == INLINE) {
    UI::options(page, INLINE_FUELS, part.flag("inline_diesel"), [this, part](int entry) mutable {
      part.set("inline_diesel", entry == 1);
      editor.installed("已更换直列发动机燃料配置。");
    });
  }
  const std::span<const int> cylinders = Power::cylinder_choices(family);
  // Families without a choice of cylinders get no displacement control either.
  if (!cylinders.empty()) {
    UI::notice(page, "气缸数量");
    std::vector<std::string> counts;
    for (const int count : cylinders) counts.push_back(Text::format("%d 缸", count));
    // A stored count that the family does not list marks no entry, instead of passing for the
    // first one.
    const auto found = std::ranges::find(cylinders, int(part.whole("cylinders")));
    // The callback copies the span but not the numbers behind it, so cylinder_choices must return
    // a view of lasting data.
    UI::options(page, counts, found == cylinders.end() ? -1 : int(found - cylinders.begin()),
                [this, part, cylinders](int entry) mutable {
                  part.set("cylinders", double(cylinders[entry]));
                  editor.installed("已更新发动机气缸排列和占用空间。");
                });
    level(part, "displacement", "排量等级", Power::DISPLACEMENT_NAMES);
  }
  level(part, "engine_size", "尺寸等级", Power::SIZE_NAMES);
  level(part, "power_rating", "功率等级", Power::POWER_NAMES);
}

// ---- Tanks

void PowerForm::draw_fuel(Dict part) {
  Column& page = editor.sections();
  const int shape = Power::fuel_shape(part);
  const bool cylinder = shape == 1, wedge = shape == 2;
  UI::options(page, Power::TANK_NAMES, shape, [this, part](int next) mutable {
    // Brings the old size within the limits first. A cylinder then needs equal width and height
    // and takes the smaller: 0.8 by 0.5 m becomes 0.5 by 0.5 m.
    Vec3 size = glm::clamp(Power::fuel_size(part), Vec3(Power::TANK_MIN_AXIS), Vec3(Power::TANK_MAX_AXIS));
    if (next == 1) size.x = size.y = std::min(size.x, size.y);
    // Has to precede size_fuel, which works out the capacity from the record and so must find the
    // new shape there.
    part.set("tank_shape", double(next));
    size_fuel(part, size);
    editor.installed("已更换油箱形状。");
  });
  card(std::string(Power::TANK_ART[shape]));

  // The upper limit of the capacity field is worked out at drawing, so the form is redrawn once a
  // size edit is over.
  const auto redraw = [this] { editor.rebuild_form(); };
  const char* titles[]{cylinder ? "油箱直径" : "油箱宽度", "油箱高度", "油箱长度"};
  const Vec3 now = Power::fuel_size(part);
  for (int axis = 0; axis < 3; ++axis) {
    // The height of a cylinder follows its diameter and gets no slider of its own.
    if (cylinder && axis == 1) continue;
    // The range stretches for a tank that is already beyond the limit, so that its present size
    // still lies on the slider.
    editor.kit.slider({.title = titles[axis],
                       .value = now[axis],
                       .low = Power::TANK_MIN_AXIS,
                       .high = std::max(Power::TANK_MAX_AXIS, now[axis]),
                       .unit = " m",
                       .apply =
                           [this, part, axis, cylinder](double value) {
                             // Read afresh on each move; a size remembered from drawing would undo
                             // what the other sliders have changed since.
                             Vec3 size = Power::fuel_size(part);
                             size[axis] = value;
                             if (cylinder) size.y = size.x;
                             size_fuel(part, size);
                           },
                       .after_edit = redraw});
  }
  if (wedge) {
    editor.kit.slider({.title = "上缘收窄比例",
                       .value = Power::tank_taper(part) * 100,
                       .low = 0,
                       .high = 75,
                       .step = 1,
                       .unit = "%",
                       .apply =
                           [this, part](double value) mutable {
                             // Shown in percent and stored as a fraction, 30 as 0.3. The size
                             // stays the same, but a narrower top holds less, so size_fuel has to
                             // limit the capacity again.
                             part.set("tank_taper", value * 0.01);
                             size_fuel(part, Power::fuel_size(part));
                           },
                       .after_edit = redraw});
  }
  const FieldSpec fields[]{{"capacity", "燃油容量", 1, std::floor(Power::fuel_capacity(part)), 1, " L"},
                           {"fill", "出发油量", 0, 100, 1, "%"}};
  editor.kit.fields(part, fields, true);
}

// A tank that is drawn smaller and larger again in one go holds what it did.
void PowerForm::size_fuel(const Dict& part, const Vec3& size) {
  Dict tank = part;
  tank.set("tank_size", numbers(size));
  tank.remove("size_scale");
  double before = tank.real("capacity");
  // During an edit the capacity from its start counts, not the one already cut down. A tank of 200
  // L squeezed to hold 120.7 L gets 120; drawn up to 300 L in the same edit it returns to 200,
  // where the current value would leave it at 120. The index check covers a tank that the starting
  // state did not have.
  if (editor.history.editing()) {
    const Array start = editor.history.head().array("modules");
    if (std::size_t(editor.selected) < start.size())
      before = start.dict(std::size_t(editor.selected)).real("capacity", before);
  }
  // A larger tank does not gain fuel by itself, and a tiny one keeps at least 1 L. Whole litres
  // match the limit of the capacity field.
  tank.set("capacity", std::max(1.0, std::min(before, std::floor(Power::fuel_capacity(tank)))));
  editor.selection.sync_component();
}

// ---- Gearboxes and radiators

void PowerForm::draw_gearbox(Dict part) {
  Column& page = editor.sections();
  const Power::Gearbox& gearbox = Power::gearbox(part);
  UI::options(page, UI::names(Power::GEARBOXES), int(part.whole("gearbox_model")),
              [this, part](int entry) mutable {
                part.set("gearbox_model", double(entry));
                // Without these keys the sliders fall back to the usual gear counts of the new
                // model; kept, they would carry over the old model's.
                part.remove("forward_gears");
                part.remove("reverse_gears");
                apply("变速箱已更换。");
              });
  card(PowertrainArt::key_for(part));
  UI::notice(page,
             Text::format("%.0f kg · 传动效率 %.0f%% · 自动换挡", gearbox.mass, gearbox.efficiency * 100),
             UI::ACCENT);
  const auto gears = [&](const char* key, const char* title, int usual, double low, double high) {
    editor.kit.slider({.title = title,
                       .value = part.real(key, usual),
                       .low = low,
                       .high = high,
                       .step = 1,
                       .unit = " 挡",
                       .apply = [this, part, key](double value) mutable {
                         part.set(key, value);
                         editor.selection.sync_component();
                       }});
  };
  gears("forward_gears", "前进挡数量", gearbox.forward, 3, 8);
  gears("reverse_gears", "倒车挡数量", gearbox.reverse, 1, 3);
  // The key "capacity" has a different meaning for each kind of module: a factor on the ratio
  // here, one on the airflow for radiators, and litres for tanks.
  static constexpr FieldSpec RATIO[]{{"capacity", "总传动比倍率", 0.75, 1.35}};
  editor.kit.fields(part, RATIO, true);
}

void PowerForm::draw_radiator(Dict part) {
  Column& page = editor.sections();
  const Power::Radiator& radiator = Power::radiator(part);
  UI::options(page, UI::names(Power::RADIATORS), int(part.whole("radiator_model")),
              [this, part](int entry) mutable {
                part.set("radiator_model", double(entry));
                apply("散热器已更换。");
              });
  card(PowertrainArt::key_for(part));
  UI::notice(page,
             Text::format("%.0f kg · 基础散热能力 %.2f · 自动关联主发动机", radiator.mass, radiator.cooling),
             UI::ACCENT);
  // Keep the range in step with clamped_airflow.
  static constexpr FieldSpec AIRFLOW[]{{"capacity", "散热风量倍率", 0.5, 1.5, 0.05}};
  editor.kit.fields(part, AIRFLOW, true);
}

// ---- Figures

void PowerForm::refresh_readouts() {
  if (!overview_) return;
  const Array modules = editor.design.array("modules");
  const int main = Power::primary_engine(modules);
  const Dict engine_part = main < 0 ? Dict() : modules.dict(std::size_t(main));
  // The profile of the whole drive as led by the main engine, which can differ from that of the
  // selected engine shown further down.
  const EngineProfile engine = main < 0 ? EngineProfile() : Power::drive_profile(modules, main);

  bool gearbox = false, tank = false;
  double fuel = 0, cooling = 0;
  for (const Dict& part : records(modules)) {
    const ModuleKind kind = module_kind(part);
    gearbox |= kind == ModuleKind::GEARBOX;
    if (kind == ModuleKind::FUEL) {
      tank = true;
      // Fuel counts no further than the tank has room for, and a missing fill means full. With 200
      // L stored, room for 180 and a fill of 50 this adds 90 L.
      fuel += std::min(part.real("capacity"), Power::fuel_capacity(part)) * part.real("fill", 100) * 0.01;
    } else if (kind == ModuleKind::RADIATOR) {
      double share = Power::radiator(part).cooling * clamped_airflow(part);
      // For old engines a radiator loses effect with its distance from the main engine: at 2 m it
      // is divided by 2.1 and keeps about 48 %.
      if (engine.legacy) {
        const DesignContext& context = editor.context();
        share /= 1 + 0.55 * length(Design::part_pose(context, part).origin -
                                   Design::part_pose(context, engine_part).origin);
      }
      // A turbine gets 88 % of what a radiator yields with other engines.
      cooling += engine.turbine() ? share * 0.88 : share;
    }
  }

  std::string text =
      Text::format("发动机 %s · 变速箱 %s\n油箱 %s · 散热器 %s", main < 0 ? "缺少" : "已安装",
                   gearbox ? "已安装" : "基础传动", tank ? Text::format("%.0f L", fuel) : "缺少",
                   cooling > 0 ? Text::format("%.2f", cooling) : "未安装");
  if (main >= 0) {
    // The margin of 0.05 forgives small shortfalls: against a need of 1.00, cooling of 0.97 passes
    // and 0.94 brings the warning.
    if (cooling + 0.05 < Power::cooling_need(engine.heating)) text += "\n持续高负载时散热不足";
    // A quarter of the hourly consumption is 15 minutes: at 80 L/h the warning appears below 20 L.
    // Without any tank it is left out, since the line above already says so.
    if (tank && fuel < 0.25 * Power::fuel_rate(engine, REFERENCE_LOAD))
      text += "\n参考负载下，出发油量估计不足 15 分钟";
  }
  overview_->set_text(text);
  if (engine_readout_ && selected_kind() == ModuleKind::ENGINE)
    engine_readout_->set_text(engine_text(Power::engine(selected_part()), engine));
}

std::string PowerForm::engine_text(const EngineProfile& engine, const EngineProfile& combined) const {
  // Mass is in kg, so the factor 1000 gives kW per tonne: 300 kW at 600 kg makes 500.
  std::string text = Text::format(
      "%.0f kW · %.0f kg · %.2f × %.2f × %.2f m\n发动机功率重量比 %.0f kW/t\n怠速 %.1f L/h · 参考负载 %.1f "
      "L/h\n"
      "参考散热需求 %.2f",
      engine.kw, engine.mass, engine.size.x, engine.size.y, engine.size.z, engine.kw * 1000 / engine.mass,
      Power::fuel_rate(engine, 0), Power::fuel_rate(engine, REFERENCE_LOAD),
      Power::cooling_need(engine.heating));
  if (engine.turbine())
    text += Text::format("\n冷启动 %.1f 秒 · 涡轮怠速持续耗油", engine.starter + engine.spool);
  else if (engine.legacy && std::abs(combined.kw - engine.kw) > 0.5)
    text += Text::format("\n旧蓝图合计额定 %.0f kW · 以主发动机统一运行", combined.kw);
  return text;
}

// ---- All that an engine needs, at once

void PowerForm::preview_power_pack() {
  // All additions go into this copy, so the early returns below can drop a half-finished pack
  // without undoing anything.
  Dict draft = editor.design.copy();
  // A handle on the draft's own array, so it also shows the modules that add puts in.
  const Array modules = draft.make_array("modules");
  EngineeringPlan plan;
  std::string warning;
  // Reports false if no room is found in the hull. Each success is noted in the plan, and an empty
  // list at the end means that nothing was lacking.
  const auto add = [&](ModuleKind kind, const Dict& configuration) {
    if (!Design::add_module(
            draft, {.kind = kind, .zone = "hull", .configuration = configuration, .require_fit = true}))
      return false;
    plan.affected.emplace_back(Design::module_spec(kind).name);
    return true;
  };
  // The engine comes first because gearbox, tank and radiator are chosen by its profile.
  if (Power::primary_engine(modules) < 0 && !add(ModuleKind::ENGINE, engine_config()))
    return editor.message("舱内放不下所选发动机。可换用更紧凑的母胚，或手动布局。");

  const int main = Power::primary_engine(modules);
  const EngineProfile engine = Power::drive_profile(modules, main);
  // Model 0 serves up to and including 290 kW, 1 up to 610 and 2 beyond, so 450 kW gets model 1.
  const double gearbox = engine.kw > 610 ? 2 : engine.kw > 290 ? 1 : 0;
  const Vec3 tank = engine.turbine() ? Vec3(0.5, 0.53, 0.85) : Power::TANK_SIZE;
  // For a turbine 0.3 hours at the reference load, or 18 minutes, which lies above the 15 that
  // refresh_readouts warns about: 300 L/h gives 90 L against a threshold of 75.
  const double liters = engine.turbine() ? std::floor(0.3 * Power::fuel_rate(engine, REFERENCE_LOAD)) : 120;
  const double radiator = Power::cooling_need(engine.heating) > 1 ? 1 : 0;
  const std::pair<ModuleKind, Dict> wanted[]{
      {ModuleKind::GEARBOX, {{"gearbox_model", gearbox}}},
      {ModuleKind::FUEL, {{"tank_shape", 0.0}, {"tank_size", numbers(tank)}, {"capacity", liters}}},
      {ModuleKind::RADIATOR, {{"radiator_model", radiator}}}};
  for (const auto& [kind, configuration] : wanted) {
    // A kind that is present in any model counts as supplied and is neither exchanged nor resized.
    const bool there = std::ranges::any_of(
        records(modules), [kind = kind](const Dict& part) { return module_kind(part) == kind; });
    if (there || add(kind, configuration)) continue;
    // The pack is given up without room for a gearbox or a tank, whereas a radiator that does not
    // fit becomes a warning beside the proposal.
    if (kind != ModuleKind::RADIATOR)
      return editor.message(Text::format("当前舱室没有空位安装%s。", Design::module_spec(kind).name));
    warning = "当前舱室放不下推荐散热器。应用后可另行布置散热。";
  }
  if (plan.affected.empty()) return editor.message("现有动力组合已就位。");

  plan.design = draft;
  plan.power_pack = true;
  plan.selection = main;
  // Must be stored before show_interior changes both values, or the plan would remember the
  // preview's view instead of the player's.
  plan.previous_view = EngineeringPlan::InteriorView{editor.interior_open, editor.interior_view};
  editor.show_interior(true, 2);  // a turret's floor would hide it
  editor.proposal.present(std::move(plan), warning);
}

}  // namespace tess
