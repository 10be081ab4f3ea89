// What is fitted to vehicles, each kind beside the others.

#include "engine/render/camera.hpp"
#include "pages.hpp"
#include "settings/graphics.hpp"
#include "shapes/geometry.hpp"
#include "vehicle/model/inside/interior_art.hpp"
#include "vehicle/model/outfit/accessory_art.hpp"
#include "vehicle/model/outfit/decoration_art.hpp"
#include "vehicle/model/outfit/hatch_art.hpp"
#include "vehicle/outside/addon_catalog.hpp"

namespace tess {

namespace {

// Lays fittings out in a grid, a page for each kind, so that they can be compared under one light.
// A page states its columns, rows and cell size to a Table, which sets up world, sun and a
// parallel camera around the whole grid. It then asks for places by number and builds the art
// under the node it gets back. Because the camera is fitted once, in the constructor, the size
// must be known before anything is placed.
const char* const STEEL = "assets/finish/coated-steel.png";

MaterialRef coat() {
  return Geometry::finish(Geometry::VEHICLE_PAINT, STEEL, 1.17, 0.3, 0.61, false);
}

// A table under workshop light, seen slantwise from above. Things stand on it in rows.
class Table {
 public:
  Table(Stage& stage, int columns, int rows, const Vec2& cell) : columns_(columns), rows_(rows), cell_(cell) {
    Graphics::apply(SceneView::main());
    root_ = stage.add<Node3D>("Table");
    const auto world = Geometry::paint_world(*root_, true);
    world.surroundings.environment->background = hex_color("6f7676");
    world.surroundings.environment->ambient_energy = 0.5;
    world.sun.energy = 1.5;
    const Vec3 from = wish.from.value_or(Vec3(0, 0.8, 1));
    const Basis turn = facing(-from);
    // The sun's direction is given in the looker's own axes and turned with them, so the shading
    // stays alike from wherever `--from` looks.
    world.sun.set_pose({facing(turn * Vec3(0.7, -0.6, -1)), {}});  // over the looker's left shoulder
    auto& camera = root_->add<Camera>("Camera");
    camera.lens.parallel = true;
    const Vec2 size = cell * Vec2(columns, rows);
    // The grid's two sides are measured along the camera's right and up axes. Five by two cells of
    // 1.35 by 1.1, seen from (0, 0.8, 1), are 6.75 wide and 2.2 * 0.62 + 0.33 = 1.7 high; the
    // added 0.3 of a cell leaves room for things that stand up.
    const double wide = size.x * std::abs(turn[0].x) + size.y * std::abs(turn[0].z),
                 high = size.x * std::abs(turn[1].x) + size.y * std::abs(turn[1].z) + 0.3 * cell.y;
    const Vec2 window = stage.window().size();
    // The lens takes a height, so the width is converted by the window's shape and the larger need
    // wins. In a 16:9 window the 6.75 above ask for 3.8, more than 1.7.
    camera.lens.height = std::max(high, wide * window.y / window.x);
    // With a parallel lens the distance does not change the size of things; 20 just keeps the
    // table in front of the camera and within its far limit.
    camera.set_pose({turn, turn[2] * 20.0});
    camera.lens.far = 60;
  }

  // Numbers run along a row and then to the next nearer one, with the grid centred on the origin.
  // Of five columns and two rows, number 7 is column 2, row 1: x 0 and z half a cell. Each call
  // adds a new node, even for a number used before.
  Node3D& place(int number) {
    Node3D& node = root_->add<Node3D>("Place");
    node.set_position({(number % columns_ - (columns_ - 1) / 2.0) * cell_.x, 0,
                       (number / columns_ - (rows_ - 1) / 2.0) * cell_.y});
    return node;
  }

