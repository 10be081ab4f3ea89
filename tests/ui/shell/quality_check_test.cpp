/*
 * Runs a graphics measurement over a scripted battle and a simulated clock, then drives the
 * overlay that wraps it. The global script is the shared state: a test fills it in before
 * measuring, ScriptedBattle answers from it and appends its calls to its log. measure() makes each
 * frame as long as the tier in force at that moment dictates, so a change of tier made by the run
 * alters the timings it sees next. The overlay tests go through buttons and keys instead, and look
 * at what reaches the preferences, the graphics state and the main loop.
 */
#include "ui/shell/quality_check.hpp"

#include "engine/core/json.hpp"
#include "ui/kit/fresh_stage.hpp"
#include "vehicle/compiler/design.hpp"

namespace tess {
namespace {

// What the battle does, and what it was asked for.
struct Script {
  // Given back by prepare() for the vehicle with id -10 alone, which presets() lists second. Empty
  // means that it can be deployed.
  std::string problem;  // of the last vehicle
  // Merged over the busy numbers, so a test names just the entries that it wants to differ.
  Dict coverage;        // other than that of a busy battle
  // At 0 the complex and combat segments are expected to run on for longer.
  int reactive_hits = 1;
  std::vector<std::string> log;
};
// Global because the battle is made by a factory without arguments and the run owns the result.
// The fixture's constructor resets it for each test.
Script script;

class ScriptedBattle : public QualityBattle {
 public:
  // The ids are static so that the returned span stays valid after the call. Their order is the
  // order of the two "prepare" entries in the log.
  std::span<const int> presets() override {
    static constexpr int IDS[] = {-21, -10};
    return IDS;
  }
  std::string prepare(const StoredVehicle& vehicle) override {
    script.log.push_back("prepare " + vehicle.name);
    return vehicle.id == -10 ? script.problem : "";
  }
  QualityScenario& start(Node& parent) override { return parent.add<Scene>("scene"); }

 private:
  class Scene : public Node, public QualityScenario {
   public:
    // The tier is logged as the scene is built, so the log shows that each pass gets a scene of
    // its own and that the tier was already switched by then.
    Scene() { script.log.push_back(Graphics::NAMES[Graphics::tier]); }
    Node& scene() override { return *this; }
    double load_progress() override { return 0.1 * asked_; }
    // Ten calls return false and the eleventh true. asked_ is 11 by then, so load_progress() would
    // give 1.1; the progress that the run reports must still end at 1 or less.
    bool advance_loading() override { return ++asked_ > 10; }
    void prepare_presentation() override { script.log.push_back("present"); }
    void begin_segment(const std::string& key) override { script.log.push_back(key); }
    int reactive_hits() override { return script.reactive_hits; }
    Dict coverage() override {
      Dict busy{{"vehicles", 6},    {"moved", 6}, {"bvm_m", 9.0}, {"bvm_yaw", 0.5},
                {"bvm_pitch", 0.1}, {"shots", 9}, {"hits", 4},    {"era", 1},
                {"fires", 1},       {"smoke", 2}, {"damage", 3}};
      busy.merge(script.coverage);
      return busy;
    }

   private:
    int asked_ = 0;
  };
};

class QualityTest : public FreshStage {
 protected:
  // The two samples are replaced by blank designs with known names, saved under the samples' own
  // file names in the user folder. With the data roots pointing there, the log and the error texts
  // can be compared word for word.
  QualityTest() {
    QualityBattle::make = [] { return std::make_unique<ScriptedBattle>(); };
    script = {};
    for (int i : {0, 10}) {
      Dict design = Design::blank();
      design.set("warehouse", Dict{{"name", i == 0 ? "重型" : "突击"}});
      EXPECT_EQ(Json::save(Files::user() + "/" + Samples::design_file(Samples::SAMPLES[i]), design),
                FileError::NONE);
    }
    Files::set_data_roots({Files::user()});
  }
  // Factory and data roots are static and would otherwise carry over into the next test.
  ~QualityTest() override {
    QualityBattle::make = {};
    Files::set_data_roots({});
  }

  // Frames take so long (ms) at each tier.
  Dict measure(std::map<Graphics::Tier, double> frame_ms) {
    // The run must be freed before this function returns, because the handler below writes to a
    // local variable.
    auto& run = stage.add<QualityRun>("run", 0, false);
    Dict result;
    run.finished.connect([&](const Dict& record) { result = record; });
    // Ends when the finished signal delivers a record. The cap keeps a run that does not finish
    // from hanging the test; the caller then gets an empty record and its expectations fail.
    for (int i = 0; i < 100'000 && result.empty(); ++i) {
      progress.push_back(run.progress());
      // The tier is looked up anew for every frame. A tier missing from the map reads as 0 ms, and
      // neither clock nor tree would move on, so list every tier that the run is expected to
      // enter.
      const double length = frame_ms[Graphics::tier] / 1000;
      // Clock and tree move by the same length, the clock first, so that the frame already finds
      // the new time.
      clock.advance(length);
      stage.tree().frame(length);
    }
    run.free();
    return result;
  }

