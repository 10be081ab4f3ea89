#include "vehicle/compiler/loose_parts.hpp"

#include <algorithm>

#include "vehicle/design/record.hpp"
#include "vehicle/interior/armor_openings.hpp"
#include "vehicle/outside/addons.hpp"
#include "vehicle/outside/outfit.hpp"
#include "vehicle/outside/reactive_mounts.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/hatch.hpp"
#include "vehicle/weapons/observation.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::Design {

namespace {

// The armoured bodies of hull and turrets with their rings, to ask about points in vehicle space.
class Bodies {
 public:
  explicit Bodies(const DesignContext& context) {
    for (const int host : context.hosts()) {
      Body body{host, WeaponLayout::host_pose(context, host).rigid_inverse(), Hull::solids(context, host)};
      for (const std::shared_ptr<const ArmorSolid>& solid : body.solids)
        for (const Vec3& point : solid->points) body.bounds.add(point);
      const Dict turret = host == 0 ? Dict() : context.structure(host);
      if (host != 0 && WeaponLayout::mount_mode(turret) == WeaponLayout::MountMode::RING) {
        body.ring = WeaponLayout::ring_radius(turret);
        body.ring_height = WeaponLayout::ring_height(turret) + 0.12;  // it reaches into the roof
      }
      bodies_.push_back(std::move(body));
    }
  }

  bool hold(const Vec3& at, int except = -1) const {
    constexpr double SKIN = 0.02;  // m
    return std::ranges::any_of(bodies_, [&](const Body& body) {
      if (body.host == except) return false;
      const Vec3 local = body.to_host * at;
      if (local.y <= 0 && local.y > -body.ring_height && std::hypot(local.x, local.z) < body.ring)
        return true;
      return body.bounds.contains(local) && std::ranges::any_of(body.solids, [&](const auto& solid) {
               return Hull::encloses(*solid, local, SKIN);
             });
    });
  }

 private:
  struct Body {
    int host;
    Transform to_host;
    ArmorSolids solids;
    Box bounds;
    double ring = 0, ring_height = 0;  // m below the turret
  };
  std::vector<Body> bodies_;
};

const Bodies& bodies(const DesignContext& context) {
  struct Notes : Once<Bodies> {};
  return context.notes<Notes>().get([&] { return Bodies(context); });
}

// A part as a box in its own axes.
struct Block {
  Transform pose;
  Box box;

  std::vector<Vec3> points() const {  // its corners, the middles of its edges and faces, and its own
    std::vector<Vec3> points;
    for (const double y : {0.0, 0.5, 1.0})  // the lower side first: there it stands
      for (const double x : {0.5, 0.0, 1.0})
        for (const double z : {0.5, 0.0, 1.0}) points.push_back(at({x, y, z}));
    return points;
  }

  // How much of it lies where the test is true, or of its lowest quarter.
  template <class Test>
  double share(Test test, bool foot = false) const {
    constexpr int CELLS = 4;  // along each axis
    const int count = CELLS * CELLS * (foot ? 1 : CELLS);
    int found = 0;
    for (int i = 0; i < count; ++i)
      found += test(at((Vec3(i % CELLS, i / CELLS / CELLS, i / CELLS % CELLS) + 0.5) / double(CELLS)));
    return double(found) / count;
  }

 private:
  Vec3 at(const Vec3& share) const { return pose * (box.low + box.size() * share); }
};

class Inspector {
 public:
  explicit Inspector(const DesignContext& context)
      : context_(context), bodies_(bodies(context)), plates_(Plate::frames(context, true)) {}

  Issues find() {
    look_at_hatches();
    look_at_devices();
    for (const char* list : {"armor", "accessories"}) look_at_parts(list);
    return std::move(issues_);
  }

  double distance_to_armor(std::string_view list, const Dict& part) const {
    double least = INF;
    for (const Vec3& at : block_of(list, part).points()) {
      if (bodies_.hold(at)) return 0;
      const std::optional<MountSpot> near =
          Plate::nearest(surfaces(part), at, {.farthest = least, .floors = true});
      if (near) least = near->distance;
    }
    return least;
  }

 private:
  void add(std::string_view list, int index, const Vec3& at, std::string_view fault) {
    const Dict part = context_.design.array(list).dict(index);
    issues_.push_back({.page = std::string(Outfit::page(list, part)),
                       .text = Outfit::label(list, part, index) + std::string(fault),
                       .index = index,
                       .point = at,
                       .blocking = false});
  }

  // ---- On the roof

  bool lies_below(const Transform& stands, const Vec3& size, int host) const {
    return covered(context_, stands, size, host) > SUNK;
  }

  static Vec3 room(const Dict& hatch) {  // with what stands up on a flat lid
    return {hatch.real("width"), std::max(0.14, Hatch::pivot_height(hatch)), hatch.real("length")};
  }

