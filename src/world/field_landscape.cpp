/*
 * Lights open country, lays the proving ground's field, and adds lamps, clouds and batches of
 * plants to a landscape. What the builders make for the weather is also entered in `weathered_`,
 * so that later calls can reach it: `keep_in_sight` sets its place on the plants entered so far
 * and not on later ones. `add_batch` also notes meadow tufts in `upright_`, by square metre, and
 * `flatten_grass` takes them from there as it presses them down.
 */
#include "world/field_landscape.hpp"

#include "engine/core/run_facts.hpp"
#include "engine/render/shapes.hpp"
#include "ground/surfaces.hpp"
#include "settings/graphics.hpp"
#include "world/giving_way.hpp"
#include "world/lamp_glow.hpp"
#include "world/proving_field.hpp"
#include "world/terrain.hpp"

namespace tess {

void light_field(Node& map) {
  EnvironmentNode* surroundings = map.first<EnvironmentNode>();
  SunNode* sun = map.first<SunNode>();
  if (!surroundings || !sun) return;

  sun->set_angles(AFTERNOON_SUN);
  sun->color = hex_color("fff2df");
  sun->energy = 1.21;
  Graphics::light_shadows(*sun, 122 * (RunFacts::has("mobile") ? 0.85 : 1));
  sun->shadow.ends = {0.15, 0.33, 0.63};
  sun->shadow.bias = 0.078;
  sun->shadow.normal_bias = 0.69;

  // An environment of its own: the weather will change it.
  EnvironmentRef air = Environment::make();
  air->sky = Material::make(Effect::named("world/field_sky"));
  // Read after the sun was turned, so that the sun drawn in the sky stands where the light comes
  // from.
  air->sky->set("sun_direction", sun->world().direction(BACK));
  air->background = hex_color("b3cada");
  air->ambient_color = hex_color("cad9ed");
  air->ambient_energy = 0.5;
  air->fog = Graphics::level(Graphics::FOG) > 0;
  air->fog_color = hex_color("b3cada");
  air->fog_density = 0.00045;
  air->glow = Graphics::level(Graphics::GLOW) > 0;
  air->glow_intensity = 0.18;
  air->glow_bloom = 0.025;
  air->occlusion = Graphics::level(Graphics::TERRAIN) == 3 && Graphics::renderer() == "desktop";
  air->occlusion_radius = 0.86;
  air->occlusion_intensity = 0.3;  // more would blacken the grass
  surroundings->environment = air;
}

Landscape::Landscape() : Landscape("Proving ground landscape") {}

Landscape::Landscape(std::string_view name)
    : Node3D(name), mobile_(RunFacts::has("mobile")), grass_(Graphics::level(Graphics::GRASS)) {}

void Landscape::entered() {
  build_range_surroundings();
}

// ---- Ground

StaticBody& Landscape::make_field() {
  StaticBody& field = add<StaticBody>("Field");
  const HeightGrid& heights = ProvingField::heights();
  field.add_shape(Shape::field(heights));
  SurfaceMarks& marks = surface_marks(field);
  marks.surface = SurfaceKind::GRASS;
  marks.zones = {{ProvingField::LANES[0], SurfaceKind::SAND}};
  for (int i = 1; i < 4; ++i) marks.zones.push_back({ProvingField::LANES[i], SurfaceKind::SOIL});

  field_ground_ = Terrain::ground_material();
  field_ground_->set("road", Texture::load_pattern("assets/finish/compacted-road.png"));
  field_plan_.emplace(ProvingField::surface_plan());
  field_plan_->apply(*field_ground_);
  // One entry does for the field and the backstops, which wear the same material.
  add_ground_material(field_ground_);
  Terrain::add_sectors(field, "Rolling terrain", heights, field_ground_);

  for (const HeightGrid& grid : ProvingField::backstops()) {
    StaticBody& backstop = add<StaticBody>("Earth backstop");
    backstop.add_shape(Shape::field(grid));
    surface_marks(backstop).surface = SurfaceKind::SOIL;
    Terrain::add_sectors(backstop, "Bank", grid, field_ground_);
    for (Drawable* part : backstop.below<Drawable>()) part->shadow = Casting::ON;
  }
  return field;
}

void Landscape::add_ground_material(const MaterialRef& material) {
  weathered_.grounds.push_back(material);
}

void Landscape::add_street_lamp(const Vec3& at, double height) {
  static const MeshRef glow = LampGlow::make(rgb(0xffdca0), 0.75);
  LampNode& lamp = add<LampNode>("Street lamp");
  lamp.set_position(at);
  // The ground below it gets the same light from any height.
  constexpr double FALLOFF = 1.36;
  // Energy grows with height by the same power by which the light falls off: a lamp of 6 m gets
  // 1.15 × 11.4, about 13.2, and a range of 15.6 m.
  static_cast<LampLight&>(lamp) = {.color = rgb(0xffe6c4),
                                   .energy = 1.15 * std::pow(height, FALLOFF),
                                   .range = 6 + 1.6 * height,
                                   .falloff = FALLOFF};
  lamp.add<MeshNode>("Glow", glow).shadow = Casting::OFF;
  // Starts hidden; whoever reads `weathered().lamps` has to show it.
  lamp.set_visible(false);
  weathered_.lamps.push_back(&lamp);
}

Color Landscape::meadow_color(const Vec2& point) const {
  return Terrain::Palette().meadow(point);
}

// ---- Sky

void Landscape::add_clouds() {
  const int quality = Graphics::level(Graphics::CLOUDS);
  if (quality == 0) return;
  MaterialRef clouds = Material::make(Effect::named("world/clouds", quality));
  clouds->mixing = Material::Mixing::ALPHA;
  clouds->both_faces = true;  // seen from inside
  clouds->fog = false;
  clouds->priority = -8;  // behind all other transparent things
  // From the constant and not from a sun node: the clouds need no `light_field` before them.
  clouds->set("sun_direction", rotation(AFTERNOON_SUN) * BACK);
  clouds->set("noise",
              Texture::load("assets/sky/clouds.png", {.filter = Texture::Filter::MIPMAPS, .repeat = true}));
  MeshNode& dome =
      add<MeshNode>("Afternoon cloud layers", Mesh::make(Shapes::sphere(4980, 9960, 48, 24)), clouds);
  dome.set_position({0, -160, -20});
  dome.shadow = Casting::OFF;
  weathered_.clouds = clouds;
}

// ---- Plants

BatchNode& Landscape::add_batch(std::string_view label, const MeshRef& mesh,
                                const Plants::Placements& placements, const MaterialRef& paint,
                                const Showing& showing) {
  // The batch stands at the mean of its plants and their poses are kept relative to it: roots at x
  // 10 and 30 give a middle of 20 and poses at −10 and 10. Without placements the loop doesn't run
  // and nothing is divided by zero.
  Vec3 middle(0.0);
  for (const Transform& placement : placements) middle += placement.origin / double(placements.size());

  const bool meadow = paint && paint->effect == Effect::named("world/meadow");
  InstanceSetRef instances = InstanceSet::make(mesh);
  instances->resize(int(placements.size()));
  for (int i = 0; i < instances->size(); ++i) {
    const Vec3& root = placements[i].origin;
    instances->set_pose(i, placements[i].moved(-middle));
    if (!meadow) continue;
    instances->set_color(i, meadow_color({root.x, root.z}));
    // `root` stays in the landscape's own space, unlike the pose, because `flatten_grass` looks
    // for it there. At levels 0 and 1 nothing is noted, so nothing can be pressed down.
    if (grass_ >= 2) upright_[{cell(root.x, 1), cell(root.z, 1)}].push_back({root, instances, i});
  }

  BatchNode& batch = add<BatchNode>(label, instances, paint);
  batch.set_position(middle);
  batch.shadow = showing.shadows ? Casting::ON : Casting::OFF;
  batch.range = {.begin = showing.begin,
                 .end = showing.end,
                 .begin_margin = showing.fading,
                 .end_margin = showing.fading};

  // Enters a material once, however many batches wear it, and only if its effect has an input that
  // `weathered_.plants` are for.
  auto enter = [this](const MaterialRef& material) {
    std::vector<MaterialRef>& known = weathered_.plants;
    if (material && material->effect &&
        (material->effect->find("weather_bend") >= 0 || material->effect->find("watched") >= 0) &&
        std::find(known.begin(), known.end(), material) == known.end())
      known.push_back(material);
  };
  enter(paint);
  for (int i = 0; !paint && mesh && i < mesh->size(); ++i) enter(mesh->material(i));
  return batch;
}

void Landscape::add_trees(std::string_view label, const MeshRef& near, const MeshRef& distant,
                          const Plants::Placements& placements, double near_range) {
  const bool shadows = near && Graphics::level(Graphics::SHADOWS) >= 2;
  // Phones let the simple trees throw the shadows of the full ones.
  const bool simple_shadows = shadows && RunFacts::has("android") &&
                              Graphics::level(Graphics::SHADOWS) == 2 && Graphics::renderer() == "mobile";
  constexpr double FADING = 8;  // m: slow enough for nobody to see the moment
  if (near)
    add_batch(label, near, placements, nullptr,
              {.shadows = shadows && !simple_shadows, .end = near_range, .fading = FADING});
  BatchNode& far = add_batch("Distant trees", distant, placements, nullptr,
                             {.shadows = shadows, .begin = near_range, .fading = FADING});
  if (!simple_shadows) return;
  // Shares the instances of the distant trees, whose poses are relative to that batch's middle, so
  // it needs the same position. It draws nothing but shadows up to `near_range`, and fades out
  // where the distant trees, which throw their own, fade in.
  BatchNode& thrown = add<BatchNode>("Tree shadows", far.instances);
  thrown.set_position(far.position());
  thrown.shadow = Casting::ONLY;
  thrown.range = {.end = near_range, .end_margin = far.range.begin_margin};
}

MaterialRef Landscape::meadow_material(double view_distance, double wind_strength, const Color& ground_tint) {
  MaterialRef meadow = Material::make(Effect::named("world/meadow"));
  meadow->mixing = Material::Mixing::CUTOUT;
  meadow->both_faces = true;
  meadow->set("view_distance", view_distance);
  meadow->set("wind_strength", wind_strength);
  meadow->set("ground_tint", ground_tint);
  return meadow;
}

void Landscape::keep_in_sight(const std::optional<Vec3>& place) {
  // The fourth number tells whether there is a place at all: 1 with one, 0 without.
  const Vec4 watched = place ? Vec4(*place, 1) : Vec4(0.0);
  for (const MaterialRef& plant : weathered_.plants) plant->set("watched", watched);
}

MaterialRef Landscape::on_post(const MaterialRef& paint) {
  // The map gives an empty entry at first sight of a paint, which is filled below; later calls get
  // the same material, entered among the plants once. `paint` must not be null.
  MaterialRef& made = posts_[paint];
  if (!made) weathered_.plants.push_back(made = giving_way(*paint));
  return made;
}

void Landscape::flatten_grass(const Vec3& at, const Vec3& forward, double width, double length) {
  const Vec3 ahead = normalized(forward), aside = normalized(cross(ahead, UP));
  const Cell middle{cell(at.x, 1), cell(at.z, 1)};
  // Nine cells of a square metre are searched: tufts up to 1 m off along x and z are found, those
  // over 2 m off aren't, however large the rectangle.
  for (int x = middle.x - 1; x <= middle.x + 1; ++x) {
    for (int z = middle.y - 1; z <= middle.y + 1; ++z) {
      const auto found = upright_.find({x, z});
      if (found == upright_.end()) continue;
      std::erase_if(found->second, [&](const Tuft& tuft) {
        const Vec3 offset = tuft.root - at;
        // The margins catch tufts rooted just outside: a width of 0.6 m presses down what lies up
        // to 0.41 m aside.
        if (std::abs(dot(offset, aside)) > width / 2 + 0.11 ||
            std::abs(dot(offset, ahead)) > length / 2 + 0.16)
          return false;
        Transform pose = tuft.batch->pose(tuft.index);
        // Right to left: squashed along its own axes, set in its old pose, then tilted by 0.73
        // radians, about 42°, around the line across the track.
        pose.basis = rotation(aside, 0.73) * pose.basis * scaled({1.12, 0.31, 1.06}).basis;
        tuft.batch->set_pose(tuft.index, pose);
        // Off the list, so that a second pass doesn't squash it again, to 0.31 × 0.31 of its
        // height.
        return true;  // it lies for good
      });
    }
  }
}

}  // namespace tess
