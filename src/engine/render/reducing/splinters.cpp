/*
 * Finds parts that taper and gives each a splinter of three triangles to stand for it from afar.
 * Splinter::find() lets Bough shape one for every rod with more than three places, then drops the
 * small ones in a second pass, since their mean is known only after the first. rest() later picks
 * by error between the splinter and nothing.
 */
#include "engine/render/reducing/splinters.hpp"

namespace tess::reducing {

namespace {

class Bough {
 public:
  Bough(const Places& places, std::span<const std::uint32_t> own) : places_(places), own_(own) {}

  // Three sides from its foot to its tip, or none if both are as thick.
  Triangles splinter() const {
    constexpr double END = 0.12;  // of its length
    constexpr double TAPERS = 5;  // times as thick is the foot
    // The place farthest from an arbitrary one lies at an end, and the farthest from there is
    // about the other end, without comparing all pairs.
    std::uint32_t foot = farthest(own_[0]), tip = farthest(foot);
    const double reach = END * between(foot, tip);
    std::uint32_t beside = farthest(foot, reach);
    if (const std::uint32_t other = farthest(tip, reach); between(tip, other) > between(foot, beside))
      std::swap(foot, tip), beside = other;
    // On a bough 10 m long, thickness is sought within 1.2 m of each end. With 0.5 m at the foot,
    // 0.1 m at the tip will do, but 0.2 m gives no splinter.
    if (between(foot, beside) < TAPERS * between(tip, farthest(tip, reach))) return {};
    const std::uint32_t third = farthest_aside(foot, beside, reach);
    // The first side must face away from the third corner. Swapping two corners turns all three
    // sides at once, as they share them.
    if (dot(places_.facing({foot, beside, tip}), places_.position(third) - places_.position(foot)) > 0)
      std::swap(foot, beside);
    return {{foot, beside, tip}, {beside, third, tip}, {third, foot, tip}};
  }

 private:
  double between(std::uint32_t a, std::uint32_t b) const {
    return distance(places_.position(a), places_.position(b));
  }
  // Gives back `from` itself if nothing else lies within reach, so a lone tip has a thickness of
  // 0.
  std::uint32_t farthest(std::uint32_t from, double within = INF) const {
    std::uint32_t found = from;
    double most = 0;
    for (const std::uint32_t place : own_)
      if (const double away = between(place, from); away > most && away < within) found = place, most = away;
    return found;
  }
  // From the line through both, among what lies around the first.
  std::uint32_t farthest_aside(std::uint32_t from, std::uint32_t to, double within) const {
    const Vec3 line = normalized(places_.position(to) - places_.position(from));
    std::uint32_t found = from;
    double most = 0;
    for (const std::uint32_t place : own_) {
      if (between(place, from) >= within) continue;
      const double aside = length(cross(places_.position(place) - places_.position(from), line));
      if (aside > most) found = place, most = aside;
    }
    return found;
  }

  const Places& places_;
  std::span<const std::uint32_t> own_;
};

}  // namespace

std::vector<Splinter> Splinter::find(const Places& places, const Parts& parts) {
  const Members own(parts.of_place, parts.all.size());
  std::vector<Splinter> found(parts.all.size());
  double sum = 0, count = 0;
  for (std::size_t i = 0; i < found.size(); ++i) {
    const Part& part = parts.all[i];
    if (own[i].size() <= 3 || !part.is_rod()) continue;
    found[i].triangles_ = Bough(places, own[i]).splinter();
    found[i].gone_ = part.gone;
    if (!found[i].triangles_.empty()) sum += part.alone, ++count;
  }
  // Compared as a product, so no division by zero if nothing tapers. If `alone` is 1, 2 and 6, the
  // mean is 3 and only the last keeps its splinter.
  for (std::size_t i = 0; i < found.size(); ++i)
    if (parts.all[i].alone * count < sum) found[i] = {};  // a twig
  return found;
}

// If the part is gone from 0.1 on, its splinter takes over above 0.04 and is left out above 0.3.
// Its triangles are still between places, so `choosing` carries the error for which they take
// vertices.
Rest Splinter::rest(double error) const {
  if (error > LOST * gone_) return {.unseen = LOST * gone_};
  return {triangles_, BARE * gone_, error};
}

}  // namespace tess::reducing
