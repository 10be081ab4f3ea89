#pragma once

// The measuring part of a quality test: prepares the vehicles, runs the battle in two
// or three passes at different tiers and times every frame of it.

#include <memory>
#include <span>

#include "settings/device_capabilities.hpp"
#include "ui/pages/quality_battle.hpp"
#include "ui/shell/quality_meter.hpp"
#include "ui/shell/quality_verdict.hpp"

namespace tess {

class QualityRun : public Node {
 public:
  // What was set before the test: the frame rate's cap, and whether the platform kept
  // vertical sync on.
  QualityRun(int frame_cap, bool sync_kept);

  Signal<const std::string&> went_on;  // what it does now, as a text for the player
  Signal<const Dict&> finished;        // with the record of the whole test

  double progress() const { return progress_; }              // 0 … 1
  std::string time_left() const;                             // likewise a text
  bool shows_battle() const { return step_ >= Step::WARM; }  // not while the first pass loads

 private:
  enum class Step { PREPARE, LOAD, WARM, SAMPLE };
  struct Segment {
    const char* key;
    double seconds;  // at least
  };
  static const Segment SEGMENTS[];

  void ready() override;
  void frame(double) override;
  void notice(Notice notice) override;

  void prepare();
  void begin_pass(Graphics::Tier tier);
  void load();
  void warm_up();
  void begin_segment(std::size_t index);
  void sample(double frame_ms);
  void finish_segment();
  void finish_pass();
  void finish(const Dict& record);
  void fail(const std::string& reason) { finish(QualityVerdict::failure(reason)); }
  void end_scenario();
  void take_system_sample(Dict record, const char* key);

  void enter(Step step);
  double elapsed() const;                         // seconds of this step
  Dict timing() const;                            // how long it took, and its longest frame
  std::span<const Segment> segments() const;      // of this pass
  double segment_length() const;                  // of the running one, which may take longer
  double least_seconds(std::size_t first) const;  // of the segments from there on
  void set_progress(double share);                // of this pass

  QualityVerdict::Conditions conditions_;
  DeviceCapabilities capabilities_;
  std::unique_ptr<QualityBattle> battle_;
  std::size_t prepared_ = 0;  // vehicles
  QualityScenario* scenario_ = nullptr;
  Handle<Node> scene_;  // of the scenario
  std::unique_ptr<QualityMeter> meter_;
  Array passes_;  // that are complete
  Dict pass_;     // the running one
  std::size_t segment_ = 0;

  Step step_ = Step::PREPARE;
  std::int64_t step_began_ = 0, last_frame_ = 0;  // microseconds
  double longest_ms_ = 0;                         // frame of this step
  double progress_ = 0;
  bool fresh_segment_ = false;  // its first frame does not count
};

}  // namespace tess
