#pragma once

#include <memory>

#include "engine/scene/node.hpp"

namespace tess {

class SceneView;
namespace drawing {
class KeptPicture;
}

// Below a camera that often rests: all that stands still is drawn once and kept, and what moves
// is drawn over it. Nobody tells what moves, and it ends by itself as soon as the camera, the
// lights or the air change. So it always shows what would be seen without it, but for shadows
// that wait.
//
//   camera.add<PictureKeeper>("Keeper", PictureKeeper::Shadows::WAIT);
class PictureKeeper : public Node {
 public:
  enum class Shadows {
    EXACT,  // while something moves that throws one, every picture is drawn whole
    WAIT    // what moves throws none until it rests
  };

  explicit PictureKeeper(Shadows shadows);
  ~PictureKeeper() override;
  static PictureKeeper* of(const SceneView& view);  // null: its camera has none

  // For whoever shows the view: when what it drew last is still to be seen, a picture that
  // would be the same is left out.
  bool still_seen = false, left_out = false;

  drawing::KeptPicture& picture() { return *picture_; }

 private:
  std::unique_ptr<drawing::KeptPicture> picture_;
};

}  // namespace tess
