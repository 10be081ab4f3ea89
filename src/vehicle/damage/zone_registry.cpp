// Which parts of a vehicle can be hit, and how much they stand.

#include "engine/core/text.hpp"
#include "vehicle/crew/staffing.hpp"
#include "vehicle/damage/damage_model.hpp"
#include "vehicle/damage/turned_form.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/outside/addon_catalog.hpp"
#include "vehicle/weapons/observation.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {

// Lists, modules_ and the returned reference all point at the stored zone, so zones must not move
// its elements when it grows. The host decides how rays look for it: below 0 in the open,
// otherwise inside, clipped to its room.
HitZone& DamageModel::add(HitZone zone) {
  HitZone& kept = zones.emplace_back(std::move(zone));
  // A crew member's head and body share this key. The head is added first, so the body takes the
  // entry over if it is added at all.
  if (kept.key.kind == PartKind::MODULE) modules_[kept.key.station] = &kept;
  (kept.host < 0 ? exposed_ : internal_).push_back(&kept);
  return kept;
}

void DamageModel::add_modules() {
  const DesignContext& context = body_.context();
  // Counts every record, even one that yields no zone, since it also picks the entry in
  // body_.modules() and the crew figure.
  int index = 0;
  for (const Dict& part : records(context.design, "modules")) {
    const ModuleKind kind = module_kind(part);
    HitZone zone{.key = module_key(index),
                 .module = kind,
                 .label = Text::format("%s %02d", Design::module_spec(kind).name, index + 1),
                 .anchor = body_.modules()[index],
                 .host = int(part.whole("turret_id")),
                 .ring = part.is("zone", "ring")};
    if (is_crew(kind)) {
      // Whoever looks out of a hatch can be hit there too.
      zone.bounds = Staffing::local_space(part);
      if (const CrewFigure* figure = model_.crew.at(index)) {
        // Looks the figure up anew at each ray, so a seat that has been vacated lets rounds pass
        // though its box stays. It holds model_.crew by reference, and the model must outlive the
        // zone.
        zone.shape = [&figures = model_.crew, index](const Vec3& origin, const Vec3& heading,
                                                     const Span& box) {
          const CrewFigure* person = figures.at(index);  // whoever sits there now
          const std::optional<std::pair<double, double>> body =
              person ? person->struck(origin, heading, box.near, box.far) : std::nullopt;
          return body ? Span{body->first, body->second} : Span();
        };
        if (figure->kind == CrewFigure::Kind::WORKING) zone.slack = 0.13;  // he moves about
      }
      const Dict turret = context.structure(zone.host);
      const double roof = zone.host == 0 ? WeaponLayout::roof(context) : turret.real("height");
      const Transform seat = Design::part_local(context, part);
      // The roof's height plus 5.5 cm, seen from the seat's own space, because the bounds are
      // given there. With an upright seat at 0.5 and a roof at 1.445, the cut lies at 1.0; bounds
      // up to 1.2 then leave 0.2 outside.
      const double cut = (seat.rigid_inverse() * Vec3(seat.origin.x, roof + 0.055, seat.origin.z)).y;
      const double out = clamp(zone.bounds.high.y - cut, 0, zone.bounds.size().y);
      if (out > 0.02) {
        // What sticks out becomes a zone of its own without a room, so no armour has to be passed
        // to reach it; the carrier still names the turret that it turns with. The rest is lowered
        // by the same amount, so the two don't overlap.
        HitZone head = zone;
        head.host = -1;
        head.carrier = zone.host;
        head.bounds.low.y = zone.bounds.high.y - out;
        zone.bounds.high.y -= out;
        add(std::move(head));
      }
    } else {
      zone.bounds = Box::around({}, Design::module_size(part, context.design));
    }
    // A figure wholly above the cut leaves a body of no height, which is dropped here.
    if (zone.bounds.has_volume()) add(std::move(zone));
    ++index;
  }
}

