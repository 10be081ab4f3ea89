#pragma once

#include <cstdint>

namespace tess {

// Smooth 2D noise (gradient noise) of about -1 to 1, the same for one seed on every machine.
class Noise {
 public:
  struct Shape {
    double frequency = 1;   // features a metre, or a pixel
    int octaves = 1;        // layers, each finer and weaker than the one before
    double gain = 0.5;      // strength of a layer against the one before
    double lacunarity = 2;  // its frequency against the one before
  };

  Noise(std::uint32_t seed, const Shape& shape);
  double at(double x, double y) const;

 private:
  std::uint32_t seed_;
  Shape shape_;
  double scale_;  // brings the sum of the layers back to -1 to 1
};

}  // namespace tess
