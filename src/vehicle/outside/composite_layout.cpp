// The solids of composite modules.

#include <algorithm>

#include "vehicle/design/record.hpp"
#include "vehicle/interior/armor_openings.hpp"
#include "vehicle/outside/composite.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/free.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/observation.hpp"
#include "vehicle/weapons/plate.hpp"

namespace tess::Composite {

namespace {

using Patch = std::vector<Vec3>;  // convex and flat, counter-clockwise seen from +z
using Patches = std::vector<Patch>;

// ---- What a module covers

// A host's armour that modules follow.
const ArmorPanels& armor_of(const DesignContext& context, int host, bool inside) {
  // Two caches, indexed by the `inside` flag and then keyed by host, so modules on the same side
  // of one host share a single set of panels.
  struct Notes {
    std::array<Remembered<ArmorPanels>, 2> hosts;
  };
  // Outside modules follow the host's opened armour. Inside ones follow panels made from its inner
  // solids and passed through `Observation::panels`. Either way `Armor::retained` has the last
  // word on which panels stay.
  return context.notes<Notes>().hosts[inside].get(host, [&] {
    const Dict structure = context.structure(host);
    if (!inside) return Armor::retained(structure, opened_armor(context, host)->panels);
    ArmorPanels cabin = Hull::panel_pieces(Hull::solids(context, host, ArmorSide::INNER));
    return Armor::retained(structure, Observation::panels(context, host, std::move(cabin)));
  });
}

// Follows one flat polygon of the armour under the footprint.
void add_fitted(Patches& patches, const Patch& armor, const Vec3& facing, const Polygon& footprint,
                double reach, double drift) {
  // Divides by `facing.z`, so callers must first reject armour that is edge-on or turned away, as
  // `fitted_patches` does with MIN_FACING.
  const double level = dot(facing, armor[0]) / facing.z;  // where its plane meets the module's axis
  // Armour whose plane crosses the axis too far from the module, in front or behind, belongs to
  // another part of the host.
  if (std::abs(level) > reach) return;
  Polygon shadow;
  for (const Vec3& point : armor) shadow.emplace_back(point.x, point.y);
  for (const Polygon& piece : intersect(footprint, shadow)) {
    Patch lifted;
    // Solves the armour's plane for z above each corner of the flat piece. With a facing of (0.6,
    // 0, 0.8) and a level of 0.1, a corner at x = 0.2 gets 0.1 - 0.12 / 0.8 = -0.05, plus the
    // drift.
    for (const Vec2& at : piece)
      lifted.emplace_back(at, level - (facing.x * at.x + facing.y * at.y) / facing.z + drift);
    // Restores the winding that `Patch` promises. `add_cell` relies on it to turn the faces of a
    // prism outward.
    if (area_vector(lifted).z < 0) std::ranges::reverse(lifted);
    for (Patch& fragment : Free::fragments(lifted)) patches.push_back(std::move(fragment));
  }
}

Patches fitted_patches(const ArmorPanels& panels, const Transform& to_module, const Polygon& footprint,
                       bool inside, double drift) {
  // Drops armour that leans more than about 78° from the module's axis or faces away. It also
  // bounds the slope terms in `add_fitted`, which divide by this cosine.
  constexpr double MIN_FACING = 0.21;  // cosine
  const double reach = inside ? 1.8 : 1.35;
  const Rect extent = Rect::of(footprint);
  Patches patches;
  Patch armor;
  for (const ArmorPanel& panel : panels) {
    const Vec3 facing = to_module.direction(panel.normal);
    if (facing.z < MIN_FACING) continue;
    // A panel is either a list of separate triangles or one polygon. The test for at least three
    // corners also keeps the loop from standing still on a panel without points, where the step
    // would be 0.
    const std::size_t corners = panel.triangles ? 3 : panel.points.size();
    for (std::size_t first = 0; corners >= 3 && first + corners <= panel.points.size(); first += corners) {
      armor.clear();
      Rect under;
      for (std::size_t i = first; i < first + corners; ++i) {
        armor.push_back(to_module * panel.points[i]);
        under.add(Vec2(armor.back()));
      }
      // A cheap test of bounding rectangles, made before the costly polygon intersection.
      if (under.touches(extent)) add_fitted(patches, armor, facing, footprint, reach, drift);
    }
  }
  return patches;
}

// A slab that keeps its own form: flat, or bent in strips.
Patches free_patches(const Polygon& footprint, double depth, double bend, double width) {
  // The strips share out 1.5 widths, from -0.75 to 0.75, so each is 0.1875 widths wide and an
  // outline that reaches somewhat past the nominal width is still covered.
  constexpr int STRIPS = 8;
  Patch flat;
  for (const Vec2& at : footprint) flat.emplace_back(at, 0);
  if (area_vector(flat).z < 0) std::ranges::reverse(flat);
  Patches patches;
  const auto add = [&](Patch piece) {
    for (Vec3& point : piece) {
      // `across` runs from -1 to 1 over the width, which makes a parabola that is highest in the
      // middle. With a width of 1 and a bend of 0.1, a point at x = 0.25 has `across` 0.5 and
      // rises 0.075.
      const double across = 2 * point.x / width;
      point.z = depth + bend * (1 - across * across);
    }
    // Splits once more after bending: a corner that lies between the two edges of a strip no
    // longer shares a plane with the others.
    for (Patch& fragment : Free::fragments(piece)) patches.push_back(std::move(fragment));
  };
  const bool bent = std::abs(bend) > 0.001;
  for (const Patch& fragment : Free::fragments(flat)) {
    if (!bent) {
      add(fragment);
      continue;
    }
    for (int i = 0; i < STRIPS; ++i) {
      const auto edge = [&](int strip) { return lerp(-0.75, 0.75, strip / double(STRIPS)) * width; };
      // Keeps what lies right of the strip's left edge, then what lies left of its right edge.
      // Strips that miss the fragment leave fewer than three points and are skipped.
      const Patch right = Free::clip(fragment, {-RIGHT, -edge(i)});
      if (right.size() >= 3) add(Free::clip(right, {RIGHT, edge(i + 1)}));
    }
  }
  return patches;
}

// ---- Cuts and reliefs

using Walls = std::array<Plane, 4>;  // of an upright shaft

// The planes bound x and y only, so the shaft is endless along z and cuts patches at any height. A
// centre at x = 0.1 with a half width of 0.05 spans x from 0.05 to 0.15.
Walls shaft(const Vec2& center, const Vec2& half) {
  return {{{-RIGHT, half.x - center.x},
           {RIGHT, half.x + center.x},
           {-UP, half.y - center.y},
           {UP, half.y + center.y}}};
}

// A stored rectangle [x, y, width, height, mm], scaled to the module.
struct Recess {
  Walls walls;
  double depth = 0;  // m

