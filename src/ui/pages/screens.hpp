#pragma once

// The game's screens as the root and the main menu know them. The screens themselves
// stand higher up in the house; each derives from its page here and joins with one line
// in src/main/join_screens.cpp:
//
//   Screens::workshop = make<Workshop>;
//
// One screen is shown at a time. It tells by signals where the player wants to go and
// never changes the screen itself. What is said to be set is set before it comes into
// the tree.

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "engine/render/texture.hpp"
#include "engine/scene/task.hpp"
#include "engine/system/loader.hpp"
#include "ui/pages/design_steps.hpp"
#include "vehicle/compiler/blueprint.hpp"
#include "vehicle/compiler/samples.hpp"

namespace tess {

// Draws pictures of vehicles in the background.
class Thumbnails : public Node {
 public:
  Signal<int, const TextureRef&> produced;  // id of the vehicle

  virtual void request(const StoredVehicle& vehicle) = 0;  // archived ones also without their design
  virtual void suspend_background(bool suspended) = 0;     // while a battle needs all the power
  virtual bool background_suspended() const = 0;
  virtual void forget_presets() = 0;  // memory runs short; they are made again on demand

  // ---- Pictures made at once, also while the background is suspended

  static constexpr Vec3 FRONT_QUARTER{0.93, 0.62, -1.15};  // from the vehicle to the camera

  struct Shot {
    ImageSize size;
    Vec3 angle = FRONT_QUARTER;             // from the vehicle to the camera, of any length
    double margin = 1.08;                   // room around the vehicle, as a factor
    bool cutaway = false, regions = false;  // opened; and the planned rooms in it
  };
  enum Backdrop { DARK, BLUEPRINT, LIGHT, HALL };
  // In the order of the shots; none without a display.
  virtual TaskOf<std::vector<Image>> capture_views(Dict design, std::vector<Shot> shots,
                                                   int backdrop = DARK) = 0;
  virtual TaskOf<Image> preview(Dict design) = 0;  // as for lists; empty when it failed
};

class Screen : public Node {
 public:
  virtual void go_back() = 0;  // one step: closes what is open on it, else asks to leave

  Handle<Thumbnails> thumbnails;  // to be set
};

class WorkshopScreen : public Screen {
 public:
  Dict design;                // to be set; edited in place, never replaced
  bool offers_start = false;  // to be set: begins with the card of first choices
  std::string greeting;       // to be set if there is anything to say about the design
  std::shared_ptr<DesignSteps> steps = std::make_shared<DesignSteps>();  // to be set: those of the last visit

  Signal<> design_changed;  // by a step, back or forward; not while something is dragged
  Signal<const Shared<Blueprint>&> test_requested;
  Signal<> home_requested;
  Signal<> start_chosen;  // not told when the card is left without a choice

  virtual void receive_shared_vehicle() = 0;  // a file from another app is waiting
};

struct LoadedMap {
  std::string path;  // of its scene; empty: none was loaded
  std::shared_ptr<Resource> scene;
};
struct EncounterPlan;
using EncounterPlanRef = std::shared_ptr<EncounterPlan>;

class DeploymentScreen : public Screen {
 public:
  bool prepare_again = false;  // to be set: the same line-up once more, at once

  Signal<> back_requested;
  Signal<const Dict&, int, const std::string&> drive_requested;  // design, side 0 or 1, id of the map
  Signal<const EncounterPlanRef&, const LoadedMap&> match_requested;
};

class LobbyScreen : public Screen {
 public:
  Signal<> back_requested;
};

// The test range and every battle, which are built on it.
class FieldScreen : public Screen {
 public:
  Shared<Blueprint> blueprint;  // to be set on the range: what is driven
  Dict workshop_design;         // to be set on the range
  int map_side = -1;            // to be set: 0 or 1 drives freely on a map, −1 stays on the proving ground
  LoadedMap map;                // to be set; without one the border town is loaded there

  Signal<> return_requested;
  Signal<> replay_requested, deployment_requested, workshop_requested, home_requested;  // after a battle
  Signal<> field_stage_changed;

  virtual std::string weather_stage() const = 0;  // "rain/dusk/…"; empty until there is weather
  virtual bool free_for_all() const { return false; }
  virtual bool complete() const { return true; }  // all that it begins with stands there

  // The end: it is hidden and stands still, its vehicles are freed one by one, then it goes.
  bool shutting_down = false;
  virtual void begin_shutdown() = 0;
  virtual std::vector<Handle<Node>> shutdown_vehicles() = 0;
};

// One vehicle in the workshop's hall, for the main menu. It takes its time: until it has
// `appeared`, something else should fill the screen.
class Showcase : public Node {
 public:
  virtual void preview(const Dict& design) = 0;    // once; an empty one leaves the hall empty
  virtual void set_framing(const Rect& area) = 0;  // where on the screen it should stand
  Signal<> appeared;
};

// The online rooms; a service of the tree.
class MatchService : public Node {
 public:
  static constexpr const char* NAME = "NetworkMatch";

  // To be set: whether a match can begin here now. Until then it waits, and all that is said there.
  std::function<bool()> can_begin = [] { return true; };

  Signal<const Dict&> match_requested;  // its manifest: a match must start
  Signal<> room_returned;               // the room waits again
  Signal<> session_closed;

  virtual void load_failed(const std::string& message) = 0;
};

namespace Screens {

template <class T, class... With>
using Maker = std::function<std::unique_ptr<T>(With...)>;

inline Maker<WorkshopScreen> workshop;
inline Maker<DeploymentScreen> deployment;
inline Maker<LobbyScreen> lobby;
inline Maker<FieldScreen> range;
inline Maker<FieldScreen, const EncounterPlanRef&> encounter;
inline Maker<FieldScreen, const Dict&> online_battle;  // nothing when a seat's vehicles are not all here
inline Maker<Thumbnails> thumbnails;
inline Maker<Showcase> showcase;
inline std::function<void()> forget_showcase_models;  // memory runs short

}  // namespace Screens
}  // namespace tess
