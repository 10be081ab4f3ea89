/*
 * Repaints a finished vehicle by swapping the materials on its nodes, and can put the former ones
 * back. Gatherer walks the nodes once, when a Coat is built, and records for each paintable
 * material what was there, in which space its pattern lies and how it has to be drawn.
 * Coat::apply() starts from these records on each call, so one livery can follow another without a
 * reset between them. Finishes come out of caches and are shared, which is why scorched() and
 * valued() change a copy.
 */
#include "vehicle/model/paint/livery_art.hpp"

#include <algorithm>
#include <array>
#include <map>

#include "engine/core/cache.hpp"
#include "engine/core/text.hpp"
#include "engine/render/instance_set.hpp"
#include "engine/scene/marks.hpp"
#include "settings/graphics.hpp"
#include "shapes/geometry.hpp"
#include "vehicle/design/livery_catalog.hpp"
#include "vehicle/model/common/art_marks.hpp"
#include "vehicle/model/paint/pattern_place.hpp"
#include "vehicle/model/running/track_wheel_art.hpp"

namespace tess::LiveryArt {

namespace {

// The start of the effect's name is what makes a material a finish: coat_effect() builds names on
// it, and is_finish() and scarred() read them back. Effects that move elsewhere would no longer be
// recognised.
constexpr std::string_view EFFECTS = "vehicle/model/paint/livery/",
                           STEEL_TEXTURE = "assets/finish/coated-steel.png", MOUNT = "MAT_DEC01";
constexpr const char* SERVICE_MASK = "masks/service";
constexpr std::array PARAMS{"livery_enabled", "patterned",    "pattern_mask",  "surface_mask", "paint_a",
                            "paint_b",        "paint_c",      "paint_d",       "service",      "tile_rate",
                            "pattern_phase",  "paint_scorch", "preserve_value"};

// The plain steel of the running gear, known by identity.
MaterialRef running_steel() {
  return Geometry::material(hex_color("787762"), 0.22);
}

// The pointer goes into the cache keys of finish() and bare_finish(), which keeps flat and round
// coats apart there.
const Effect* coat_effect(bool round, bool hit = false) {
  const int level = Graphics::level(Graphics::LOD);
  return Effect::named(Text::format("%s%s%s", EFFECTS, round ? "round" : "flat", hit ? "_scarred" : ""),
                       level == Graphics::ULTRA_LOW ? 0
                       : level < Graphics::HIGH     ? 1
                                                    : 2);
}

}  // namespace

// ---- Finishes

TextureRef mask(const std::string& name) {
  return Texture::load(std::string(LiveryCatalog::PATH) + name + ".png",
                       {.filter = Texture::Filter::MIPMAPS, .repeat = true});
}

// The service mask comes first, whatever is configured. Unknown and solid liveries add nothing,
// and repeats are kept: a solid hull with two hosts of one pattern gives the service mask and that
// pattern twice.
std::vector<std::string> masks(const Dict& configured) {
  std::vector<std::string> names{SERVICE_MASK};
  const auto add = [&](const std::string& id) {
    const LiveryCatalog::Preset* livery = LiveryCatalog::find(id);
    if (livery && livery->pattern != "solid") names.push_back("patterns/" + livery->pattern);
  };
  add(configured.text("id"));
  for (const auto& [host, id] : configured.dict("hosts")) add(id.text());
  return names;
}

namespace {

// Changes the material it is given and returns the same one, so callers must pass a new one or a
// copy, never a shared one. Wear outside 0 to 2 takes the nearest row: 5 counts as 2.
MaterialRef worn(const MaterialRef& paint, int wear) {
  constexpr std::array<Vec3, 3> SERVICE{{{0.02, 0.05, 0.025}, {0.12, 0.24, 0.18}, {0.37, 0.48, 0.46}}};
  paint->set("livery_enabled", true);
  paint->set("surface_mask", mask(SERVICE_MASK));
  paint->set("service", SERVICE[std::clamp(wear, 0, 2)]);
  return paint;
}

// Steel in its own colour.
MaterialRef bare_finish(const Color& color, int wear, bool round) {
  static Cache<std::tuple<std::string, int, const Effect*>, MaterialRef> known(64);
  const Effect* effect = coat_effect(round);
  return known.get({color.hex(), wear, effect}, [&] {
    const MaterialRef paint = worn(Material::make(effect), wear);
    // With all four paints alike, no pattern can show.
    for (const char* part : {"paint_a", "paint_b", "paint_c", "paint_d"}) paint->set(part, color);
    return paint;
  });
}

}  // namespace

// Wheels start from a copy of their own paint, so `round` only splits their cache entries and
// doesn't change their effect. An unknown id still gives a worn paint, but one without colours or
// pattern, and that is cached too.
MaterialRef finish(std::string_view id, int wear, Kind kind, bool round) {
  static Cache<std::tuple<std::string, int, Kind, const Effect*>, MaterialRef> known(144);
  const Effect* effect = coat_effect(round);
  return known.get({std::string(id), wear, kind, effect}, [&] {
    const MaterialRef paint =
        worn(kind == Kind::WHEEL ? TrackWheelArt::paint()->copy() : Material::make(effect), wear);
    paint->name = id;
    paint->set("pattern_phase", Vec2(0.287, 0.401));
    paint->set("preserve_value", kind == Kind::TRIM);
    paint->both_faces = kind == Kind::TRIM;  // as decorations are drawn
    const LiveryCatalog::Preset* livery = LiveryCatalog::find(id);
    if (!livery) return paint;
    if (livery->pattern != "solid") {
      const TextureRef pattern = mask("patterns/" + livery->pattern);
      paint->set("pattern_mask", pattern);
      paint->set("patterned", pattern != nullptr);
    }
    // Missing colours fall back to the first: a livery of two sets paint_a and paint_b from its
    // own, and paint_c and paint_d from colour 0.
    for (std::size_t i = 0; i < 4; ++i)
      paint->set(std::string("paint_") + char('a' + i), livery->colors[i < livery->colors.size() ? i : 0]);
    paint->set("tile_rate", 1 / livery->meters);
    return paint;
  });
}

bool is_finish(const MaterialRef& paint) {
  return paint && paint->effect && paint->effect->name().starts_with(EFFECTS);
}

void copy_settings(const Material& from, Material& to) {
  for (const char* name : PARAMS) to.set(name, from.get(name));
}

MaterialRef scorched(const MaterialRef& finish, double strength) {
  static Cache<std::pair<MaterialRef, double>, MaterialRef> known(64);
  return known.get({finish, strength}, [&] {
    const MaterialRef burnt = finish->copy();
    burnt->set("paint_scorch", strength);
    return burnt;
  });
}

// Needs a finish that has an effect, as it reads from its name whether the coat is round. Nothing
// is cached here: each call makes a new material, so one damaged part can be changed without
// touching others.
MaterialRef scarred(const MaterialRef& finish) {
  const bool round = finish->effect->name().starts_with(std::string(EFFECTS) + "round");
  const MaterialRef hit = Material::make(coat_effect(round, true));
  hit->name = finish->name;
  copy_settings(*finish, *hit);
  hit->mixing = Material::Mixing::CUTOUT;
  hit->both_faces = true;  // its inside shows through the holes
  return hit;
}

bool is_scarred(const MaterialRef& finish) {
  return finish->effect && finish->effect->name().ends_with("_scarred");
}

// ---- What can be painted

namespace {

// The order of the tests matters. Wheel paint is known by identity before anything else, and on
// the running gear only the one shared steel counts besides it. Elsewhere the mount's name decides
// before texture and brightness are looked at, so a dark mount is still trim. Other steel of
// luminance 0.255 or less keeps its own paint.
std::optional<Kind> kind_of(const MaterialRef& paint, bool running) {
  constexpr double DARKEST = 0.255;
  if (!paint) return {};
  if (paint == TrackWheelArt::paint()) return Kind::WHEEL;
  if (running) return paint == running_steel() ? std::optional(Kind::STEEL) : std::nullopt;
  const bool mount = paint->name.starts_with(MOUNT);
  if (!paint->standard()) {
    const bool sways = paint->effect->name() == "vehicle/model/paint/decoration_motion";
    return sways && mount ? std::optional(Kind::AERIAL) : std::nullopt;
  }
  if (mount) return Kind::TRIM;
  if (!paint->albedo_texture || paint->albedo_texture->path() != STEEL_TEXTURE) return {};
  if (paint->albedo.luminance() <= DARKEST) return {};
  return paint->vertex_colors ? Kind::TRIM : Kind::STEEL;
}

}  // namespace

bool takes_livery(const MaterialRef& paint) {
  return kind_of(paint, false).has_value();
}

namespace {

// Whether one projection would tear the pattern: a triangle's corners face different axes.
bool is_round(const MeshSurface& surface, const Transform& frame) {
  constexpr double UNSEEN = 0.07;  // m, as long as smaller triangles may be torn
  if (surface.normals.empty()) return false;
  // Normals need the inverse transpose, or a node scaled unevenly would tilt them and could pick
  // the wrong axis. (0.8, 0.6, 0) then faces x and (0.6, 0.8, 0) faces y; one triangle with both
  // and a side over 7 cm makes the surface round.
  const Basis turn = glm::transpose(frame.inverse().basis);
  const auto axis = [&](std::uint32_t corner) {
    const Vec3 way = glm::abs(turn * surface.normals[corner]);
    return way.x > way.y && way.x > way.z ? 0 : way.y > way.z ? 1 : 2;
  };
  for (std::size_t i = 0; i + 2 < surface.corner_count(); i += 3) {
    const std::uint32_t a = surface.corner(i), b = surface.corner(i + 1), c = surface.corner(i + 2);
    if (axis(a) == axis(b) && axis(b) == axis(c)) continue;
    const Vec3 &p = surface.positions[a], &q = surface.positions[b], &r = surface.positions[c];
    if (std::max({length(frame.direction(q - p)), length(frame.direction(r - q)),
                  length(frame.direction(p - r))}) > UNSEEN)
      return true;
  }
  return false;
}

// 1 / its brightness where light reaches it. Bright corners count most: floors, insides and small
// dark fittings have many of the others, and would make the rest shine.
double own_value(const MeshSurface& surface) {
  // Each corner's brightness is weighted by area and by itself once more. Equal areas of 0.8 and
  // 0.2 give 1.0 / 0.68, about 1.47, where the plain mean would give 2. Surfaces without colours,
  // or all black, give 1.
  double sum = 0, squares = 0;
  for (std::size_t i = 0; !surface.colors.empty() && i + 2 < surface.corner_count(); i += 3) {
    const std::uint32_t a = surface.corner(i), b = surface.corner(i + 1), c = surface.corner(i + 2);
    const Vec3& from = surface.positions[a];
    const double area = length(cross(surface.positions[b] - from, surface.positions[c] - from));
    for (const std::uint32_t corner : {a, b, c}) {
      const double bright = surface.colors[corner].luminance();
      sum += area * bright;
      squares += area * bright * bright;
    }
  }
  return squares > 0 ? sum / squares : 1;
}

}  // namespace

class Gatherer {
 public:
  explicit Gatherer(const Subject& subject) : subject_(subject) {
    for (const Subject::Body& body : subject.bodies) bodies_.emplace(body.node, body.host);
  }

