/*
 * Puts together the cards of a quality test: invitation, progress and result. The buttons report
 * through the callbacks passed in, and nothing here changes a setting. What the caller gets back
 * are references to widgets on the card, which hold only until the card is freed. The result card
 * is drawn from one `record`, whose `fallback` and `error` entries decide what it says and offers.
 */
#include "ui/shell/quality_cards.hpp"

#include "engine/core/json.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/core/text.hpp"
#include "engine/system/desktop.hpp"
#include "ui/kit/screen_root.hpp"

namespace tess::QualityCards {

namespace {

Row& button_row(Node& card) {
  Row& row = UI::row(card);
  row.set_align(Align::END);
  return row;
}

// Goes the way of level_name(), except that the names for MSAA come from a function instead of the
// OPTIONS table.
std::string antialiasing(Graphics::Tier tier) {
  return Graphics::antialiasing_names()[Graphics::preset(Graphics::MSAA, tier)];
}

// Two lookups: preset() gives the level that the tier sets for this option, and the level is the
// index into the option's names.
std::string level_name(Graphics::Option option, Graphics::Tier tier) {
  return Graphics::OPTIONS[option].names[Graphics::preset(option, tier)];
}

// A fallback gives the first reason that fits: the error text, then a test with enough load that
// confirmed no tier, then too little load. Its heading names the quality outright without reading
// `tier`, so the record has to carry the matching tier, which is the one QualityCheck::decide()
// applies.
void add_recommendation(Node& card, const Dict& record) {
  const auto tier = Graphics::Tier(record.whole("tier"));
  if (record.flag("fallback")) {
    const std::string reason = record.text("error");
    const bool busy = QualityVerdict::adequate(record.dict("coverage"));
    UI::notice(card,
               !reason.empty() ? reason
               : busy          ? "本次复测未确认达到稳定 30 FPS 的配置。"
                               : "本次复测的车辆运动或交火负载不足。",
               UI::WARN);
    UI::label(card, "备用推荐 · 超低画质", 24);
    UI::notice(card, "帧率稳定性尚未验证。应用后沿用当前帧率上限。");
    return;
  }
  UI::label(card, Text::format("%s画质 · %d FPS", Graphics::NAMES[tier], record.whole("fps")), 24);
  UI::notice(card, Text::format("3D %s · 阴影%s · 抗锯齿%s", level_name(Graphics::SCALE, tier),
                                level_name(Graphics::SHADOWS, tier), antialiasing(tier)));
}

// The first two lines are there for every record; each later one depends on its own condition. The
// claim that the tier passed needs a frame rate above 0.
std::string judgement(const Dict& record) {
  std::string text = Text::format("%s · 可信度%s\n%s", Policy::renderer_name(record.text("renderer")),
                                  record.text("confidence"), record.text("bottleneck"));
  const Dict device = record.dict("device");
  if (record.whole("fps") > 0) text += "\n复杂车辆和集中交火均通过本档帧率余量与长帧门槛。";
  if (record.flag("cap")) text += "\n可能受到屏幕或系统帧率限制，实际性能余量难以确认。";
  if (RunFacts::has("mobile")) text += "\n短时检测仅反映当前状态，长时间交战仍可能降频。";
  if (device.whole("thermal") >= 1 || device.whole("power_saver") == 1)
    text += "\n系统已报告热限制或省电模式，采用较保守的帧率目标。";
  return text;
}

// As much as is pleasant to read, as long as the buttons stay on the screen.
double room_for_details(const Control& scroll) {
  // The height that the card leaves free. With a centre of 720, a panel of 500 and a gap of 12,
  // 208 remain; on a visible height of 720 the upper limit is 208.8, so 208 it is. A crowded card
  // still gets 60.
  const double left = scroll.above<Center>()->size().y - scroll.above<Panel>()->size().y;
  return clamp(left - scroll.look(Look::GAP), 60, std::min(218.0, 0.29 * UI::visible_rect().size().y));
}

void add_measurements(Node& card, const Dict& record, const Before& before, Label& message) {
  const Dict combat = record.dict("stages").dict("combat");
  UI::notice(card, Text::format("集中交火 %.1f FPS · P95 %.1f ms · P99 %.1f ms", combat.real("fps"),
                                combat.real("p95"), combat.real("p99")));
  UI::notice(card, judgement(record));

  Row& row = UI::row(card);
  Button& toggle = UI::button(row, "展开检测详情");
  // The record is captured by value, because the button is pressed long after this call. `message`
  // sits on the same card and can be a reference.
  Button& copy = UI::button(row, "复制检测记录", [record, &message] {
    const Dict file{{"schema", 1}, {"quality_result", record}};
    Desktop::copy(Json::write(file, {.sorted = true, .indent = 2}).value_or(""));
    message.set_text("检测记录已复制。");
  });
  Scroll& scroll = UI::form_scroll(card);
  UI::fill(scroll);
  UI::notice(scroll, details(record, before));
  scroll.set_visible(false);
  copy.set_visible(false);
  toggle.pressed.connect(&toggle, [&toggle, &copy, &scroll] {
    const bool open = !scroll.visible();
    // Measured while the scroll is still hidden, as its own height would otherwise count as part
    // of the panel.
    if (open) scroll.set_minimum_size({0, room_for_details(scroll)});
    scroll.set_visible(open);
    copy.set_visible(open);
    toggle.set_text(open ? "收起检测详情" : "展开检测详情");
  });
}

}  // namespace

void invitation(ScreenFrame& frame, UI::Action decline, UI::Action start) {
  Column& card = UI::centered_card(frame, 602);
  UI::label(card, "自动画质检测", 27, UI::ACCENT);
  UI::notice(card, "使用边境小镇、六辆坦克和实际交火测试本机表现，优先推荐战斗时较稳定的画质和帧率。");
  UI::notice(card, "预热和基础采样约 55 秒。场景加载、样本补足或再测一档会延长时间。");
  Row& row = button_row(card);
  UI::button(row, "暂不检测", std::move(decline));
  UI::prominent(UI::button(row, "开始检测", std::move(start))).grab_focus();
}

// The card sits at the lower end, which leaves the view above it to the battle. The references
// returned die with the card.
Progress progress(ScreenFrame& frame, UI::Action cancel) {
  Column& card = UI::centered_card(frame, 582);
  card.above<Center>()->set_fit(Fit::FILL, Fit::END);
  Label& caption = UI::label(card, "正在识别设备性能", 21, UI::ACCENT);
  ProgressBar& bar = UI::progress(card, UI::ACCENT, 8);
  Row& row = UI::row(card);
  Label& status = UI::notice(row, "边境小镇 · 准备样车");
  status.expand(true, false);
  UI::button(row, "取消检测", std::move(cancel)).set_fit(Fit::FILL, Fit::CENTER);
  return {caption, bar, status};
}

Label& result(ScreenFrame& frame, const Dict& record, const Before& before,
              std::function<void(bool)> decide) {
  Column& card = UI::centered_card(frame, 660);
  const bool failed = record.has("error");
  UI::label(card, failed ? "性能检测未完成" : "性能检测完成", 26, UI::ACCENT);
  add_recommendation(card, record);
  // Added before the message to stand above it, but filled after it, because the copy button in
  // there writes to `message`.
  Column& measurements = UI::column(card);
  Label& message = UI::notice(card, "", UI::WARN);
  if (!failed) add_measurements(measurements, record, before, message);
  Row& row = button_row(card);
  UI::button(row, "保留原有设置", [decide] { decide(false); });
  UI::prominent(UI::button(row, record.flag("fallback") ? "应用超低画质" : "应用推荐设置", [decide] {
    decide(true);
  })).grab_focus();
  return message;
}

}  // namespace tess::QualityCards
