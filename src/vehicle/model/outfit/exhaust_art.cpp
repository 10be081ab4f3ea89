#include "vehicle/model/outfit/exhaust_art.hpp"

#include "engine/render/model.hpp"
#include "shapes/geometry.hpp"
#include "vehicle/outside/addon_catalog.hpp"

namespace tess::ExhaustArt {

namespace {

const std::string FOLDER = "assets/exhaust/";

Vec3 usual_size(std::string_view kind) {
  const AccessoryKind* known = Addons::spec(kind);
  return known ? known->size : Vec3(0.3);
}

void find_outlets(const Model::Part& part, const Transform& pose, std::vector<Outlet>& found) {
  for (const Model::Part& child : part.parts) {
    const Transform here = pose * child.pose;
    if (child.name.starts_with("Outlet_")) found.push_back({child.name, here});
    find_outlets(child, here, found);
  }
}

Basis towards(const Vec3& direction) {
  const Vec3 along = normalized(direction);
  return about_equal(along, FORWARD) ? rotation(UP, PI) : shortest_turn(BACK, along);
}

}  // namespace

std::vector<Outlet> outlets(std::string_view kind, const Vec3& stretch) {
  std::vector<Outlet> found;
  if (const ModelRef model = Model::load(model_file(kind))) find_outlets(model->root(), {}, found);
  if (found.empty())
    found.push_back({"Outlet_0", at({0, 0, usual_size(kind).z / 2})});  // out of its rear face
  for (Outlet& outlet : found)
    outlet.pose = {towards(outlet.pose.basis[2] * stretch), outlet.pose.origin * stretch};
  return found;
}

std::vector<Handle<Node3D>> build(Node& exhaust, std::string_view kind, const Vec3& stretch) {
  if (const ModelRef model = Model::load(model_file(kind))) {
    exhaust.add(model->make_nodes()).set_scale(stretch);
  } else {
    Geometry::box(exhaust, "Exhaust", usual_size(kind) * stretch, {},
                  Geometry::material(hex_color("5a4f45"), 0.3));
  }
  std::vector<Handle<Node3D>> markers;
  for (const Outlet& outlet : outlets(kind, stretch)) {
    Node3D& marker = exhaust.add<Node3D>(outlet.name);
    marker.set_pose(outlet.pose);
    markers.push_back(marker);
  }
  return markers;
}

std::string model_file(std::string_view kind) {
  return FOLDER + std::string(kind) + ".glb";
}

std::string card_file(std::string_view kind) {
  return FOLDER + "cards/" + std::string(kind) + ".png";
}

}  // namespace tess::ExhaustArt