  std::vector<Coat::Target> gather() {
    walk(subject_.shell, {.height = subject_.height});
    for (const Node3D* side : subject_.running_sides)
      if (side) walk(*side, {.frame = side->pose(), .height = subject_.height, .running = true});
    for (Drawable* rim : subject_.rims)
      if (rim) add(*rim, {.frame = scaled(rim->scale()), .height = subject_.height}, true);
    return std::move(targets_);
  }

 private:
  struct Place {
    Transform frame = {};  // in the body's space
    double height = 1;     // of that space's origin
    int host = 0;
    bool running = false;
  };

  // `place` is passed by value, so what a node changes holds for its own branch and not for its
  // siblings. A hidden or excluded node ends the walk for all below it.
  void walk(const Node3D& node, Place place) {
    const bool wheel =
        place.running && node.marks().flag(ArtMarks::WHEEL);  // hidden where many are drawn at once
    if ((!node.visible() && !wheel) || node.marks().flag(EXCLUDED)) return;
    if (place.running) {
      // Only the scale is kept, so the pattern lies in the wheel's own space and turns with it.
      if (wheel || node.marks().flag(ArtMarks::TURNS)) place.frame = scaled(node.scale());
    } else if (const auto body = bodies_.find(&node); body != bodies_.end()) {
      // A body starts a new pattern space, so the frame begins again and the height moves to its
      // origin: a hull at 1.1 m with a turret 0.7 m above its origin gives 1.8 m.
      place.height = subject_.height + node.relative_to(subject_.shell).origin.y;
      place.frame = {};
      place.host = body->second;
    }
    if (auto* drawn = dynamic_cast<const Drawable*>(&node)) add(const_cast<Drawable&>(*drawn), place, false);
    for (const Node* child : node.children()) {
      if (const auto* next = dynamic_cast<const Node3D*>(child)) {
        Place inside = place;
        inside.frame = place.frame * next->pose();
        walk(*next, inside);
      }
    }
  }

