/*
 * Collects the lights and things of one picture into a frame block, draw lists and shadow passes,
 * then draws them. begin() empties all of that and so comes first; the side of the lamps' maps is
 * set before the lamps, and lights before things, because reach_of() checks boxes against the
 * lights known so far. add() sorts a thing into the casters of shadow maps and the opaque or
 * transparent list. prepare() completes the block, sorts the lists and decides what a kept picture
 * can spare, and paint() follows that decision.
 */
#include "engine/render/drawing/scene_painter.hpp"

#include <epoxy/gl.h>

#include <algorithm>
#include <bit>
#include <glm/gtc/matrix_transform.hpp>

#include "engine/render/drawing/uploads.hpp"

namespace tess::drawing {

namespace {

// m before a lamp; shaders/light.glsl knows it too.
constexpr double LAMP_MAP_BEGIN = 0.1;

// Degrees; wider lamps have six maps, like those that shine all around.
constexpr double WIDEST_MAPPED_CONE = 80;

// Half the width of each of the six at 1 m. They overlap a little, so that the soft
// edges of shadows run on from one to the next.
constexpr double CUBE_MAP_HALF = 1.04;

// The normals point outwards. The corner farthest against a normal is the likeliest to be inside,
// so if even that has a distance above 0, the whole box is outside. A box near an edge may pass
// without being in view, which costs time but loses nothing.
bool touches(const std::array<Plane, 5>& sides, const Box& box) {
  return std::none_of(sides.begin(), sides.end(),
                      [&](auto& side) { return side.distance(box.support(-side.normal)) > 0; });
}

// In place of the cosine of a cone.
constexpr double ROUND_LIGHT = -2, FAR_LIGHT = -3;

void write(float (&out)[4], const Vec3& v, double w = 0) {
  out[0] = float(v.x);
  out[1] = float(v.y);
  out[2] = float(v.z);
  out[3] = float(w);
}

Vec3 read(const float (&numbers)[4]) {
  return {numbers[0], numbers[1], numbers[2]};
}

void write(float (&out)[4], const Color& color, double energy, double w) {
  Color light = linear_light(color);
  write(out, Vec3(light.r, light.g, light.b) * energy, w);
}

// Light from all around comes bluish from the sky, and warm and weak from the land.
void write_surroundings(FrameBlock& block) {
  const Vec3 sky(1.14, 1.18, 1.24), land(0.17, 0.145, 0.105);
  // The sun's colour already holds its energy and the exposure. The direction's y is the sine of
  // the sun's height: at 30 degrees the land gets half the light, and below the horizon none.
  Vec3 ambient = read(block.ambient),
       sun = read(block.sun_color) * std::max(double(block.sun_direction[1]), 0.0);
  write(block.above, sky * ambient);
  write(block.below, land * (ambient + sun));
}

// What throws a shadow matters, not how it looks: unless its outline is cut out
// or bent by its effect, one plain material stands for all.
const Material* shadow_material(const Material* material) {
  // Made once and kept for good, so the bare pointers handed out stay valid.
  static const MaterialRef one = Material::make(Material{.name = "Shadow"});
  static const MaterialRef both = Material::make(Material{.name = "Shadow of sheets", .both_faces = true});
  bool shaped = material->effect && !material->effect->vertex_code().empty();
  if (material->mixing == Material::Mixing::CUTOUT || shaped || material->faces_camera) return material;
  return material->both_faces ? both.get() : one.get();
}

}  // namespace

void ScenePainter::begin(const Eye& eye, const Vec2& pixels, const EnvironmentRef& environment,
                         double seconds) {
  eye_ = eye;
  sides_ = eye.sides();
  environment_ = environment;
  sun_ = {};
  lamps_.clear();
  occluders_.clear();
  data_.clear();
  opaque_.clear();
  transparent_.clear();
  for (ShadowPass& shadow : shadows_) {
    shadow.casters.clear();
    shadow.used = false;
  }
  mapped_lamps_ = lamp_map_side_ = 0;
  counts_ = {};

  Vec2 half = eye.half_view();
  block_.clip_from_place = eye.clip_from_place();
  // Wrapped after an hour, since a float gets coarser as it grows: 3601 s become 1 s.
  write(block_.camera, eye.pose.origin, std::fmod(seconds, 3600));
  write(block_.camera_right, eye.pose.basis[0]);
  write(block_.camera_up, eye.pose.basis[1]);
  write(block_.camera_back, eye.pose.basis[2]);
  // The last number follows the picture's height but never falls below 1: 2160 pixels give 2, 720
  // give 1.
  write(block_.lens, Vec3(half.x, half.y, eye.lens.parallel ? 0 : 1), std::max(1.0, pixels.y / 1080));
  write(block_.viewport, Vec3(pixels.x, pixels.y, 1 / pixels.x), 1 / pixels.y);
  // log2(1 + distance) times the third number reaches 1 at the far end; with far = 1023 it is
  // 1/10.
  write(block_.depth_range, Vec3(eye.lens.near, eye.lens.far, 1 / std::log2(1 + eye.lens.far)));
  write(block_.ambient, environment->ambient_color, environment->ambient_energy * environment->exposure, 0);
  write(block_.fog, environment->fog_color, 1, environment->fog ? environment->fog_density : 0);
  write(block_.sun_direction, UP);
  write(block_.sun_color, Vec3(0.0));
  write(block_.shadow_options, Vec3(0.0));
}

// Needs the eye and the exposure from begin(). The sun's direction is the way its light travels,
// while the block holds the way towards it. Shadows stay on only if fit() leaves at least one
// part; otherwise the options remain 0 as begin() wrote them.
void ScenePainter::set_sun(const Sun& sun) {
  sun_ = sun;
  Vec3 to_sun = -normalized(sun.direction);
  write(block_.sun_color, sun.color, sun.energy * environment_->exposure, 0);
  if (sun.shadows) sun_map_.fit(eye_, to_sun, sun.shadow);
  sun_.shadows = sun.shadows && sun_map_.count() > 0;
  write(block_.sun_direction, to_sun);
  if (!sun_.shadows) return;
  // begin() does not reset the splits, so those of parts that this sun lacks are overwritten here:
  // with two parts, the last two stay at 1e9.
  std::fill_n(block_.shadow_splits, 4, 1e9f);
  for (int i = 0; i < sun_map_.count(); ++i) {
    const SunMap::Part& part = sun_map_.part(i);
    shadows_[i].used = true;
    shadows_[i].clip_from_place = part.clip_from_place;
    block_.shadow_splits[i] = float(part.end);
    block_.shadow_texels[i] = float(part.texel);
    // Turned around: each row holds one axis of all the parts, not one part with its three axes.
    for (int axis = 0; axis < 3; ++axis) {
      block_.shadow_scale[axis][i] = float(part.scale[axis]);
      block_.shadow_shift[axis][i] = float(part.shift[axis]);
    }
  }
  write(block_.shadow_options, Vec3(sun.shadow.distance, sun.shadow.bias, sun.shadow.normal_bias));
  write(block_.shadow_right, sun_map_.part(0).axes[0]);
  write(block_.shadow_up, sun_map_.part(0).axes[1]);
  block_.shadow_size[0] = float(SunMap::size());
  block_.shadow_size[1] = 1 / block_.shadow_size[0];
}

// Belongs between begin(), which sets the side to 0, and the lamps that want maps. The side is
// kept even while the GPU is not ready, so add_lamp() counts mapped lamps all the same and
// order_programs() can rely on them.
void ScenePainter::set_lamp_maps(int side, bool sixteen_bits) {
  lamp_map_side_ = side;
  if (side <= 0 || !Gpu::ready()) return;
  lamp_map_.prepare(side, sixteen_bits);
  block_.shadow_size[2] = float(side);
  block_.shadow_size[3] = 1.0f / float(side);
}

// A lamp of endless range at the camera, so reach_of() finds it near every box. It takes up one of
// the lamps' places.
void ScenePainter::add_sun_without_shadows(const Sun& sun) {
  add_lamp({{.color = sun.color, .energy = sun.energy, .range = INF}, eye_.pose.origin, sun.direction});
}

void ScenePainter::add_lamp(const Lamp& lamp) {
  if (lamps_.size() == FrameBlock::MOST_LIGHTS || lamp.energy <= 0) return;
  FrameBlock::Light& light = block_.lights[lamps_.size()];
  // Subtracted before it becomes a float, which keeps it exact far from the origin: a lamp at
  // 100002 m seen from 100000 m is stored as 2.
  write(light.place, lamp.position - eye_.pose.origin, lamp.range);
  write(light.color, lamp.color, lamp.energy * environment_->exposure, lamp.falloff);
  // Cosines lie between -1 and 1, so the two marks cannot be mistaken for a cone; 60 degrees give
  // 0.5. The range is asked first, so an endless lamp counts as far even if it has a cone.
  write(light.direction, normalized(lamp.direction),
        lamp.range == INF ? FAR_LIGHT
        : lamp.cone > 0   ? std::cos(radians(lamp.cone))
                          : ROUND_LIGHT);
  write(light.map, Vec3(0.0));
  int number = int(lamps_.size());
  lamps_.push_back(lamp);
  // Mapped lamps must be an unbroken row from lamp 0, because reach_of() and conditions() work out
  // their numbers from the count alone. If lamp 0 throws shadows and lamp 1 does not, lamp 2 gets
  // no maps: its number is 2, but the count is still 1.
  if (lamp.shadows && lamp_map_side_ > 0 && number == mapped_lamps_ && number < MAPPED_LAMPS)
    map_lamp(number, light);
}

// Each mapped lamp owns six places in shadows_, after the sun's four, and a quarter of the
// texture. With a side of 2048, lamp 2 begins at index 16 and its quarter at texel (0, 1024). A
// narrow lamp fills the quarter with one map and leaves its other five places unused.
void ScenePainter::map_lamp(int number, FrameBlock::Light& light) {
  ++mapped_lamps_;
  Lamp& lamp = lamps_[number];
  int first = SUN_MAPS + number * MAPS_PER_LAMP, quarter = lamp_map_side_ / 2;
  Vec2 corner = Vec2(number % 2, number / 2) * double(quarter);
  Eye from_lamp;
  from_lamp.pose.origin = lamp.position;
  from_lamp.lens = {.fov = 2 * lamp.cone, .near = LAMP_MAP_BEGIN, .far = lamp.range};
  if (lamp.cone > 0 && lamp.cone < WIDEST_MAPPED_CONE) {
    from_lamp.pose.basis = facing(lamp.direction);
    write(light.map, from_lamp.pose.basis[0], std::tan(radians(lamp.cone)));
    add_lamp_map(first, from_lamp, corner, quarter);
    return;
  }

  // Three tiles across and two up: a quarter of 1024 gives tiles of 341 texels, and the rest of it
  // stays empty.
  int side = quarter / 3;
  write(light.map, Vec3(double(side) / lamp_map_side_, CUBE_MAP_HALF, 0));
  // About 92.2 degrees, where 90 would just close the cube.
  from_lamp.lens.fov = 2 * degrees(std::atan(CUBE_MAP_HALF));
  for (int i = 0; i < MAPS_PER_LAMP; ++i) {
    // Also the tile's column and row: i = 4 gives axis 1 and backward 1, so it looks along -y and
    // lies in the second column of the second row.
    int axis = i % 3, backward = i / 3;
    Vec3 ahead(0.0), right(0.0);
    ahead[axis] = backward ? -1 : 1;
    right[(axis + 1) % 3] = 1;
    from_lamp.pose.basis = Basis(right, cross(right, ahead), -ahead);
    add_lamp_map(first + i, from_lamp, corner + Vec2(axis, backward) * double(side), side);
  }
}

void ScenePainter::add_lamp_map(int index, const Eye& from_lamp, const Vec2& corner, int side) {
  ShadowPass& shadow = shadows_[index];
  shadow.used = true;
  shadow.sides = from_lamp.sides();
  shadow.corner = corner;
  shadow.side = side;
  // Its picture is drawn from the lamp, but places count from the camera.
  auto from_camera = glm::vec3(eye_.pose.origin - from_lamp.pose.origin);
  // With the camera at x = 10 and the lamp at 12, a place 3 m from the camera becomes 3 + (10 -
  // 12) = 1 m from the lamp.
  shadow.clip_from_place = from_lamp.clip_from_place() * glm::translate(Matrix(1), from_camera);
}

// A thing that the camera misses still gets its maps, since its shadow may fall into view.
// Casting::ONLY is the reverse of OFF: in the maps but never seen.
Reach ScenePainter::reach_of(const Box& box, Casting casting) const {
  Reach reach;
  for (std::size_t i = 0; i < lamps_.size(); ++i)
    if (box.distance(lamps_[i].position) < lamps_[i].range) reach.lamps |= 1u << i;

  if (casting != Casting::OFF) {
    for (int i = 0; sun_.shadows && i < sun_map_.count(); ++i)
      if (SunMap::may_darken(sun_map_.part(i), box)) reach.maps |= 1 << i;
    for (int i = SUN_MAPS; i < SUN_MAPS + mapped_lamps_ * MAPS_PER_LAMP; ++i) {
      // Map 17 belongs to lamp (17 - 4) / 6 = 2. A lamp out of range spares the test of its
      // planes, and `used` passes over the places that a narrow lamp leaves free.
      bool lit = reach.lamps >> ((i - SUN_MAPS) / MAPS_PER_LAMP) & 1;
      if (lit && shadows_[i].used && touches(shadows_[i].sides, box)) reach.maps |= 1u << i;
    }
  }
  reach.seen = casting != Casting::ONLY && touches(sides_, box) && !occluders_.hide(box);
  reach.distance = float(length(box.center() - eye_.pose.origin));
  return reach;
}

void ScenePainter::add(DrawItem item, const Reach& reach) {
  bool casts = !item.material->transparent() && item.buffers->kind() == MeshSurface::Kind::TRIANGLES;
  if (reach.maps && casts) {
    DrawItem caster = item;
    caster.material = shadow_material(item.material);
    // A faded thing still throws its full shadow.
    caster.opacity = 1;
    // Each round takes the lowest bit and clears it: 0b1010 gives map 1, then map 3.
    for (std::uint32_t maps = reach.maps; maps != 0; maps &= maps - 1) {
      int map = std::countr_zero(maps);
      if (map < SUN_MAPS) {  // finer than its texels nothing shows
        // Brought into the mesh's own measure: a texel of 0.05 m on a thing stretched twofold
        // allows an error of 0.025.
        double error = sun_map_.part(map).texel / item.stretch;
        caster.detail = std::max(item.detail, item.buffers->detail_for(error));
      }
      if (item.buffers->triangles(caster.detail) > 0) shadows_[map].casters.add(caster);
    }
  }
  if (!reach.seen) return;
  item.lights = item.material->unshaded ? 0 : reach.lamps;
  item.distance = reach.distance;
  (item.over || item.opacity < 1 || item.material->transparent() ? transparent_ : opaque_).add(item);
}

// Two mapped lamps give the bits 0b11. order_programs() and prepare() both ask here, so programs
// ordered ahead and those used in painting start from the same conditions.
Conditions ScenePainter::conditions(const Target& target, bool with_background) const {
  return {.shadows = sun_.shadows,
          .blended_shadows = sun_.shadow.blend && sun_map_.count() > 1,
          .mapped_lamps = (1u << mapped_lamps_) - 1,
          .sky = environment_->sky_reflections,
          .soft_cuts = with_background && target.samples() > 1};
}

void ScenePainter::order_programs(const Target& target, bool with_background) const {
  for (const ShadowPass& shadow : shadows_) shadow.casters.order_programs(Pass::DEPTH);
  const Conditions conditions = this->conditions(target, with_background);
  opaque_.order_programs(Pass::COLOR, conditions);
  transparent_.order_programs(Pass::COLOR, conditions);
}

void ScenePainter::prepare(const Target& target, bool with_background, KeptPicture* kept) {
  if (!Gpu::ready()) return;
  with_background_ = with_background;
  sky_.update(*environment_, block_);
  // Reads the sun and the ambient light from the block, and must run before add_block() and
  // prepare_shadows() take the block as it is.
  write_surroundings(block_);
  frame_ = data_.add_block(block_);
  prepare_shadows();
  const Conditions conditions = this->conditions(target, with_background);
  opaque_.sort_opaque();
  opaque_.prepare(data_, Pass::COLOR, conditions);
  transparent_.sort_transparent();
  transparent_.prepare(data_, Pass::COLOR, conditions);

  // The sun's maps are drawn by other views, too, and corners are darkened by all there is.
  const bool keeps = !sun_.shadows && !environment_->occlusion && KeptPicture::can_keep(target.samples());
  kept_ = keeps ? kept : nullptr;
  use_ = kept_ ? plan(target) : KeptPicture::Use::NOTHING;
}

// Makes three prints: `around` for what concerns the whole picture, prints_ for single opaque
// calls, and `over` for what is transparent. prints_ serves as scratch space on the way, so the
// order of filling and clearing matters.
KeptPicture::Use ScenePainter::plan(const Target& target) {
  Fingerprint around, over;
  FrameBlock block = block_;
  block.camera[3] = 0;  // time alone changes nothing
  around.add(&block, sizeof block);
  // A rehearsal raises its count, so a picture kept before it no longer matches.
  for (int number : {int(Gpu::run()), target.width(), target.height(), target.samples(),
                     int(with_background_), rehearsals_})
    around.add(number);
  around.add(uploads.load());
  sky_.note(*environment_, around);

  prints_.clear();
  transparent_.fingerprint(data_, -1, prints_);
  over.add(prints_.data(), prints_.size() * sizeof prints_[0]);

  prints_.clear();
  for (int i = 0; i < int(shadows_.size()); ++i)
    if (shadows_[i].used) shadows_[i].casters.fingerprint(data_, i, prints_);
  // Unless shadows wait, a change to any caster changes `around`; sorting makes the order of
  // casters irrelevant. If they wait, their prints stay in prints_ and are judged call by call,
  // together with the opaque ones added below.
  if (!kept_->shadows_wait) {
    std::ranges::sort(prints_);
    around.add(prints_.data(), prints_.size() * sizeof prints_[0]);
    prints_.clear();
  }
  opaque_.fingerprint(data_, -1, prints_);
  return kept_->plan(around.value(), prints_, over.value());
}

void ScenePainter::paint(Target& target) {
  if (Gpu::ready()) paint(target, true);
}

void ScenePainter::rehearse(Target& target, bool with_background) {
  ++rehearsals_;
  prepare(target, with_background);
  if (Gpu::ready()) paint(target, false);
}

// Needs prepare() first. Transparent things read a copy of the picture taken once, after all that
// is opaque, so they do not see each other in it. It is taken only if one of them asks.
void ScenePainter::paint(Target& target, bool new_shadows) {
  data_.send();
  paint_opaque(target, new_shadows);
  bool drawn = transparent_.any(reads_drawn), depth = transparent_.any(reads_depth);
  if (drawn || depth) {
    drawn_.take(drawn, depth);
    drawn_.bind();
  }
  transparent_.draw(data_, counts_);
}

// NOTHING draws every opaque thing afresh. MAKE draws those that stand still, saves the result and
// adds the moving ones. TAKE loads the saved result, skips shadows, background and sky, and draws
// only the moving ones.
void ScenePainter::paint_opaque(Target& target, bool new_shadows) {
  using enum KeptPicture::Use;
  const DrawList::Choice still = [this](std::uint64_t call) { return kept_->shows(call); },
                         moving = [this](std::uint64_t call) { return !kept_->shows(call); };
  if (use_ != TAKE) {
    if (new_shadows) clear_shadows();
    paint_shadows(use_ == MAKE && kept_->shadows_wait ? still : nullptr);
  }
  // After the shadows, because drawing those binds framebuffers and viewports of their own.
  target.begin();
  if (use_ == TAKE) {
    kept_->load();
    bind_surroundings();
  } else {
    Color background = linear_light(environment_->background);
    Gpu::clear(with_background_ ? background : Color{0, 0, 0, 0});
    bind_surroundings();
    opaque_.draw(data_, counts_, use_ == MAKE ? still : nullptr);
    // Before the sky, so that only opaque surfaces are darkened.
    if (environment_->occlusion) paint_occlusion();
    if (with_background_) Sky::draw(*environment_);
    if (use_ == NOTHING) return;
    kept_->save(target.samples());
  }
  opaque_.draw(data_, counts_, moving);
}

// Must follow paint_shadows(), which leaves the block of the last shadow map bound in place of the
// picture's.
void ScenePainter::bind_surroundings() const {
  data_.bind(Block::FRAME, frame_, sizeof(FrameBlock));
  sun_map_.bind(Unit::SUN_MAP);
  lamp_map_.bind(Unit::LAMP_MAP);
  sky_.bind();
}

void ScenePainter::prepare_shadows() {
  for (std::size_t i = 0; i < shadows_.size(); ++i) {
    ShadowPass& shadow = shadows_[i];
    // A map without casters is not drawn, but clear_shadows() still empties it, so no shadow of an
    // earlier picture stays behind.
    shadow.used = shadow.used && !shadow.casters.empty();
    if (!shadow.used) continue;
    FrameBlock block = block_;
    block.clip_from_place = shadow.clip_from_place;
    shadow.frame = data_.add_block(block);
    shadow.casters.sort_opaque();
    shadow.casters.prepare(data_, Pass::DEPTH);
  }
}

void ScenePainter::clear_shadows() {
  if (sun_.shadows) sun_map_.clear();
  if (mapped_lamps_ > 0) lamp_map_.clear();
}

void ScenePainter::paint_shadows(const DrawList::Choice& wanted) {
  for (int i = 0; i < int(shadows_.size()); ++i) {
    ShadowPass& shadow = shadows_[i];
    if (!shadow.used) continue;
    i < SUN_MAPS ? sun_map_.begin(i) : lamp_map_.begin(shadow.corner, shadow.side);
    data_.bind(Block::FRAME, shadow.frame, sizeof(FrameBlock));
    shadow.casters.draw(data_, counts_, wanted);
  }
}

// Half as fine as the picture; what is missing is evened out when it is laid over it.
void ScenePainter::paint_occlusion() {
  // Remembered because occlusion_->begin() turns the output away from the picture; it is set again
  // before the result is multiplied onto it. Halves are rounded up, so 1081 pixels give 541.
  Gpu::Output output = Gpu::output();
  int width = (output.width + 1) / 2, height = (output.height + 1) / 2;
  if (!occlusion_) occlusion_ = std::make_unique<Target>(width, height, Target::Options{.floats = true});
  occlusion_->resize(width, height);
  drawn_.take(false, true);
  drawn_.bind();

  occlusion_->begin();
  const Program& find = screen_program("occlusion", "READS_DEPTH");
  find.use();
  find.set("up", -1.0);  // the scene's first row is at the bottom, as long as it is light
  find.set("reach", Vec2(environment_->occlusion_radius, environment_->occlusion_intensity));
  Gpu::set({});
  Gpu::draw_corners();

  Gpu::set_output(output);
  const Program& lay = screen_program("occlude", "READS_DEPTH");
  lay.use();
  lay.set("up", -1.0);
  lay.set("picture", 0);
  occlusion_->texture()->bind(0);
  Gpu::set({.blend = Blend::MULTIPLY});
  Gpu::draw_corners();
}

}  // namespace tess::drawing
