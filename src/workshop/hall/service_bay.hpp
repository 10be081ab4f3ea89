#pragma once

#include "engine/scene/node3d.hpp"

namespace tess {

// Equipment around a place where vehicles are serviced: drains, a gantry crane, a bench, a
// pallet with parts, and a lamp that shines on the vehicle. It needs no hall; the pad that the
// vehicle stands on is 0.12 m high.
class ServiceBay : public Node3D {
 private:
  void ready() override;
};

}  // namespace tess