  // Grows with every frame of every measure() call. Clear it between runs, or the drop back to the
  // start of the next one breaks the sorted check.
  std::vector<double> progress;
};

TEST_F(QualityTest, RecommendsTheHandsomestTierThatIsSteady) {
  // Tiers are written as numbers here: 3 is high, 2 medium, 1 low and 0 ultra low. An fps of 0
  // stands for a result that was not reached by measuring.
  struct Row {
    double medium, high, low, least;  // ms a frame
    std::vector<int> passes;          // tiers
    int tier, fps;
  };
  // Medium is measured first, and its result decides whether the run goes up or down. In the
  // second row high takes 15 ms, about 67 frames a second, and is still turned down in favour of
  // medium at 7 ms. In the last row low gains only 1 ms over medium (29 against 30), so ultra low
  // is not measured at all, yet is recommended as the fallback.
  const Row rows[] = {{7, 8, 5, 4, {2, 3}, 3, 60},        // a good device
                      {7, 15, 5, 4, {2, 3, 2}, 2, 60},    // high is too much for it
                      {30, 40, 16, 9, {2, 1, 0}, 0, 60},  // what is drawn weighs on it
                      {30, 40, 29, 28, {2, 1}, 0, 0}};    // nothing helps
  for (const Row& row : rows) {
    const Dict record = measure({{Graphics::MEDIUM, row.medium},
                                 {Graphics::HIGH, row.high},
                                 {Graphics::LOW, row.low},
                                 {Graphics::ULTRA_LOW, row.least}});
    std::vector<int> tiers;
    for (const Value& pass : record.array("passes")) tiers.push_back(int(pass.dict().whole("tier")));
    EXPECT_EQ(tiers, row.passes) << row.medium;
    EXPECT_EQ(record.whole("tier"), row.tier) << row.medium;
    EXPECT_EQ(record.whole("fps"), row.fps) << row.medium;
    EXPECT_EQ(record.flag("fallback"), row.fps == 0);
    // Progress may not run backwards, not even when a further pass turns out to be needed.
    EXPECT_TRUE(std::ranges::is_sorted(progress));
    EXPECT_LE(progress.back(), 1);
    progress.clear();
    // The tier is global and the run changes it, so each row has to start from medium again.
    Graphics::tier = Graphics::MEDIUM;
  }
}

TEST_F(QualityTest, TimesEverySegmentButItsFirstFrame) {
  const Dict record = measure({{Graphics::MEDIUM, 10}, {Graphics::HIGH, 10}});
  const Dict stages = record.dict("baseline");
  // 900 frames of 10 ms make 9 seconds, and the first of them is left out. It follows the change
  // of segment and would spoil the average.
  EXPECT_EQ(stages.dict("combat").whole("frames"), 899);
  EXPECT_NEAR(stages.dict("combat").real("fps"), 100, 0.01);
  // A segment can end only on a frame, so the tolerance is one frame of 10 ms and a little more.
  // The tolerances of 0.081 further down follow from 80 ms in the same way.
  EXPECT_NEAR(stages.dict("map").real("seconds"), 5, 0.011);
  // Both vehicles are prepared once, ahead of the first pass. The map segment belongs to the first
  // pass alone; the second, at the high tier, begins with the fleet.
  const std::vector<std::string> expected{"prepare 突击", "prepare 重型", "中",     "present", "map",
                                          "fleet",        "complex",      "combat", "高",      "present",
                                          "fleet",        "complex",      "combat"};
  EXPECT_EQ(script.log, expected);
}

TEST_F(QualityTest, WaitsLongerForWhatIsMissing) {
  // Without reactive hits complex is drawn out to 6 seconds and combat to 12, where a busy battle
  // needs 9 for combat.
  script.reactive_hits = 0;
  const Dict busy = measure({{Graphics::MEDIUM, 10}, {Graphics::HIGH, 10}}).dict("baseline");
  EXPECT_NEAR(busy.dict("complex").real("seconds"), 6, 0.011);
  EXPECT_NEAR(busy.dict("combat").real("seconds"), 12, 0.011);
  // At 80 ms a frame, 6 seconds hold just 75 frames, so complex goes on to 9 seconds.
  const Dict slow = measure({{Graphics::MEDIUM, 80}, {Graphics::LOW, 80}}).dict("baseline");
  EXPECT_NEAR(slow.dict("complex").real("seconds"), 9, 0.081) << "too few frames in 6 seconds";
  EXPECT_NEAR(slow.dict("fleet").real("seconds"), 6, 0.081);
}

TEST_F(QualityTest, AQuietBattleProvesNothing) {
  // One missing kind of event is enough. At 5 ms a frame the device is quick, so the fallback and
  // the low confidence come from the coverage and not from the timing.
  script.coverage = {{"era", 0}};
  const Dict record = measure({{Graphics::MEDIUM, 5}});
  EXPECT_TRUE(record.flag("fallback"));
  EXPECT_EQ(record.array("passes").size(), 2u);
  EXPECT_EQ(record.text("confidence"), "低");
}

TEST_F(QualityTest, TellsWhyItCannotGoOn) {
  script.problem = "需要可用的动力和燃油。";
  EXPECT_EQ(measure({{Graphics::MEDIUM, 10}}).text("error"),
            "测试样车无法部署。\n重型 · 需要可用的动力和燃油。");
  script.problem = "";
  // Loading takes eleven calls of advance_loading(), and with frames of 5 seconds the time allowed
  // for it runs out.
  EXPECT_EQ(measure({{Graphics::MEDIUM, 5000}}).text("error"), "战场加载超过本次检测时限。");
}

// The overlay around it needs something to draw with.
class QualityPage : public QualityTest {
 protected:
  void open() {
    check = stage.add<QualityCheck>();
    check->started.connect([this] { ++started; });
    check->closed.connect([this](bool applied) { closed = applied ? "applied" : "kept"; });
    stage.frames(2);
  }
  // Turns false once the overlay is gone, which is how a test sees that it has closed itself.
  Handle<QualityCheck> check;
  int started = 0;
  std::string closed;
};

TEST_F(QualityPage, ADeclinedInvitationIsRemembered) {
  open();
  stage.key(KeyCode::ESCAPE);
  EXPECT_EQ(closed, "kept");
  EXPECT_EQ(started, 0);
  EXPECT_FALSE(check);
  // Memory is wiped and read back from disk, so the key is found only if declining has really
  // saved it.
  Preferences::live = {};
  Preferences::load_values();
  EXPECT_EQ(Preferences::live.quality_invitation, Policy::invitation_key());
}

TEST_F(QualityPage, WithoutADisplayItOffersTheLowestTier) {
  Preferences::live.frame_limit = 45;
  open();
  stage.click("开始检测");
  stage.frames();
  EXPECT_TRUE(stage.find("当前没有可测量的图形显示设备。"));

  const std::string home = Files::user();
  // Nothing can be created below /dev/null, so saving fails. The tier must then stay as it was and
  // the button must work again for a second try.
  Files::set_user_folder("/dev/null/nowhere");
  stage.click("应用超低画质");
  EXPECT_TRUE(stage.find("写入本地设置失败，请重试。"));
  EXPECT_EQ(Graphics::tier, Graphics::MEDIUM);
  Files::set_user_folder(home);
  stage.click("应用超低画质");
  EXPECT_EQ(closed, "applied");
  EXPECT_EQ(Graphics::tier, Graphics::ULTRA_LOW);
  EXPECT_EQ(Preferences::live.frame_limit, 45) << "nothing was measured";
  EXPECT_TRUE(Preferences::live.quality_result.flag("applied"));
}

// With something to draw with, however small.
TEST_F(QualityPage, PutsEverythingBackWhenItIsBrokenOff) {
  Window& window = stage.window();
  // The stage's own window is replaced by an offscreen one. open() returns an empty text on
  // success; on machines without graphics the test is skipped.
  window.close();
  if (!window.open({.width = 320, .height = 180, .kind = Window::Kind::OFFSCREEN}).empty())
    GTEST_SKIP() << "nothing to draw with";
  Gpu::start();
  // Each value differs from what the run sets (medium, no cap), so the checks at the end can tell
  // a real restoration from a value that was left alone.
  Graphics::tier = Graphics::HIGH;
  Graphics::apply(SceneView::main());
  MainLoop::set_frame_cap(90);
  MainLoop::set_redraw_on_change(true);
  const auto view = SceneView::main().settings;

  open();
  stage.click("开始检测");
  pass(0.5);
  EXPECT_EQ(started, 1);
  EXPECT_EQ(Graphics::tier, Graphics::MEDIUM);
  EXPECT_NE(SceneView::main().settings, view);
  EXPECT_EQ(MainLoop::frame_cap(), 0);
  EXPECT_TRUE(stage.find("正在预热渲染资源"));
  // Going to the background ends the run but leaves the overlay up with its message. The old state
  // is checked after cancel() has closed it.
  stage.tree().notify(Notice::APP_PAUSED);
  stage.frames();
  EXPECT_TRUE(stage.find("应用进入后台，本轮检测已结束。"));
  check->cancel();
  EXPECT_EQ(closed, "kept");
  EXPECT_EQ(Graphics::tier, Graphics::HIGH);
  EXPECT_EQ(SceneView::main().settings, view);
  EXPECT_EQ(MainLoop::frame_cap(), 90);
  EXPECT_TRUE(MainLoop::redraw_on_change());
  EXPECT_FALSE(SceneView::main().timed);
  // Restored to true as it should be, but the flag is global, so it is switched off for the tests
  // that follow.
  MainLoop::set_redraw_on_change(false);
}

}  // namespace
}  // namespace tess
