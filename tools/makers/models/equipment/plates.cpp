// Add-on plates, made of what the game measures them by: the outlines, sections and
// details of profiles.json. Each is built in its own size and brought to 1 × 1 × 1.

#include "engine/core/json.hpp"
#include "kit/model_file.hpp"
#include "models/models.hpp"
#include "models/paints.hpp"
#include "vehicle/outside/external.hpp"

namespace tess {

namespace {

// The vehicle's paint replaces these two.
const Finish PANEL{"Panel steel", 0.31, 0.66, 4, hex_color("787d62")};
// Shares its colour with PANEL but has its own name and texture values; the wires use it and the
// frame around them does not.
const Finish WOVEN{"Woven steel", 0.4, 0.66, 6, hex_color("787d62")};
const Finish SHEET{"Panel rubber", 0.04, 0.92, 4};
const Finish BARE{"Bare steel", 0.5, 0.55, 5};
const Paint STEEL{&PANEL, {1, 1, 1}, 0, {}, 0.04}, WIRE{&WOVEN, {1, 1, 1}, 0, {}, 0.04};
const Paint RUBBER{&SHEET, hex_color("383a36"), 0.4, hex_color("54554d"), 0.12};
const Paint WORN{&BARE, hex_color("86847a"), 0.5, hex_color("b3b1a6"), 0.15};
const Paint BOLT{&BARE, hex_color("6c6d62"), 0.5, hex_color("a9a89c")};

// Reads a list of [x, y] pairs; the callers treat them as shares of the plate's size, from −0.5 to
// 0.5.
Polygon outline_of(const Array& points) {
  Polygon outline;
  for (const Value& point : points) outline.emplace_back(point.array().real(0), point.array().real(1));
  return outline;
}

// Builds one plate into a form that the caller owns and must keep alive. Meant for one call of
// build(), which ends by scaling the form to unit size.
class Plate {
 public:
  Plate(Form& form, int kind, const Dict& record)
      : form_(form), record_(record), rubber_(External::PROFILES[kind].rubber) {
    // The profile gives the face in metres and the thickness in millimetres, so 8 mm becomes a z
    // of 0.008. The index must belong to the same plate as the record.
    const External::Profile& profile = External::PROFILES[kind];
    size_ = {profile.size, profile.mm * 0.001};
  }

  void build() {
    // Sections come first: a record that has them is built from them even if its profile is
    // rubber. The outline is read in the other two cases.
    if (record_.has("sections")) {
      add_sections();
    } else if (rubber_) {
      add_curtain();
    } else {
      form_.paint = STEEL;
      form_.slab(scaled(outline_of(record_.array("outline")), Vec2(size_)), size_.z, {}, 0.003);
      add_worn_hem();
    }
    for (const Value& value : record_.array("details")) add_detail(value.array());
    form_.shade(0.5, false);
    // Dividing by the size, component by component, undoes it, so a size of zero in any direction
    // is not allowed.
    form_.place(scaled(1.0 / size_));
  }

 private:
  // Sheets of rubber bend, so they are cut into rows.
  void strip(double x, double width, double low, double high, double back, double front) {
    // Nine rows need ten cross sections, hence the loop that includes ROWS.
    constexpr int ROWS = 9;
    const Polygon outline = outline_of(record_.array("outline"));
    std::vector<Polygon> rows;
    std::vector<double> heights;
    for (int i = 0; i <= ROWS; ++i) {
      const double y = lerp(low, high, double(i) / ROWS);
      double half = width / 2;  // no wider than the outline is here
      // Narrows this row in up to eight steps of 0.0063, about 0.05 in all, until its outer corner
      // lies in the outline. Testing |x| checks the right half for both sides, which suits an
      // outline that is symmetric. The height is held within ±0.499 so that the first and last
      // rows are not taken to be outside.
      for (int k = 0; k < 8 && !contains(outline, Vec2(std::abs(x) + half - 0.001, clamp(y, -0.499, 0.499)));
           ++k)
        half -= 0.0063;
      rows.push_back(scaled(rounded({2 * half * size_.x, (front - back) * size_.z}, 0.004, 1), {1, 1},
                            {x * size_.x, -(front + back) / 2 * size_.z}));
      heights.push_back(y * size_.y);
    }
    form_.add(loft(rows, heights));
  }

  void add_curtain() {
    form_.paint = RUBBER;
    strip(0, 1, -0.5, 0.5, -0.5, 0.5);
  }

  // Grass and stones keep the lower edge bare.
  void add_worn_hem() {
    // Finds how far the outline runs along its lower edge, so it needs points at y = −0.5. Both
    // limits start from 0, so the hem always takes in the middle.
    double left = 0, right = 0;
    for (const Vec2& p : outline_of(record_.array("outline"))) {
      if (p.y > -0.499) continue;
      left = std::min(left, p.x);
      right = std::max(right, p.x);
    }
    form_.paint = WORN;
    // Ends 5 mm short of either corner and is 2 % thicker than the plate, so it shows on both
    // faces.
    form_.box({(right - left) * size_.x - 0.01, 0.007, size_.z * 1.02},
              at({(left + right) / 2 * size_.x, 0.0034 - size_.y / 2, 0}), 0);
  }

