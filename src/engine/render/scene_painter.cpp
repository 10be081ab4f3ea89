/*
 * Gathers what one frame shows and then draws it in passes. begin() clears the last frame and
 * fills the block that shaders read; the sun and the lamps are set next, since reach_of() answers
 * with bits that number shadow maps and lamps. add() sorts items by that answer into casters,
 * opaque and transparent lists. paint() comes last: it sends all data at once, then draws shadow
 * maps, opaque things, sky and transparent things.
 */
#include "engine/render/scene_painter.hpp"

#include <epoxy/gl.h>

#include <algorithm>

namespace tess {

namespace {

// In place of the cosine of a cone.
constexpr double ROUND_LIGHT = -2, FAR_LIGHT = -3;

void write(float (&out)[4], const Vec3& v, double w = 0) {
  out[0] = float(v.x);
  out[1] = float(v.y);
  out[2] = float(v.z);
  out[3] = float(w);
}

// Energy scales the colour only after it has been made linear, so twice the energy is twice the
// light.
void write(float (&out)[4], const Color& color, double energy, double w) {
  auto light = linear_light(color);
  write(out, Vec3(light.r, light.g, light.b) * energy, w);
}

// What throws a shadow matters, not how it looks: unless its outline is cut out
// or bent by its effect, one plain material stands for all.
const Material* shadow_material(const Material* material) {
  // Both are made once and kept by the statics, so the bare pointers handed out stay valid in the
  // lists.
  static const auto one = Material::make(Material{.name = "Shadow"});
  static const auto both = Material::make(Material{.name = "Shadow of sheets", .both_faces = true});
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
  data_.clear();
  opaque_.clear();
  transparent_.clear();
  for (auto& list : casters_) list.clear();
  counts_ = {};

  auto half = eye.half_view();
  block_.clip_from_place = eye.clip_from_place();
  // Time wraps each hour because it ends up as a float: near 3600 its steps are about 0.0002 s,
  // but after a million seconds they would be 0.06 s and motion would stutter.
  write(block_.camera, eye.pose.origin, std::fmod(seconds, 3600));
  write(block_.camera_right, eye.pose.basis[0]);
  write(block_.camera_up, eye.pose.basis[1]);
  write(block_.camera_back, eye.pose.basis[2]);
  // The last value grows with the picture's height, 2 at 2160 pixels, but never falls below 1.
  write(block_.lens, Vec3(half.x, half.y, eye.lens.parallel ? 0 : 1), std::max(1.0, pixels.y / 1080));
  write(block_.viewport, Vec3(pixels.x, pixels.y, 1 / pixels.x), 1 / pixels.y);
  // Scales log2(1 + distance) so that it reaches 1 at the far end: for 1023 m the factor is 1/10.
  write(block_.depth_range, Vec3(eye.lens.near, eye.lens.far, 1 / std::log2(1 + eye.lens.far)));
  write(block_.ambient, environment->ambient_color, environment->ambient_energy,
        environment->sky_reflections);
  write(block_.fog, environment->fog_color, 1, environment->fog ? environment->fog_density : 0);
  // The block outlives the frame. Without these, a frame for which set_sun() isn't called would
  // still be lit by the last one's sun.
  write(block_.sun_direction, UP);
  write(block_.sun_color, Vec3(0.0));
  write(block_.shadow_options, Vec3(0.0));
}

// Needs the eye from begin(), to which the shadow maps are fitted.
void ScenePainter::set_sun(const Sun& sun) {
  sun_ = sun;
  auto to_sun = -normalized(sun.direction);
  write(block_.sun_color, sun.color, sun.energy, 0);
  if (sun.shadows) sun_map_.fit(eye_, to_sun, sun.shadow);
  // Shadows count as on only if there is a map to hold them. From here on the other methods ask
  // `sun_.shadows`, not what the caller wished for.
  sun_.shadows = sun.shadows && sun_map_.count() > 0;
  write(block_.sun_direction, to_sun, sun_.shadows);
  if (!sun_.shadows) return;
  for (int i = 0; i < sun_map_.count(); ++i) {
    auto& part = sun_map_.part(i);
    block_.shadow_splits[i] = float(part.end);
    block_.shadow_texels[i] = float(part.texel);
    block_.shadow_from_place[i] = part.map_from_place;
  }
  write(block_.shadow_options, Vec3(sun_map_.count(), sun.shadow.blend ? 0.2 : 0, sun.shadow.bias),
        sun.shadow.normal_bias);
}

// Becomes a lamp of endless range, which takes up one of the lamp slots. It is put at the eye, so
// its place in the block is zero and only its direction tells.
void ScenePainter::add_sun_without_shadows(const Sun& sun) {
  add_lamp({.position = eye_.pose.origin,
            .direction = sun.direction,
            .color = sun.color,
            .energy = sun.energy,
            .range = INF});
}

// Lamps beyond the limit are dropped silently, so those that matter most should be added first. A
// lamp has the same index in `lamps_` and in the block, and that index is its bit in a Reach.
void ScenePainter::add_lamp(const Lamp& lamp) {
  if (lamps_.size() == FrameBlock::MOST_LIGHTS || lamp.energy <= 0) return;
  auto& light = block_.lights[lamps_.size()];
  // The eye is subtracted before the values shrink to floats, so lamps near it stay exact even far
  // from the origin.
  write(light.place, lamp.position - eye_.pose.origin, lamp.range);
  write(light.color, lamp.color, lamp.energy, lamp.falloff);
  // A real cosine lies between -1 and 1, so -2 and -3 can't be mistaken for a cone; 60 degrees
  // gives 0.5. Range is asked first: an endless lamp is a far light whatever its cone.
  write(light.direction, normalized(lamp.direction),
        lamp.range == INF ? FAR_LIGHT
        : lamp.cone > 0   ? std::cos(radians(lamp.cone))
                          : ROUND_LIGHT);
  lamps_.push_back(lamp);
}

Reach ScenePainter::reach_of(const Box& box, Casting casting) const {
  Reach reach;
  // Asked before the view is, as things out of sight may still throw shadows into it.
  if (sun_.shadows && casting != Casting::OFF) {
    for (int i = 0; i < sun_map_.count(); ++i)
      if (SunMap::may_darken(sun_map_.part(i), box)) reach.sun_maps |= 1 << i;
  }
  if (casting == Casting::ONLY) return reach;
  // Takes the box's point farthest inwards from each side of the view. If even that one lies
  // outside, so does the whole box.
  for (auto& side : sides_)
    if (side.distance(box.support(-side.normal)) > 0) return reach;
  reach.seen = true;
  reach.distance = float(length(box.center() - eye_.pose.origin));
  // Lamps 0 and 2 in range give the bits 101, that is 5.
  for (std::size_t i = 0; i < lamps_.size(); ++i)
    if (box.distance(lamps_[i].position) < lamps_[i].range) reach.lamps |= 1u << i;
  return reach;
}

void ScenePainter::add(DrawItem item, const Reach& reach) {
  if (reach.sun_maps && !item.material->transparent()) {
    // A half-faded thing still throws its full shadow, so the copy is opaque; the item itself
    // keeps its opacity and material.
    auto caster = item;
    caster.material = shadow_material(item.material);
    caster.opacity = 1;
    for (int i = 0; i < sun_map_.count(); ++i)
      if (reach.sun_maps >> i & 1) casters_[i].add(caster);
  }
  if (!reach.seen) return;
  // Unshaded things take no light, so they carry no lamps.
  item.lights = item.material->unshaded ? 0 : reach.lamps;
  item.distance = reach.distance;
  (item.over || item.opacity < 1 || item.material->transparent() ? transparent_ : opaque_).add(item);
}

void ScenePainter::paint(Target& target, bool with_background) {
  if (!Gpu::ready()) return;
  sky_.update(*environment_, block_);

  // Blocks and lists all go into `data_` before send(); the draws below only bind what has been
  // sent.
  frame_ = data_.add_block(block_);
  for (int i = 0; sun_.shadows && i < sun_map_.count(); ++i) {
    // Only the projection is the sun's. The camera's place and axes stay the eye's, so what turns
    // to the camera throws the shadow of what is seen.
    auto block = block_;
    block.clip_from_place = sun_map_.part(i).clip_from_place;
    caster_frames_[i] = data_.add_block(block);
    casters_[i].sort_opaque();
    casters_[i].prepare(data_, Pass::DEPTH);
  }
  opaque_.sort_opaque();
  opaque_.prepare(data_, Pass::COLOR);
  transparent_.sort_transparent();
  transparent_.prepare(data_, Pass::COLOR);
  data_.send();

  if (sun_.shadows) paint_shadows();
  target.begin();
  auto background = linear_light(environment_->background);
  Gpu::clear(with_background ? background : Color{0, 0, 0, 0});
  data_.bind(Block::FRAME, frame_, sizeof(FrameBlock));
  sun_map_.bind();
  sky_.bind();
  opaque_.draw(data_);
  if (with_background) Sky::draw(*environment_);
  // Taken only if some material asks for it, and after the opaque things and the sky, so that
  // transparent ones can read what lies behind them.
  if (transparent_.needs("reads_drawn") || transparent_.needs("reads_depth")) {
    drawn_.take(transparent_.needs("reads_drawn"), transparent_.needs("reads_depth"));
    drawn_.bind();
  }
  data_.bind(Block::FRAME, frame_, sizeof(FrameBlock));
  transparent_.draw(data_);
  count(opaque_);
  count(transparent_);
}

// Each map needs its own frame block bound, at the offset that paint() kept under the same index.
void ScenePainter::paint_shadows() {
  for (int i = 0; i < sun_map_.count(); ++i) {
    sun_map_.begin(i);
    data_.bind(Block::FRAME, caster_frames_[i], sizeof(FrameBlock));
    casters_[i].draw(data_);
    count(casters_[i]);
  }
}

// Shadow passes count too: a thing that is seen and lies in two maps adds its triangles three
// times.
void ScenePainter::count(const DrawList& list) {
  counts_.calls += list.call_count();
  counts_.triangles += list.triangle_count();
}

}  // namespace tess