  // A material on the node itself covers all its surfaces, so it makes one target with surface −1,
  // or none if it can't be painted. Without one, each surface is judged for itself.
  void add(Drawable& node, const Place& place, bool rim) {
    const Mesh* mesh = node.shown_mesh();
    if (!mesh) return;
    if (node.material) {
      const bool steel = rim || node.marks().flag(ArtMarks::ARMOR_LAYER);
      const std::optional<Kind> kind = steel ? Kind::STEEL : kind_of(node.material, place.running);
      if (kind) add(node, -1, *kind, place);
      return;
    }
    for (int i = 0; i < mesh->size(); ++i)
      if (const std::optional<Kind> kind =
              rim ? Kind::STEEL : kind_of(node.active_material(i), place.running))
        add(node, i, *kind, place);
  }

  void add(Drawable& node, int surface, Kind kind, const Place& place) {
    Coat::Target target{.node = node,
                        .surface = surface,
                        .kind = kind,
                        .host = place.host,
                        .frame = place.frame,
                        .height = place.height};
    // Only what was set on the node is kept as the original. Where nothing was set it stays null,
    // and apply() later puts that null back.
    if (surface < 0)
      target.original = node.material;
    else if (std::size_t(surface) < node.surface_materials.size())
      target.original = node.surface_materials[surface];
    if (const MaterialRef& seen = node.active_material(std::max(surface, 0))) target.color = seen->albedo;
    const Mesh& mesh = *node.shown_mesh();
    const auto* batch = dynamic_cast<const BatchNode*>(&node);
    target.batch = batch && !place.running && kind != Kind::WHEEL;
    Transform seen = place.frame;
    // Instances of a batch share one material, so the first one's pose stands for all when
    // roundness is judged.
    if (target.batch && batch->instances->size() > 0) seen = seen * batch->instances->pose(0);
    for (int i = 0; i < mesh.size(); ++i) {
      if (surface >= 0 && surface != i) continue;
      target.round = target.round || (kind != Kind::WHEEL && is_round(mesh.surface(i), seen));
      if (kind == Kind::TRIM) target.value = own_value(mesh.surface(i));
    }
    targets_.push_back(std::move(target));
  }

