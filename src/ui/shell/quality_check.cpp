/*
 * Leads through a quality test from the invitation to the decision. start() takes a snapshot,
 * frees the frame rate and leaves the measuring to a QualityRun, whose record arrives in
 * show_result(); there the run ends and the snapshot is restored before the result card appears.
 * decide() saves the answer, and close() emits `closed` and frees the node. A filled before_ means
 * that there is something to restore, a filled record_ that there is a result to decide on.
 */
#include "ui/shell/quality_check.hpp"

#include "audio/game_audio.hpp"
#include "engine/core/text.hpp"
#include "engine/scene/timer.hpp"
#include "engine/system/main_loop.hpp"
#include "engine/system/window.hpp"
#include "settings/preferences.hpp"
#include "ui/kit/screen_root.hpp"
#include "ui/kit/unwritten.hpp"

namespace tess {

namespace {

constexpr Color SCRIM{0.05, 0.065, 0.06};
constexpr double SCRIM_BEFORE = 0.75, SCRIM_AFTER = 0.78;
constexpr double STATUS_SECONDS = 0.25;

}  // namespace

void QualityCheck::ready() {
  frame_ = &UI::root(*this, UI::QUALITY_TEST, 20);
  scrim_ = &frame_->layer().insert(0, std::make_unique<ColorRect>(SCRIM.with_alpha(SCRIM_BEFORE)));
  scrim_->fill_parent();
  QualityCards::invitation(
      *frame_, [this] { cancel(); }, [this] { start(); });
}

void QualityCheck::start() {
  Window& window = *Window::current();
  // This failure and the next come before the snapshot, so end_run() has nothing to undo and the
  // card shows the live settings.
  if (window.headless()) return show_result(QualityVerdict::failure("当前没有可测量的图形显示设备。"));
  if (!available()) return show_result(QualityVerdict::failure("测试战斗尚未开放。"));
  note_invitation();
  // Has to come before the lines below, which change what it keeps.
  before_ = Snapshot::take();
  started.emit();
  GameAudio::get().set_ambience("field");
  MainLoop::set_frame_cap(0);
  MainLoop::set_redraw_on_change(false);
  window.set_vertical_sync(false);
  SceneView::main().timed = true;

  frame_->free_children();
  progress_.emplace(QualityCards::progress(*frame_, [this] { cancel(); }));
  // The frame cap is the player's own, from the snapshot; vertical sync is asked for now, after it
  // was switched off above.
  QualityRun& run = add<QualityRun>("Run", before_->frame_cap, window.vertical_sync());
  run_ = run;
  run.went_on.connect(this, [this](const std::string& caption) {
    progress_->caption.set_text(caption);
    if (run_->shows_battle()) scrim_->set_color(SCRIM.with_alpha(0));
  });
  run.finished.connect(this, &QualityCheck::show_result);
  // A child of the run, so it ends with it and refresh_progress() always finds a run to ask.
  Timer& status = run.add<Timer>("Status");
  status.ended.connect(this, &QualityCheck::refresh_progress);
  status.repeat(STATUS_SECONDS);
}

void QualityCheck::refresh_progress() {
  progress_->bar.set_value(run_->progress());
  progress_->status.set_text(
      Text::format("边境小镇 · %d FPS\n%s", MainLoop::frames_per_second(), run_->time_left()));
}

void QualityCheck::show_result(const Dict& record) {
  record_ = record;
  // Read before end_run(), which empties before_. The record was copied first for a like reason:
  // it may belong to the run that is about to be freed.
  const QualityCards::Before before{before_ ? before_->tier : Graphics::tier,
                                    before_ ? before_->frame_cap : MainLoop::frame_cap()};
  end_run();
  scrim_->set_color(SCRIM.with_alpha(SCRIM_AFTER));
  frame_->free_children();
  message_ = &QualityCards::result(*frame_, record_, before, [this](bool apply) { decide(apply); });
}

// Saves first and applies afterwards. If writing fails, all three values go back and the card
// stays for another try. A recommendation of 60 FPS sets the limit to 60, while 0 leaves the limit
// alone. A refusal is saved with the record, too.
void QualityCheck::decide(bool apply) {
  Preferences& live = Preferences::live;
  const auto [result, limit, tier] = std::tuple(live.quality_result, live.frame_limit, Graphics::tier);
  record_.set("applied", apply);
  live.quality_result = record_.copy();
  if (apply) {
    Graphics::tier = Graphics::Tier(record_.whole("tier"));
    if (record_.whole("fps") > 0) live.frame_limit = int(record_.whole("fps"));
  }
  if (const FileError error = Preferences::save_values(); error != FileError::NONE) {
    live.quality_result = result;
    live.frame_limit = limit;
    Graphics::tier = tier;
    return message_->set_text(UI::unwritten(error, "写入本地设置失败，请重试。"));
  }
  if (apply) {
    Graphics::apply(SceneView::main());
    Preferences::apply_frame_limit();
  }
  close(apply);
}

// With a result on the card, this is the same as refusing it. Without a run, the invitation has
// yet to be noted; start() does so otherwise.
void QualityCheck::cancel() {
  if (!record_.empty()) return decide(false);
  if (!run_) note_invitation();
  close(false);
}

void QualityCheck::close(bool applied) {
  end_run();
  closed.emit(applied);
  free();
}

void QualityCheck::raw_input(InputEvent& event) {
  if (!event.struck(KeyCode::ESCAPE)) return;
  event.handled = true;
  cancel();
}

void QualityCheck::note_invitation() {
  Preferences::live.quality_invitation = Policy::invitation_key();
  Preferences::save_values();
}

// ---- Everything back as it was

void QualityCheck::end_run() {
  // show_result() and close() both come here, and the second call finds before_ empty and does
  // nothing.
  if (!before_) return;
  GameAudio::get().set_ambience("menu");  // and the crews of the battle fall silent
  if (run_) run_->free();
  before_->restore();
  before_.reset();
}

QualityCheck::Snapshot QualityCheck::Snapshot::take() {
  return {Graphics::tier,
          Graphics::custom,
          MainLoop::frame_cap(),
          Window::current()->vertical_sync(),
          MainLoop::redraw_on_change(),
          SceneView::main().settings};
}

// The tier and the custom profile go back before apply() is called, and the view's settings after
// it, so that they end exactly as they were taken.
void QualityCheck::Snapshot::restore() const {
  SceneView& main = SceneView::main();
  main.timed = false;
  Graphics::tier = tier;
  Graphics::custom = custom;
  Graphics::apply(main);  // the sun's shadows belong to no view
  main.settings = view;
  MainLoop::set_frame_cap(frame_cap);
  MainLoop::set_redraw_on_change(redraw_on_change);
  Window::current()->set_vertical_sync(vertical_sync);
}

}  // namespace tess
