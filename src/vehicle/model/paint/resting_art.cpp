/*
 * Replaces many resting meshes below a frame by a few merged ones and gives pieces back once they
 * move or change. gather() collects the fit meshes and looks for bundles made from an equal list
 * of parts; without any it has a worker make them and returns false, so the caller must ask again.
 * Once they are there, it hangs them on the frame, hides the originals and records these and the
 * nodes above them. look() compares the records with the nodes, shows what has changed and lets
 * release() take its triangles out of the merged meshes.
 */
#include "vehicle/model/paint/resting_art.hpp"

#include <algorithm>
#include <cmath>
#include <deque>
#include <map>

#include "engine/render/instance.hpp"
#include "engine/system/workers.hpp"
#include "vehicle/model/paint/common_paint.hpp"
#include "vehicle/model/paint/pattern_place.hpp"

namespace tess {

namespace {

using Span = RestingArt::Span;
using Bundle = RestingArt::Bundle;
using Corners = std::vector<std::uint32_t>;

// It also marks a node as taken: part_of() refuses a transparent one, so a piece is not gathered
// twice, and look() tells by it whether somebody else has set the transparency since.
constexpr double UNSEEN = 1;  // transparency: what hangs on a piece is still seen

// A mesh that can be drawn with others. Vehicles of one design whose parts are equal look alike.
struct Part {
  bool casts = true;  // a shadow
  std::size_t corners = 0;
  Box bounds;
  Transform pose;  // in the frame's space
  std::vector<MaterialRef> paints;
  // This comparison decides whether vehicles share bundles. The mesh itself enters by its corner
  // count and bounds.
  bool operator==(const Part&) const = default;
};

struct KnownBundles {
  struct Entry {
    std::vector<Part> parts;
    std::vector<Bundle> bundles;
    Handle<Node> maker;  // gone, and no bundles: somebody else has to
  };
  std::deque<Entry> entries;

  Entry* find(const std::vector<Part>& parts) {
    const auto found = std::ranges::find(entries, parts, &Entry::parts);
    return found == entries.end() ? nullptr : &*found;
  }
};

// ---- What can be drawn together

struct Source {
  MeshNode* node;
  Part part;
};

std::optional<Part> part_of(const MeshNode& node) {
  if (!node.mesh || node.mesh->size() == 0 || node.overlay || node.transparency > 0) return {};
  if (node.layers != 1 || node.shadow == Casting::ONLY || node.range != VisibleRange()) return {};
  Part part{.bounds = node.mesh->bounds()};
  for (int i = 0; i < node.mesh->size(); ++i) {
    const MeshSurface& surface = node.mesh->surface(i);
    // One unfit surface rules out the whole mesh, since a gathered node is hidden as a whole.
    if (surface.kind != MeshSurface::Kind::TRIANGLES || !surface.blends.empty()) return {};
    part.paints.push_back(node.active_material(i));
    if (!CommonPaint::of(part.paints.back())) return {};
    part.corners += surface.corner_count();
  }
  // What is small or lies flat throws no shadow by itself. Only much of it is worth a call.
  constexpr std::size_t MUCH = 1500;
  // A part without shadow goes with the casting ones if it is small: at 1,400 corners it does, at
  // 1,500 it stays apart.
  part.casts = node.shadow == Casting::ON || part.corners < MUCH;
  return part;
}

void find(const Node3D& node, const Transform& pose, const std::set<const Node*>& apart,
          std::vector<Source>& found) {
  for (Node* child : node.children()) {
    auto* next = dynamic_cast<Node3D*>(child);
    // Leaves out the child with all below it. A mesh that merely cannot be merged is still
    // searched for children further down.
    if (!next || !next->visible() || !next->follows_parent() || apart.contains(next)) continue;
    const Transform stands = pose * next->pose();
    auto* mesh = dynamic_cast<MeshNode*>(next);
    std::optional<Part> part = mesh ? part_of(*mesh) : std::nullopt;
    if (part && !about_zero(glm::determinant(stands.basis))) {
      part->pose = stands;
      found.push_back({mesh, std::move(*part)});
    }
    find(*next, stands, apart, found);
  }
}

std::vector<Source> sources_on(const Node3D& frame, const std::set<const Node*>& apart) {
  std::vector<Source> found;
  find(frame, {}, apart, found);
  // Bundles are made per shadow setting, so a lone part in one of them would gain nothing from
  // merging.
  for (const bool casts : {false, true}) {
    const auto is = [&](const Source& one) { return one.part.casts == casts; };
    if (std::ranges::count_if(found, is) == 1) std::erase_if(found, is);  // it has no company
  }
  return found;
}

// ---- Making one mesh of many

// All surfaces of one paint.
class Merger {
 public:
  Span add(const MeshSurface& surface, const Transform& pose) {
    std::vector<MeshSurface::Reduced>& forms = pieces_.emplace_back();
    const auto first = std::uint32_t(all_.positions.size());
    const auto keep = [&](double error, Corners corners) {
      for (std::uint32_t& corner : corners) corner += first;
      // A mirrored pose turns the winding round; swapping two corners of each triangle turns it
      // back.
      if (pose.mirrors())
        for (std::size_t i = 0; i + 2 < corners.size(); i += 3) std::swap(corners[i], corners[i + 1]);
      forms.push_back({error, std::move(corners)});
    };
    Corners whole;
    for (std::size_t i = 0; i < surface.corner_count(); ++i) whole.push_back(surface.corner(i));
    keep(0, std::move(whole));
    const double longer = stretch(pose);
    for (const MeshSurface::Reduced& form : surface.reduced) keep(form.error * longer, form.indices);
    add_surface(all_, surface, pose);
    // From where it covers a pixel or two nobody sees it.
    const double gone = std::sqrt(area(forms[0].indices) / FEW_PIXELS);
    std::erase_if(forms, [&](const MeshSurface::Reduced& form) { return form.error > gone; });
    keep(gone, {});
    return {.first = first, .last = std::uint32_t(all_.positions.size())};
  }

