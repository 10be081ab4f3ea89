#include <meshoptimizer.h>

#include <array>
#include <cmath>
#include <map>
#include <numeric>
#include <optional>
#include <span>

#include "engine/core/box_tree.hpp"
#include "engine/render/mesh_surface.hpp"

namespace tess {

namespace {

constexpr std::size_t FEWEST_TRIANGLES = 20;  // worth the effort
// How much the forms may be off, as shares of the surface's size: each so many times as much as the last.
constexpr double FIRST_ERROR = 0.0006, LAST_ERROR = 0.17, STEP = 1.5;
constexpr double SAVING = 0.8;       // each has so many of the last one's triangles at most
constexpr double SNAP = 1e-5;        // of the size: nearer points are one place
constexpr double LEAST_AREA = 0.72;  // of a part's, that must be left
// What has less area than so much of its length squared is thin: a rod if it is straight too, else a ring or
// a net. A rod keeps four sides, or it would twist into a chain; and a form that is off by half its thickness
// would cut it to pieces.
constexpr double THIN = 0.9, STRAIGHT = 0.65, LEAST_OF_RODS = 0.88, HALF = 0.5;
constexpr double WIRE = 0.01;  // of the whole surface's size: so thin that its sides can't be counted
constexpr double LEAST_OF_WIRES = 0.6;
// Of what tapers, as boughs do, a splinter is left. It takes over at this share of the distance at which
// others vanish, and is seen for so many times as far: trees would be poles.
constexpr double TAPERS = 3, BARE = 0.4, LOST = 3;
constexpr double ALIKE = 3;          // times the area of its neighbour in a heap
constexpr double CRATE = 1.3;        // times its length squared is a heap's area whose rods are boards
constexpr double FOLIAGE = 30;       // leaves at least
constexpr double TOUCHING = 0.05;    // of their size, between them
constexpr double IN_HEAP = 2;        // times as far as one alone is a part of a heap seen
constexpr double STUBBORN = 1.5;     // times as far as it may vanish flat pieces go that can't be reduced
constexpr double MANY_PIXELS = 12;   // less matters of parts that look shorter
constexpr double FEW_PIXELS = 8;     // that a part covers, both its sides counted, when it may vanish
constexpr double RELIEF = 0.03;      // of a part's size: black counts as so much deeper than white
constexpr double FLAT = 0.999;       // cosine between faces that lie in one plane
constexpr double SHARED = 0.85;      // … that may share a shade
constexpr double DARK = 0.3;         // … that is lit as if it faced elsewhere
constexpr double SAME_SPOT = 0.01;   // of a picture
constexpr double OTHER_PAINT = 0.3;  // between colours

using Corners = std::vector<std::uint32_t>;

// Numbers that belong together.
class Groups {
 public:
  explicit Groups(std::size_t count) : root_(count) { std::iota(root_.begin(), root_.end(), 0); }
  std::uint32_t of(std::uint32_t one) {
    while (root_[one] != one) one = root_[one] = root_[root_[one]];
    return one;
  }
  void join(std::uint32_t one, std::uint32_t other) { root_[of(one)] = of(other); }

 private:
  Corners root_;
};

// Where faces meet, several vertices stand at one place, each facing another way. The simplifier
// would not touch them, so it is shown places, and its triangles then choose among the vertices there.
class Reducer {
 public:
  Reducer(MeshSurface& surface, double size, bool may_add)
      : surface_(surface), size_(size), may_add_(may_add) {
    if (may_add && surface.indices.empty()) {
      surface.indices.resize(surface.positions.size());
      std::iota(surface.indices.begin(), surface.indices.end(), 0);
    }
    find_places();
    find_neighbours();
    find_parts();
    measure_parts();
    find_lines();
    find_boughs();
    find_heaps();
    shift_places();
  }

