/*
 * Seats a crew member in a vehicle, moves him at his work and tells where a ray strikes him. The
 * kind chosen at construction decides how much of this happens: a hidden one merely tilts, a
 * working one gets new joints, and the ones for display carry an outline of the space they need.
 * work() only advances the pose and joints, and frame() later turns them into a mesh if somebody
 * is near enough to see it. Hits use the joints, so they do not wait for the mesh.
 */
#include "vehicle/model/inside/crew_figure.hpp"

#include "engine/render/camera.hpp"
#include "shapes/geometry.hpp"
#include "vehicle/crew/staffing.hpp"
#include "vehicle/design/module_kind.hpp"

namespace tess {

namespace {

// A whole motion thus takes 0.2 s to take up and as long to drop.
constexpr double CHANGE = 5;     // share of a motion taken up or dropped in a second
constexpr double SLUMP = 0.3;    // rad
constexpr double FAR_AWAY = 60;  // m from the eye: nobody sees a hand move

FigureArt::Look look_of(const Dict& seat, std::string_view language, CrewFigure::Kind kind) {
  using FigureArt::Controls;
  const ModuleKind role = module_kind(seat);
  const int posture = Staffing::posture(seat);
  // Controls are given to postures 0 and 3 alone; in the others even a driver or gunner has none.
  const bool sits = posture == 0 || posture == 3;
  return {.headgear = FigureArt::headgear(language),
          .controls = !sits                        ? Controls::NONE
                      : role == ModuleKind::DRIVER ? Controls::LEVERS
                      : role == ModuleKind::GUNNER ? Controls::YOKE
                                                   : Controls::NONE,
          .uniform = int(clamp(seat.whole("appearance"), 0, 2)),
          .ghost = kind == CrewFigure::Kind::GHOST};
}

MaterialRef wire(std::string_view color) {
  return Material::make(
      {.albedo = hex_color(color).with_alpha(0.64), .unshaded = true, .mixing = Material::Mixing::ALPHA});
}

// One outline is made for each posture and shared. The posture indexes the array directly, so it
// must be 0 … 3.
MeshRef outline(int posture) {
  static std::array<MeshRef, 4> known;
  if (known[posture]) return known[posture];
  const Anatomy::Body& body = Anatomy::neutral(posture);
  MeshSurface lines{.kind = MeshSurface::Kind::LINES};
  for (const Anatomy::Body::Piece& piece : body.pieces) {
    const std::span<const Vec3> corners = body.corners(piece);
    for (const auto& [a, b] : piece.geometry->edges)
      lines.positions.insert(lines.positions.end(), {corners[a], corners[b]});
  }
  return known[posture] = Mesh::make(std::move(lines));
}

}  // namespace

CrewFigure::CrewFigure(const Dict& seat, std::string_view language, Kind of)
    : kind(of), look_(look_of(seat, language, of)), pose_{.posture = Staffing::posture(seat)} {
  const double raised = seat.real("seat_height");
  const int posture = pose_.posture;
  joints_ = Anatomy::joints(posture);
  person_ = &add<MeshNode>("Occupant", FigureArt::seated(look_, posture), FigureArt::material(look_));
  person_->set_position({0, raised, 0});
  seat_ = &add<MeshNode>("Seat", FigureArt::seat(look_, posture), FigureArt::material(look_));
  seat_->set_position(FigureArt::seat_place(posture) + UP * raised);
  // For other kinds space_ stays empty, which is why display() and flag_conflict() test it.
  if (kind == Kind::SHOWN || kind == Kind::GHOST) {
    static const MaterialRef FREE = wire("72c8c0");
    space_ = &add<MeshNode>("Occupied space", outline(posture), FREE);
    space_->set_position({0, raised, 0});
    space_->shadow = Casting::OFF;
    space_->set_visible(false);
  }
  listen(FRAME, false);
}

void CrewFigure::mount(const MeshRef& holder) {
  static const MaterialRef STEEL = Geometry::material(hex_color("5a5d55"), 0.3, 0.7);
  // The mount hangs below the seat, so the seat's own offset is taken off again to bring its
  // origin back to the figure's.
  if (holder) seat_->add<MeshNode>("Seat mount", holder, STEEL).set_position(-seat_->position());
}

void CrewFigure::display(bool person, bool space) {
  person_->set_visible(person);
  seat_->set_visible(person);
  if (space_) space_->set_visible(space || (person && blocked_));
}

void CrewFigure::flag_conflict() {
  if (!space_) return;
  static const MaterialRef BLOCKED = wire("f27c54");
  blocked_ = true;
  space_->material = BLOCKED;
  space_->set_visible(person_->visible());
}

void CrewFigure::leave() {
  person_->set_visible(false);
}

// ---- Moving

void CrewFigure::work(CrewActivity work, double amount, double seconds) {
  if (kind == Kind::HIDDEN) {
    // The whole body tilts, by 0.3 rad or about 17° at most. Any activity but DOWN sets him
    // upright at once.
    const double slump = work == CrewActivity::DOWN ? -SLUMP * clamp(amount, 0, 1) : 0;
    person_->set_tilt(degrees(slump));
    return;
  }
  if (kind != Kind::WORKING) return;
  // He ends one motion before he takes up another.
  const double wanted = work == pose_.work ? clamp(amount, 0, 1) : 0;
  if (wanted == 0 && pose_.weight == 0) {
    pose_.work = work;
    pose_.time = 0;
    return;
  }
  const double before = std::exchange(pose_.weight, move_toward(pose_.weight, wanted, CHANGE * seconds));
  // Other activities go on past this point at a steady weight, as their time still has to run.
  if (pose_.work == CrewActivity::DOWN && pose_.weight == before) return;  // he lies still
  pose_.time += seconds;
  joints_ = Anatomy::joints(pose_);
  // Several calls may fall between two frames; the flag lets the first of them switch frames on
  // and the rest pass.
  if (!std::exchange(moved_, true)) listen(FRAME, true);
}

// Drops the motion at once, without easing, and puts the still mesh back. The activity stays as it
// was.
void CrewFigure::rest() {
  if (kind == Kind::HIDDEN) person_->set_tilt(0);
  if (pose_.weight == 0) return;
  pose_.weight = 0;
  joints_ = Anatomy::joints(pose_.posture);
  person_->mesh = FigureArt::seated(look_, pose_.posture);
}

void CrewFigure::frame(double) {
  if (!moved_) {
    listen(FRAME, false);
    return;
  }
  // Leaving here or at the distance test keeps moved_ set, so the skin catches up with the newest
  // joints as soon as he can be seen.
  if (!person_->visible_in_tree()) return;
  const Camera* eye = SceneView::main().camera();
  if (eye && distance(eye->world_position(), world_position()) > FAR_AWAY) return;
  moved_ = false;
  const bool holding = pose_.work == CrewActivity::DRIVE || pose_.work == CrewActivity::AIM;
  MeshSurface skin = FigureArt::skin(look_, joints_, pose_.posture, holding);
  // The figure keeps one moving mesh and replaces its surface from then on. rest() takes it off
  // the node but does not drop it, so the next motion uses it again.
  if (moving_)
    moving_->replace(0, std::move(skin));
  else
    moving_ = Mesh::make(std::move(skin));
  person_->mesh = moving_;
}

// ---- Hit

std::optional<std::pair<double, double>> CrewFigure::struck(const Vec3& origin, const Vec3& heading,
                                                            double near, double far) const {
  // The ray is brought into the body's space, which takes in the raised seat and a hidden man's
  // tilt. As the pose has no scale, lengths hold and near and far pass unchanged. Joints go along
  // only while a motion has weight; otherwise the posture alone decides.
  const Transform inside = person_->pose().rigid_inverse();
  return Anatomy::struck(pose_.posture, pose_.weight > 0 ? &joints_ : nullptr, inside * origin,
                         inside.direction(heading), near, far);
}

}  // namespace tess
