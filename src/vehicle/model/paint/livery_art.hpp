#pragma once

// Paints a finished vehicle in its livery, and puts back what was there.
//
//   LiveryArt::Coat coat(subject);                       // looks for all that can be painted
//   coat.apply(LiveryCatalog::config(design));
//   coat.apply({});                                      // every material as before

#include <string_view>
#include <vector>

#include "engine/core/value.hpp"
#include "engine/render/drawable.hpp"

namespace tess::LiveryArt {

// Steel takes the whole pattern; trim keeps its own brightness below it; wheels take the
// first colour; of aerials only the mount changes.
enum class Kind { STEEL, TRIM, WHEEL, AERIAL };

struct Subject {
  // Nodes in whose own space the pattern lies, so that it moves with them: turrets, the
  // slides of guns, hatch covers.
  struct Body {
    const Node3D* node = nullptr;
    int host = 0;
  };

  const Node3D& shell;  // all that is seen of the hull, and what hangs on it
  std::vector<Body> bodies;
  std::vector<const Node3D*> running_sides;
  std::vector<Drawable*> rims;  // of road wheels with tyres
  double height = 1;            // m, of the hull's origin above the ground: mud reaches so far up
};

// What becomes of steel without a livery: it stays as it was built, or its own colour is worn
// and dusty like a livery's.
enum class Bare { AS_BUILT, WORN };

// The mark of a node that keeps its own paint, with all below it.
inline constexpr std::string_view EXCLUDED = "livery_excluded";

class Coat {
 public:
  explicit Coat(const Subject& subject);
  // `id`, `wear` and `hosts`; an empty record is no livery.
  void apply(const Dict& configured, Bare bare = Bare::AS_BUILT) const;

  struct Target {
    Handle<Drawable> node;
    int surface = -1;  // −1: its material over all of them
    Kind kind = Kind::STEEL;
    int host = 0;
    MaterialRef original;  // null where there was none
    Color color;           // of what was seen
    bool round = false, batch = false;
    Transform frame;  // of the node in its body's space
    double height = 1, value = 1;
  };
  const std::vector<Target>& targets() const { return targets_; }

 private:
  std::vector<Target> targets_;
};

// The pictures that it paints with. `mask()` may be called by a worker.
std::vector<std::string> masks(const Dict& configured);
TextureRef mask(const std::string& name);

// Shared by all vehicles of the same look; copy one before changing it.
MaterialRef finish(std::string_view id, int wear, Kind kind = Kind::STEEL, bool round = false);
bool takes_livery(const MaterialRef& paint);  // as things are built, off the running gear
bool is_finish(const MaterialRef& paint);     // but for wheels'
void copy_settings(const Material& from, Material& to);
MaterialRef scorched(const MaterialRef& finish, double strength);
MaterialRef scarred(const MaterialRef& finish);  // a new one with holes and burns, see livery/scars.glsl
bool is_scarred(const MaterialRef& finish);

}  // namespace tess::LiveryArt