  // Parts of several pictures side by side stay as they are: fewer triangles would stretch one over the
  // others.
  void leave_patchwork() {
    if (surface_.uv.empty()) return;
    std::vector<Vec3> facing(surface_.positions.size());
    for (std::size_t i = 0; i < corners_.size(); i += 3)
      for (const int k : {0, 1, 2}) facing[surface_.corner(i + k)] = facing_of(&corners_[i]);
    const auto torn = [&](std::uint32_t a, std::uint32_t b) {
      return dot(facing[a], facing[b]) > FLAT && distance(surface_.uv[a], surface_.uv[b]) > SAME_SPOT;
    };
    std::vector<bool> patchwork(parts_.size());
    for (std::size_t place = 0; place < place_count(); ++place)
      for (const std::uint32_t one : at_place(place))
        for (const std::uint32_t other : at_place(place))
          if (torn(one, other)) patchwork[part_of_[place]] = true;

    Corners others;
    for (std::size_t i = 0; i < corners_.size(); ++i)
      patchwork[part_of_[corners_[i]]] ? kept_.push_back(surface_.corner(i)) : others.push_back(corners_[i]);
    corners_ = std::move(others);
    for (std::size_t i = 0; i < parts_.size(); ++i)
      if (patchwork[i]) parts_[i] = {};
  }

  // Answers by how much the result is off.
  double reduce(double most) {
    reach_ = most;
    Corners left(corners_.size());
    const double scale = meshopt_simplifyScale(&places_[0].x, places_.size(), sizeof places_[0]);
    float error = 0;
    left.resize(meshopt_simplify(left.data(), corners_.data(), corners_.size(), &places_[0].x, places_.size(),
                                 sizeof places_[0], 0, float(most / scale), 0, &error));
    std::vector<Corners> reduced(parts_.size());
    for (std::size_t i = 0; i < left.size(); i += 3) {
      Corners& of_part = reduced[part_of_[left[i]]];
      of_part.insert(of_part.end(), &left[i], &left[i] + 3);
    }
    double off = error * scale;
    for (std::size_t i = 0; i < parts_.size(); ++i) {
      Part& part = parts_[i];
      if (!part.leaves.empty()) {
        thin_out(part, most);
        off = std::max(off, part.unseen);
        continue;
      }
      if (most > STUBBORN * part.gone) reduced[i].clear();
      const double unseen = unseen_from(part, area(reduced[i]), most);
      if (unseen < most) part.vertices = vertices_of(reduced[i]), part.unseen = unseen;
      if (!part.splinter.empty() && most > BARE * part.gone) {
        const bool lost = most > LOST * part.gone;
        part.vertices = lost ? Corners() : part.splinter;
        part.unseen = (lost ? LOST : BARE) * part.gone;
      }
      off = std::max(off, part.unseen);
    }
    return off;
  }

  Corners indices() const {
    Corners indices = kept_;
    for (const Part& part : parts_) indices.insert(indices.end(), part.vertices.begin(), part.vertices.end());
    return indices;
  }

 private:
  struct Part {  // what hangs together
    Box box;
    std::size_t places = 0;
    double light = 0, area = 0;
    double straight = 0;  // from 0.33 for a ball, over 0.5 for a ring, to 1 for a line
    // From which error on nobody misses it: alone, and where it stands.
    double alone = 0, gone = 0;
    Corners vertices;             // as reduced so far
    double unseen = 0;            // from which error on nobody misses what it has lost
    std::vector<Corners> leaves;  // vertices, if it is foliage
    std::size_t first_leaf = 0;   // its number among all
    int grown = 1;                // times as large are those that are left
    Corners splinter;             // vertices of what is left of a bough from afar
  };

  static bool is_thin(const Part& part) {
    const Vec3 size = part.box.size();
    return part.area < THIN * dot(size, size);
  }
  static bool is_rod(const Part& part) { return is_thin(part) && part.straight > STRAIGHT; }