  // The stored x and y are the centre of the rectangle, not a corner. On a module of 1.0 × 0.5 m,
  // [0.25, 0, 0.2, 0.4, 30] becomes a centre of (0.25, 0), half sizes of (0.1, 0.1) and a depth of
  // 0.03 m.
  Recess(const Array& stored, const Vec2& size)
      : walls(shaft(Vec2(stored.real(0), stored.real(1)) * size,
                    Vec2(stored.real(2), stored.real(3)) * size / 2.0)),
        depth(stored.real(4) / 1000) {}
};

// One patch may come back as several strips, so each cut can raise the number of patches, and with
// it the number of prisms.
Patches without(const Patches& patches, const Walls& walls) {
  Patches rest;
  for (const Patch& patch : patches)
    for (Patch& strip : Free::difference(patch, walls).strips) rest.push_back(std::move(strip));
  return rest;
}

Patches within(const Patches& patches, const Walls& walls) {
  Patches inside;
  for (const Patch& patch : patches) {
    // Pieces that only graze the shaft can degenerate to a line or a point. They have no usable
    // normal and would give prisms without volume.
    Patch piece = Free::difference(patch, walls).inside;
    if (piece.size() >= 3 && Free::normal(piece) != Vec3(0.0)) inside.push_back(std::move(piece));
  }
  return inside;
}

struct Region {
  Patches patches;
  double rise = 0;  // m by which the laminate is thicker here
};

// Splits the footprint into the part outside the relief, with no rise, and the part inside it. The
// two do not overlap, so their volumes can be added. A negative depth makes the laminate thinner
// there.
std::vector<Region> regions_of(const Patches& patches, const Array& relief, const Vec2& size) {
  if (relief.real(4) == 0) return {{patches}};
  const Recess pocket(relief, size);
  std::vector<Region> regions{{without(patches, pocket.walls)},
                              {within(patches, pocket.walls), pocket.depth}};
  std::erase_if(regions, [](const Region& region) { return region.patches.empty(); });
  return regions;
}

// ---- Solids

struct Span {
  double from = 0, to = 0;  // m from the outward face
};

// Extrudes patches into prisms between two depths of the laminate. `regions` and `grooves` must be
// filled before `slice` is called; without regions it returns nothing.
class Laminator {
 public:
  Laminator(const Dict& part, const Dict& composite)
      : height_(part.real("height")),
        total_(part.real("thickness") / 1000),
        spacing_(composite.real("gap")),
        taper_(composite.whole("shape") == WEDGE ? composite.real("taper") : 0),
        inside_(composite.flag("inside")) {}