 private:
  Handle<Node3D> root_;
  int columns_, rows_;
  Vec2 cell_;
};

// `--subject` takes the beginning of a style's name, for a closer look.
const Page HATCHES{"hatches", "all roof fittings as they open", [](Stage& stage) {
                     std::vector<const Hatch::Model*> models;
                     // An empty subject is the beginning of any name, so without one all models
                     // are shown.
                     for (const Hatch::Model& model : Hatch::MODELS)
                       if (model.style.starts_with(wish.subject)) models.push_back(&model);
                     // How far the covers stand open, one row for each; the models are the
                     // columns.
                     constexpr std::array STEPS{0.0, 0.2, 0.5, 0.8, 1.0};
                     Table table(stage, int(models.size()), STEPS.size(), {1.75, 1.75});
                     for (int i = 0; i < int(models.size() * STEPS.size()); ++i) {
                       Dict hatch = Hatch::defaults(models[i % models.size()]->style);
                       // With eight models, number 19 is model 3 in row 2, its covers half open.
                       const int step = i / int(models.size());
                       // The other settings change along with the rows: the optic goes in the
                       // last, the bracket counts 0, 0, 1, 2, 3, and the shield appears from the
                       // third row on.
                       hatch.merge({{"lid", true},
                                    {"optic", step == 4 ? 0.0 : 1.0},
                                    {"bracket", std::max(step - 1.0, 0.0)},
                                    {"shield", step > 1}});
                       Node3D& place = table.place(i);
                       // The plate's centre lies half its thickness down, so its top is at height
                       // 0, where the fitting is built.
                       Geometry::box(place, "Roof", {1.5, 0.04, 1.5}, {0, -0.02, 0}, coat());
                       auto station =
                           HatchArt::build(place.add<Node3D>("Fitting"), Hatch::on_flat_armor(hatch), coat(),
                                           Geometry::material(hex_color("3c4440"), 0.42, 0.62));
                       for (const auto& cover : station.covers)
                         station.move_cover(cover.shape.number, STEPS[step]);
                     }
                   }};

const Page STOWAGE{"stowage", "the stowage that is modelled in code, and an aerial that bends",
                   [](Stage& stage) {
                     constexpr std::array KINDS{"antenna", "log",     "tow_cable", "canvas", "pack",
                                                "crate",   "toolbox", "pioneer",   "drum",   "net"};
                     Table table(stage, 5, 2, {1.35, 1.1});
                     for (std::size_t i = 0; i < KINDS.size(); ++i)
                       table.place(int(i)).add<MeshNode>(KINDS[i], AccessoryArt::mesh(KINDS[i]));
                     // Place 0 is asked for a second time, so the mast gets a node of its own
                     // where the antenna's mesh stands. The bend is set on its material.
                     AccessoryArt::mast(table.place(0), 0.8).material->set("bend", Vec2(0.25, 0));
                   }};

// `--inside 1` shows what battles draw.
const Page DECORATIONS{
    "decorations", "all decorations; --subject and a colour tints them", [](Stage& stage) {
      const auto kinds = Decor::kinds();
      // The table frames 77 places. Further kinds would still be placed, but in rows nearer than
      // the camera was fitted for, so a longer list needs a larger table.
      Table table(stage, 11, 7, {1.4, 1.15});
      for (std::size_t i = 0; i < kinds.size(); ++i) {
        // Flags go round through 0, 1 and 2, and the position differs from part to part, so
        // neighbours are not built from equal data.
        Dict part{{"decor_flag", double(i % 3)}, {"p", numbers(Vec3(double(i), 0, 0))}};
        if (!wish.subject.empty()) part.set("decor_color", wish.subject);
        if (kinds[i] == "spare_wheel") part.set("decor_wheel", "RW03");
        // The size comes from the add-on catalogue, which therefore must know each kind listed by
        // Decor.
        for (const MaterialRef& paint : DecorationArt::build(table.place(int(i)), kinds[i], part,
                                                             Addons::spec(kinds[i])->size, wish.inside)) {
          // Wind is set by hand on the materials the build hands back, so that cloth and the like
          // show their moved shape.
          paint->set("airflow", 0.7);
          paint->set("bend", Vec2(0.1, 0));
        }
      }
    }};

// `--inside 1` shows what battles and previews draw.
const Page BOARDS{
    "boards", "bulkheads, and liners before a wall", [](Stage& stage) {
      Table table(stage, 7, 2, {1.6, 1.7});
      const auto show = [&](int number, std::string_view group, const Dict& item) {
        const Dict design{{"hull", Dict()}};
        // The layout is resolved against a design with an empty hull. An item it cannot resolve
        // leaves its place bare and the others where they are.
        const auto fitting = InteriorLayout::resolve(design, group, item);
        if (!fitting) return;
        Node3D& node = table.place(number).add<Node3D>("Fitting");
        node.set_position({0, 0.6, 0});
        InteriorArt::build(node, *fitting, wish.inside);
      };
      // Eight boards take places 0 to 7 and six liners 8 to 13, which fills the two rows of seven;
      // the last board therefore starts the second row.
      for (int i = 0; i < 8; ++i)
        show(i, InteriorLayout::BOARDS, InteriorLayout::board(InteriorLayout::BOARD_KINDS[i].id, 0));
      for (int i = 0; i < 6; ++i)
        show(8 + i, InteriorLayout::LINERS, InteriorLayout::liner(InteriorLayout::LINER_IDS[i], 0));
    }};

}  // namespace

}  // namespace tess