  // Of foliage a few leaves remain, that cover as much as all of them did.
  void thin_out(Part& part, double most) {
    constexpr double SEEN = 2.5;  // times as far as one alone
    constexpr int LARGEST = 4;
    const double gone = SEEN * std::sqrt(part.area / double(part.leaves.size()) / FEW_PIXELS);
    int grown = 1;
    while (grown <= LARGEST && most > gone * grown) grown *= 2;
    if (grown == part.grown) return;
    part.grown = grown;
    part.unseen = gone * grown / 2;
    part.vertices.clear();
    if (grown > LARGEST) return;
    for (std::size_t i = 0; i < part.leaves.size(); ++i) {
      if ((part.first_leaf + i) % std::size_t(grown * grown) != 0) continue;
      Box leaf;
      for (const std::uint32_t vertex : part.leaves[i]) leaf.add(surface_.positions[vertex]);
      for (const std::uint32_t vertex : part.leaves[i])
        part.vertices.push_back(
            copied(vertex, glm::clamp(lerp(leaf.center(), surface_.positions[vertex], double(grown)),
                                      space_.low, space_.high)));
    }
  }

  // One for each group of triangles that follow each other and share sides.
  std::vector<Corners> leaves_of(const Part& part) const {
    std::vector<Corners> leaves;
    const auto at = [&](std::size_t corner) { return surface_.positions[part.vertices[corner]]; };
    for (std::size_t i = 0; i < part.vertices.size(); i += 3) {
      int common = 0;
      for (std::size_t one = i; i > 0 && one < i + 3; ++one)
        for (std::size_t last = i - 3; last < i; ++last) common += at(one) == at(last);
      if (common < 2) leaves.emplace_back();
      leaves.back().insert(leaves.back().end(), &part.vertices[i], &part.vertices[i] + 3);
    }
    return leaves;
  }

  // When the form may be off by `most`.
  double unseen_from(const Part& part, double left, double most) const {
    const double length = tess::length(part.box.size()), thickness = part.area / (PI * length);
    const bool rod = is_rod(part), wire = is_thin(part) && thickness < WIRE * size_;
    double share = left / part.area / (wire ? LEAST_OF_WIRES : rod ? LEAST_OF_RODS : LEAST_AREA);
    if (rod && most > HALF * thickness) share = std::min(share, 1.0);
    if (share > 1) return 0;
    return share > 0 ? std::min(part.gone, part.gone / part.alone * length / share / MANY_PIXELS) : part.gone;
  }

  void find_places() {
    std::vector<glm::vec3> snapped;
    for (const Vec3& at : surface_.positions) snapped.emplace_back(glm::round(at / (SNAP * size_)) + 0.0);
    Corners place(snapped.size());
    const std::size_t count = meshopt_generateVertexRemap(place.data(), nullptr, snapped.size(),
                                                          snapped.data(), snapped.size(), sizeof snapped[0]);
    sort_vertices(place, count);
    whole_places_ = count;
    if (!surface_.colors.empty() && !surface_.normals.empty())
      if (const std::size_t torn = tear_places(place); torn > count) sort_vertices(place, torn);
    corners_.resize(surface_.corner_count() / 3 * 3);
    for (std::size_t i = 0; i < corners_.size(); ++i) corners_[i] = place[surface_.corner(i)];
  }

  void sort_vertices(const Corners& place, std::size_t count) {
    first_.assign(count + 1, 0);
    for (const std::uint32_t one : place) ++first_[one + 1];
    std::partial_sum(first_.begin(), first_.end(), first_.begin());
    vertices_.resize(place.size());
    Corners next(first_.begin(), first_.end() - 1);
    for (std::uint32_t i = 0; i < place.size(); ++i) vertices_[next[place[i]]++] = i;
  }

  // Where two paints meet in one face, as on striped cloth, each has a place of its own, or fewer triangles
  // would mix them. Answers how many places there are.
  std::size_t tear_places(Corners& place) const {
    std::size_t count = place_count();
    for (std::size_t whole = 0; whole < place_count(); ++whole) {
      const std::span<const std::uint32_t> here = at_place(whole);
      const auto paints = paints_meeting(here);
      if (!paints) continue;
      const auto& [one, other] = *paints;
      for (const std::uint32_t vertex : here)
        if (unlike(vertex, other) < unlike(vertex, one)) place[vertex] = std::uint32_t(count);
      ++count;
    }
    return count;
  }