void DamageModel::add_guns() {
  const DesignContext& context = body_.context();
  for (const Dict& gun : records(context.design, "guns")) {
    const int id = int(gun.whole("id"));
    const WeaponStation* station = model_.weapon(id);
    if (!station) continue;
    const std::string label = WeaponLayout::label(context.design, "guns", id);
    // An exposed weapon's breech and feed get no room and are met in the open; otherwise they are
    // clipped to the room of the station's frame.
    const int inside = WeaponLayout::weapon_exposed(context, gun) ? -1 : station->frame().host;
    // A station without lanes has one breech and one barrel. With lanes, each side gets its own
    // parts, told apart by the side in their keys.
    if (station->lanes.empty()) {
      add({.key = {PartKind::BREECH, id},
           .label = label + "炮闩",
           .anchor = station->breech,
           .bounds = Box::around({}, station->breech_size),
           .host = inside});
      add_turned({PartKind::BARREL, id}, label + "炮管", *station->slide);
      continue;
    }
    for (int side = 0; side < int(station->lanes.size()); ++side) {
      const Lane& lane = station->lanes[side];
      const std::string name = label + (station->lanes.size() < 2 ? "" : side == 0 ? " 左侧" : " 右侧");
      add({.key = {PartKind::BREECH, id, side},
           .label = name + "自动机",
           .anchor = lane.breech,
           .bounds = Box::around({}, lane.layout.size),
           .host = inside});
      add_turned({PartKind::BARREL, id, side}, name + "炮管", *lane.slide);
      add({.key = {PartKind::FEED, id, side},
           .label = name + "供弹机构",
           .anchor = lane.feed,
           .bounds = lane.layout.feed_bounds,
           .host = inside})
          .lane = side;
      if (!station->mg_mount) continue;
      add({.key = {PartKind::MG_MOUNT, id, side},
           .label = label + "安装座",
           .anchor = station->mg_mount,
           .bounds = station->mg_mount->bounds()});
    }
  }
}

// The form is remembered under the number of zones so far. Whoever adds zones in an order that
// differs between vehicles sharing the context shifts that number, and a part would get another's
// form.
void DamageModel::add_turned(const PartKey& key, std::string label, Node3D& part) {
  struct KnownForms : Remembered<TurnedForm> {};  // by zone; all vehicles of a design have the same
  const TurnedForm& form = body_.context().notes<KnownForms>().get(int(zones.size()), [&] {
    return TurnedForm(part, key.kind == PartKind::BARREL ? TurnedForm::ALONG_Z : TurnedForm::ALONG_X);
  });
  add({.key = key, .label = std::move(label), .anchor = part, .bounds = form.bounds(), .shape = form});
}

void DamageModel::add_lookouts() {
  for (const auto& [index, device] : model_.roof.devices) {
    // Rounds meet its glass and frame as armour; fragments look for the whole of it.
    const Observation::Device& kind = Observation::DEVICES[device.model.kind];
    // Stored without add, so it is in neither list that rays go through; strike_layer finds it
    // through the optic index of the armour that was hit.
    HitZone& zone = zones.emplace_back(HitZone{.key = {PartKind::OPTIC, index},
                                               .label = std::string(kind.name),
                                               .anchor = device.model.root,
                                               .bounds = Box::around({0, 0.18, 0}, kind.size * 1.5),
                                               .carrier = device.host});
    optics_[index] = &zone;
  }
  const auto add_instrument = [&](PartKind part, int index, const Accessories::Instrument& device) {
    add({.key = {part, index},
         .label = std::string(Addons::spec(device.kind)->name),
         .anchor = device.root,
         .bounds = device.bounds,
         .carrier = device.host});
  };
  for (const auto& [index, device] : model_.accessories.rangefinders)
    add_instrument(PartKind::RANGEFINDER, index, device);
  for (const auto& [index, device] : model_.accessories.sights)
    add_instrument(PartKind::SIGHT_DEVICE, index, device);

  for (const auto& [id, station] : model_.roof.hatches) {
    const Dict& hatch = station.art.part;
    for (const auto& [key, part] : station.parts) {
      // Reached by key when the armour of the hatch is struck, not through the lists of add.
      fittings_[key] = &zones.emplace_back(
          HitZone{.key = key,
                  .label = station.art.root->name(),
                  .anchor = part.anchor,
                  .bounds = part.bounds,
                  .host = station.host,
                  .slack = std::max(hatch.real("width"), hatch.real("length"))});  // open covers reach far
    }
  }
}