  std::vector<Region> regions;
  // Only cuts that end within the thickness. Those that pass right through are taken out of the
  // patches before the regions are made.
  std::vector<Recess> grooves;

  double total() const { return total_; }

  // What lies between two depths, less the grooves that reach so deep.
  std::optional<Run> slice(const Span& span, const Materials::Layer* layer = nullptr) const {
    Run run;
    // Without a layer the run is a casing: `add_cell` then stores no planes and `finished` leaves
    // its mass at 0.
    if (layer) run.layer = *layer;
    for (const Region& region : regions) {
      for (const Span& part : parts(span)) {
        const auto add = [&](const Patch& patch) {
          Cell cell;
          cell.reserve(2 * patch.size());
          // Depth is counted from the outward face, so the greater depth is the inner one. It must
          // come first, because `add_cell` takes the first half of the corners as the inner face.
          add_face(cell, patch, part.to, region.rise);
          add_face(cell, patch, part.from, region.rise);
          add_cell(run, std::move(cell));
        };
        if (grooves.empty())
          std::ranges::for_each(region.patches, add);
        else
          std::ranges::for_each(grooved(region.patches, (part.from + part.to) / 2), add);
      }
    }
    return finished(std::move(run));
  }

  // What holds a spaced module off the armour.
  std::optional<Run> brace(const Patches& feet) const {
    Run run;
    // The brace is weighed like any layer, while its flag keeps it out of the protection rating in
    // `sum_up`.
    run.layer = {.material = Materials::find("rolled"), .mm = spacing_ * 1000, .brace = true};
    for (const Patch& foot : feet) {
      // The feet lie on the armour, and their outer ends stand `spacing_` further out, where the
      // laminate starts but for the skin gap.
      Cell cell = foot;
      for (const Vec3& point : foot) cell.push_back(point + BACK * spacing_);
      add_cell(run, std::move(cell));
    }
    return finished(std::move(run));
  }

 private:
  using Cell = std::vector<Vec3>;  // a prism: its inner corners, then the outer ones

  // Splits a span at the bottoms of the grooves, so that each groove cuts a part entirely or not
  // at all. A layer from 0 to 0.04 m with a groove 0.03 m deep gives 0 to 0.03, which is cut, and
  // 0.03 to 0.04, which stays whole.
  std::vector<Span> parts(const Span& span) const {
    constexpr double THINNEST = 0.000001;  // m
    std::vector<double> ends{span.from, span.to};
    for (const Recess& groove : grooves)
      if (groove.depth > span.from && groove.depth < span.to) ends.push_back(groove.depth);
    std::ranges::sort(ends);
    std::vector<Span> parts;
    // Grooves of equal depth leave empty gaps between their ends, which are dropped here.
    for (std::size_t i = 1; i < ends.size(); ++i)
      if (ends[i] - ends[i - 1] > THINNEST) parts.push_back({ends[i - 1], ends[i]});
    return parts;
  }

  // Expects a depth inside one of the `parts`, such as its middle; exactly at a groove's bottom
  // the test would be ambiguous.
  Patches grooved(const Patches& patches, double depth) const {
    Patches rest = patches;
    for (const Recess& groove : grooves)
      if (groove.depth > depth) rest = without(rest, groove.walls);
    return rest;
  }

