/*
 * Finds a host's outer armour by its mark, looking only at direct children.
 */
#include "vehicle/model/common/art_marks.hpp"

namespace tess {

MeshNode* armor_skin(const VehicleBody& body, int host) {
  for (Node* part : body.outside(host).children())
    if (std::as_const(*part).marks().flag(ArtMarks::SKIN)) return dynamic_cast<MeshNode*>(part);
  return nullptr;
}

}  // namespace tess