  void look_at_hatches() {
    const Array hatches = context_.design.array("hatches");
    for (int i = 0; i < int(hatches.size()); ++i) {
      const Dict hatch = hatches.dict(i);
      const int host = host_of(hatch);
      const Transform host_pose = WeaponLayout::host_pose(context_, host);
      const Hatch::Fittings& fitted = opened_armor(context_, host, true)->fittings;
      const auto fitting = std::ranges::find(fitted, i, &Hatch::Fitting::index);
      if (fitting == fitted.end())
        add("hatches", i, host_pose * hatch.vec3("p"),
            " 未能安装：安装面支撑不足或与其他舱口冲突。可移动或缩小舱口。");
      else if (lies_below(host_pose * fitting->visual, room(hatch), host))
        add("hatches", i, host_pose * fitting->pose.origin, COVERED);
    }
  }

  void look_at_devices() {
    const Array optics = context_.design.array("optics");
    for (int i = 0; i < int(optics.size()); ++i) {
      const Dict device = optics.dict(i);
      const MountFrame* frame = Plate::frame_for(*plates_, device.dict("mount"));
      if (!Observation::fits(device, frame)) continue;  // told by the compiler
      const Transform stands{frame->standing(), Observation::surface(device, *frame)};
      if (lies_below(stands, Observation::DEVICES[device.whole("type")].size, mount_host(device)))
        add("optics", i, stands.origin, COVERED);
    }
  }

  // ---- Plates, tiles and what is carried along

  static bool goes_with_another(const Dict& part) {  // or is told of elsewhere
    return part.has("composite") || (part.has("external") && !part.has("mount")) ||
           part.is("decor_carrier", "gun") || part.is("decor_carrier", "storage") ||
           part.dict("mount").whole("gun_id") > 0 || part.dict("mount").flag("surface_missing") ||
           part.flag("provisional");
  }

  Block block_of(std::string_view list, const Dict& part) const {
    if (list == "accessories") {
      const Vec3 size = Addons::base_size(part) * Addons::stretch(part);
      return {Addons::pose(part, *plates_, context_),
              Box::around({0, Addons::foot(part) + size.y / 2, 0}, size)};
    }
    const Vec3 size(part.real("width"), part.real("height"), part.real("thickness") / 1000);
    return {Plate::pose(part, surfaces(part)), Box::around({}, size)};
  }

  const MountFrames& surfaces(const Dict& part) const {
    return part.has("era") ? *ReactiveMounts::frames(context_) : *plates_;
  }

  void look_at_parts(std::string_view list) {
    const Array parts = context_.design.array(list);
    for (int i = 0; i < int(parts.size()); ++i) {
      const Dict part = parts.dict(i);
      if (goes_with_another(part)) continue;
      const Block block = block_of(list, part);
      const std::vector<Vec3> points = block.points();
      const auto inside = [&](const Vec3& at) { return bodies_.hold(at); };
      if (block.share(inside) > SUNK || block.share(inside, true) > FOOT_SUNK)
        add(list, i, block.pose.origin, " 陷入装甲。可移到装甲表面。");
      else if (!part.has("external") && std::ranges::none_of(points, inside) &&
               !touches(points, surfaces(part)))
        add(list, i, block.pose.origin, " 离开装甲表面，部件悬空。可移到装甲表面。");
    }
  }

  // Plates that were taken out count: what stood on them is told of elsewhere.
  static bool touches(std::span<const Vec3> points, const MountFrames& surfaces) {
    constexpr double FARTHEST = 0.15;  // m
    return std::ranges::any_of(points, [&](const Vec3& at) {
      return Plate::nearest(surfaces, at, {.farthest = FARTHEST, .floors = true, .removed = true})
          .has_value();
    });
  }

  static constexpr double SUNK = 0.25;  // share of a part; some boxes are cut to a turret's curves
  static constexpr double FOOT_SUNK = 0.8;
  static constexpr std::string_view COVERED = " 被上方的炮塔或车体遮住。可移动部件。";

  const DesignContext& context_;
  const Bodies& bodies_;
  const Shared<MountFrames> plates_;
  Issues issues_;
};

}  // namespace

double covered(const DesignContext& context, const Transform& stands, const Vec3& size, int host) {
  const Block block{stands, Box::around({0, size.y / 2, 0}, size)};
  return block.share([&](const Vec3& at) { return bodies(context).hold(at, host); });
}

double distance_to_armor(const DesignContext& context, std::string_view list, const Dict& part) {
  return Inspector(context).distance_to_armor(list, part);
}

Issues loose_parts(const DesignContext& context) {
  return Inspector(context).find();
}

}  // namespace tess::Design
