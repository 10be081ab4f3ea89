// The pages of the analysis.

#include <algorithm>
#include <cmath>

#include "engine/core/kind_table.hpp"
#include "engine/core/text.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/interior/interior_layout.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/pages/engineering_mode.hpp"

namespace tess {

namespace {

// The order is that of AnalysisTab, since redraw looks the title up by tab.
constexpr PerKind<AnalysisTab, std::string_view> TITLES({"重心分析", "重量分布", "悬挂负载", "车辆稳定性",
                                                         "动力分析", "接地压力", "重量构成", "转动惯量",
                                                         "工程诊断", "内部结构分析"});

// From 1000 kg on the text changes to tonnes: 999 reads as 999.0 kg and 1250 as 1.25 t.
std::string kilograms(double kg) {
  return kg >= 1000 ? Text::format("%.2f t", kg * 0.001) : Text::format("%.1f kg", kg);
}

std::string offset(double value, const char* negative, const char* positive) {
  // Anything under half a millimetre would print as 0.000 with a side attached, so it is called
  // centred.
  if (std::abs(value) < 0.0005) return "居中";
  return Text::format("%s %.3f m", value < 0 ? negative : positive, std::abs(value));
}

std::string slope_text(double degrees, int axis) {
  if (std::abs(degrees) < 1e-6) return "水平 0°";
  // The first index is the axis, the second is whether the angle is positive. Along axis 0, -10
  // reads as downhill 10°; on axis 1 it reads as leaning right 10°.
  const char* ways[2][2]{{"下坡", "上坡"}, {"右倾", "左倾"}};
  return Text::format("%s %.0f°", ways[axis][degrees > 0], std::abs(degrees));
}

}  // namespace

// ---- What pages are built of

Label& EngineeringMode::pair(std::string_view title, std::string_view value) {
  // Returns the label of the value, so that a page can change the text later without being
  // rebuilt. The stability page does this for its angles and slopes.
  Row& row = UI::row(*body_);
  Label& name = UI::label(row, title, 15, UI::MUTED);
  name.set_wrap(Wrap::WORDS);
  name.expand();
  Label& shown = UI::label(row, value, 15);
  shown.set_align(Align::END);
  shown.set_wrap(Wrap::WORDS);
  shown.expand();
  shown.set_stretch(1.22);
  return shown;
}

void EngineeringMode::metric(std::string_view title, std::string_view value) {
  Column& card = UI::column(UI::panel(*body_, UI::BACK));
  UI::label(card, title, 14, UI::MUTED);
  UI::label(card, value, 23, UI::ACCENT).set_wrap(Wrap::WORDS);
}

void EngineeringMode::split(std::string_view a, std::string_view b, double kg_a, double kg_b) {
  // The text gives shares of the whole mass, but the bar compares only the two sides. With 3000
  // and 1000 kg out of 5000 the text says 60% / 20% and the bar stands at 0.75. Both divisors are
  // at least 1, so an empty vehicle does not divide by zero.
  const double all = std::max(1.0, result_->mass);
  pair(Text::format("%s / %s", a, b), Text::format("%.1f%% / %.1f%%", kg_a / all * 100, kg_b / all * 100));
  ProgressBar& bar = UI::progress(*body_, UI::ACCENT, 5);
  bar.set(Look::BOX, {.fill = rgb(0x425557), .radius = 2});
  bar.set_value(kg_a / std::max(1.0, kg_a + kg_b));
}

Button& EngineeringMode::entry(const std::string& text, std::function<void()> act) {
  Button& button = UI::button(*body_, text, std::move(act));
  button.set_align(Align::BEGIN);
  // Long text is cut off on the button, so the tooltip carries all of it.
  button.set_ellipsis(true);
  button.set_tooltip(text);
  return button;
}

void EngineeringMode::redraw() {
  title_->set_text(TITLES[tab_]);
  // The controls of the previous page go before the new ones are built, so a handler that must
  // keep its own control alive should not call redraw.
  body_->free_children();
  // Pages read result_ without testing it. This return is what lets them do so.
  if (!result_) {
    summary_->set_text("等待可读工程数据");
    UI::notice(*body_, "车辆质量资料暂不可用。仍可继续构建。");
    return;
  }
  // Only slots above the contact threshold count as carrying, the same limit by which draw_wheel
  // calls a wheel unloaded.
  const auto carrying = std::ranges::count_if(
      result_->balance.slots, [](const Balance::Slot& slot) { return slot.load > Balance::CONTACT_LOAD; });
  summary_->set_text(
      Text::format("%.2f t  ·  %.1f kW/t  ·  %s", result_->mass * 0.001, result_->kw_t,
                   result_->balance.valid ? Text::format("%d 处承载", carrying) : "支撑待确认"));
  // These follow the order of AnalysisTab too. A new tab needs an entry both here and in TITLES.
  constexpr PerKind<AnalysisTab, void (EngineeringMode::*)()> PAGES(
      {&EngineeringMode::draw_center, &EngineeringMode::draw_regions, &EngineeringMode::draw_suspension,
       &EngineeringMode::draw_stability, &EngineeringMode::draw_power, &EngineeringMode::draw_pressure,
       &EngineeringMode::draw_composition, &EngineeringMode::draw_inertia, &EngineeringMode::draw_diagnoses,
       &EngineeringMode::draw_inside});
  (this->*PAGES[tab_])();
}

// ---- Pages

void EngineeringMode::draw_center() {
  const Vec3& center = result_->center;
  metric("整车质量", Text::format("%.2f t", result_->mass * 0.001));
  // The height is measured from the floor right under the centre, whereas the next row gives it
  // from the hull's origin. A centre at y 0.3 over a floor at -0.9 reads as 1.20 m here and +0.300
  // m there.
  metric(Text::format("离地高度 · %s", result_->balance.valid ? "静态估算" : "车间基准面"),
         Text::format("%.2f m", center.y - Balance::floor_height(result_->balance, {center.x, center.z})));
  pair("高于车体原点", Text::format("%+.3f m", center.y));
  pair("横向偏移", offset(center.x, "左", "右"));
  pair("纵向偏移", offset(center.z, "前", "后"));
  std::string aboard =
      Text::format("%s · %.1f L · %d 发已计重弹药", Analysis::LOADS[load_], result_->fuel, result_->ammo);
  // The total of ammo includes belted rounds, so shells are the difference: 540 with 500 belted
  // leaves 40.
  if (result_->belted > 0)
    aboard += Text::format("\n炮弹 %d 发 · 机枪弹 %d 发", result_->ammo - result_->belted, result_->belted);
  UI::notice(*body_, aboard);
  UI::notice(*body_, "以炮塔和武器的设计安装姿态为基准，行驶转动和后坐未纳入。");
}

void EngineeringMode::draw_regions() {
  const Vec4& kg = result_->regions;
  // The quarters are ordered front left, front right, rear left, rear right. Front is therefore 0
  // + 1, and left is 0 + 2.
  split("前部", "后部", kg[0] + kg[1], kg[2] + kg[3]);
  split("左侧", "右侧", kg[0] + kg[2], kg[1] + kg[3]);
  UI::line(*body_);
  for (int i = 0; i < 4; ++i) {
    pair(Analysis::REGIONS[i],
         Text::format("%s  /  %.1f%%", kilograms(kg[i]), kg[i] / std::max(1.0, result_->mass) * 100));
  }
  UI::notice(*body_, "以车体 X=0、Z=0 分区。结构装甲按各区面板估重分摊，其他部件按编译质量元的位置统计。");
}

void EngineeringMode::draw_suspension() {
  const Balance::Result& balance = result_->balance;
  if (balance.valid) {
    double newtons = 0;
    for (const Balance::Slot& slot : balance.slots) newtons += slot.load;
    metric("预计静态支撑", Text::format("%.1f kN", newtons * 0.001));
  } else {
    UI::notice(*body_, "当前结构没有可确认的轮组静态平衡。已安装轮位仍可查看参数。");
  }
  // The chosen wheel is an index into the slots of the current result, so it has to be kept in
  // step when the result changes.
  if (wheel_) draw_wheel(balance.slots[*wheel_]);
  for (int i = 0; i < int(balance.slots.size()); ++i) {
    const Balance::Slot& slot = balance.slots[i];
    std::string text = slot.label;
    // The percentage is of the slot's reference force and is left out for wheels without load or
    // without a valid balance.
    if (balance.valid && slot.load > 0)
      text += Text::format(" · %.0f%%", slot.load / Balance::reference_force(slot) * 100);
    // The colour comes from the same function as the rings on the vehicle, so list and overlay
    // agree.
    entry(text, [this, i] { select_wheel(i); }).set(Look::TEXT, Balance::load_color(slot, balance.valid));
  }
  UI::notice(*body_, "轮胎按额定承载着色。履带负重轮无独立额定值，颜色采用游戏支撑上限。");
}

void EngineeringMode::draw_wheel(const Balance::Slot& slot) {
  const bool valid = result_->balance.valid;
  UI::label(*body_, Text::format("%s · %s", slot.label, slot.name), 17, UI::ACCENT);
  pair("额定承载", slot.rating > 0 ? Text::format("%.1f kN", slot.rating * 0.001) : "未提供");
  pair("静载与行程", valid ? Text::format("%.1f kN · %.0f / %.0f mm", slot.load * 0.001,
                                          slot.compression * 1000, slot.maximum * 1000)
                           : std::string("无法估算"));
  // With 120 mm of travel and 50 mm compressed, 70 mm are left.
  pair("剩余压缩行程", valid ? Text::format("%.0f mm", (slot.maximum - slot.compression) * 1000) : "—");
  pair("弹簧刚度", slot.rate > 0 ? Text::format("%.1f kN/m", slot.rate * 0.001) : "—");
  pair("减震阻尼", slot.damping > 0 ? Text::format("%.1f kN·s/m", slot.damping * 0.001) : "—");
  pair("预载", "当前模型未配置独立预载");
  if (valid) {
    const double share = slot.load / Balance::reference_force(slot) * 100;
    // A slot that is not eligible is named as such before any percentage. For the others the
    // wording tells whether the share refers to a rating or to the game's support limit.
    pair("利用率", !slot.eligible    ? std::string("未安装悬挂")
                   : slot.rating > 0 ? Text::format("%.0f%% · 额定值", share)
                                     : Text::format("%.0f%% · 游戏支撑上限", share));
    // The test for contact comes first. Overload is reported only against a real rating, so a
    // wheel without one reads as carrying however large its load is.
    pair("预计状态", slot.load <= Balance::CONTACT_LOAD           ? "未承载"
                     : slot.rating > 0 && slot.load > slot.rating ? "超过额定承载"
                                                                  : "承载");
  }
  UI::line(*body_);
}

void EngineeringMode::draw_stability() {
  // The labels are created with placeholders and kept, and update_stability fills them at the end
  // of this method and can do so again later without a rebuild.
  stability_ = &UI::notice(*body_, "", UI::ACCENT);
  for (std::size_t i = 0; i < 4; ++i)
    angles_[i] = &pair(std::string(Analysis::DIRECTIONS[i]) + "静态倾覆", "—");
  UI::line(*body_);
  constexpr const char* SLOPES[]{"纵向坡度", "横向坡度"};
  for (int axis = 0; axis < 2; ++axis) {
    Label& shown = pair(SLOPES[axis], slope_text(slope_[axis], axis));
    Slider& slider = body_->add<Slider>();
    slider.set_range(-60, 60, 1);
    slider.set_value(slope_[axis]);
    slider.set_minimum_size({0, 40});
    // Connected after set_value, so that putting in the present slope does not count as a change
    // by the player. The captured label lives in the same body as the slider and goes away along
    // with it.
    slider.changed.connect([this, axis, &shown](double value) {
      slope_[axis] = value;
      shown.set_text(slope_text(value, axis));
      // Only the layers are refreshed. A redraw would free the slider that is being dragged.
      refresh_layers();
    });
  }
  UI::button(*body_, "恢复水平", [this] {
    slope_ = {};
    // Here the page is rebuilt, because the sliders and their texts have to return to zero as
    // well.
    redraw();
    refresh_layers();
  });
  UI::notice(*body_, "坡度预览只投影世界重力。临界角用于静态参考，行驶时可能先滑移或动态倾覆。");
  update_stability();
}

// The angles are those of level ground; what is left follows the slope.
void EngineeringMode::update_stability() {
  // The stability page may not be the one shown, or there may be no result, so both are tested.
  if (!stability_ || !result_) return;
  const Balance::Result& balance = result_->balance;
  if (!balance.valid) return stability_->set_text("有效接地支撑不足，无法估算稳定性。");
  const Balance::Stability& leaning = shown_.projected;
  stability_->set_text(Text::format("%s · 最短边缘余量 %+.2f m",
                                    leaning.inside ? "重心投影在支撑区内" : "重心投影超出支撑区",
                                    leaning.margin));
  // Computed for gravity straight down, apart from shown_.projected, which holds the slope set by
  // the player.
  const Balance::Stability level = Balance::stability(balance, result_->center, -UP);
  if (!level.directions) return;
  for (std::size_t i = 0; i < 4; ++i) {
    if (!angles_[i]) continue;
    // The vehicle tips when its centre stands over the edge, so the angle follows from the
    // distance to that edge and the height: 1.0 m out and 1.5 m up give 33.7°.
    std::string text = Text::format("%.1f°", degrees(std::atan2((*level.directions)[i], level.height)));
    // The remaining distance is added only if the leaning case has figures for the directions; the
    // level angle is shown either way.
    if (leaning.directions) text += Text::format(" · 余量 %.2f m", (*leaning.directions)[i]);
    angles_[i]->set_text(text);
  }
}

void EngineeringMode::draw_power() {
  const Transmission& drive = compiled_->report->drive;
  metric("额定功重比", Text::format("%.1f kW/t  ·  %.1f hp/t", result_->kw_t, result_->kw_t * 1.341022));
  pair("发动机", result_->engine);
  pair("参与驱动额定功率", Text::format("%.1f kW", result_->power));
  // With an efficiency of 0.85, 500 kW from the engine leave 425 kW after the transmission.
  pair("传动后参考功率", Text::format("%.1f kW", result_->power * drive.efficiency));
  pair("最大扭矩", "现有引擎没有 N·m 曲线");
  pair("行走形式", result_->drive_label);
  pair("变速器", Text::format("%d 前进 / %d 倒车", drive.forward, drive.reverse));
  pair("传动倍率与效率", Text::format("×%.2f  ·  %.0f%%", drive.leverage, drive.efficiency * 100));
  // The speed is held in m/s: 15 becomes 54 km/h.
  pair("传动速度上限", Text::format("%.1f km/h", drive.speed * 3.6));
  if (compiled_->report->engine_profile && compiled_->report->engine_profile->legacy)
    UI::notice(*body_, "旧式方案沿用运行时主动力组的额定输出规则。");
}

void EngineeringMode::draw_pressure() {
  const Balance::Result& balance = result_->balance;
  if (!balance.valid) {
    UI::notice(*body_, "缺少稳定的接地支撑，无法估算接地压力。");
    return;
  }
  double area = 0, newtons = 0;
  for (const Balance::Strip& strip : balance.strips) {
    area += strip.area;
    newtons += strip.load;
    pair(strip.side == 0 ? "左履带" : "右履带", Text::format("%.2f m²  ·  %.1f kPa", strip.area, strip.kpa));
    pair("有效接地长度", Text::format("%.2f m", strip.length));
  }
  if (area > 0) {
    // The average is total force over total area, not the mean of the strips. 100 kN on 2 m² and
    // 50 kN on 0.5 m² give 60 kPa, where the mean of 50 and 100 would be 75.
    metric(Text::format("有效履带平均 · %.2f m²", area), Text::format("%.1f kPa", newtons / area * 0.001));
    UI::notice(*body_, "按承载负重轮之间的有效带段估算，吊起、包绕和导轮段未计入。");
  }
  // Load on tyres has no contact area here and is given as a force. The hint about missing track
  // length appears only if there is neither tyre load nor track area.
  if (balance.tire_load > 0) {
    pair("非履带接地负载", Text::format("%.1f kN", balance.tire_load * 0.001));
    UI::notice(*body_, "非履带轮当前没有接地面积模型。轮位与整车综合压力暂缺。");
  } else if (area == 0) {
    UI::notice(*body_, "承载轮之间尚未形成可估算的履带接地长度。");
  }
}

void EngineeringMode::draw_composition() {
  const double all = std::max(1.0, result_->mass);
  if (shown_.part) {
    const Analysis::Part& part = *shown_.part;
    metric(part.title, kilograms(part.mass));
    pair("占整车质量", Text::format("%.1f%%", part.mass / all * 100));
    pair("部件重心 XYZ", Text::format("%.2f / %.2f / %.2f m", part.center.x, part.center.y, part.center.z));
    UI::line(*body_);
  }
  for (std::size_t i = 0; i < Analysis::CATEGORIES.size(); ++i) {
    const double kg = result_->groups[i];
    // Categories without mass are skipped, so the list shows only what the vehicle has.
    if (kg <= 0) continue;
    const auto category = MassRow::Category(i);
    entry(Text::format("%s · %s · %.1f%%", Analysis::CATEGORIES[MassRow::Category(i)], kilograms(kg),
                       kg / all * 100),
          [this, category] { focus(category); });
    // Only the category in focus is unfolded into its parts.
    if (shown_.focus != category) continue;
    int listed = 0;
    for (const Analysis::Part& part : result_->parts) {
      // The counter rises only for parts of this category, because the first test ends the
      // condition for others. It takes the first five in the order of the result, so calling them
      // the heaviest relies on parts being sorted by mass.
      if (part.category != category || ++listed > 5) continue;
      // The button keeps its own copy of the part, which stays good when the result is replaced.
      entry(Text::format("   %s  ·  %s", part.title, kilograms(part.mass)),
            [this, part] { select_part(part); });
    }
  }
  UI::notice(*body_, "分类显示本类最重的五项，车上其他部件可直接点选。");
}

void EngineeringMode::draw_inertia() {
  const Basis tensor = inertia();
  std::string text = "当前结构缺少可用物理惯量。";
  // All three main moments must be positive; otherwise the text above, which says that there is no
  // usable inertia, stays.
  if (tensor[0][0] > 0 && tensor[1][1] > 0 && tensor[2][2] > 0) {
    text = Text::format("俯仰 X   %.0f kg·m²\n横滚 Z   %.0f kg·m²\n偏航 Y   %.0f kg·m²", tensor[0][0],
                        tensor[2][2], tensor[1][1]);
    const double xy = tensor[1][0], xz = tensor[2][0], yz = tensor[2][1];
    // Smaller couplings would print as zero with a sign, so the lines appear only if at least one
    // exceeds 0.5. All three are then shown together.
    if (std::max({std::abs(xy), std::abs(xz), std::abs(yz)}) > 0.5)
      text += Text::format("\n轴间耦合 XY / XZ / YZ\n%+.0f / %+.0f / %+.0f kg·m²", xy, xz, yz);
  }
  UI::notice(*body_, text, UI::TEXT);
  UI::notice(*body_, "以整车重心为参考。由试车时使用的同一组碰撞体自动求得。");
  UI::notice(*body_, "惯量决定相同力矩下的旋转响应。静态倾覆余量可在「稳定」查看。");
}

void EngineeringMode::draw_diagnoses() {
  if (result_->mixed_saved)
    UI::notice(*body_, "蓝图保留了履带配置，目前只启用轮式底盘。停用机构未计重或承载。");
  if (result_->diagnoses.empty()) UI::notice(*body_, "当前静态结果没有触发这些工程警告。");
  for (const std::string& text : result_->diagnoses)
    UI::notice(UI::panel(*body_, rgb(0x29271f).with_alpha(0.92)), text, UI::ACCENT);
  UI::notice(*body_, "提示用于修改设计参考。可继续保存或使用原有生成和试车入口。");
}

void EngineeringMode::draw_inside() {
  // The interior is analysed when this page is first drawn and then kept. Whatever replaces
  // compiled_ has to clear interior_ too, or the page goes on showing the earlier layout.
  if (!interior_) {
    const DesignContext& context = *compiled_->context;
    interior_ = InteriorGeometry::analyze(context, InteriorGeometry::all_sites(context),
                                          *InteriorLayout::installed(context));
  }
  const InteriorGeometry::Statistics& figures = *interior_;
  // A report without interior fittings counts as a default one, so the rows below are still drawn.
  const Report::InteriorMass added = compiled_->report->interior_fittings.value_or(Report::InteriorMass());
  pair("规划区域", Text::format("%d", figures.regions.size()));
  pair("实体隔板 / 衬层", Text::format("%d / %d", figures.boards, figures.liners));
  pair("有效贴面覆盖", Text::format("%.2f m²", figures.union_area));
  // The ratio is given only for a reference area that is not practically zero, which keeps the
  // division meaningful.
  pair("参考面覆盖率", figures.main_area > 0.0001
                           ? Text::format("%.1f%%（估算）", 100 * figures.union_area / figures.main_area)
                           : std::string("缺少可用参考面"));
  if (figures.free_area > 0) pair("独立放置衬层面积", Text::format("%.2f m²", figures.free_area));
  pair("隔板和衬层增重", kilograms(added.mass));
  pair("重心偏移", Text::format("X %+.3f · Y %+.3f · Z %+.3f m", added.center_delta.x, added.center_delta.y,
                                added.center_delta.z));
  // The note on overlapping regions makes sense only if there are some.
  if (figures.regions.empty()) return;
  UI::notice(*body_, "区域可重叠。占用率按各部件包围盒在区域内的体积估算。");
  for (const InteriorGeometry::Statistics::Region& region : figures.regions) {
    UI::line(*body_);
    UI::notice(*body_, region.name, UI::ACCENT);
    pair(Text::format("%.2f × %.2f × %.2f m", region.size.x, region.size.y, region.size.z),
         Text::format("%.2f m³", region.volume));
    pair(Text::format("范围内 %d 个部件", region.names.size()),
         Text::format("占用约 %.0f%%", region.occupied * 100));
    std::vector<std::string> names(region.names.begin(), region.names.end());
    if (!names.empty()) UI::notice(*body_, Text::join(names, "、"));
  }
}

}  // namespace tess
