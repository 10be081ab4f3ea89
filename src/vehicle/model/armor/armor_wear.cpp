/*
 * Turns impacts and fires into visible damage. The shell's `marked` signal brings each impact to
 * `record`, which can do two things with it: open an aperture in the host's paint through material
 * parameters, and queue a scar. `frame` takes scars from that queue under a budget shared by the
 * vehicles and appends their triangles to batches that hang on the struck surface's anchor.
 * Apertures sit in a ring of fixed size per host; when a place is used again, its old scar is
 * queued once more as closed. Burns go straight into the same paint and need no mesh.
 */
#include "vehicle/model/armor/armor_wear.hpp"

#include "engine/core/digest.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/render/preparation.hpp"
#include "engine/render/shapes.hpp"
#include "engine/scene/tree.hpp"
#include "vehicle/body/vehicle_body.hpp"
#include "vehicle/model/common/art_marks.hpp"
#include "vehicle/model/paint/livery_art.hpp"
#include "vehicle/weapons/rounds.hpp"

namespace tess {

namespace {

using Arms::TerminalFamily;

// An anchor keeps up to 3 meshes of 24 scars for pierced marks and as many for the others. After
// 72 scars of a kind, the next one removes the mesh with the 24 oldest.
constexpr int MARKS_PER_MESH = 24;
constexpr std::size_t MAX_SCAR_MESHES = 3, PENDING_SCARS = 32;
constexpr int APERTURE_LIMIT = 12, BURN_SPOTS = 3;
constexpr int MOBILE_SCARS_PER_FRAME = 6, DESKTOP_SCARS_PER_FRAME = 12;  // of all vehicles together
constexpr double ONE_SPOT = 0.46;                                        // m: fires this near are one

// Each call takes one scar from the frame's budget and returns what was left before it: 12, 11 and
// so on to 1 on a desktop, then 0 until the tree's frame number changes. The statics are what make
// the budget common to all vehicles.
int scars_left() {
  static std::uint64_t frame = ~0ull;
  static int left = 0;
  const std::uint64_t now = SceneTree::current() ? SceneTree::current()->frames() : 0;
  if (std::exchange(frame, now) != now)
    left = RunFacts::has("android") ? MOBILE_SCARS_PER_FRAME : DESKTOP_SCARS_PER_FRAME;
  return left > 0 ? left-- : 0;
}

const MaterialRef& scar_paint() {
  static const MaterialRef PAINT = [] {
    const MaterialRef paint = Material::make(Effect::named("vehicle/model/armor/scar"));
    paint->mixing = Material::Mixing::ALPHA;
    paint->both_faces = true;
    return paint;
  }();
  return PAINT;
}

struct Palette {
  Color soot, edge, interior, core;
};

// A jet's colours apply whether or not it got through. The burst and scab colours are for armour
// that held and wasn't glanced off.
Palette palette_of(const ArmorMark& mark) {
  Palette colors = mark.penetrated ? Palette{rgb(0x48382e), rgb(0xc3b7a1), rgb(0x29231e), rgb(0x100e0c)}
                                   : Palette{rgb(0x6d6252), rgb(0xaaa18e), rgb(0x575044), rgb(0x4c493f)};
  if (mark.scar == TerminalFamily::JET) {
    colors.soot = rgb(0x3c3027);
    colors.edge = rgb(0xaf8060);
  } else if (!mark.penetrated && !mark.ricochet &&
             (mark.scar == TerminalFamily::BURST || mark.scar == TerminalFamily::SCAB)) {
    colors.soot = rgb(0x514338);
    colors.edge = rgb(0x7c6b5d);
    colors.core = rgb(0x534238);
  }
  return colors;
}

// Finds the armour below the points of a scar.
class Skin {
 public:
  // Rays start `reach_` above a point and may run twice that far, so armour is found up to
  // `reach_` on either side. With an extent of 0.1 m that is 0.074 m.
  Skin(const PathLayer& layer, std::vector<Vec3> triangles, double extent)
      : middle_(layer.local_point),
        normal_(layer.local_normal),
        triangles_(std::move(triangles)),
        reach_(0.65 * extent + 0.009) {}

