// What stands before and beside the game: the intro, the access gate, the settings, the
// quality test.

#include "main/root.hpp"
#include "pages.hpp"
#include "ui/kit/screen_root.hpp"
#include "ui/shell/quality_check.hpp"
#include "ui/shell/release_access.hpp"
#include "ui/shell/settings_screen.hpp"
#include "ui/shell/startup_intro.hpp"

namespace tess {

namespace {

// A test as it might have gone on a middling desktop.
Dict sample_segment(double fps) {
  // All figures but the fixed ones follow from the rate over six seconds: 118 fps gives 708
  // frames, a mean of 8.47 ms and a p95 of 11.02 ms. Frames are cut to whole numbers, so 89.3 fps
  // gives 535.
  return {{"frames", int(fps * 6)}, {"fps", fps},         {"mean", 1000 / fps},   {"p95", 1300 / fps},
          {"p99", 1500 / fps},      {"max", 41.2},        {"stutters", 0},        {"seconds", 6.0},
          {"physics_ms", 2.4},      {"gpu_ms", 6.1},      {"render_cpu_ms", 3.2}, {"draw_calls", 1240.0},
          {"primitives", 1.9e6},    {"memory_mib", 912.4}};
}

Dict sample_pass(Graphics::Tier tier, double fps) {
  // The heavier stages run a little slower than the given rate: 118 becomes 118, 112.1 and 106.2
  // fps.
  return {{"tier", int(tier)},
          {"stages", Dict{{"fleet", sample_segment(fps)},
                          {"complex", sample_segment(fps * 0.95)},
                          {"combat", sample_segment(fps * 0.9)}}},
          {"loading", Dict{{"seconds", 3.2}, {"max", 210.0}}},
          {"warmup", Dict{{"seconds", 4.0}, {"max", 48.0}}},
          {"coverage", Dict{{"vehicles", 6},
                            {"moved", 6},
                            {"bvm_m", 14.2},
                            {"bvm_yaw", 0.61},
                            {"bvm_pitch", 0.05},
                            {"shots", 14},
                            {"hits", 9},
                            {"era", 2},
                            {"fires", 1},
                            {"smoke", 6},
                            {"damage", 7}}},
          {"fps", 60}};
}

void show_result(Stage& stage, bool failed) {
  const Dict device{{"os", "Linux"},
                    {"cpu", "8-Core Processor"},
                    {"cores", 16},
                    {"gpu", "Radeon RX 6600"},
                    {"driver", "OpenGL"},
                    {"api", "4.6"},
                    {"screen", "(1920, 1080)"},
                    {"refresh", 60.0},
                    {"thermal", 1},
                    {"ram", 16'700'000'000},
                    {"renderer", "desktop"}};
  // Two tiers are passed in, so that the recommendation has something to weigh: medium at 118 fps
  // against high at 94. A failure record uses neither these nor the device.
  const Array passes{sample_pass(Graphics::MEDIUM, 118), sample_pass(Graphics::HIGH, 94)};
  const Dict record = failed ? QualityVerdict::failure("战场加载超过本次检测时限。")
                             : QualityVerdict::recommendation(passes, {.device = device});
  // The empty callback means that an answer given on the card changes nothing.
  QualityCards::result(UI::root(stage.tree().top(), 26, 20), record, {Graphics::MEDIUM, 0}, [](bool) {});
}

// Of the four quality pages this one alone adds the real check. The others build its cards by
// themselves, so no measuring goes on behind them.
const Page QUALITY{"quality", "the graphics quality test, before it begins; --click 开始检测 --live 90",
                   [](Stage& stage) {
                     join_screens();
                     stage.add<QualityCheck>();
                   }};
// The progress card is filled by hand and nothing here moves it on, so bar and text stay as they
// are set, whatever the time waited.
const Page QUALITY_RUNS{"quality-runs", "… while it runs", [](Stage& stage) {
                          auto card = QualityCards::progress(UI::root(stage.tree().top(), 26, 20), {});
                          card.bar.set_value(0.4);
                          card.status.set_text("边境小镇 · 87 FPS\n预计还需约 32 秒");
                        }};
const Page QUALITY_ENDS{"quality-result", "… its result", [](Stage& stage) { show_result(stage, false); }};
// Shares its path with the page above; the flag alone swaps the recommendation for a failure
// record.
const Page QUALITY_FAILS{"quality-failure", "… when it could not end",
                         [](Stage& stage) { show_result(stage, true); }};

const Page INTRO{"intro", "the start-up intro; --wait for its steps",
                 [](Stage& stage) { stage.add<StartupIntro>(); }};
const Page SETTINGS{"settings", "the settings", [](Stage& stage) { stage.add<Settings>(); }};

// The settings themselves are not added. The policy belongs to ReleaseAccess, and show_policy()
// opens it without start(), which the gate below uses.
const Page POLICY{"policy", "the privacy policy, opened from the settings",
                  [](Stage& stage) { stage.add<ReleaseAccess>().show_policy(); }};
// The page does not set the flags itself, so they have to come with the command.
const Page GATE{"gate", "the first start; wants --flag android, and --flag tessmark_store for the login",
                [](Stage& stage) { stage.add<ReleaseAccess>().start(); }};

}  // namespace

}  // namespace tess