  // Vertices of both.
  std::optional<std::pair<std::uint32_t, std::uint32_t>> paints_meeting(
      std::span<const std::uint32_t> here) const {
    for (const std::uint32_t one : here)
      for (const std::uint32_t other : here)
        if (one < other && dot(surface_.normals[one], surface_.normals[other]) > FLAT &&
            distance(paint(one), paint(other)) > OTHER_PAINT)
          return std::pair(one, other);
    return {};
  }

  Vec3 paint(std::uint32_t vertex) const {
    const Color& color = surface_.colors[vertex];
    return {color.r, color.g, color.b};
  }

  // The hue counts for more than how dark it is where the vertex lies.
  double unlike(std::uint32_t one, std::uint32_t other) const {
    constexpr double DARKNESS = 0.1;
    const auto hue = [&](std::uint32_t vertex) { return paint(vertex) / (length(paint(vertex)) + 1e-6); };
    return distance(hue(one), hue(other)) + DARKNESS * distance(paint(one), paint(other));
  }

  std::size_t place_count() const { return first_.size() - 1; }
  std::span<const std::uint32_t> at_place(std::size_t place) const {
    return {&vertices_[first_[place]], first_[place + 1] - first_[place]};
  }
  const Vec3& position(std::size_t place) const { return surface_.positions[at_place(place)[0]]; }

  void find_neighbours() {
    neighbours_.resize(place_count());
    for (Corners& of_place : neighbours_) of_place.reserve(6);
    for (std::size_t i = 0; i < corners_.size(); i += 3)
      for (int k = 0; k < 3; ++k) neighbours_[corners_[i + k]].push_back(corners_[i + (k + 1) % 3]);
  }

  void find_parts() {
    Groups groups(place_count());
    for (std::size_t i = 0; i < corners_.size(); i += 3)
      for (const int other : {1, 2}) groups.join(corners_[i + other], corners_[i]);
    Corners number(place_count(), ~0u);
    part_of_.resize(place_count());
    for (std::uint32_t place = 0; place < place_count(); ++place) {
      std::uint32_t& part = number[groups.of(place)];
      if (part == ~0u) part = std::uint32_t(parts_.size()), parts_.emplace_back();
      part_of_[place] = part;
    }
  }

  void measure_parts() {
    spread_.resize(surface_.positions.size());
    for (std::size_t place = 0; place < place_count(); ++place)
      parts_[part_of_[place]].box.add(position(place)), ++parts_[part_of_[place]].places;
    for (std::size_t i = 0; i < corners_.size(); i += 3) {
      Part& part = parts_[part_of_[corners_[i]]];
      const double covered = area(std::span(corners_).subspan(i, 3));
      part.area += covered;
      for (const int k : {0, 1, 2}) {
        spread_[surface_.corner(i + k)] += covered;
        part.light += light(corners_[i + k]);
        part.vertices.push_back(surface_.corner(i + k));
      }
    }
    for (Part& part : parts_) {
      part.light /= std::max(1.0, double(part.vertices.size()));
      part.alone = part.gone = std::sqrt(part.area / FEW_PIXELS);
    }
  }

  void find_lines() {
    std::vector<Basis> spread(parts_.size(), Basis(0.0));
    for (std::size_t place = 0; place < place_count(); ++place) {
      const Vec3 from = position(place) - parts_[part_of_[place]].box.center();
      spread[part_of_[place]] += glm::outerProduct(from, from);
    }
    for (std::size_t i = 0; i < parts_.size(); ++i) {
      const Basis& all = spread[i];
      const double sum = all[0][0] + all[1][1] + all[2][2];
      const double squares = dot(all[0], all[0]) + dot(all[1], all[1]) + dot(all[2], all[2]);
      if (sum > 0) parts_[i].straight = squares / (sum * sum);
    }
  }