  const Subject& subject_;
  std::map<const Node*, int> bodies_;
  std::vector<Coat::Target> targets_;
};

Coat::Coat(const Subject& subject) : targets_(Gatherer(subject).gather()) {}

// ---- Painting

namespace {

// For a surface of that value; a node may have several. Steps of a quarter keep materials few.
MaterialRef valued(const MaterialRef& finish, double value) {
  static Cache<std::pair<MaterialRef, int>, MaterialRef> known(96);
  // A value of 1.47 gives 1.73 steps, rounded to 2, and so a paint_value of 1.5625. Values within
  // about 12% of 1 give step 0 and keep the shared finish. The value must be above 0 for the
  // logarithm.
  const int step = int(std::lround(std::log(value) / std::log(1.25)));
  if (step == 0) return finish;
  return known.get({finish, step}, [&] {
    const MaterialRef own = finish->copy();
    own->set("paint_value", std::pow(1.25, step));
    return own;
  });
}

}  // namespace

void Coat::apply(const Dict& configured, Bare bare) const {
  const int wear = int(configured.whole("wear", 1));
  for (const Target& target : targets_) {
    // The node may be gone since the Coat was built.
    if (!target.node) continue;
    Drawable& node = *target.node;
    const LiveryCatalog::Preset* livery =
        LiveryCatalog::find(LiveryCatalog::selection(configured, target.host));
    if (target.kind == Kind::AERIAL) {
      const Color mount = livery ? livery->colors[0].lightened(0.14) : Color{1, 1, 1};
      // An aerial keeps its material and only has this setting changed, so whatever shares the
      // material changes with it. Without a livery the mount goes back to white.
      if (const MaterialRef& own = target.original ? target.original : node.active_material(target.surface))
        own->set("mount_livery", mount);
      continue;
    }
    // Without a livery this original is what gets set again, unless bare steel is to look worn.
    MaterialRef paint = target.original;
    if (livery)
      paint = valued(finish(livery->id, wear, target.kind, target.round), target.value);
    else if (bare == Bare::WORN && target.kind == Kind::STEEL)
      paint = bare_finish(target.color, wear, target.round);
    // Asked of the new paint, not of the target: worn bare steel needs a pattern place too, while
    // a restored original has to lose it.
    if (is_finish(paint)) {
      PatternPlace{target.frame, target.height}.put(node);
      node.set_input("paint_batch", target.batch);
    } else {
      PatternPlace::forget(node);
    }
    if (target.surface < 0)
      node.material = std::move(paint);
    else
      node.set_surface_material(target.surface, std::move(paint));
  }
}

}  // namespace tess::LiveryArt
