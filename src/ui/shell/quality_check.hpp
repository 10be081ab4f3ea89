#pragma once

// The graphics quality test: measures a scripted battle and recommends a tier and a
// frame rate. It lies over the main menu, which stands aside meanwhile, and leaves all
// settings as they were unless the player takes the recommendation.

#include <optional>

#include "engine/render/scene_view.hpp"
#include "ui/shell/quality_cards.hpp"
#include "ui/shell/quality_run.hpp"

namespace tess {

class QualityCheck : public Node {
 public:
  static bool available() { return bool(QualityBattle::make); }  // ask before making one

  Signal<> started;     // before anything is measured: now the menu has to make room
  Signal<bool> closed;  // was the recommendation taken? It frees itself right after

  void cancel();  // the way back, from wherever it is

 private:
  // All that the test changes, to be put back.
  struct Snapshot {
    Graphics::Tier tier;
    Graphics::Profile custom;
    int frame_cap;
    bool vertical_sync, redraw_on_change;
    SceneView::Settings view;

    static Snapshot take();
    void restore() const;
  };

  void ready() override;
  void raw_input(InputEvent& event) override;

  void start();
  void refresh_progress();
  void show_result(const Dict& record);
  void decide(bool apply);
  void close(bool applied);
  void end_run();
  void note_invitation();

  ScreenFrame* frame_ = nullptr;
  ColorRect* scrim_ = nullptr;
  Handle<QualityRun> run_;
  std::optional<QualityCards::Progress> progress_;
  std::optional<Snapshot> before_;
  Dict record_;               // of the finished test
  Label* message_ = nullptr;  // on its card
};

}  // namespace tess
