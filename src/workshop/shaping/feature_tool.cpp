/*
 * Lets the player pick a plate and work a raised, cut or arched feature into it. tap() sets the
 * focus and rebuilds the form; drawing it fills in starting values and sets prepared_. From then
 * on the fields and the handles in the picture change the same values_, which outline() draws and
 * command() turns into an order for the proposal. What reads the focus directly, such as usual(),
 * command() and outline(), needs one to be set.
 */
#include "workshop/shaping/feature_tool.hpp"

#include <algorithm>

#include "ui/kit/widgets.hpp"
#include "vehicle/structure/hull.hpp"
#include "workshop/editor/workshop.hpp"

namespace tess {

namespace {

using StructureOperations::Command;

struct Feature {
  std::string_view name;
  Command::Kind kind;
};
constexpr Feature FEATURES[]{{"局部凸起", Command::RAISE},   {"创建凹槽", Command::RECESS},
                             {"贯穿开口", Command::OPENING}, {"边缘缺口", Command::NOTCH},
                             {"制作轮拱", Command::ARCH},    {"扩展尾舱", Command::RAISE}};
// The place of the last entry in FEATURES. It shares its kind with the first, so only the index
// tells them apart.
constexpr int BUSTLE = 5;

constexpr double CENTERED = 0.035;  // m: a plate that near to the middle has no other side

// The numbers of the page.
struct Measured {
  // arch_title also serves the depth of features that cut into the plate.
  std::string_view title, arch_title;
  double low, high, step;
  std::string_view unit;
};
// In the order of Measure, by which the rows are indexed. A title is empty where has() leaves the
// row out: arc without an arch, taper with one.
constexpr PerKind<FeatureTool::Measure, Measured> ROWS({{"轮廓宽度", "轮拱宽度", 0.04, 6, 0.01, " m"},
                                                        {"轮廓长度", "轮拱高度", 0.04, 3, 0.01, " m"},
                                                        {"平面横向偏移", "纵向偏移", -3.8, 3.8, 0.01, " m"},
                                                        {"平面纵向偏移", "轮拱下沿偏移", -2, 2, 0.01, " m"},
                                                        {"扩展高度", "深度", 0.03, 2.4, 0.01, " m"},
                                                        {"", "圆弧程度", 0.5, 2, 0.05, ""},
                                                        {"平面旋转", "开口倾角", -180, 180, 1, "°"},
                                                        {"端面收缩比例", "", 0.35, 1, 0.01, "×"}});

}  // namespace

// ---- The page

void FeatureTool::draw() {
  UI::options(editor.sections(), UI::names(FEATURES), feature_, [this](int chosen) {
    feature_ = chosen;
    // Needed here as well as in draw_work(), which sees no difference between two features of the
    // same kind.
    restart();
    editor.rebuild_form();
  }).set_name("Feature");
  draw_work(FEATURES[feature_].kind);
}

void FeatureTool::draw_work(Kind kind) {
  Column& page = editor.sections();
  if (kind != kind_) restart();
  kind_ = kind;
  if (!piece.focus) {
    UI::notice(page, "点选目标装甲面，编辑局部加工范围。");
    return;
  }
  // The plate has to belong to the hull and face within about 63° of straight sideways.
  if (is_arch() && (piece.host != 0 || std::abs(piece.focus->normal.x) < 0.45)) {
    UI::notice(page, "轮拱应选在车体侧板。可使用正侧视图。", UI::WARN);
    return;
  }

  // Arches keep their choice of shape apart from the other features. The callback writes to the
  // member behind the reference, not to a local.
  int& form = is_arch() ? arch_style_ : form_;
  const std::array<std::string_view, 5>& forms =
      is_arch() ? StructureOperations::ARCHES : StructureOperations::FORMS;
  UI::options(page, forms, form, [&form](int chosen) { form = chosen; });
  if (editor.build_level == 1) {
    UI::options(page, {"手柄 · 移动和深度", "手柄 · 宽度和长度", "手柄 · 平面角度"}, handles_,
                [this](int chosen) { handles_ = chosen; });
  }
  draw_measures();
  if (editor.build_level == 1 && feature_ == BUSTLE)
    UI::notice(page, "请选择炮塔后面。尾舱顶部、宽度和尾端倾角可再用相邻截面调整。");
  if (kind_ == Kind::RECESS) UI::notice(page, "凹槽保留底面。端面比例同时决定接边斜度。");
  // The command is built on the click, so it takes the latest values.
  UI::prominent(
      UI::button(editor.navigation.below_sections(), "预览局部结构", [this] { piece.propose(command()); }));
}

// ---- Measures

void FeatureTool::draw_measures() {
  for (int i = 0; i < MEASURES; ++i) {
    const auto measure = Measure(i);
    // Filled even for measures without a row, since command() passes on nearly all of them
    // whatever the kind.
    if (!prepared_) values_[i] = usual(measure);
    if (!has(measure)) continue;
    const Measured& row = ROWS[i];
    const bool cuts = measure == DEPTH && kind_ != Kind::RAISE;
    const Vec2 range = limits(measure);
    fields_[i] = &editor.kit.number({.title = is_arch() || cuts ? row.arch_title : row.title,
                                     .low = range.x,
                                     .high = range.y,
                                     .step = row.step,
                                     .unit = row.unit},
                                    values_[i], [this, i](double value) {
                                      // What a field reports before the values are prepared is
                                      // ignored, so the starting values stand.
                                      if (prepared_) values_[i] = value;
                                    });
  }
  prepared_ = true;
}

bool FeatureTool::has(Measure measure) const {
  const bool flat = kind_ == Kind::INSET || kind_ == Kind::OPENING;
  switch (measure) {
    case DEPTH:
      return !flat;
    case ARC:
      return is_arch();
    case TAPER:
      return !flat && kind_ != Kind::NOTCH && !is_arch();
    default:
      return true;
  }
}

double FeatureTool::usual(Measure measure) const {
  const Vec2 plate = piece.focus->size;
  switch (measure) {
    case WIDTH:
      // About half the plate, within bounds: 0.52 m on a plate 1 m wide, 0.08 on one of 0.1, 0.95
      // on one of 3.
      return is_arch() ? 0.9 : std::clamp(0.52 * plate.x, 0.08, 0.95);
    case HEIGHT:
      return is_arch() ? 0.64 : std::clamp(0.47 * plate.y, 0.08, 1.15);
    case DEPTH:
      return 0.31;
    case ARC:
      return 1;
    case TAPER:
      // 1 means no narrowing, for features that have no taper of their own.
      return has(TAPER) ? 0.92 : 1;
    default:
      return 0;
  }
}

Vec2 FeatureTool::limits(Measure measure) const {
  if (measure == ANGLE && is_arch()) return {-30, 30};
  return {ROWS[measure].low, ROWS[measure].high};
}

void FeatureTool::set(Measure measure, double value) {
  const Vec2 range = limits(measure);
  values_[measure] = std::clamp(value, range.x, range.y);
  // The value is kept even when no field shows it. A field gets the clamped number, not the one
  // asked for.
  if (fields_[measure]) fields_[measure]->set_value(values_[measure]);
}

double FeatureTool::arch_floor() const {
  return Box::of(Hull::profile(editor.context())->outer->points).low.y;
}

Command FeatureTool::command() const {
  constexpr double BELOW = 0.055, BESIDE = 0.45;  // m that an arch reaches beyond the hull
  const Workpiece::Focus& focus = *piece.focus;
  Command made{.kind = kind_,
               .mirror = editor.mirror_enabled && std::abs(focus.point.x) > CENTERED,
               .id = focus.face,
               .point = focus.point,
               .form = form_,
               .size = {values_[WIDTH], values_[HEIGHT]},
               .offset = {values_[ACROSS], values_[ALONG]},
               .angle = values_[ANGLE],
               .depth = values_[DEPTH],
               .taper = values_[TAPER]};
  if (!is_arch()) return made;

  made.mirror = editor.mirror_enabled;
  made.form = arch_style_;
  made.side = focus.normal.x > 0 ? 1 : -1;
  made.arc = values_[ARC];
  // Measured from the hull's lowest point, not from the tap: with the floor at 0.4 and no offset
  // an arch 0.64 high reaches from 0.345 to 0.985. Only its place along the hull comes from the
  // tap.
  const double low = arch_floor() - BELOW + values_[ALONG], middle = focus.point.z + values_[ACROSS];
  // From the depth inside the plate to BESIDE outside it: on the side of positive x, at x = 1.5
  // and depth 0.31, from 1.19 to 1.95.
  made.bounds.add({focus.point.x - made.side * values_[DEPTH], low, middle - values_[WIDTH] / 2});
  made.bounds.add({focus.point.x + made.side * BESIDE, low + values_[HEIGHT], middle + values_[WIDTH] / 2});
  return made;
}

// ---- The picture

void FeatureTool::tap(const Vec2& at) {
  // Set before the form is rebuilt, because drawing starts from the focus.
  piece.focus = piece.under(at);
  restart();
  editor.rebuild_form();
}

std::vector<Vec3> FeatureTool::outline() const {
  constexpr int TRAPEZOID = 3;
  constexpr double ABOVE = 0.008;  // m, so that it is seen on the plate
  const Workpiece::Focus& focus = *piece.focus;
  const Vec2 size(values_[WIDTH], values_[HEIGHT]);
  const double turn = radians(values_[ANGLE]);
  if (is_arch()) {
    // Half the height is added because lift() is given the middle of the footprint. An arch is
    // drawn as a trapezoid whatever its chosen shape.
    const Vec3 center(focus.point.x, arch_floor() + values_[ALONG] + size.y / 2,
                      focus.point.z + values_[ACROSS]);
    return Free::lift(StructureOperations::footprint(TRAPEZOID, size), center,
                      rotation(-RIGHT, turn) * Basis(BACK, UP, -RIGHT));
  }
  // The offsets are laid along the turned axes, so at 90° the move across runs along the plate.
  const Basis frame = rotation(focus.normal, turn) * Free::basis_for(focus.normal);
  return Free::lift(StructureOperations::footprint(form_, size),
                    focus.point + frame * Vec3(values_[ACROSS], values_[ALONG], ABOVE), frame);
}

ShapeOverlay FeatureTool::overlay() const {
  if (!piece.focus) return {};
  // Until there are values to draw, the plate itself is outlined.
  return {.wire = prepared_ ? outline() : piece.focused_outline()};
}

std::optional<Vec3> FeatureTool::grip() const {
  if (!piece.focus) return {};
  return prepared_ ? Free::center(outline()) : piece.focus->point;
}

void FeatureTool::drag(int, const Vec3& axis, double meters) {
  constexpr double SPEED = 55;  // degrees a metre
  if (!prepared_) return;
  const Vec3& normal = piece.focus->normal;
  const Vec3 way = axis * meters;
  // `meters` counts from the start of the drag, as the values are reckoned from start_ and don't
  // add up from call to call.
  Vec3 moved = way * Free::basis_for(normal);  // across, along and out of the plate
  switch (handles_) {
    // Doubled because the middle stays put: pulling an edge 0.1 m out widens the outline by 0.2.
    case SIZE:
      set(WIDTH, start_[WIDTH] + 2 * moved.x);
      set(HEIGHT, start_[HEIGHT] + 2 * moved.y);
      break;
    // Half a metre of pull turns it by 27.5°.
    case TURN:
      set(ANGLE, start_[ANGLE] + SPEED * meters);
      break;
    default:
      // An arch moves along the hull and up, not in the plate's own axes, and its depth grows
      // inward: on the side of positive x a pull of 0.1 m towards the middle deepens it by 0.1.
      if (is_arch()) moved = {way.z, way.y, -sign(normal.x) * way.x};
      set(ACROSS, start_[ACROSS] + moved.x);
      set(ALONG, start_[ALONG] + moved.y);
      if (has(DEPTH)) set(DEPTH, start_[DEPTH] + moved.z);
  }
}

void FeatureTool::drop() {
  // Dragging has changed only the values; the structure waits for the preview button.
  if (prepared_) editor.message("加工位置已更新。点击预览确认。");
}

}  // namespace tess
