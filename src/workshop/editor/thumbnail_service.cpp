/*
 * Renders vehicles into images in a temporary offscreen scene, on demand or from a background
 * queue. capture_views() builds the model, waits for its light, then frames and reads one picture
 * per shot; preview() asks it for a single list-sized one. request() queues a vehicle, schedule()
 * starts work() unless that is suspended or running, and work() takes the queue one by one through
 * preview() to finish(). That keeps pictures for negative ids in memory, writes the others to
 * files, and announces both through produced.
 */
#include "workshop/editor/thumbnail_service.hpp"

#include <algorithm>

#include "engine/core/files.hpp"
#include "engine/render/gpu.hpp"
#include "engine/render/offscreen_view.hpp"
#include "engine/scene/tree.hpp"
#include "shapes/geometry.hpp"
#include "sharing/library.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/model/common/art_marks.hpp"
#include "vehicle/model/paint/shell_light.hpp"
#include "vehicle/running/running_layout.hpp"
#include "workshop/hall/exhibited_vehicle.hpp"
#include "workshop/hall/industrial_hall.hpp"
#include "workshop/hall/interior_view.hpp"
#include "workshop/hall/workshop_space.hpp"

namespace tess {

namespace {

constexpr ImageSize LIST_SIZE{480, 270};
constexpr double LIST_MARGIN = 1.12;
constexpr int FRAMES = 6;  // drawn before a picture is read

// A floor and a light, or the whole hall.
void furnish(Node& stage, int backdrop) {
  if (backdrop == Thumbnails::HALL) {
    stage.add<IndustrialHall>("Hall", true);
    return;
  }
  // Indexed by the backdrop, so any value other than HALL must lie between 0 and 2.
  constexpr Color FLOORS[]{rgb(0x4b4f4f), rgb(0x163347), rgb(0x838986)};
  const Geometry::Scenery scenery = Geometry::paint_world(stage, true);
  const EnvironmentRef surroundings = scenery.surroundings.environment->copy();
  surroundings->ambient_energy = 0.61;
  if (backdrop != Thumbnails::DARK) surroundings->background = FLOORS[backdrop];
  scenery.surroundings.environment = surroundings;
  scenery.sun.energy = 0.85;
  scenery.sun.shadows = true;
  Geometry::box(stage, "Floor", {120, 0.2, 120}, {0, -0.12, 0}, Geometry::material(FLOORS[backdrop]));
}

// The boxes of all that is seen, in the world. Aerials may run out of a picture: else they
// would leave little of it to the vehicle.
std::vector<Box> seen_boxes(const Node& vehicle) {
  std::vector<Box> boxes;
  vehicle.walk([&](Node& node) {
    const auto* drawn = dynamic_cast<const Drawable*>(&node);
    if (!drawn || !drawn->visible_in_tree() || drawn->marks().flag(ArtMarks::UNFRAMED)) return;
    const Box box = drawn->bounds();
    if (!box.empty() && box.size() != Vec3(0.0)) boxes.push_back(transformed(box, drawn->world()));
  });
  return boxes;
}

// Looks along the shot's angle, so far away and so closely that everything is in the picture.
void aim(Camera& camera, const std::vector<Box>& boxes, const Thumbnails::Shot& shot) {
  Box all;
  for (const Box& box : boxes) all.add(box);
  // With nothing to frame, a cube from -1 to 1 stands in, so that center and size stay usable.
  if (boxes.empty()) all = {Vec3(-1.0), Vec3(1.0)};
  const Vec3 way = normalized(shot.angle), focus = all.center();
  // Half the extent along the line of sight, plus 2.6, puts the camera outside the box: 6 × 2 × 3
  // seen along x gives 3 + 2.6 = 5.6. The lens is parallel, so distance does not change the scale.
  const double distance = dot(glm::abs(way), all.size()) * 0.5 + 2.6;
  // The up direction must not run along the line of sight, so a view from almost straight above or
  // below takes BACK instead.
  const Basis axes = facing(-way, std::abs(way.y) > 0.99 ? BACK : UP);
  Rect seen;
  for (const Box& box : boxes) {
    const Vec3 at = box.center() - focus, size = box.size();
    const Vec2 center(dot(at, axes[0]), dot(at, axes[1]));
    // Half of what the box covers on each picture axis: a size of 4 × 2 × 2 on the axis (0.6, 0,
    // 0.8) gives (2.4 + 1.6) / 2 = 2. Projecting each box by itself frames more tightly than the
    // box around all of them would from an oblique angle.
    const Vec2 half = Vec2(dot(glm::abs(axes[0]), size), dot(glm::abs(axes[1]), size)) * 0.5;
    seen.add(Rect{center - half, center + half});
  }
  if (boxes.empty()) seen = {Vec2(-1.0), Vec2(1.0)};
  const Vec2 middle = seen.center();
  camera.set_pose({axes, focus + way * distance + axes[0] * middle.x + axes[1] * middle.y});
  const double aspect = double(shot.size.width) / double(shot.size.height);
  camera.lens.parallel = true;
  // The width counts as the height it needs: 8 wide and 2 high at 480 × 270 needs 4.5, and 5.04
  // with a margin of 1.12. Tiny vehicles still get a height of 2.
  camera.lens.height = std::max(2.0, std::max(seen.size().y, seen.size().x / aspect) * shot.margin);
}

void draw_regions(InteriorView& view, VehicleModel& model) {
  view.begin(model);
  for (const Dict& region : records(InteriorLayout::items(model.body().design(), InteriorLayout::REGIONS)))
    if (region.flag("visible")) view.region(region, false, true);
}

}  // namespace

// ---- On demand

TaskOf<std::vector<Image>> ThumbnailService::capture_views(Dict design, std::vector<Shot> shots,
                                                           int backdrop) {
  std::vector<Image> pictures;
  if (shots.empty() || !tree() || tree()->headless()) co_return pictures;
  OffscreenView& studio = add<OffscreenView>("Studio");
  // The studio may be freed while this coroutine waits. Each wait below is therefore followed by a
  // check of this handle before anything in the studio is touched.
  const Handle<OffscreenView> view = &studio;
  studio.update = OffscreenView::Update::NEVER;
  furnish(studio, backdrop);
  ExhibitedVehicle& vehicle =
      studio.add(std::make_unique<ExhibitedVehicle>(std::make_shared<DesignContext>(design)));
  const double floor = backdrop == HALL ? IndustrialHall::FLOOR : 0;
  vehicle.set_position({0, RunningLayout::resting_height(design) + floor, 0});
  VehicleModel& model = VehicleModel::begin(vehicle, vehicle.armor, nullptr);
  co_await model.build_slowly();
  if (!view) co_return pictures;
  if (Gpu::ready()) ShellLight::bake(vehicle);
  // Also true once the studio is gone, so that the wait ends without asking a freed vehicle.
  const auto lit = [view, &vehicle] { return !view || !ShellLight::awaited(vehicle); };
  co_await until(lit);
  if (!view) co_return pictures;

  // Measured before the ground shade is added and a cutaway opens, so neither affects the framing
  // that all shots share.
  const std::vector<Box> boxes = seen_boxes(vehicle);
  vehicle.add_ground_shade();
  Camera& camera = studio.add<Camera>("Camera");
  camera.make_current();
  InteriorView inside;
  for (const Shot& shot : shots) {
    // The loop does not close it again, so shots from outside must come before those with a
    // cutaway.
    if (shot.cutaway) model.cutaway.open();
    inside.reset();
    if (shot.cutaway && shot.regions) draw_regions(inside, model);
    studio.set_size(shot.size.width, shot.size.height);
    aim(camera, boxes, shot);
    studio.update = OffscreenView::Update::ALWAYS;
    co_await drawn_frames(FRAMES);
    if (!view) co_return pictures;
    pictures.push_back(studio.read());
    studio.update = OffscreenView::Update::NEVER;
  }
  studio.free();
  co_return pictures;
}

TaskOf<Image> ThumbnailService::preview(Dict design) {
  const std::vector<Shot> shots{{.size = LIST_SIZE, .margin = LIST_MARGIN}};
  const std::optional<std::vector<Image>> pictures = co_await capture_views(design, shots);
  // No result and an empty list both become an empty image, which finish() ignores.
  co_return pictures && !pictures->empty() ? pictures->front() : Image();
}

// ---- For lists, in the background

void ThumbnailService::request(const StoredVehicle& vehicle) {
  if (!tree() || tree()->headless()) return;
  if (const auto known = presets_.find(vehicle.id); known != presets_.end()) {
    produced.emit(vehicle.id, known->second);
    return;
  }
  // A readable picture on disk is enough. Nothing is emitted for it, so whoever asks must read the
  // file.
  if (vehicle.id > 0 && !Image::read(Library::thumbnail_path(vehicle.id)).empty()) return;
  // A vehicle that is still waiting keeps its turn but is drawn as it was passed last.
  const auto waiting = std::ranges::find(queue_, vehicle.id, &StoredVehicle::id);
  if (waiting == queue_.end())
    queue_.push_back(vehicle);
  else
    *waiting = vehicle;
  schedule();
}

void ThumbnailService::suspend_background(bool suspended) {
  suspended_ = suspended;
  schedule();
}

void ThumbnailService::schedule() {
  if (suspended_ || busy_ || queue_.empty()) return;
  // Set already here, not in work(), so that requests arriving before the deferred call do not
  // start a second loop.
  busy_ = true;
  call_later(this, [this] { work(); });
}

Task ThumbnailService::work() {
  // Suspending takes effect between two vehicles: the one being drawn is finished, and the rest
  // stay queued until schedule() runs again.
  while (!suspended_ && !queue_.empty()) {
    const StoredVehicle vehicle = queue_.front();
    queue_.erase(queue_.begin());
    const Dict design = Library::whole(vehicle).design;
    if (design.empty() || Library::left_alone(vehicle.id)) continue;  // it is gone, or shown without
    const Library::Attempt attempt(vehicle.id);
    const std::optional<Image> picture = co_await preview(design);
    if (picture) finish(vehicle, *picture);
  }
  busy_ = false;
}

void ThumbnailService::finish(const StoredVehicle& vehicle, const Image& picture) {
  if (picture.empty()) return;
  const TextureRef texture = Texture::make(picture, {.filter = Texture::Filter::MIPMAPS});
  if (vehicle.id < 0) {
    presets_[vehicle.id] = texture;
  } else {
    // It may have been saved again meanwhile, or deleted.
    const std::optional<Library::Entry> stored = Library::read(vehicle.id);
    // With another stamp the picture shows an older state of the vehicle and must not be stored as
    // its current one.
    if (!stored || stored->stamp != vehicle.stamp) return;
    if (Files::write(Library::thumbnail_path(vehicle.id), picture.png()) != FileError::NONE) return;
  }
  produced.emit(vehicle.id, texture);
}

}  // namespace tess