  void add_face(Cell& cell, const Patch& patch, double depth, double rise) const {
    constexpr double THINNEST = 0.004, THICKEST = 0.15;  // m, of a relief
    for (Vec3 point : patch) {
      // `taper_` is a share of the thickness and 0 for shapes other than a wedge. The full
      // thickness is at the top edge and 1 - `taper_` of it at the bottom: with 0.6 and 100 mm
      // that is 100 mm at the top, 70 mm halfway and 40 mm below.
      double profile = 1 - taper_ * clamp(0.5 - point.y / height_, 0, 1);
      // The rise is added to the local thickness, limited, and turned back into a factor, so all
      // layers stretch alike. A total of 50 mm with a rise of 10 mm gives 1.2, and a 10 mm layer
      // becomes 12 mm.
      if (rise != 0) profile = clamp(total_ * profile + rise, THINNEST, THICKEST) / total_;
      // Inside modules grow from the patch toward -z. Outside ones have their deepest layer next
      // to the armour, past the spacing, and their outward face farthest away. SKIN_GAP separates
      // both from the surface.
      point.z += inside_ ? -depth * profile - SKIN_GAP : (total_ - depth) * profile + spacing_ + SKIN_GAP;
      cell.push_back(point);
    }
  }

  // The cell must hold as many inner corners as outer ones, in the same order, and be convex,
  // since its ends are cut into a fan from corner 0. Five corners give three triangular prisms
  // with 15 planes, and 16 triangles in `faces`.
  static void add_cell(Run& run, Cell cell) {
    const std::size_t count = cell.size() / 2;
    const std::span inner = std::span(cell).first(count), outer = std::span(cell).last(count);
    for (std::size_t i = 1; i + 1 < count; ++i) {
      const Vec3 &a = inner[0], &b = inner[i], &c = inner[i + 1];
      const Vec3 &d = outer[0], &e = outer[i], &f = outer[i + 1];
      // The inner triangle is listed in reverse so that it faces away from the outer one. The
      // volume in `finished` needs a closed surface with one consistent winding.
      run.faces.insert(run.faces.end(), {d, e, f, a, c, b});
      if (!run.layer) continue;
      run.cells.insert(run.cells.end(),
                       {Plane::through(d, e, f), Plane::through(a, c, b), Plane::through(a, b, d),
                        Plane::through(b, c, e), Plane::through(c, a, f)});
    }
    for (std::size_t j = 0; j < count; ++j) {
      const std::size_t k = (j + 1) % count;
      // Sides are made along the real edges only. The cuts within the fan get planes in `cells`
      // but no faces, which keeps the surface closed.
      run.faces.insert(run.faces.end(), {inner[j], inner[k], outer[k], inner[j], outer[k], outer[j]});
    }
    run.bounds.add(Box::of(cell));
    run.convexes.push_back(std::move(cell));
  }

  static std::optional<Run> finished(Run run) {
    constexpr double NOTHING = 0.0000001;  // m³
    if (run.convexes.empty()) return {};
    const Moments moments = tess::moments(run.faces);
    run.volume = std::abs(moments.volume);
    // The centre of a nearly empty solid would come from a division by almost zero, so the middle
    // of its bounds stands in.
    run.center = run.volume > NOTHING ? moments.center() : run.bounds.center();
    if (run.layer) run.mass = run.volume * run.layer->material->density;
    return run;
  }