  std::optional<Vec3> below(const Vec3& point) const {
    if (triangles_.empty()) return slide(point - middle_, normal_) + middle_;  // layered armour is flat
    const Vec3 from = point + normal_ * reach_;
    std::optional<Vec3> nearest;
    double gap = INF;
    for (std::size_t i = 0; i + 2 < triangles_.size(); i += 3) {
      const std::optional<double> way =
          ray_triangle(from, -normal_, triangles_[i], triangles_[i + 1], triangles_[i + 2]);
      // Takes the hit closest to the point itself, not the first along the ray. With a reach of
      // 0.074, hits after 0.03 and 0.08 have gaps of 0.044 and 0.006, so the second wins.
      if (!way || *way > 2 * reach_ || std::abs(*way - reach_) >= gap) continue;
      gap = std::abs(*way - reach_);
      nearest = from - normal_ * *way;
    }
    return nearest;
  }

 private:
  Vec3 middle_, normal_;
  std::vector<Vec3> triangles_;
  double reach_;
};

}  // namespace

// Body and armour are kept as references, so both must outlive this node.
ArmorWear::ArmorWear(VehicleBody& body, ArmorShell& armor) : Node("Armour wear"), body_(body), armor_(armor) {
  armor.marked.connect(this, &ArmorWear::record);
}

void ArmorWear::prepare(Node& scene) {
  const MeshRef patch = Mesh::make(Shapes::quad({0.01, 0.01}));
  show_later(scene, patch, scar_paint());
  for (const bool round : {false, true})
    show_later(scene, patch, LiveryArt::scarred(LiveryArt::finish("", 1, LiveryArt::Kind::STEEL, round)));
}

// ---- Hits

void ArmorWear::record(const PathLayer& layer, const ArmorMark& mark) {
  Scar scar{.layer = layer, .mark = mark};
  if (layer.surface >= 0) {
    const ArmorSurface& face = armor_.surfaces()[layer.surface];
    // A surface without its own anchor is marked on the host's outside node. A negative surface
    // index leaves the anchor null: such a layer can still open the paint, but gets no scar.
    scar.anchor = face.anchored ? face.anchor.get() : &body_.outside(layer.host);
  }
  if (scar.anchor)
    scar.way = slide(scar.anchor->world().inverse().direction(mark.heading), layer.local_normal);
  // Comes before the test of `shown`, so an opening cuts the paint even when no scar is drawn for
  // it.
  if (const double opening = mark.opening(layer); opening > 0) pierce(scar, opening);
  if (!mark.shown || !scar.anchor) return;
  // Of the small impacts that don't penetrate, the 1st, 4th, 7th and so on are drawn. The counter
  // stands last in the condition so that larger or piercing hits don't advance it.
  if (mark.penetrated || mark.caliber >= 20 || ++small_impacts_ % 3 == 1) draw_later(scar);
}

void ArmorWear::draw_later(const Scar& scar) {
  // When 32 scars wait, the oldest gives way to the new one and is not drawn.
  if (pending_.size() >= PENDING_SCARS) pending_.pop_front();
  pending_.push_back(scar);
}

void ArmorWear::frame(double) {
  if (pending_.empty()) return;
  // The queue is tested first because `scars_left` uses up budget just by being called.
  while (!pending_.empty() && scars_left() > 0) {
    build(pending_.front());
    pending_.pop_front();
  }
  // A batch's mesh is made anew from its whole surface, so this waits until the frame's scars are
  // in: five scars in one batch cost one upload.
  for (auto& [key, batches] : batches_) {
    for (Batch& batch : batches) {
      if (!std::exchange(batch.changed, false) || !batch.node) continue;
      batch.node->mesh = Mesh::make(batch.surface);
    }
  }
}

ArmorWear::Batch& ArmorWear::batch_for(Node3D& anchor, bool penetrated) {
  std::deque<Batch>& batches = batches_[{anchor.id(), penetrated}];
  // A batch whose node has been freed along with its surroundings is not filled further, even if
  // it has room.
  if (!batches.empty() && batches.back().scars < MARKS_PER_MESH && batches.back().node) return batches.back();
  if (batches.size() >= MAX_SCAR_MESHES) {
    if (batches.front().node) batches.front().node->free();
    batches.pop_front();
  }
  // What is drawn together with its neighbours is hidden itself.
  Node3D* above = anchor.visible() ? nullptr : dynamic_cast<Node3D*>(anchor.parent());
  MeshNode& node = (above ? *above : anchor)
                       .add<MeshNode>(penetrated ? "Penetration scars" : "Impact and ricochet marks",
                                      MeshRef(), scar_paint());
  // Scar points are in the anchor's space. A node hung on the parent instead needs the anchor's
  // pose for them to land in the same place.
  if (above) node.set_pose(anchor.pose());
  node.shadow = Casting::OFF;
  return batches.emplace_back(Batch{.node = node});
}

// A ring of soot, a raised lip and what lies within, all laid over the armour.
void ArmorWear::build(const Scar& scar) {
  constexpr int SEGMENTS = 15;
  if (!scar.anchor || scar.anchor->being_freed()) return;
  const ArmorMark& mark = scar.mark;
  const Vec3 &center = scar.layer.local_point, &normal = scar.layer.local_normal;
  // Stands in for the shot's direction when the hit was nearly square. The axis changes once the
  // normal lies close to RIGHT, as flattening RIGHT onto that surface would leave next to nothing
  // to normalize.
  const Vec3 axis = std::abs(normal.x) < 0.85 ? RIGHT : UP;
  const Vec3 along = normalized(length_squared(scar.way) > 0.001 ? scar.way : slide(axis, normal));
  const Vec3 across = cross(normal, along);
  // The phase comes from the centre, so a scar that is drawn again as closed gets the same ragged
  // outline and covers the first.
  const double phase = Digest::hash32(center) % 109, radius = mark.radius();
  // Soot spreads further with caliber: 1.38 radii up to 18, and from 82 on 3.08 when pierced or
  // 2.45 when not. At 50, halfway, a pierced mark has 2.23.
  const double extent = radius * lerp(1.38, mark.penetrated ? 3.08 : 2.45, smoothstep(18, 82, mark.caliber));
  const bool hole = mark.opening(scar.layer) > 0 && !scar.closed, scrape = mark.ricochet && !mark.penetrated;
  const Vec2 form = scrape ? Vec2(2.25, 0.43) : Vec2(1, 1);
  const Skin skin(scar.layer, armor_.skin_around(scar.layer, 1.3 * extent * form.x), extent);

  struct Ray {
    Vec3 outward;
    Vec3 edge, outer, lip, mouth;  // at the edge it has faded
    bool found;
  };
  std::array<Ray, SEGMENTS> rays;
  for (int i = 0; i < SEGMENTS; ++i) {
    const double angle = TAU * i / SEGMENTS;
    // Two waves make the outline ragged; the factor stays between 0.605 and 1.155.
    const double shape = 0.88 + 0.17 * std::sin(6.9 * i + phase) + 0.105 * std::cos(4.1 * i + phase);
    const Vec3 offset =
        (along * (std::cos(angle) * form.x) + across * (std::sin(angle) * form.y)) * (extent * shape);
    // Each ring is dropped onto the armour by itself, which lets the scar bend with curved plates.
    const std::optional<Vec3> outer = skin.below(center + offset), lip = skin.below(center + offset * 0.65),
                              mouth = skin.below(center + offset * 0.47);
    // The lip grows with the radius up to a limit: a radius of 0.04 m raises it by 10 mm, and from
    // about 0.063 m on it stays at 14.4 mm.
    const double rise = std::min(0.19 * radius, 0.012) + 0.0024;
    Ray& ray = rays[i];
    ray.outward = normalized(offset);
    // Past a plate's border there may be nothing below the outer point; the soot then draws in to
    // the lip. The small lifts keep the scar from coinciding with the armour's own surface.
    ray.outer = outer ? *outer + normal * 0.0022 : lip.value_or(center);
    ray.lip = lip ? *lip + normal * rise : center;
    ray.mouth = mouth ? *mouth + normal * 0.0021 : center;
    ray.edge = skin.below(center + offset * 1.45).value_or(ray.outer) + normal * 0.002;
    ray.found = outer || lip;
  }

  const Palette colors = palette_of(mark);
  Batch& batch = batch_for(*scar.anchor, mark.penetrated);
  struct Corner {
    Vec3 at, facing;
    Color color;
  };
  const auto add = [&](const Corner& a, const Corner& b, const Corner& c) {
    add_triangle(batch.surface, a.at, b.at, c.at);
    for (const Corner& corner : {a, b, c}) {
      // `facing` tilts the shading normal: outward at the lip, towards the centre at the mouth, so
      // that light shows more relief than the triangles have.
      batch.surface.normals.push_back(normalized(normal + corner.facing));
      batch.surface.colors.push_back(corner.color);
    }
  };
  const Color gone = colors.soot.with_alpha(0), smudge = colors.soot.darkened(0.26),
              deep = colors.interior.darkened(0.15);
  for (int i = 0; i < SEGMENTS; ++i) {
    const Ray &here = rays[i], &next = rays[(i + 1) % SEGMENTS];
    // A segment needs armour under both of its rays. Leaving it out ends the scar at a plate's
    // border instead of letting it hang in the air.
    if (!here.found || !next.found) continue;
    const Color rim = colors.edge.darkened(0.19 + 0.22 * std::sin(8 * i + phase));
    const Corner edge{here.edge, {}, gone}, next_edge{next.edge, {}, gone};
    const Corner outer{here.outer, {}, colors.soot}, next_outer{next.outer, {}, smudge};
    const Corner lip{here.lip, 0.3 * here.outward, rim}, next_lip{next.lip, 0.3 * next.outward, rim};
    const Corner mouth{here.mouth, -0.8 * here.outward, colors.interior},
        next_mouth{next.mouth, -0.8 * next.outward, deep};
    add(edge, outer, next_edge);
    add(next_edge, outer, next_outer);
    add(outer, lip, next_outer);
    add(next_outer, lip, next_lip);
    add(lip, mouth, next_lip);
    add(next_lip, mouth, next_mouth);
    // An open hole gets no middle, so that the aperture in the paint stays visible. Dents, scrapes
    // and closed holes are filled.
    if (!hole) add(mouth, {center + normal * 0.002, {}, colors.core}, next_mouth);
  }
  ++batch.scars;
  batch.changed = true;
}

// ---- The shell's coat

ArmorWear::ShellFinish& ArmorWear::finish_of(int host) {
  // A host is tried once. If its skin is missing or has no livery finish, the entry stays with a
  // null paint, and callers take that as nothing to do.
  const auto [known, fresh] = finishes_.try_emplace(host);
  ShellFinish& finish = known->second;
  MeshNode* skin = armor_skin(body_, host);
  if (!fresh || !skin || !LiveryArt::is_finish(skin->material)) return finish;
  finish.paint = LiveryArt::scarred(skin->material);
  finish.apertures.resize(APERTURE_LIMIT);
  finish.normals.resize(APERTURE_LIMIT);
  finish.holes.resize(APERTURE_LIMIT);
  finish.spots.resize(BURN_SPOTS);
  skin->material = finish.paint;
  return finish;
}

void ArmorWear::pierce(const Scar& scar, double opening) {
  ShellFinish& finish = finish_of(scar.layer.host);
  if (!finish.paint) return;
  const std::size_t place = std::size_t(finish.next);
  // The 13th hole lands in place 0 again. The shell then loses the first aperture, so that hole's
  // scar is queued with its middle filled.
  if (Scar& oldest = finish.holes[place]; oldest.anchor) {  // whole paint would show in its crater
    oldest.closed = true;
    draw_later(oldest);
  }
  finish.holes[place] = scar;
  finish.apertures[place] = Vec4(scar.layer.local_point, opening * opening);
  finish.normals[place] = Vec4(scar.layer.local_normal, 0);
  finish.next = (finish.next + 1) % APERTURE_LIMIT;
  // The count stops at 12 while `next` keeps going round.
  finish.count = std::min(finish.count + 1, APERTURE_LIMIT);
  finish.paint->set("apertures", finish.apertures);
  finish.paint->set("face_normals", finish.normals);
  finish.paint->set("aperture_count", finish.count);
}

void ArmorWear::scorch_shell(int host, const Vec3& at, double intensity, double wreck) {
  ShellFinish& finish = finish_of(host);
  if (!finish.paint) return;
  // Set before the spots are looked at, so it takes effect even when the burn itself is too weak
  // to be kept.
  if (wreck > 0) finish.paint->set("wreck_finish", wreck);
  const Vec3 point = body_.outside(host).world().inverse() * at;
  // Spots are kept in the host's space and thus turn with it. A strength of 0 marks a free place.
  auto spot = std::ranges::find_if(
      finish.spots, [&](const Vec4& one) { return one.w > 0 && distance(Vec3(one), point) < ONE_SPOT; });
  if (spot != finish.spots.end())
    intensity = std::max(intensity, spot->w);
  else
    spot = std::ranges::min_element(finish.spots, {}, &Vec4::w);
  // A near fire moves its spot and keeps the greater strength. Otherwise the weakest spot is
  // replaced, unless it is stronger: with 0.8, 0.5 and 0.3 taken, a new 0.4 replaces the 0.3 and a
  // new 0.2 is dropped.
  if (intensity < spot->w) return;
  *spot = Vec4(point, intensity);
  finish.paint->set("burn_spots", finish.spots);
}

}  // namespace tess
