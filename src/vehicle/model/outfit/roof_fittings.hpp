#pragma once

// What the crew looks and climbs out through: vision devices, hatches and cupolas. Rounds
// strike them; covers open, and cupolas turn with the machine guns on them.

#include <map>

#include "engine/scene/tween.hpp"
#include "vehicle/body/moving_contacts.hpp"
#include "vehicle/model/common/model_parts.hpp"
#include "vehicle/model/outfit/hatch_art.hpp"

namespace tess {

class RoofFittings {
 public:
  struct Device {
    int host = 0;
    ObservationArt::DeviceModel model;
    bool open = true, raised = false;
    Tween moving;  // its head
  };
  struct Station {
    int host = 0;
    HatchArt::Station art;
    double angle = 0;             // ° that a cupola has turned, −180 … 180
    std::map<int, Tween> moving;  // covers
    MovingContacts contacts;
    struct Rider {
      int gun = 0;
      Transform rest;  // of its mount
    };
    std::vector<Rider> riders;  // machine guns on a cupola
    struct Part {
      Handle<Node3D> anchor;
      Box bounds;  // in its space
    };
    std::map<PartKey, Part> parts;  // that can be damaged
  };

  static constexpr int CUPOLA_OPTICS = 1'000'000;  // plus a cupola's id: the number of its windows

  void build(const ModelParts& parts, const std::map<int, MaterialRef>& paints);  // by host

  std::map<int, Device> devices;   // by their place in the design's `optics`; windows of cupolas too
  std::map<int, Station> hatches;  // by id

  bool operate_device(int index);  // opens or closes a lid, raises or sinks a mast; false: it has neither
  void operate_hatch(int id, int cover, bool open, bool animate = true);
  bool opened(int host) const;  // one can look in through a hatch
  void rotate_cupola(int id, double degrees);
  void follow_host(int host);  // it has turned
  std::vector<Collider*> take_contacts(int host);

 private:
  void add_device(const ModelParts& parts, int index, const Dict& part);
  void add_hatch(const ModelParts& parts, int host, const Hatch::Fitting& fitting, const MaterialRef& paint);
  static void add_armor(const ModelParts& parts, const Hatch::Fitting& fitting, Station& station);
  static void add_contacts(const ModelParts& parts, const Hatch::Fitting& fitting, Station& station);

  VehicleBody* body_ = nullptr;
};

}  // namespace tess