  void add_detail(const Array& detail) {
    // Place and size are shares of the plate; entry 2 names the material.
    const Vec3 at_share = detail[1].vec3(), share = detail[3].vec3(), extent = share * size_;
    if (detail.text(2) == "rubber") {
      form_.paint = RUBBER;
      return strip(at_share.x, share.x, at_share.y - share.y / 2, at_share.y + share.y / 2,
                   at_share.z - share.z / 2, at_share.z + share.z / 2);
    }
    const Vec3 middle = at_share * size_;
    // What is under 45 mm both ways is made a bolt with six sides; one of 30 by 30 mm gets a
    // radius of 15 mm. Its profile has no rear face, and the turn makes the head look along +z.
    if (std::max(extent.x, extent.y) < 0.045) {
      form_.paint = BOLT;
      const double radius = std::min(extent.x, extent.y) / 2;
      return form_.add(lathe({{radius, -extent.z / 2},
                              {radius, extent.z * 0.3},
                              {radius * 0.8, extent.z / 2},
                              {0, extent.z / 2}},
                             6),
                       Transform{rotation(Angles{90, 0, 0}), middle});
    }
    form_.paint = STEEL;
    form_.box(extent, at(middle), 0.003);
  }

  // See-through panels: a frame first, then bars, or wires woven over and under each other.
  void add_sections() {
    const bool woven = record_.is("file", "mesh");
    // The first four sections are the frame, and get the larger bevel; from the fifth on they are
    // bars, or wires if woven.
    int number = 0;
    for (const Value& value : record_.array("sections")) {
      const Array section = value.array();
      const Polygon outline = outline_of(section.array(0));
      const double low = section.real(1) * size_.z, high = section.real(2) * size_.z;
      if (woven && number >= 4) {
        add_wire(outline, number, high - low);
      } else {
        form_.paint = STEEL;
        form_.slab(scaled(outline, Vec2(size_)), high - low, at({0, 0, (low + high) / 2}),
                   number < 4 ? 0.003 : 0.0015);
      }
      ++number;
    }
  }

  void add_wire(const Polygon& outline, int number, double depth) {
    // Takes corners 0 and 2 as opposite ones, so a wire's outline must be a rectangle listed in
    // order.
    const Vec2 low = outline[0] * Vec2(size_), high = outline[2] * Vec2(size_), middle = (low + high) * 0.5;
    const bool upright = high.y - low.y > high.x - low.x;
    constexpr int WAVES = 10;
    Path path;
    for (int i = 0; i <= WAVES; ++i) {
      // The wire swings to 0.14 of the depth on alternate sides. Adding the number shifts the next
      // wire by half a wave, and lying wires take the opposite sign to upright ones, so they pass
      // on the other side.
      const double t = double(i) / WAVES, sway = 0.14 * depth * ((i + number) % 2 ? 1 : -1);
      path.push_back(upright ? Vec3(middle.x, lerp(low.y, high.y, t), sway)
                             : Vec3(lerp(low.x, high.x, t), middle.y, -sway));
    }
    form_.paint = WIRE;
    form_.add(tube(path, std::vector<double>{0.0042}, {.sides = 4, .caps = false}));
  }

  Form& form_;
  const Dict record_;
  bool rubber_;
  Vec3 size_;
};

// The lower edge swings out, the upper one is held by its rail. In unit size.
std::function<Vec3(const Vec3&)> flexed(double way) {
  // Nothing moves above y = 0.4; from there the share of freedom grows to 1 at −0.5 and is
  // squared, which starts the bend softly. At the lower edge the shift is 1.3 to 1.7 thicknesses,
  // with a slight wave along x, and a rise of 0.02.
  return [way](const Vec3& p) {
    const double free = std::max(0.0, 0.4 - p.y) / 0.9;
    return p + Vec3(0, 0.02 * free * free, way * free * free * (1.5 + 0.2 * std::sin(7 * p.x)));
  };
}

}  // namespace

void make_plates() {
  const Array records =
      Json::load(Files::data(std::string(External::DIRECTORY) + "profiles.json")).content.array();
  // One index picks both the record and the profile, so profiles.json must list its plates in the
  // order of External::PROFILES.
  for (int kind = 0; kind <= 6; ++kind) {
    const Dict record = records.dict(std::size_t(kind));
    Form form;
    Plate(form, kind, record).build();
    // The file holds a pointer to the form, which therefore has to outlive save().
    ModelFile file{{{"Panel", &form}}};
    // The blend shapes work on unit coordinates, which is what build() leaves behind.
    if (External::PROFILES[kind].rubber)
      file.nodes[0].blends = {{"Outward flex", flexed(1)}, {"Inward flex", flexed(-1)}};
    file.save(std::string(External::DIRECTORY) + record.text("file") + ".glb");
  }
}

}  // namespace tess
