#pragma once

// How people look: one skin over the bones of Anatomy, from boots to headgear, which bends
// with them. Their hands hold what they steer with.

#include "engine/render/mesh.hpp"
#include "vehicle/crew/crew_pose.hpp"

namespace tess::FigureArt {

enum class Headgear { PADDED, SHELL, CAP, QUILTED };
Headgear headgear(std::string_view language);  // that the crew speaks

enum class Controls { NONE, LEVERS, YOKE };

struct Look {
  Headgear headgear{};
  Controls controls{};
  int uniform = 0;  // 0 … 2
  bool ghost = false;

  auto operator<=>(const Look&) const = default;
};

// Paints: jacket, trousers, leather, skin, helmet, metal.
Color paint(int uniform, int slot);

// The body as it stands at these joints, in the body frame. The controls are mounted where the
// posture's hands rest, and stay there unless these hands hold them.
MeshSurface skin(const Look& look, const Anatomy::Joints& joints, int posture, bool holding = true);

MaterialRef material(const Look& look);
MeshRef seated(const Look& look, int posture);  // at rest; shared

// What a posture is held by: a cushion, a back. Null for who stands; shared.
MeshRef seat(const Look& look, int posture);
Vec3 seat_place(int posture);  // of its cushion, in the body frame

void make_ahead();  // models all people before somebody needs them: for a worker

}  // namespace tess::FigureArt
