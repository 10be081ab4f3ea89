/*
 * Runs a battle at one graphics tier after another, as a state machine advanced by the frame
 * callback. Once the vehicles are prepared, a pass loads its scenario, warms up and samples its
 * segments, and its record joins `passes_`; QualityVerdict then names a tier for another pass or
 * turns the records into the result. How many passes are complete also decides which segments run
 * and which stretch of the progress bar fills. A failure leaves by the same `finished` signal as
 * success.
 */
#include "ui/shell/quality_run.hpp"

#include <cmath>
#include <numeric>

#include "audio/game_audio.hpp"
#include "engine/core/clock.hpp"
#include "engine/core/text.hpp"
#include "engine/render/scene_view.hpp"
#include "engine/scene/tree.hpp"
#include "ui/kit/screen_root.hpp"

namespace tess {

namespace {

constexpr int LATE = 80;  // the frames of all others are done by then
constexpr double WARM_SECONDS = 4, TAIL_EXTENSION = 3, LOAD_LIMIT = 45;
// Has to follow WARM_SECONDS and SEGMENTS: 4 + 6 + 6 + 9 = 25, without the 5 of the first segment.
constexpr double LATER_PASS_SECONDS = 25;  // warm-up and segments of one

// Shares of the progress bar.
constexpr double PREPARE_SHARE = 0.06;
// Indexed by the number of complete passes. Each stretch starts where the one before ends, as in
// 0.06 + 0.52 = 0.58. Three are enough, since `next_tier` asks for nothing after a third pass.
constexpr struct { double from, length; } PASSES[] = {{0.06, 0.52}, {0.58, 0.27}, {0.85, 0.15}};

double milliseconds(std::int64_t from, std::int64_t to) {
  return double(to - from) / 1000;
}

}  // namespace

// The first one is left out of later passes.
const QualityRun::Segment QualityRun::SEGMENTS[] = {{"map", 5}, {"fleet", 6}, {"complex", 6}, {"combat", 9}};

QualityRun::QualityRun(int frame_cap, bool sync_kept)
    : conditions_{.frame_cap = frame_cap, .sync_kept = sync_kept}, battle_(QualityBattle::make()) {
  set_priority(FRAME, LATE);
}

void QualityRun::ready() {
  conditions_.device = capabilities_.capture(UI::visible_rect().size());
  take_system_sample(conditions_.device, "system_at_start");
  meter_ = std::make_unique<QualityMeter>(*tree());
  enter(Step::PREPARE);
  // Otherwise the first frame would be measured from 0 and spoil the longest frame of the
  // preparation.
  last_frame_ = step_began_;
}

void QualityRun::frame(double) {
  const std::int64_t now = Clock::microseconds();
  // Measured from call to call, so the work done in one call shows up in the `frame_ms` of the
  // next. The first frame of a step therefore includes the work that started it.
  const double frame_ms = milliseconds(std::exchange(last_frame_, now), now);
  longest_ms_ = std::max(longest_ms_, frame_ms);
  switch (step_) {
    case Step::PREPARE:
      return prepare();
    case Step::LOAD:
      return load();
    case Step::WARM:
      return warm_up();
    case Step::SAMPLE:
      return sample(frame_ms);
  }
}

void QualityRun::notice(Notice notice) {
  if (notice == Notice::APP_PAUSED) fail("应用进入后台，本轮检测已结束。");
}

// ---- The steps. Vehicles are prepared one a frame.

void QualityRun::prepare() {
  const std::span<const int> presets = battle_->presets();
  const std::optional<StoredVehicle> vehicle = Samples::read(presets[prepared_]);
  if (!vehicle) return fail("正式测试阵容缺少车辆。");
  const std::string problem = battle_->prepare(*vehicle);
  if (!problem.empty()) return fail(Text::format("测试样车无法部署。\n%s · %s", vehicle->name, problem));
  progress_ = PREPARE_SHARE * double(++prepared_) / double(presets.size());
  if (prepared_ < presets.size()) return;
  conditions_.device.set("prepare", timing());
  begin_pass(Graphics::MEDIUM);
}

void QualityRun::begin_pass(Graphics::Tier tier) {
  end_scenario();
  Graphics::tier = tier;
  Graphics::apply(SceneView::main());
  pass_ = {{"tier", int(tier)}, {"stages", Dict()}};
  // Entered before `start`, so that building the scenario counts as loading time.
  enter(Step::LOAD);
  scenario_ = &battle_->start(*this);
  scene_ = scenario_->scene();
  went_on.emit(passes_.empty() ? "正在加载战斗场景"
                               : Text::format("正在加载%s画质复测", Graphics::NAMES[tier]));
}

void QualityRun::load() {
  set_progress(0.12 * scenario_->load_progress());
  if (scenario_->advance_loading()) {
    scenario_->prepare_presentation();
    pass_.set("loading", timing());
    enter(Step::WARM);
    went_on.emit("正在预热渲染资源");
  } else if (elapsed() >= LOAD_LIMIT) {
    fail("战场加载超过本次检测时限。");
  }
}

void QualityRun::warm_up() {
  set_progress(0.12 + 0.12 * std::min(1.0, elapsed() / WARM_SECONDS));
  if (elapsed() < WARM_SECONDS) return;
  pass_.set("warmup", timing());
  begin_segment(0);
}

void QualityRun::begin_segment(std::size_t index) {
  segment_ = index;
  const char* key = segments()[index].key;
  scenario_->begin_segment(key);
  meter_->restart();
  // The next interval still contains the start of this segment, so `sample` keeps it from the
  // meter.
  fresh_segment_ = true;
  enter(Step::SAMPLE);
  const std::string name = Policy::phase_name(key);
  went_on.emit(passes_.empty()
                   ? "正在检测" + name
                   : Text::format("正在复测%s画质 · %s", Graphics::NAMES[pass_.whole("tier")], name));
}

void QualityRun::sample(double frame_ms) {
  if (!std::exchange(fresh_segment_, false)) meter_->add(frame_ms);
  // The running segment enters with its present length, the others with their least. In the first
  // pass, 3 s into the third segment and with no extension: whole = 26, done = 26 - 15 + 3 = 14,
  // share = 0.24 + 0.76 * 14 / 26, about 0.65.
  const double whole = least_seconds(0) - segments()[segment_].seconds + segment_length();
  const double done = least_seconds(0) - least_seconds(segment_) + elapsed();
  set_progress(0.24 + 0.76 * std::min(1.0, done / whole));
  if (elapsed() >= segment_length()) finish_segment();
}

void QualityRun::finish_segment() {
  Dict summary = meter_->summary();
  if (summary.empty()) return fail("未采集到足够的实际渲染帧。");
  summary.set("seconds", elapsed());
  pass_.dict("stages").set(segments()[segment_].key, summary);
  if (segment_ + 1 < segments().size()) return begin_segment(segment_ + 1);
  finish_pass();
}

void QualityRun::finish_pass() {
  // The order counts: `sustained` reads the coverage and, through the ceiling, the worst system
  // state, and `next_tier` reads the rates of the passes. Pushing the pass before `begin_pass`
  // also moves segments and progress on to the next one.
  pass_.set("coverage", scenario_->coverage());
  take_system_sample(pass_, "system_at_end");
  pass_.set("fps", QualityVerdict::sustained(pass_, conditions_));
  passes_.push(pass_);
  if (const std::optional<Graphics::Tier> tier = QualityVerdict::next_tier(passes_, conditions_))
    return begin_pass(*tier);
  finish(QualityVerdict::recommendation(passes_, conditions_));
}

void QualityRun::finish(const Dict& record) {
  listen(FRAME, false);
  finished.emit(record);
}

void QualityRun::end_scenario() {
  if (!scene_) return;
  GameAudio::get().crew_voice.bind(nullptr);
  scene_->free();
}

// The worst state that was seen counts for the whole test.
void QualityRun::take_system_sample(Dict record, const char* key) {
  const Dict sample = capabilities_.sample_system();
  for (const char* state : {"thermal", "power_saver"}) {
    // -1 stands for unknown, so a known state outranks it: readings of -1, 1 and 0 leave 1.
    const std::int64_t seen = conditions_.device.whole(state, -1);
    conditions_.device.set(state, std::max(seen, sample.whole(state, -1)));
  }
  record.set(key, sample);
}

// ---- Time and progress

void QualityRun::enter(Step step) {
  step_ = step;
  step_began_ = Clock::microseconds();
  longest_ms_ = 0;
}

double QualityRun::elapsed() const {
  return milliseconds(step_began_, Clock::microseconds()) / 1000;
}

Dict QualityRun::timing() const {
  return {{"seconds", elapsed()}, {"max", longest_ms_}};
}

std::span<const QualityRun::Segment> QualityRun::segments() const {
  return std::span(SEGMENTS).subspan(passes_.empty() ? 0 : 1);
}

double QualityRun::segment_length() const {
  const std::string_view key = segments()[segment_].key;
  const bool critical = std::ranges::find(Policy::CRITICAL, key) != std::end(Policy::CRITICAL);
  // A lack adds 3 s, so combat runs 9 to 12 s. `sample` asks anew each time: the extension falls
  // away once nothing is lacking, and it is not granted twice.
  const bool lacking = (critical && meter_->frames() < std::size_t(Policy::MIN_TAIL_SAMPLES)) ||
                       (key == "combat" && scenario_->reactive_hits() == 0);
  return segments()[segment_].seconds + (lacking ? TAIL_EXTENSION : 0);
}

double QualityRun::least_seconds(std::size_t first) const {
  const auto rest = segments().subspan(first);
  return std::accumulate(rest.begin(), rest.end(), 0.0,
                         [](double sum, const Segment& segment) { return sum + segment.seconds; });
}

void QualityRun::set_progress(double share) {
  const auto& pass = PASSES[passes_.size()];
  // An extended segment counts with its least seconds once the next one runs, which can lower the
  // share; the bar must not go back.
  progress_ = std::max(progress_, pass.from + pass.length * share);
}

std::string QualityRun::time_left() const {
  if (step_ < Step::WARM) return "正在加载，耗时因设备而异";
  // Assumes one more pass after the first and none after that. One second into the first warm-up
  // this gives 25 + 3 + 26 = 54.
  double left = passes_.empty() ? LATER_PASS_SECONDS : 0;
  if (step_ == Step::WARM)
    left += std::max(0.0, WARM_SECONDS - elapsed()) + least_seconds(0);
  else
    left += std::max(0.0, segment_length() - elapsed()) + least_seconds(segment_ + 1);
  return Text::format("预计还需约 %d 秒", std::ceil(left));
}

}  // namespace tess