  void find_boughs() {
    std::vector<Corners> places(parts_.size());
    for (std::uint32_t place = 0; place < place_count(); ++place)
      if (is_rod(parts_[part_of_[place]])) places[part_of_[place]].push_back(place);
    double sum = 0, count = 0;
    for (std::size_t i = 0; i < parts_.size(); ++i)
      if (places[i].size() > 3) parts_[i].splinter = splinter_of(places[i]);
    for (const Part& part : parts_)
      if (!part.splinter.empty()) sum += part.gone, ++count;
    for (Part& part : parts_)
      if (part.gone * count < sum) part.splinter.clear();  // a twig
  }

  // Both sides of the triangle between its foot and its tip, or none if both are as thick.
  Corners splinter_of(const Corners& places) const {
    constexpr double END = 0.12;  // of its length
    const auto farthest = [&](std::uint32_t from, double within) {
      std::uint32_t found = from;
      double most = 0;
      for (const std::uint32_t place : places)
        if (const double away = distance(position(place), position(from)); away > most && away < within)
          found = place, most = away;
      return found;
    };
    const auto between = [&](std::uint32_t a, std::uint32_t b) { return distance(position(a), position(b)); };
    std::uint32_t foot = farthest(places[0], INF), tip = farthest(foot, INF);
    const double reach = END * between(foot, tip);
    std::uint32_t beside = farthest(foot, reach);
    if (const std::uint32_t other = farthest(tip, reach); between(tip, other) > between(foot, beside))
      std::swap(foot, tip), beside = other;
    if (between(foot, beside) < TAPERS * between(tip, farthest(tip, reach))) return {};
    const std::uint32_t a = at_place(foot)[0], b = at_place(beside)[0], c = at_place(tip)[0];
    return {a, b, c, a, c, b};
  }

  // Sandbags are small, but a wall of them would be missed. Of trees the trunk is what counts.
  void find_heaps() {
    Corners all(parts_.size());
    std::iota(all.begin(), all.end(), 0);
    const auto reach = [&](std::uint32_t i) {
      const Box& box = parts_[i].box;
      return box.grown(TOUCHING * length(box.size()));
    };
    const BoxTree<std::uint32_t> tree(all, reach);
    Groups heaps(parts_.size());
    for (const std::uint32_t one : all)
      tree.each([&](const Box& box) { return box.touches(reach(one)); },
                [&](std::uint32_t other) {
                  const double larger = parts_[one].area / parts_[other].area;
                  if (larger >= 1 && larger < ALIKE && reach(other).touches(reach(one)))
                    heaps.join(one, other);
                });
    std::vector<double> area(parts_.size());
    std::vector<Box> space(parts_.size());
    for (const std::uint32_t i : all)
      area[heaps.of(i)] += parts_[i].area, space[heaps.of(i)].add(parts_[i].box);
    const auto is_crate = [&](std::uint32_t heap) {
      const Vec3 size = space[heap].size();
      return area[heap] > CRATE * dot(size, size);
    };
    std::size_t count = 0;  // of leaves
    for (const std::uint32_t i : all) {
      Part& part = parts_[i];
      // Bodies have more triangles than places.
      if (may_add_ && part.vertices.size() / 3 < part.places)
        if (std::vector<Corners> leaves = leaves_of(part);
            area[heaps.of(i)] * double(leaves.size()) > FOLIAGE * part.area) {
          part.first_leaf = count;
          count += leaves.size();
          part.leaves = std::move(leaves);
        }
      if (!is_thin(part) || is_crate(heaps.of(i)))
        part.gone = std::min(IN_HEAP * part.alone, std::sqrt(area[heaps.of(i)] / FEW_PIXELS));
    }
  }

  // Shades would vanish if they were not part of the form.
  void shift_places() {
    for (std::size_t place = 0; place < place_count(); ++place) {
      const Part& part = parts_[part_of_[place]];
      Vec3 facing(0.0);
      for (const std::uint32_t i : at_place(place))
        if (!surface_.normals.empty()) facing += surface_.normals[i];
      const double relief =
          RELIEF * std::max(length(part.box.size()), 0.5 * size_) * (light(place) - part.light);
      // A little apart, or the simplifier would join again what is torn.
      const double torn = place < whole_places_ ? 0 : 10 * SNAP * size_;
      places_.emplace_back(position(place) + normalized(facing) * relief + Vec3(torn));
    }
  }

