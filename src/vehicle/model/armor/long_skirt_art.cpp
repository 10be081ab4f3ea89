/*
 * Builds the hardware of a long skirt as one surface made of boxes, in the plate's own space.
 * fittings() sets up a Fitter from the plate's record, has it lay out either a covered skirt or a
 * single panel, and moves the finished surface out. The pattern named by the kind's recipe decides
 * which ribs, handles and steps are added.
 */
#include "vehicle/model/armor/long_skirt_art.hpp"

#include "shapes/geometry.hpp"

namespace tess::LongSkirtArt {

using namespace Long;

namespace {

class Fitter {
 public:
  // rail_ is computed from width_ and height_, so those two must stay declared before it. face_ is
  // half the thickness in metres: 0.01 for 20 mm.
  explicit Fitter(const Dict& plate)
      : pattern_(recipe(static_cast<int>(plate.dict("external").whole("kind"))).pattern),
        width_(plate.real("width")),
        height_(plate.real("height")),
        face_(plate.real("thickness") / 2000),
        rail_(plate.dict("skirt_panel").real("rail_x") * width_,
              (0.39 + plate.dict("skirt_panel").real("rail_y")) * height_) {}

  MeshSurface made;

  // One rail over the straight top, with a hanger for every rib. The sheet ends at `hem`.
  void cover(const std::array<Vec2, 6>& profile, int ribs, double hem) {
    constexpr double FOLD = 0.055;  // m that the rail keeps off the folds
    const double low = profile[2].x + FOLD, high = profile[3].x - FOLD;
    // Folds at -1 and 1.4 m give a rail of 2.29 m around 0.2 m. The minimum keeps a rail in place
    // where the folds are close together.
    const double length = std::max(0.12, high - low), middle = (low + high) / 2;
    const auto add_above_hem = [&](Vec3 size, Vec2 at, double depth) {
      // A piece 0.4 m high around 0, with the hem at -0.1 m, is cut to 0.3 m around 0.05 m. One
      // that lies wholly below the hem is left out.
      const double top = at.y + size.y / 2, bottom = std::max(hem, at.y - size.y / 2);
      if (top <= bottom) return;
      size.y = top - bottom;
      at.y = (top + bottom) / 2;
      add(size, at, depth);
    };
    add({length, 0.05, 0.026}, {middle + rail_.x, rail_.y}, 0.008);
    for (int i = 0; i < ribs; ++i) {
      // Hangers stand in the middle of equal shares: four ribs put them at 1/8, 3/8, 5/8 and 7/8
      // of the rail.
      const double at = lerp(low, high, (i + 0.5) / ribs);
      add({0.045, 0.058, 0.023}, {at + rail_.x, rail_.y}, 0.021);
      if (is("cassettes") || is("modern") || is("overlap"))
        add_above_hem({0.021, 0.46 * height_, 0.013}, {at - 0.39 * length / ribs, 0.025 * height_}, 0.007);
      if (is("handles")) add_above_hem({0.103, 0.032, 0.038}, {at, 0.2 * height_}, 0.016);
    }
    if (is("steps")) add_above_hem({length, 0.035, 0.022}, {middle, -0.22 * height_}, 0.007);
  }

  void panel(bool rubber, bool flip) {
    // Twice face_ leads from the outer face to the back one. The box is centred 14 mm behind that
    // and 34 mm deep, so it reaches 3 mm into the sheet.
    add({0.86 * width_, 0.044, 0.034}, rail_, -2 * face_ - 0.014);  // behind it
    for (const double side : {-0.29, 0.29}) {
      const double at = rail_.x + side * width_;
      add({0.085, 0.077, 0.026}, {at, rail_.y}, 0.01);
      add({0.031, 0.031, 0.016}, {at, rail_.y}, 0.027, 45);
      if (is("handles") && !rubber) add_handle(at);
    }
    if (rubber)
      clamp_rubber();
    else
      stiffen(flip);
  }

 private:
  bool is(std::string_view pattern) const { return pattern_ == pattern; }

  // Depths count from the outer face.
  void add(const Vec3& size, const Vec2& at, double depth, double roll = 0) {
    Geometry::add_box(made, size, pose_at(Vec3(at, face_ + depth), {0, 0, roll}));
  }

  void add_handle(double at) {
    add({0.072, 0.017, 0.032}, {at, 0.19 * height_}, 0.03);
    for (const double leg : {-0.031, 0.031}) add({0.015, 0.045, 0.031}, {at + leg, 0.17 * height_}, 0.016);
  }

  void clamp_rubber() {
    add({0.91 * width_, 0.055, 0.028}, {0, 0.38 * height_}, 0.011);
    for (const double rib : {-0.29, 0.0, 0.29})
      add({0.034, 0.69 * height_, 0.012}, {rib * width_, -0.04 * height_}, 0.004);
  }

  void stiffen(bool flip) {
    const double w = width_, h = height_;
    if (is("cassettes") || is("modern")) {
      const double length = (is("modern") ? 0.91 : 0.78) * w;
      add({length, 0.57 * h, 0.016}, {0, -0.04 * h}, 0.006);
      add({length, 0.024, 0.026}, {0, -0.32 * h}, 0.018);
    }
    if (is("modern")) {
      for (const double side : {-0.39, 0.39}) add({0.024, 0.51 * h, 0.026}, {side * w, -0.05 * h}, 0.017);
    } else if (is("steps")) {
      add({0.78 * w, 0.042, 0.029}, {0, -0.16 * h}, 0.012);
      add({0.71 * w, 0.027, 0.02}, {0, -0.33 * h}, 0.009);
    } else if (is("overlap")) {
      // The strip changes sides on a flipped panel, since these boxes are not mirrored afterwards.
      add({0.048, 0.68 * h, 0.023}, {(flip ? -0.38 : 0.38) * w, -0.03 * h}, 0.008);
      add({0.75 * w, 0.031, 0.019}, {0, -0.35 * h}, 0.008);
    }
  }

  std::string_view pattern_;
  double width_, height_, face_;  // m; the outer face's depth
  Vec2 rail_;                     // its middle
};

}  // namespace

MeshSurface fittings(const Dict& plate) {
  Fitter fitter(plate);
  if (plate.has("skirt_cover")) {
    const Dict cover = plate.dict("skirt_cover");
    // mid_depth is a share of the height, counted from the top: 0.8 of 1.2 m puts the hem at -0.36
    // m.
    const double hem = plate.real("height") * (0.5 - cover.real("mid_depth"));
    fitter.cover(cover_profile(plate), static_cast<int>(cover.whole("ribs")), hem);
  } else {
    fitter.panel(plate.dict("skirt_panel").flag("rubber"), plate.dict("external").flag("flip"));
  }
  return std::move(fitter.made);
}

}  // namespace tess::LongSkirtArt