  MeshSurface finish() {
    constexpr double FINEST = 0.0015, COARSEST = 4, STEP = 1.35;  // m of error
    constexpr double SAVING = 0.87;  // each has so many of the last one's triangles at most
    all_.indices = form(0);
    std::size_t least = all_.indices.size();
    for (double error = FINEST; error < COARSEST && least > 0; error *= STEP) {
      Corners corners = form(error);
      // A step that saves too little is passed over: after 3,000 corners the next form kept has
      // 2,610 at most. An empty form sets `least` to 0 and ends the loop.
      if (double(corners.size()) > SAVING * double(least)) continue;
      least = corners.size();
      all_.reduced.push_back({error, std::move(corners)});
    }
    return std::move(all_);
  }

 private:
  static constexpr double FEW_PIXELS = 8;  // both sides counted
  static constexpr double SMALL = 1.4;     // times as much as a hull may fittings be off

  double area(const Corners& corners) const {
    double sum = 0;
    for (std::size_t i = 0; i + 2 < corners.size(); i += 3) {
      const Vec3& at = all_.positions[corners[i]];
      sum += length(cross(all_.positions[corners[i + 1]] - at, all_.positions[corners[i + 2]] - at)) / 2;
    }
    return sum;
  }

  Corners form(double error) const {
    Corners all;
    // Takes for each piece the lightest form that the error allows, the later one when equal. At
    // 0.1 m a form that is off by 0.14 still passes, but an empty one needs 0.1 or less, so pieces
    // do not vanish early.
    for (const std::vector<MeshSurface::Reduced>& forms : pieces_) {
      const MeshSurface::Reduced* best = &forms[0];  // one that was modelled may be heavier than those before
      for (const MeshSurface::Reduced& form : forms)
        if (form.error <= (form.indices.empty() ? error : SMALL * error) &&
            form.indices.size() <= best->indices.size())
          best = &form;
      all.insert(all.end(), best->indices.begin(), best->indices.end());
    }
    return all;
  }

  MeshSurface all_;
  std::vector<std::vector<MeshSurface::Reduced>> pieces_;  // of each the coarser and coarser forms
};

// What a worker needs to know, and his answer.
struct Job {
  struct Item {
    MeshSurface surface;
    CommonPaint::Dress dress;
    Transform pose;
    int part = 0, into = 0;
  };
  struct Made {
    std::vector<MeshSurface> surfaces;
    std::vector<Span> spans;  // whose surfaces count through all bundles
  };
  std::vector<Item> items;
  std::size_t surfaces = 0;

