#include "vehicle/model/outfit/hatch_art.hpp"

#include "engine/core/cache.hpp"
#include "engine/core/log.hpp"
#include "engine/core/text.hpp"
#include "engine/render/model.hpp"
#include "engine/render/shapes.hpp"
#include "shapes/geometry.hpp"

namespace tess::HatchArt {

namespace {

constexpr double FRAME_HEIGHT = 0.05, COVER_HEIGHT = 0.05;  // m, as modelled

bool named(const Mesh& mesh, int surface, std::string_view word) {
  const MaterialRef& material = mesh.material(surface);
  return material && Text::lower(material->name).find(word) != std::string::npos;
}

// A part of a style's model file: 1 m across and along, in its true height.
MeshRef part_mesh(std::string_view style, const std::string& name, double height) {
  const ModelRef model = Model::load(model_file(style));
  const Model::Part* part = model ? model->root().child(name) : nullptr;
  if (part && part->mesh) return part->mesh;

  static std::map<std::string, MeshRef> stand_ins;
  MeshRef& box = stand_ins[std::string(style) + name];
  if (!box) {
    if (model) Log::error(Text::format("roof fitting %s has no %s", style, name));
    MeshSurface body = Shapes::box({1, height, 1});
    for (Vec3& corner : body.positions) corner.y += height / 2;
    box = Mesh::make(std::move(body));
  }
  return box;
}

class Builder {
 public:
  Builder(Node3D& root, const Hatch::Fitting& fitting, const MaterialRef& paint, const MaterialRef& hardware)
      : fitting_(fitting),
        hatch_(fitting.part),
        style_(hatch_.text("style")),
        size_(hatch_.real("width"), 1, hatch_.real("length")),
        paint_(paint),
        hardware_(hardware),
        root_(root),
        rotor_(root.add<Node3D>("Cupola rotor")) {
    station_.part = hatch_;
    station_.root = root;
    station_.rotor = rotor_;
  }

  Station build() {
    add_frame();
    if (Hatch::cupola(hatch_)) add_cupola();
    for (const Hatch::Cover& cover : Hatch::covers(hatch_)) add_cover(cover);
    return std::move(station_);
  }

 private:
  MeshNode& add(Node3D& parent, std::string_view name, const MeshRef& mesh, const Vec3& at,
                const Vec3& scale) {
    MeshNode& node = Geometry::mesh(parent, name, mesh, {}, at);
    node.set_scale(scale);
    for (int i = 0; i < mesh->size(); ++i) {
      if (glass_surface(*mesh, i) && Hatch::glass(hatch_) > 0) continue;
      node.set_surface_material(i, named(*mesh, i, "phosphate") ? hardware_ : paint_);
    }
    return node;
  }

  void add_frame() {
    const MeshRef frame = part_mesh(style_, "Frame", FRAME_HEIGHT);
    const Vec3 scale = size_ * Vec3(1, hatch_.real("frame") / FRAME_HEIGHT, 1);
    add(root_, "Installation frame", frame, {}, scale);
    static Cache<std::tuple<Polygon, std::vector<double>, double>, MeshRef> skirts(64);
    const MeshRef skirt = skirts.get({fitting_.outer, fitting_.skirt, fitting_.raise},
                                     [this] { return Mesh::make(seating_skirt()); });
    Geometry::mesh(root_, "Contoured seating skirt", skirt, paint_);
  }

  // Closes the gap between the frame and the bent armour below it.
  MeshSurface seating_skirt() const {
    constexpr double BELOW = 0.034, TOP = 0.024;  // m
    MeshSurface skirt;
    const std::size_t sides = fitting_.outer.size();
    for (std::size_t i = 0; i < sides; ++i) {
      const std::size_t next = (i + 1) % sides;
      const Vec2 &a = fitting_.outer[i], &b = fitting_.outer[next];
      const double low_a = fitting_.skirt[i] - fitting_.raise - BELOW,
                   low_b = fitting_.skirt[next] - fitting_.raise - BELOW;
      add_quad(skirt, {a.x, low_a, a.y}, {b.x, low_b, b.y}, {b.x, TOP, b.y}, {a.x, TOP, a.y});
      skirt.normals.resize(skirt.positions.size(), normalized(Vec3(a.x + b.x, 0, a.y + b.y)));
    }
    return skirt;
  }

  // ---- Cupolas

  void add_cupola() {
    const double usual = Hatch::model(style_)->height, foot = hatch_.real("frame") - 0.045;
    const Vec3 scale = size_ * Vec3(1, hatch_.real("height") / usual, 1);
    add(rotor_, "Armored ring", part_mesh(style_, "Body", usual), {0, foot, 0}, scale);
    if (Hatch::glass(hatch_) > 0) add_optic();
    if (hatch_.whole("bracket") != 0) add_bracket();
    if (style_ != "cupola_open" || !hatch_.flag("shield")) return;
    for (const std::string letter : {"A", "B"})
      add(rotor_, "Folded light shield " + letter, part_mesh(style_, "Shield" + letter, 0.3), {}, size_);
  }