  double light(std::size_t place) const {
    if (surface_.colors.empty()) return 1;
    double sum = 0;
    for (const std::uint32_t i : at_place(place)) sum += surface_.colors[i].g;
    return sum / double(at_place(place).size());
  }

  double area(std::span<const std::uint32_t> corners) const {
    double sum = 0;
    for (std::size_t i = 0; i < corners.size(); i += 3) {
      const Vec3& at = position(corners[i]);
      sum += length(cross(position(corners[i + 1]) - at, position(corners[i + 2]) - at)) / 2;
    }
    return sum;
  }

  Vec3 facing_of(const std::uint32_t* places) const {
    const Vec3& a = position(places[0]);
    return normalized(cross(position(places[2]) - a, position(places[1]) - a));
  }

  Corners vertices_of(const Corners& places) {
    Corners vertices;
    for (std::size_t i = 0; i < places.size(); i += 3)
      for (const std::uint32_t vertex : vertices_for(&places[i])) vertices.push_back(vertex);
    return vertices;
  }

  // The vertices that look as the triangle between these places does, and lie near each other in the picture.
  std::array<std::uint32_t, 3> vertices_for(const std::uint32_t* places) {
    constexpr double AWAY = 0.2;  // so much worse is the farthest
    std::array<std::uint32_t, 3> chosen{};
    for (int k = 0; k < 3; ++k) chosen[k] = at_place(places[k])[0];
    if (surface_.normals.empty()) return chosen;
    const Vec3 normal = facing_of(places);
    std::array<bool, 3> wrong{};
    for (int k = 0; k < 3; ++k) {
      double best = -INF;
      const auto consider = [&](std::uint32_t place, double away) {
        for (const std::uint32_t i : at_place(place)) {
          double fit = dot(surface_.normals[i], normal) - AWAY * away;
          if (!surface_.uv.empty() && k > 0) fit -= 0.02 * distance(surface_.uv[i], surface_.uv[chosen[0]]);
          if (fit > best) best = fit, chosen[k] = i;
        }
      };
      consider(places[k], 0);
      // Where a thin plate has lost its edges, its face may hang on the shaded side's places. Single
      // places may be off by more than the whole form is.
      const auto look_around = [&](double reach) {
        for (const std::uint32_t place : near(places[k], reach))
          consider(place, distance(position(place), position(places[k])) / reach);
      };
      if (best < SHARED) look_around(reach_);
      if (best < DARK) look_around(3 * reach_);
      wrong[k] = best < DARK;
    }
    if (may_add_ && area({places, 3}) > reach_ * reach_) {
      const bool thin = is_thin(parts_[part_of_[places[0]]]);
      for (int k = 0; k < 3; ++k) {
        const int lit = wrong[(k + 1) % 3] ? (k + 2) % 3 : (k + 1) % 3;
        const bool lend = wrong[k] && !wrong[lit];
        if (lend || thin)
          chosen[k] = brought(chosen[lend ? lit : k], places[k]);
        else if (!wrong[k])
          chosen[k] = lit_as_most(chosen[k], places[k], normal);
      }
    }
    return chosen;
  }

  // Where a face gets a corner that only others had, no vertex faces as it does: half a plate would turn
  // dark. And those of a thin barrel's other sides would twist it. So a vertex that suits gets a copy there.
  std::uint32_t brought(std::uint32_t vertex, std::uint32_t place) {
    constexpr double NEAR = 0.1;  // of the error
    if (distance(surface_.positions[vertex], position(place)) < NEAR * reach_) return vertex;
    const auto [known, is_new] =
        brought_.try_emplace({place, vertex}, std::uint32_t(surface_.positions.size()));
    if (!is_new) return known->second;
    return copied(vertex, position(place));
  }

