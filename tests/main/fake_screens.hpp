#pragma once

// Screens of other rooms, played by tests.

#include "engine/system/loader.hpp"
#include "ui/pages/screens.hpp"

namespace tess {

struct FakeWorkshop : WorkshopScreen {
  int received = 0;
  void go_back() override { home_requested.emit(); }
  void receive_shared_vehicle() override { ++received; }
};

struct FakeDeployment : DeploymentScreen {
  void go_back() override { back_requested.emit(); }
};

struct FakeLobby : LobbyScreen {
  void go_back() override { back_requested.emit(); }
};

struct FakeField : FieldScreen {
  std::string weather;
  bool begun = false, every_man_for_himself = false;
  int backs = 0;
  std::vector<Handle<Node>> vehicles;

  void add_vehicles(int count) {
    for (int i = 0; i < count; ++i) vehicles.push_back(add<Node>("vehicle"));
  }
  // A handle turns false when its node is gone, so this counts down as vehicles are freed while
  // the list keeps its size.
  int living_vehicles() const {
    return int(std::ranges::count_if(vehicles, [](const auto& vehicle) { return bool(vehicle); }));
  }
  void go_back() override { ++backs; }
  std::string weather_stage() const override { return weather; }
  bool free_for_all() const override { return every_man_for_himself; }
  void begin_shutdown() override { begun = true; }
  std::vector<Handle<Node>> shutdown_vehicles() override { return vehicles; }
};

struct FakeMatchService : MatchService {
  std::vector<std::string> failures;
  void load_failed(const std::string& message) override { failures.push_back(message); }
};

// Registers them all for as long as it lives.
class FakeScreens {
 public:
  FakeScreens() {
    Screens::workshop = [] { return std::make_unique<FakeWorkshop>(); };
    Screens::deployment = [] { return std::make_unique<FakeDeployment>(); };
    Screens::lobby = [] { return std::make_unique<FakeLobby>(); };
    Screens::range = [] { return std::make_unique<FakeField>(); };
    Screens::encounter = [](const auto&) { return std::make_unique<FakeField>(); };
    // A manifest without "ready" gives no screen, which lets a test play a battle that can't be
    // opened.
    Screens::online_battle = [](const Dict& manifest) {
      return manifest.flag("ready") ? std::make_unique<FakeField>() : nullptr;
    };
  }
  ~FakeScreens() {
    Screens::workshop = nullptr;
    Screens::deployment = nullptr;
    Screens::lobby = nullptr;
    Screens::range = nullptr;
    Screens::encounter = nullptr;
    Screens::online_battle = nullptr;
  }
};

}  // namespace tess