void DamageModel::add_fittings() {
  // They are met as armour, so no ray looks for their boxes.
  const auto add_fitting = [&](HitZone zone) { fittings_[zone.key] = &zones.emplace_back(std::move(zone)); };
  for (const auto& [key, panel] : model_.add_on.panels.panels) {
    add_fitting({.key = key,
                 .label = panel.label + " #" + std::to_string(key.station),
                 .anchor = panel.surface,
                 .bounds = panel.bounds,
                 .host = panel.host,
                 .durability = panel.hold});
  }
  for (const auto& [key, module] : model_.add_on.modules.modules) {
    add_fitting({.key = key,
                 .label = module.label,
                 .anchor = module.root,
                 .bounds = module.layout->bounds,
                 .host = module.host});
  }
  // Tiles are kept apart from the other zones but share the lookup by key. Code that goes through
  // zones alone misses them, which is why measure_envelope has a second loop.
  for (const ReactiveTile& tile : armor_.tiles()) {
    HitZone& zone = tiles_.emplace_back(HitZone{.key = tile.key,
                                                .label = tile.label,
                                                .anchor = tile.parent,
                                                .bounds = tile.bounds,
                                                .host = tile.host});
    fittings_[tile.key] = &zone;
  }
}

// Needs zones, tiles and fittings to be registered already. trace gives up on any ray that misses
// this box, so whatever reaches beyond it can't be hit. Hull points go straight into the box; for
// turrets the farthest distance is kept, which holds at every angle.
void DamageModel::measure_envelope() {
  envelope_ = Box::around({}, Vec3(0.0));
  std::map<int, double> reach;  // how far a turret may sweep
  for (const ArmorSurface& face : armor_.surfaces()) {
    if (face.anchored) continue;
    for (const Vec3& point : face.points)
      if (face.host == 0)
        envelope_.add(point);
      else
        reach[face.host] = std::max(reach[face.host], length(point));
  }
  const DesignContext& context = body_.context();
  for (const Dict& gun : records(context.design, "guns")) {
    const int host = int(gun.whole("turret_id"));
    // The farthest that the muzzle can get, whichever way the gun points: a mount 1.2 m from the
    // origin and a barrel of 4 m give 5.5, and on the hull a box 11 m wide.
    const double sweep =
        length(WeaponLayout::gun_mount(context, gun).origin) + Arms::barrel_length(gun) + 0.3;
    if (host == 0)
      envelope_.add(Box::around({}, Vec3(2 * sweep)));
    else
      reach[host] = std::max(reach[host], sweep);
  }
  // Everything else, wherever it can turn to.
  const auto add_zone = [&](const HitZone& zone) {
    const int host = zone.host > 0 ? zone.host : zone.carrier;
    const TurretFrame* turret = body_.turret(host);
    const Box box = transformed(zone.bounds.grown(zone.slack),
                                zone.anchor->relative_to(turret ? *turret->exterior : body_));
    if (!turret)
      envelope_.add(box);
    else
      reach[host] = std::max(reach[host], length(glm::max(glm::abs(box.low), glm::abs(box.high))));
  };
  // Parts that have a room are left out unless they are fittings, which may name a host and yet
  // sit outside.
  for (const HitZone& zone : zones)
    if (zone.host < 0 || fittings_.contains(zone.key)) add_zone(zone);
  for (const HitZone& zone : tiles_) add_zone(zone);
  // Each radius becomes a cube around the turret's ring, so the envelope needn't be measured again
  // when the turret turns.
  for (const auto& [host, radius] : reach)
    if (const TurretFrame* turret = body_.turret(host))
      envelope_.add(Box::around(turret->ring_pose.origin, Vec3(2 * radius)));
  envelope_ = envelope_.grown(0.6);
}

}  // namespace tess