  double height_, total_, spacing_, taper_;  // m
  bool inside_;
};

// Where the supports of a spaced module stand on the armour.
Patches feet(const Patches& patches, const Polygon& footprint, int fixing) {
  constexpr int RAILS = 1, POSTS = 2;
  const Rect extent = Rect::of(footprint);
  const Vec2 size = extent.size();
  // Pads shrink with small modules. On a footprint of 0.5 × 0.4 m they measure 0.05 × 0.076 m, and
  // as rails 0.05 × 0.22 m.
  Vec2 pad{std::min(0.068, 0.1 * size.x), std::min(0.088, 0.19 * size.y)};
  // Shares of the footprint's bounding rectangle. A fixing other than rails or posts keeps this
  // single foot in the middle.
  std::vector<Vec2> places{{0.5, 0.5}};
  if (fixing == RAILS) {
    places = {{0.22, 0.5}, {0.78, 0.5}};
    pad.y = 0.55 * size.y;
  } else if (fixing == POSTS) {
    places = {{0.24, 0.24}, {0.76, 0.24}, {0.24, 0.76}, {0.76, 0.76}};
  }
  Patches feet;
  // A foot is clipped from the patches, so it takes on the slope of the armour, falls into several
  // pieces across a seam, and vanishes where a cut has removed the patch.
  for (const Vec2& place : places)
    for (Patch& foot : within(patches, shaft(extent.low + size * place, pad / 2.0)))
      feet.push_back(std::move(foot));
  return feet;
}

// ---- One module

// The layers, and a casing round every run of them that no air parts.
void stack_layers(Layout& layout, const Laminator& laminator, const Dict& scheme) {
  const std::vector<Materials::Layer> stack = Materials::stack(scheme);
  layout.solids.reserve(stack.size() + 1);  // and the brace
  std::vector<Span> runs;
  double cursor = 0;
  for (const Materials::Layer& layer : stack) {
    const Span span{cursor, cursor + layer.mm / 1000};
    cursor = span.to;
    // Air yields no solid, but the cursor has already moved past it, so the layers behind keep
    // their true depth.
    if (!layer.material || layer.material->density == 0) continue;
    if (std::optional<Run> solid = laminator.slice(span, &layer)) layout.solids.push_back(std::move(*solid));
    // Comparing exactly is sound here, as `from` is a copy of the previous `to` unless air lies
    // between. Layers of 10 mm steel, 20 mm air and twice 5 mm steel give three solids but two
    // casings, 0 to 0.01 and 0.03 to 0.04.
    if (!runs.empty() && runs.back().to == span.from)
      runs.back().to = span.to;
    else
      runs.push_back(span);
  }
  layout.covers.reserve(runs.size() + 1);
  for (const Span& run : runs)
    if (std::optional<Run> cover = laminator.slice(run)) layout.covers.push_back(std::move(*cover));
}

void sum_up(Layout& layout) {
  for (const Run& cover : layout.covers) layout.bounds.add(cover.bounds);
  for (const Run& solid : layout.solids) {
    layout.mass += solid.mass;
    layout.volume += solid.volume;
    layout.center += solid.center * solid.mass;
    // Reads the layer unchecked, so every entry of `solids` must have one; both `stack_layers` and
    // `brace` see to that.
    if (!solid.layer->brace) layout.rating += solid.layer->material->rating * solid.layer->mm;
  }
  // The sum is weighted by mass until this division. The lower limit avoids dividing by zero.
  layout.center /= std::max(layout.mass, 0.001);
}

Patches covered_patches(const DesignContext& context, const Dict& part, const MountFrame& frame,
                        const Transform& to_module, const Polygon& footprint) {
  const Dict composite = part.dict("composite"), mount = part.dict("mount");
  const bool inside = composite.flag("inside");
  const double gap = mount.real("gap");
  if (composite.flag("fit")) {
    const ArmorPanels& armor = armor_of(context, frame.host, inside);
    // Panels are in the host's space, so they go through the host's pose into vehicle space and
    // from there into the module's.
    return fitted_patches(armor, to_module * frame.host_pose, footprint, inside, gap);
  }
  // Height of the mounting point in module space. Inside modules start on the far side of the
  // plate, so 50 mm of armour puts them 0.05 m lower.
  const double surface = (to_module * frame.to_vehicle(Plate::mounted_at(mount, frame.rect))).z -
                         (inside ? frame.armor_mm / 1000 : 0);
  const double bend = can_bend(int(composite.whole("shape"))) ? composite.real("bend") : 0;
  return free_patches(footprint, surface + gap, bend, part.real("width"));
}

// Plates that all modules together may follow. A casting has some forty under a module.
constexpr std::size_t MOST_PATCHES = 4000;

// `room`: for so many; nothing is left once a module found too little.
Shared<Layout> build(const DesignContext& context, const Dict& part, std::size_t& room) {
  const Shared<MountFrames> frames = Plate::frames(context, true);
  const Dict composite = part.dict("composite"), mount = part.dict("mount");
  const MountFrame* frame = mount.empty() ? nullptr : Plate::frame_for(*frames, mount);
  if (!frame || !frame->present) return nullptr;

  auto layout = std::make_shared<Layout>();
  layout->pose = Plate::pose(part, {frame, 1});
  const Vec2 size{part.real("width"), part.real("height")};
  Polygon footprint = outline(part);
  for (Vec2& point : footprint) point *= size;

  Patches patches = covered_patches(context, part, *frame, layout->pose.rigid_inverse(), footprint);
  Laminator laminator(part, composite);
  for (const Value& cut : composite.array("cuts")) {
    const Recess recess(cut.array(), size);
    // A cut with no depth, or one at least as deep as the module, becomes a hole in the patches
    // themselves. This has to happen before the regions copy the patches.
    if (recess.depth > 0 && recess.depth < laminator.total())
      laminator.grooves.push_back(recess);
    else
      patches = without(patches, recess.walls);
  }
  if (patches.empty()) return nullptr;
  // Setting the room to zero makes `collect` skip all later modules too, instead of fitting in
  // whichever happen to be small enough.
  if (patches.size() > room) {
    room = 0;
    return nullptr;
  }
  room -= patches.size();
  laminator.regions = regions_of(patches, composite.array("relief"), size);

  stack_layers(*layout, laminator, composite.dict("scheme"));
  // A scheme that consists of air alone has no casing and counts as no geometry.
  if (layout->covers.empty()) return nullptr;
  if (composite.flag("inside")) {
    // Takes the full thickness in one slice, air layers included, because nothing else can use the
    // space between the plates.
    if (const std::optional<Run> whole = laminator.slice({0, laminator.total()}))
      layout->reserved = whole->volume;
  } else if (stands_off(part)) {
    if (std::optional<Run> brace =
            laminator.brace(feet(patches, footprint, int(composite.whole("fixing"))))) {
      // Copied first and moved second: the brace is both drawn as a cover and weighed as a solid.
      // It must be in place before `sum_up` runs.
      layout->covers.push_back(*brace);
      layout->solids.push_back(std::move(*brace));
    }
  }
  sum_up(*layout);
  layout->patches = std::move(patches);
  return layout;
}

}  // namespace

Shared<Laminate> collect(const DesignContext& context) {
  struct Notes : Once<Shared<Laminate>> {};
  return context.notes<Notes>().get([&] {
    auto laminate = std::make_shared<Laminate>();
    std::size_t room = MOST_PATCHES;
    // Modules take their share of the room in the order of the records. Those that come too late
    // are still entered, as null, so a lookup by id finds them.
    for (const Dict& part : records(context.design, "armor"))
      if (part.has("composite")) (*laminate)[id_of(part)] = room > 0 ? build(context, part, room) : nullptr;
    laminate->too_fine = room == 0;
    return laminate;
  });
}

Shared<Layout> layout(const DesignContext& context, const Dict& part) {
  std::size_t room = MOST_PATCHES;
  // An owned part must have a `composite` record, since `at` throws for an id that `collect` did
  // not enter. Any other part is built afresh at each call, with the whole room to itself.
  return context.owns("armor", part) ? collect(context)->at(id_of(part)) : build(context, part, room);
}

std::vector<Box> boxes(const Layout& layout, const Transform& pose) {
  std::vector<Box> boxes;
  for (const Run& cover : layout.covers) {
    for (const std::vector<Vec3>& cell : cover.convexes) {
      Box& box = boxes.emplace_back();
      // Turns the corners rather than a finished box, which keeps the result tight under a rotated
      // pose.
      for (const Vec3& point : cell) box.add(pose * point);
    }
  }
  return boxes;
}

double inertia(const Layout& layout, const Transform& pose) {
  double sum = 0;
  for (const Run& solid : layout.solids) {
    // Treats each solid as a box of even density and shifts it to the axis x = z = 0. For 120 kg
    // at x = 1.5 with a size of 1.0 × 0.2 m that is 120 × (2.25 + 1.04 / 12), about 280 kg·m².
    const Vec3 center = pose * solid.center, size = transformed(solid.bounds, pose).size();
    sum +=
        solid.mass * (center.x * center.x + center.z * center.z + (size.x * size.x + size.z * size.z) / 12);
  }
  return sum;
}

}  // namespace tess::Composite
