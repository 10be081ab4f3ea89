#pragma once

// "试车场车辆": brings vehicles onto the proving ground and manages those that are there.

#include <map>

#include "engine/scene/task.hpp"
#include "engine/ui/controls/slider.hpp"
#include "range/deployment_map.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/compiler/samples.hpp"

namespace tess {

class TestRange;

class FleetPanel : public Node {
 public:
  explicit FleetPanel(TestRange& range) : range_(range) {}

  Signal<> dismissed;

 private:
  enum Source { OWN, SAMPLES, FIELD };
  struct Entry : StoredVehicle {
    int art = 0;       // whose picture it has
    std::string role;  // of a vehicle on the field
  };

  void ready() override;
  void build_list(Node& parent);
  void build_sidebar(Node& parent);
  void open_source(Source source);
  void draw_catalog();
  void add_card(const Entry& entry);
  std::vector<Entry> shown() const;  // on this page
  Task draw_pictures();
  void choose(int id);

  void deploy();
  Task build(StoredVehicle vehicle, Vec2 place, double heading);
  void manage(void (FleetPanel::*act)(int id));
  void take_over(int id);
  void open_lab(int id);
  void restore(int id);
  void remove(int id);

  TestRange& range_;
  Source source_ = SAMPLES;
  std::vector<Entry> entries_;
  int page_ = 0, selected_ = 0, role_ = 0;
  double heading_ = 0;
  bool drawing_ = false;
  Task building_;
  std::map<int, Handle<PictureBox>> pictures_;  // of the cards, by id

  std::array<Button*, 3> tabs_{};
  Grid* cards_ = nullptr;
  Button *previous_ = nullptr, *next_ = nullptr, *random_ = nullptr, *deploy_ = nullptr;
  Label *counter_ = nullptr, *heading_text_ = nullptr, *alert_ = nullptr;
  Control *deploying_ = nullptr, *managing_ = nullptr;
  DeploymentMap* map_ = nullptr;
};

}  // namespace tess