  Made run() {
    constexpr double FLAT = 0.3;  // against its length: forms that were made for the cube don't suit it
    Made made;
    std::vector<Merger> mergers(surfaces);
    for (Item& item : items) {
      MeshSurface surface = CommonPaint::dressed(std::move(item.surface), item.dress);
      const Vec3 size = scale(item.pose);
      const bool flattened = std::min({size.x, size.y, size.z}) < FLAT * std::max({size.x, size.y, size.z});
      // A scale of (1, 0.2, 1) counts as flattened, and its forms are made anew for that size
      // unless the paint has a livery.
      if (surface.reduced.empty() || (flattened && !item.dress.livery)) make_reduced(surface, {.size = size});
      Span span = mergers[item.into].add(surface, item.pose);
      span.part = item.part;
      span.surface = item.into;
      made.spans.push_back(span);
    }
    for (Merger& merger : mergers) made.surfaces.push_back(merger.finish());
    return made;
  }
};

void start(Node& owner, const DesignContext& context, const std::vector<Source>& sources) {
  using Place = std::pair<bool, MaterialRef>;  // with a shadow, and the paint
  std::map<Place, int> known;
  std::vector<Place> places;
  const auto job = std::make_shared<Job>();
  std::vector<Part> parts;
  for (int number = 0; number < std::ssize(sources); ++number) {
    const auto& [node, part] = sources[number];
    parts.push_back(part);
    for (int i = 0; i < node->mesh->size(); ++i) {
      const MaterialRef& own = part.paints[i];
      // The first part with a new pair of shadow and paint opens a place, whose number is also
      // that of the merged surface in Job::Made.
      const auto [place, is_new] = known.try_emplace({part.casts, CommonPaint::of(own)}, int(places.size()));
      if (is_new) places.push_back(place->first);
      job->items.push_back(
          {node->mesh->surface(i), CommonPaint::dress_of(own), part.pose, number, place->second});
    }
  }
  job->surfaces = places.size();

  constexpr std::size_t MOST = 40;
  std::deque<KnownBundles::Entry>& entries = context.notes<KnownBundles>().entries;
  if (entries.size() >= MOST) entries.pop_front();
  // Entered before the work is done and without bundles. While its maker lives, a gather() that
  // finds it so returns false and starts nothing.
  entries.push_back({parts, {}, owner});
  const auto take = [parts, places, &context](Job::Made made) {
    // Looked up afresh, as the entry may have been pushed out while the worker ran.
    KnownBundles::Entry* entry = context.notes<KnownBundles>().find(parts);
    if (!entry) return;
    for (const bool casts : {false, true}) {
      Bundle bundle{.casts = casts, .mesh = Mesh::make()};
      for (int i = 0; i < std::ssize(places); ++i) {
        if (places[i].first != casts) continue;
        for (Span span : made.spans) {
          if (span.surface != i) continue;
          // Surfaces are numbered anew in each bundle, and size() is the coming number as long as
          // add() has not run: with places 0 and 2 in one bundle, 2 becomes 1.
          span.surface = bundle.mesh->size();
          bundle.spans.push_back(span);
        }
        bundle.mesh->add(std::move(made.surfaces[i]), places[i].second);
      }
      if (bundle.mesh->size() > 0) entry->bundles.push_back(std::move(bundle));
    }
  };
  Workers::start(
      &owner, [job] { return job->run(); }, take);
}

// Where the pattern of the largest painted part says that the frame stands.
std::optional<PatternPlace> place_of_frame(const std::vector<Source>& sources) {
  std::optional<PatternPlace> place;
  double largest = 0;
  for (const auto& [node, part] : sources) {
    const double size = length(transformed(part.bounds, part.pose).size());
    const std::optional<PatternPlace> own = size > largest ? PatternPlace::of(*node) : std::nullopt;
    if (!own) continue;
    largest = size;
    // Goes from the frame back to the part's own space and from there into the pattern's. This
    // needs an inverse, which is why find() leaves out poses without volume.
    place = {own->frame * part.pose.inverse(), own->height};
  }
  return place;
}

}  // namespace

bool RestingArt::gather(Node& owner, const DesignContext& context, Node3D& frame,
                        const std::set<const Node*>& apart) {
  const std::vector<Source> sources = sources_on(frame, apart);
  if (sources.empty()) return true;
  std::vector<Part> parts;
  for (const Source& source : sources) parts.push_back(source.part);
  const KnownBundles::Entry* known = context.notes<KnownBundles>().find(parts);
  if (!known || known->bundles.empty()) {
    if (!known || !known->maker) start(owner, context, sources);
    return false;
  }

  // Spans number the parts of this call from 0, while pieces_ grows over several calls. With 12
  // pieces there before, part 3 is piece 15.
  const int first = int(pieces_.size());
  const std::optional<PatternPlace> place = place_of_frame(sources);
  for (const Bundle& bundle : known->bundles) {
    MeshNode& drawn = frame.add<MeshNode>(NAME, bundle.mesh);
    drawn.shadow = bundle.casts ? Casting::ON : Casting::OFF;
    if (place) place->put(drawn);
    gathered_.push_back({drawn, bundle.spans, first});
  }
  std::map<const Node3D*, std::size_t> steps;
  for (const Source& source : sources) {
    MeshNode& node = *source.node;
    const int number = int(pieces_.size());
    pieces_.push_back({node, node.mesh, node.material, node.surface_materials});
    node.transparency = UNSEEN;
    // Records the piece and the nodes above it up to the frame, which is left out, so the frame
    // may move with its whole load. A step shared by several pieces is stored once and lists their
    // numbers.
    for (Node3D* step = &node; step != &frame; step = static_cast<Node3D*>(step->parent())) {
      const auto [known_step, is_new] = steps.try_emplace(step, steps_.size());
      if (is_new) steps_.push_back({*step, step->parent(), step->pose(), {}});
      steps_[known_step->second].pieces.push_back(number);
    }
  }
  return true;
}

// ---- What no longer rests

bool RestingArt::rests(const Step& step) {
  const Node3D* node = step.node.get();
  return node && node->parent() == step.parent && node->visible() && node->pose() == step.pose;
}

bool RestingArt::rests(const Piece& piece) {
  const MeshNode* node = piece.node.get();
  return node && node->mesh == piece.mesh && node->material == piece.material && !node->overlay &&
         node->surface_materials == piece.surface_materials && node->transparency == UNSEEN;
}

void RestingArt::look() {
  bool changed = false;
  const auto wake = [&](Piece& piece) {
    // A piece can hang on several steps; the exchange lets it wake once. A transparency that
    // somebody else has set meanwhile is kept.
    if (!std::exchange(piece.rests, false)) return;
    changed = true;
    if (piece.node && piece.node->transparency == UNSEEN) piece.node->transparency = 0;
  };
  std::erase_if(steps_, [&](const Step& step) {
    if (rests(step)) return false;
    for (const int number : step.pieces) wake(pieces_[number]);
    return true;
  });
  for (Piece& piece : pieces_)
    if (piece.rests && !rests(piece)) wake(piece);
  if (!changed) return;
  for (Gathered& all : gathered_) release(all);
}

// Takes the materials as they now are for the resting state, so that look() does not wake the
// pieces over them. It must run between the change and the next look(); the merged meshes keep
// their paints.
void RestingArt::accept() {
  for (Piece& piece : pieces_) {
    if (!piece.node) continue;
    piece.material = piece.node->material;
    piece.surface_materials = piece.node->surface_materials;
  }
}

// The triangles of what no longer rests go, the vertices stay.
void RestingArt::release(Gathered& all) const {
  const auto gone = [&](const Span& span) { return !pieces_[all.first + span.part].rests; };
  if (!all.drawn || std::ranges::none_of(all.spans, gone)) return;
  MeshNode& drawn = *all.drawn;
  // The mesh is shared with the known bundles and may be drawn on other vehicles, so the first
  // change is made on a copy.
  if (!std::exchange(all.own, true)) drawn.mesh = drawn.mesh->copy();
  for (int i = 0; i < drawn.mesh->size(); ++i) {
    const auto leaves = [&](const Span& span) { return span.surface == i && gone(span); };
    if (std::ranges::none_of(all.spans, leaves)) continue;
    MeshSurface left = drawn.mesh->surface(i);
    std::vector<bool> dropped(left.positions.size());
    for (const Span& span : all.spans)
      if (leaves(span)) std::fill(dropped.begin() + span.first, dropped.begin() + span.last, true);
    const auto thin = [&](Corners& corners) {
      std::size_t kept = 0;
      for (std::size_t k = 0; k + 2 < corners.size(); k += 3) {
        // The three corners of a triangle come from one piece, so testing the first is enough.
        // Writing does not overtake reading, so the list can be packed in place.
        if (dropped[corners[k]]) continue;
        for (std::size_t corner = 0; corner < 3; ++corner) corners[kept++] = corners[k + corner];
      }
      corners.resize(kept);
    };
    thin(left.indices);
    for (MeshSurface::Reduced& form : left.reduced) thin(form.indices);
    if (left.indices.empty()) left = {};  // no index would mean all vertices
    drawn.mesh->replace(i, std::move(left));
  }
  // Comes last, because leaves() needs these spans for the surfaces above; afterwards the dropped
  // pieces cause no further work here.
  std::erase_if(all.spans, gone);
}

}  // namespace tess
