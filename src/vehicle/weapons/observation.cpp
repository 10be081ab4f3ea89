/*
 * Places vision devices on mount frames and cuts their ports into the armour. The function make
 * clamps a wished position into a frame's rectangle and returns a record only if fits accepts it.
 * For stored records, panels asks fits again, so one that no longer suits its face cuts nothing.
 * To find a place near a point, recommend runs make over the frames of one host.
 */
#include "vehicle/weapons/observation.hpp"

#include <array>

#include "engine/core/polygon.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/opening.hpp"
#include "vehicle/weapons/mantlet.hpp"
#include "vehicle/weapons/plate.hpp"

namespace tess::Observation {

namespace {

constexpr int FIRST_ON_ROOF = 2, FIRST_OF_COMMANDER = 4;  // kinds

int kind_of(const Dict& device) {
  return int(device["type"].whole(0, 0, DEVICES.size() - 1));
}

// Where it stands on the frame, in the frame's coordinates.
Vec2 place(const Dict& device, const MountFrame& frame) {
  return Plate::mounted_at(device.dict("mount"), frame.rect);
}

}  // namespace

Duty role(int kind) {
  return kind < FIRST_OF_COMMANDER ? Duty::DRIVER : Duty::COMMANDER;
}

bool eligible(int kind, const MountFrame& frame) {
  if (!frame.present || (kind < FIRST_OF_COMMANDER && frame.host != 0)) return false;
  if (kind >= FIRST_ON_ROOF) return frame.face == Armor::ROOF;
  // 0.87 is about the sine of 60°, so a unit normal may tilt up or down by some 60° from the
  // level.
  return frame.face != Armor::ROOF && std::abs(frame.local_normal.y) < 0.87;
}

Dict make(int kind, const MountFrame& frame, const Vec3& position) {
  // Kind 0 has a port of 0.28 by 0.055, so its margins are 0.152 and 0.0395, and the rectangle
  // must exceed 0.304 by 0.079.
  const Vec2 margin = DEVICES[kind].aperture / 2.0 + 0.012;
  const Vec2 size = frame.rect.size();
  // In a smaller rectangle the lower bound of the clamp would pass the upper one, which glm::clamp
  // leaves undefined.
  if (size.x <= 2 * margin.x || size.y <= 2 * margin.y) return {};
  const Vec3 local = position * frame.basis;  // in the frame's axes
  const Vec2 at = glm::clamp(Vec2(local), frame.rect.low + margin, frame.rect.high - margin);
  Dict device{{"type", double(kind)}, {"p", numbers(Vec3(0.0))}, {"thickness", 0.0}, {"bearing", 0.0}};
  Plate::attach(device, frame, frame.to_vehicle(at), false, 0);
  // The clamp knows only the rectangle; the face's polygon may be narrower, so the result can
  // still be empty.
  return fits(device, &frame) ? device : Dict();
}

bool fits(const Dict& device, const MountFrame* frame) {
  const int kind = kind_of(device);
  // The null test must come first, and panels relies on it before it uses the frame.
  if (!frame || !eligible(kind, *frame)) return false;
  return contains_rect(frame->polygon, place(device, *frame), DEVICES[kind].aperture / 2.0 + 0.002);
}

Vec3 surface(const Dict& device, const MountFrame& frame) {
  return frame.to_vehicle(place(device, frame));
}

Transform mount_pose(const Dict& device, const MountFrame& frame, const Transform& host_pose) {
  const Vec3 normal = frame.basis[2];
  const Vec3 stands = surface(device, frame);
  if (kind_of(device) < FIRST_ON_ROOF) return {facing(normal, host_pose.basis[1]), stands};
  // Bearing turns only the kinds from FIRST_ON_ROOF up, about the normal; the first two look
  // straight out of their face.
  const Vec3 ahead = rotation(normal, radians(device.real("bearing"))) * -host_pose.basis[2];
  return {facing(ahead, normal), stands};
}

Dict recommend(const DesignContext& context, int kind, const Vec3& near, int host) {
  Dict best;
  double nearest = INF;
  const Shared<MountFrames> frames = Plate::frames(context);
  for (const MountFrame& frame : *frames) {
    if (frame.host != host || !eligible(kind, frame)) continue;
    Dict device = make(kind, frame, near);
    // The point nearest to the wish may lie in a cut-off corner of the rectangle, so the centre
    // gets a second try.
    if (device.empty()) device = make(kind, frame, frame.to_vehicle(frame.rect.center()));
    if (device.empty()) continue;
    const double away = distance(surface(device, frame), near);
    if (away >= nearest) continue;
    nearest = away;
    best = device;
  }
  return best;
}

ArmorPanels panels(const DesignContext& context, int host, ArmorPanels pieces, bool inside) {
  pieces = Mantlet::port_panels(context, host, std::move(pieces), inside);
  for (const Dict& device : records(context.design, "optics")) {
    const Dict mount = device.dict("mount");
    if (host_of(mount) != host) continue;
    const Shared<MountFrames> frames = Plate::frames(context);
    const MountFrame* frame = Plate::frame_for(*frames, mount);
    if (!fits(device, frame)) continue;
    const Transform stands{frame->basis, surface(device, *frame)};
    const Opening port(frame->host_pose.rigid_inverse() * stands, DEVICES[kind_of(device)].aperture / 2.0);
    pieces = cut_opening(std::move(pieces), port, [&](const ArmorPanel& panel) {
      // Only the panels of the device's own face and segment are cut, even if the port's outline
      // would meet others.
      return panel.plane_index == frame->plane_index && panel.segment == frame->segment;
    });
  }
  return pieces;
}

}  // namespace tess::Observation
