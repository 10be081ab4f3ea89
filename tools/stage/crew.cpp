// Crew members in all postures and at all kinds of work.

#include "engine/render/camera.hpp"
#include "pages.hpp"
#include "shapes/geometry.hpp"
#include "vehicle/crew/crew_languages.hpp"
#include "vehicle/model/inside/crew_figure.hpp"

namespace tess {

namespace {

void show(Stage& stage) {
  constexpr int WORKS = int(CrewActivity::DOWN) + 1;
  constexpr std::array ROLES{"driver", "gunner", "loader", "commander"};
  auto& hall = stage.tree().top().add<Node3D>("Hall");
  auto world = Geometry::paint_world(hall, false);
  world.sun.set_angles({-38, 138, 0});
  world.sun.energy = 1.4;
  Geometry::body(hall, "Floor", {60, 2, 60}, {0, -1.9, 0}, Geometry::material(hex_color("7d7a55")));
  const bool one = !wish.subject.empty();  // "0,1": posture and work
  for (int posture = 0; posture < 4; ++posture) {
    for (int work = 0; work < WORKS; ++work) {
      Dict seat;
      seat.set("type", ROLES[posture]);
      seat.set("pose", double(posture));
      seat.set("appearance", double(work % 3));
      const std::string name = std::to_string(posture) + "," + std::to_string(work);
      if (one && wish.subject != name) continue;
      auto& figure = hall.add(std::make_unique<CrewFigure>(seat, CrewLanguages::IDS[(work + posture) % 4],
                                                           CrewFigure::Kind::WORKING));
      if (!one) figure.set_position({(3 - work) * 1.05, 0, (posture - 1.5) * 1.9});
      for (int i = 0; i < 80; ++i) figure.work(CrewActivity(work), 1, 1.0 / 60);
    }
  }
  const Vec3 from = normalized(wish.from.value_or(Vec3(-0.25, 0.75, -1))) * (one ? 2.8 : 13.0);
  auto& camera = hall.add<Camera>("Camera");
  camera.set_pose({facing(-from), from});
  camera.lens.fov = 32;
}

const Page CREW{"crew", "people in all postures, at all their work; --subject 0,1 shows one alone", show};

}  // namespace

}  // namespace tess