  std::uint32_t copied(std::uint32_t vertex, const Vec3& to) {
    surface_.positions.push_back(Vec3(to));
    const auto add = [&](auto& channel) {
      if (!channel.empty()) channel.push_back(channel[vertex]);
    };
    add(surface_.normals), add(surface_.tangents), add(surface_.colors), add(surface_.uv), add(surface_.uv2);
    for (MeshSurface::Blend& blend : surface_.blends) add(blend.moves), add(blend.turns);
    return std::uint32_t(surface_.positions.size() - 1);
  }

  // A corner that the whole face now hangs on may have lain in the dark of a groove.
  std::uint32_t lit_as_most(std::uint32_t vertex, std::uint32_t place, const Vec3& normal) {
    constexpr double SEEN = 0.05;
    if (surface_.colors.empty() || distance(surface_.positions[vertex], position(place)) > 0) return vertex;
    std::uint32_t most = vertex;
    for (const std::uint32_t other : near(place, 2 * reach_))
      for (const std::uint32_t i : at_place(other))
        if (spread_[i] > spread_[most] && dot(surface_.normals[i], normal) > SHARED) most = i;
    const double darker = surface_.colors[most].g - surface_.colors[vertex].g;
    const double turned = 1 - dot(surface_.normals[most], surface_.normals[vertex]);
    return std::max(std::abs(darker), turned) > SEEN ? brought(most, place) : vertex;
  }

  // The places around one that a form may mistake for it.
  Corners near(std::uint32_t place, double reach) const {
    constexpr std::size_t MOST = 60;
    Corners found{place};
    for (std::size_t i = 0; i < found.size() && found.size() < MOST; ++i)
      for (const std::uint32_t next : neighbours_[found[i]])
        if (distance(position(next), position(place)) <= reach &&
            std::ranges::find(found, next) == found.end())
          found.push_back(next);
    return found;
  }

  MeshSurface& surface_;
  Box space_ = bounds(surface_);  // nothing may reach beyond it
  double size_, reach_ = 0;
  bool may_add_;                  // vertices
  Corners first_, vertices_;      // where each place's vertices begin, and they
  std::size_t whole_places_ = 0;  // those after them were torn off
  Corners corners_;               // places
  Corners kept_;                  // vertices of triangles that no form changes
  Corners part_of_;               // of each place
  std::vector<Part> parts_;
  std::vector<double> spread_;       // of each vertex: the area of its triangles
  std::vector<Corners> neighbours_;  // of each place, along edges
  std::vector<glm::vec3> places_;
  std::map<std::pair<std::uint32_t, std::uint32_t>, std::uint32_t> brought_;  // by place and example
};

void stretch(MeshSurface& surface, const Vec3& by) {
  for (Vec3& place : surface.positions) place *= by;
  for (Vec3& normal : surface.normals) normal = normalized(normal / by);
}

}  // namespace

void make_reduced(MeshSurface& surface, const Reducing& rules) {
  const double longest = std::max({rules.size.x, rules.size.y, rules.size.z});
  if (const Vec3 shape = rules.size / longest; shape != Vec3(1.0) && shape.x * shape.y * shape.z > 0) {
    stretch(surface, shape);
    make_reduced(surface, {.patchwork = rules.patchwork, .new_vertices = rules.new_vertices});
    return stretch(surface, Vec3(1.0) / shape);
  }
  surface.reduced.clear();
  if (surface.kind != MeshSurface::Kind::TRIANGLES || surface.corner_count() / 3 < FEWEST_TRIANGLES) return;
  const Vec3 extent = bounds(surface).size();
  const double size = std::max({extent.x, extent.y, extent.z});
  if (size <= 0) return;
  Reducer reducer(surface, size, rules.new_vertices && !surface.normals.empty());
  if (!rules.patchwork) reducer.leave_patchwork();
  std::size_t least = surface.corner_count();
  for (double most = FIRST_ERROR; most < LAST_ERROR; most *= STEP) {
    const double error = reducer.reduce(most * size);
    Corners indices = reducer.indices();
    if (double(indices.size()) > SAVING * double(least)) continue;
    least = indices.size();
    surface.reduced.push_back({error, std::move(indices)});
    if (least == 0) break;
  }
}

}  // namespace tess