  void add_optic() {
    constexpr int SLITS = 4, PRISMS = 5, PERISCOPE = 6;  // observation devices
    if (style_ == "cupola_open") {
      Node3D& prism = rotor_.add<Node3D>("Removable prism");
      prism.set_pose(pose_at({0.21, hatch_.real("frame"), 0.36}, {0, 180, 0}));
      Node3D& eyepiece = rotor_.add<Node3D>("Prism eyepiece");
      eyepiece.set_pose(prism.pose().moved({0, -0.12, 0}));
      station_.optic = ObservationArt::build(prism, eyepiece, PERISCOPE, paint_, hardware_);
      return;
    }
    Node3D& eyepiece = rotor_.add<Node3D>("Prism eyepiece");
    eyepiece.set_position({0, -0.16, 0});
    ObservationArt::DeviceModel optic{
        .kind = hatch_.whole("optic") == 1 ? SLITS : PRISMS, .root = rotor_, .inside = eyepiece};
    for (const Transform& window : Hatch::windows(hatch_)) {
      Node3D& sight = rotor_.add<Node3D>("Sight");
      sight.set_pose(window);
      optic.sights.push_back(sight);
    }
    station_.optic = std::move(optic);
  }

  void add_bracket() {
    const MaterialRef steel = Geometry::material(hex_color("555e50"), 0.54, 0.56);
    const Vec3 at = Hatch::bracket(hatch_);
    const std::int64_t kind = hatch_.whole("bracket");
    Geometry::box(rotor_, "Bolted machine gun support", {0.19, 0.1, 0.075}, at, steel);
    if (kind < 2) return;
    static const MeshRef PAD =
        Mesh::make(Shapes::cylinder({.bottom = 0.103, .top = 0.087, .height = 0.06, .sides = 12}));
    Geometry::mesh(rotor_, "Rotating bearing pad", PAD, steel, at + UP * 0.063);
    if (kind < 3) return;
    Node3D& shoulders = rotor_.add<Node3D>("Ring support shoulders");
    shoulders.set_position(at);
    for (const double side : {-1, 1})
      Geometry::box(shoulders, "Bearing support", {0.047, 0.066, 0.23}, {side * 0.115, -0.011, 0.055}, steel);
  }

  // ---- Covers

  void add_cover(const Hatch::Cover& cover) {
    const std::string letter = cover.number == 0 ? "A" : "B";
    Node3D& hinge = rotor_.add<Node3D>("Hinge " + letter);
    hinge.set_position(cover.hinge);
    const Vec3 middle{-cover.hinge.x, 0, 0};
    MeshNode& plate = Geometry::mesh(hinge, "Armored cover " + letter,
                                     part_mesh(style_, "Cover" + letter, COVER_HEIGHT), paint_, middle);
    plate.set_scale(cover.size / Vec3(1, COVER_HEIGHT, 1));

    const auto hand_sized = [](double size) { return clamp(size, 0.55, 0.96); };
    MeshNode& handle = Geometry::mesh(hinge, "Handle and catch", part_mesh(style_, "Hardware" + letter, 0.02),
                                      hardware_, middle + UP * (cover.size.y - COVER_HEIGHT));
    handle.set_scale({hand_sized(cover.size.x), 1, hand_sized(cover.size.z)});
    station_.covers.push_back({cover, hinge, plate});
  }

  const Hatch::Fitting& fitting_;
  const Dict hatch_;
  const std::string style_;
  const Vec3 size_;
  const MaterialRef &paint_, &hardware_;
  Node3D &root_, &rotor_;
  Station station_;
};

}  // namespace

Station build(Node3D& root, const Hatch::Fitting& fitting, const MaterialRef& paint,
              const MaterialRef& hardware) {
  return Builder(root, fitting, paint, hardware).build();
}

const Station::Cover* Station::cover(int number) const {
  const auto found = std::ranges::find(covers, number, [](const Cover& one) { return one.shape.number; });
  return found == covers.end() ? nullptr : &*found;
}

void Station::move_cover(int number, double open) {
  for (Cover& cover : covers) {
    if (cover.shape.number != number) continue;
    cover.open = open;
    if (cover.hinge) cover.hinge->set_pose(Hatch::cover_pose(part, cover.shape, open));
  }
}

std::string model_file(std::string_view style) {
  return Text::format("assets/roof_fittings/%s.glb", style);
}

bool glass_surface(const Mesh& mesh, int surface) {
  return named(mesh, surface, "glass");
}

}  // namespace tess::HatchArt
