// Hatches and commander's cupolas. Each part is modelled in the fitting's usual size and
// then brought to 1 m across and along; heights stay. The game replaces "Fitting enamel"
// by the vehicle's paint and "Phosphated steel" by its dark steel.

#include "kit/model_file.hpp"
#include "models/models.hpp"
#include "models/paints.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/weapons/hatch_parts.hpp"

namespace tess {

namespace {

// Builds a GLB model for each entry of Hatch::MODELS, a flat hatch where the height is zero and a
// cupola otherwise. make_roof_fittings makes one Fitting per entry and calls save, which hands a
// build method for each part to add. That method draws in metres into a fresh Form; add then
// shades it, scales it and keeps it beside its node name. Outlines, covers and windows are asked
// from Hatch, so the shapes follow its definitions. The current form.paint stays in force until it
// is set again, so the order of drawing calls matters.
const Finish ENAMEL{"Fitting enamel", 0.3, 0.61, 4, hex_color("777d63")};
const Finish PHOSPHATE{"Phosphated steel", 0.42, 0.62, 4};
const Finish COATED{"Vision glass", 0.55, 0.14, 1};
const Paint PAINT{&ENAMEL, {1, 1, 1}, 0, {}, 0};
const Paint DARK{&PHOSPHATE, hex_color("3c4440"), 0.3, hex_color("6d726a")};
const Paint GLASS{&COATED, hex_color("3d6068"), 0, {}, 0};

// Both are heights of upper faces above y = 0. The hardware is placed relative to COVER, so
// raising a cover means changing the constant and not the single parts.
constexpr double FRAME = 0.05, COVER = 0.05;  // m, as high as the game expects them

class Fitting {
 public:
  // "lid" and "optic" are set before save asks Hatch for covers and windows with this record. The
  // model is held by reference, so it has to outlive the Fitting.
  explicit Fitting(const Hatch::Model& model)
      : model_(model),
        style_(model.style),
        record_(Hatch::defaults(model.style)),
        size_(model.width, model.length) {
    record_.set("lid", true);
    record_.set("optic", 1.0);
  }

  void save() {
    const bool cupola = model_.height > 0, split = style_ == "hatch_split";
    add("Frame", [&](Form& form) { frame(form); });
    if (cupola) add("Body", [&](Form& form) { body(form); });
    for (const Hatch::Cover& one : Hatch::covers(record_)) {
      // Number 0 becomes A and any other number B, so the names stay distinct for two covers at
      // most.
      const std::string letter = one.number == 0 ? "A" : "B";
      add("Cover" + letter, [&](Form& form) { cover(form, one.side); });
      add("Hardware" + letter, [&](Form& form) { hardware(form, one.side, split); });
    }
    if (style_ == "cupola_open") {
      add("ShieldA", [&](Form& form) { shield(form, -1); });
      add("ShieldB", [&](Form& form) { shield(form, 1); });
    }
    ModelFile file;
    // The nodes point into forms_, so this loop has to come after the last add: a later push_back
    // could move the forms and leave the pointers dangling.
    for (std::size_t i = 0; i < forms_.size(); ++i) file.nodes.push_back({names_[i], &forms_[i]});
    file.save("assets/roof_fittings/" + std::string(style_) + ".glb");
  }

 private:
  void add(const std::string& name, const std::function<void(Form&)>& build) {
    Form form;
    build(form);
    // The second argument depends on the node's name, so renaming a shield in save would also
    // change how it is shaded.
    form.shade(0.7, name != "ShieldA" && name != "ShieldB");
    // Width and length are divided out while y is kept. On a fitting 0.8 m wide a point at x = 0.4
    // lands at 0.5. Shading comes first and so still sees the part in metres.
    form.place(scaled({1 / size_.x, 1, 1 / size_.y}));
    names_.push_back(name);
    forms_.push_back(std::move(form));
  }

  Polygon rim(double share) const { return Hatch::outline(style_, size_.x, size_.y, share); }

  // A wall around the fitting. `outer` and `inner` are shares of its size, at the foot and at the top.
  void wall(Form& form, double low, double high, const Vec2& outer, const Vec2& inner) const {
    // Four rings go once around the wall's section: outer foot, outer top, inner top, inner foot.
    // That is why the inner shares are listed top first.
    const std::array heights{low, high, high, low}, shares{outer.x, outer.y, inner.y, inner.x};
    Shell shell;
    // The count at full size is used to index all four rings, so Hatch::outline has to return
    // equally many points for each share.
    const int sides = int(rim(1).size());
    for (int ring = 0; ring < 4; ++ring)
      for (const Vec2& p : rim(shares[ring])) shell.add({p.x, heights[ring], p.y});
    for (int ring = 0; ring < 4; ++ring) {
      // The modulo joins the last ring to the first, which closes the underside. With 20 sides,
      // ring 3 starts at point 60 and connects to point 0.
      const int here = ring * sides, there = (ring + 1) % 4 * sides;
      for (int i = 0; i < sides; ++i) {
        const int next = (i + 1) % sides;
        shell.face(here + i, here + next, there + next, there + i);
      }
    }
    form.add(shell.outward());
  }

  // Spaces the bolts evenly by distance walked along the outline, not by corner, so long and short
  // sides get their fair part. `y` is the surface they sit on and `count` must be above zero.
  void bolts(Form& form, double share, double y, int count, double radius = 0.011) const {
    form.paint = DARK;
    const Polygon ring = rim(share);
    double around = 0;
    for (std::size_t i = 0; i < ring.size(); ++i) around += distance(ring[i], ring[(i + 1) % ring.size()]);
    // Starts half a step in, so the gap across the starting corner equals the others. A 2 m
    // outline with 16 bolts has a step of 0.125 m, the first at 0.0625 and the last at 1.9375.
    double next = around / count / 2, walked = 0;
    for (std::size_t i = 0; i < ring.size(); ++i) {
      const Vec2 &a = ring[i], &b = ring[(i + 1) % ring.size()];
      const double side = distance(a, b);
      // `next` is never behind `walked` here, so a side of zero length skips the loop and its
      // division. A long side can take several bolts, a short one none.
      for (; next < walked + side; next += around / count) {
        const Vec2 at_ring = lerp(a, b, (next - walked) / side);
        form.bolt(at({at_ring.x, y, at_ring.y}), radius);
      }
      walked += side;
    }
  }

  void frame(Form& form) const {
    // The opening's share of the size; it is narrower under a cupola.
    const double hole = model_.height > 0 ? 0.78 : 0.82;
    form.paint = PAINT;
    wall(form, 0, 0.022, {1, 0.995}, {hole, hole});
    // Starts 2 mm below the top of the lower step so that no gap shows between them. The step left
    // outside it, from 0.955 to 0.995, carries the bolts at 0.977.
    wall(form, 0.02, FRAME, {0.955, 0.945}, {hole, hole});
    if (model_.height == 0) bolts(form, 0.977, 0.022, 16, 0.008);
  }

  // ---- Covers

  void cover(Form& form, double side) const {
    const Polygon plate = Hatch::cover_outline(style_, side, size_);
    const auto layer = [&](double share) {  // shrunk towards its own middle
      // The offset keeps the plate's own middle in place, which matters for a half cover that lies
      // off the origin. With its middle at 0.2 and an edge at 0.3, a share of 0.5 moves the edge
      // to 0.15 + 0.1 = 0.25.
      const Vec2 middle = Rect::of(plate).center();
      return scaled(plate, Vec2(share), middle * (1 - share));
    };
    const bool domed = style_ == "hatch_oval" || style_ == "cupola_soviet" || style_ == "cupola_german";
    form.paint = PAINT;
    if (domed) {
      // The first two layers are equal, which gives an upright edge 22 mm high before the plate
      // curves in to 0.4 of its size at COVER.
      form.add(loft({layer(1), layer(1), layer(0.93), layer(0.72), layer(0.4)},
                    std::array{0.0, 0.022, 0.034, 0.045, COVER}));
    } else {
      const bool ribbed = style_ == "hatch_rectangular" || style_ == "hatch_escape";
      // A ribbed plate is lower because the ribs make up the rest: they are 24 mm high around y =
      // 0.038 and so end at 0.05, the same as COVER.
      const double top = ribbed ? 0.03 : 0.04;
      form.add(loft({layer(1), layer(1), layer(0.975)}, std::array{0.0, top - 0.006, top}));
      if (ribbed)
        pressed_ribs(form);
      else
        form.add(loft({layer(0.72), layer(0.7)}, std::array{0.038, COVER}));
    }
  }

  void pressed_ribs(Form& form) const {
    const bool escape = style_ == "hatch_escape";
    for (const double turn : {-1.0, 1.0}) {
      // Diagonal ribs are measured by the shorter side so that they stay on an oblong plate. The
      // escape hatch has two parallel bars instead, and there `turn` picks the side and not the
      // angle.
      const double along = escape ? 0.66 * size_.y : 0.72 * std::min(size_.x, size_.y);
      const Transform pose{rotation(UP, escape ? 0 : turn * PI / 4),
                           {escape ? turn * 0.17 * size_.x : 0, 0.038, 0}};
      form.box({0.05, 0.024, along}, pose, 0.006);
    }
    if (escape) form.box({0.5 * size_.x, 0.024, 0.05}, at({0, 0.038, 0}), 0.006);
  }

  // Stands on the cover: hinges at its edge, a handle and the catch across from them.
  void hardware(Form& form, double side, bool half) const {
    form.paint = DARK;
    // `side` is the sign of the hinged edge. The hinge lies 0.452 of the width from the middle,
    // just inside the edge at 0.5.
    const double hinge = side * 0.452 * size_.x;
    if (style_ == "hatch_sliding") {
      form.lathe({{0.07, COVER - 0.012}, {0.07, COVER + 0.018}, {0.055, COVER + 0.03}, {0, COVER + 0.03}}, {},
                 18);
      // The arm reaches from the middle to the pivot post: its centre is at half the distance, and
      // abs keeps its length positive when the hinge is on the negative side.
      form.box({std::abs(hinge), 0.022, 0.06}, at({hinge / 2, COVER + 0.008, 0}), 0.006);
      form.lathe({{0.045, 0.01}, {0.045, COVER + 0.028}, {0, COVER + 0.034}}, at({hinge, 0, 0}), 16);
    } else {
      const double apart = (half ? 0.16 : 0.19) * size_.y;
      for (const double z : {-apart, apart}) {
        form.rod({hinge, 0.02, z - 0.035}, {hinge, 0.02, z + 0.035}, 0.019, 12);
        // The arm from the pin onto the plate.
        const double reach = 0.14 * size_.x;
        // Shifted by half its reach against `side`, so it runs from the pin inwards on either
        // edge. At a width of 0.6 m it covers x from 0.271 to 0.187.
        form.box({reach, 0.014, 0.046}, at({hinge - side * reach / 2, COVER - 0.004, z}), 0.004);
        form.box({0.022, 0.036, 0.046}, at({hinge - side * 0.008, 0.034, z}), 0.004);
      }
      if (!half) form.rod({hinge, 0.02, -apart}, {hinge, 0.02, apart}, 0.009, 8);
    }
    lining(form, side);
    // A half cover has its grip beside the joint in the middle, on its own side; a whole one has
    // it beyond the middle, away from the hinges. At 0.6 m and side 1 that is x = 0.042 or -0.162.
    const double free = half ? side * 0.07 * size_.x : -side * 0.27 * size_.x;
    grip(form, {free, COVER - 0.008, -0.085}, {free, COVER - 0.008, 0.085});
    if (half) return;
    form.lathe({{0.026, COVER - 0.01}, {0.026, COVER + 0.012}, {0, COVER + 0.014}}, at({0.02, 0, 0}), 14);
    // The catch's lever.
    form.box({0.1, 0.01, 0.02}, pose_at({0.055, COVER + 0.012, 0.018}, {0, -24, 0}), 0.003);
  }

  // Underneath: a pad for the head, and the bar that locks the cover.
  void lining(Form& form, double side) const {
    constexpr double LOW = 0, PLATE = 0.022;  // m; plates of usual thickness begin there
    const Polygon plate = Hatch::cover_outline(style_, side, size_);
    const Vec2 middle = Rect::of(plate).center();
    const auto pad = [&](double share) { return scaled(plate, Vec2(share), middle * (1 - share)); };
    form.add(loft({pad(0.62), pad(0.7), pad(0.7)}, std::array{LOW, 0.008, PLATE}));
    // Placed from the cover's own middle, so each half of a split hatch gets its bar under its own
    // plate. The bar hangs below y = 0.
    form.rod({middle.x - 0.16 * size_.x, LOW - 0.006, middle.y + 0.11},
             {middle.x + 0.16 * size_.x, LOW - 0.006, middle.y + 0.11}, 0.009, 8);
  }

  static void grip(Form& form, const Vec3& from, const Vec3& to) {
    // Straight legs take three quarters of the height, then the bar slants inwards by 14% of the
    // span. Feet 0.17 m apart give slants of about 24 mm.
    const Vec3 up(0, 0.045, 0), along = (to - from) * 0.14;
    form.tube({from, from + up * 0.75, from + up + along, to + up - along, to + up * 0.75, to}, 0.008, 8);
  }

  // ---- Cupolas

  void body(Form& form) const {
    const double high = model_.height;
    form.paint = PAINT;
    // Leaves early: an open cupola gets neither roof bolts nor windows.
    if (style_ == "cupola_open") return open_ring(form);
    if (style_ == "cupola_american") {  // leaning walls under a wide, flat roof
      wall(form, 0, 0.12, {1, 1}, {0.8, 0.8});
      // Overlaps the walls below and above by 10 mm. The height must be over 0.15 m, or this wall
      // would end below its own foot.
      wall(form, 0.11, high - 0.04, {0.97, 0.9}, {0.8, 0.78});
      wall(form, high - 0.05, high, {0.97, 0.94}, {0.78, 0.78});
    } else if (style_ == "cupola_german") {
      wall(form, 0, high - 0.03, {0.985, 0.955}, {0.8, 0.78});
      wall(form, high - 0.035, high, {0.975, 0.94}, {0.78, 0.78});
    } else if (style_ == "cupola_soviet") {
      wall(form, 0, high, {0.99, 0.9}, {0.8, 0.76});
    } else {
      wall(form, 0, 0.45 * high, {1, 1}, {0.8, 0.8});
      wall(form, 0.44 * high, high, {1, 0.88}, {0.8, 0.76});
    }
    if (style_ == "cupola_american" || style_ == "cupola_german")
      bolts(form, 0.9, high, style_ == "cupola_german" ? 12 : 16, 0.009);
    for (const Transform& seen : Hatch::windows(record_))
      window(form, seen.moved(Vec3(0, 0.045 - record_.real("frame"), 0)));
  }

  // A pane in its own armoured hood, which looks along −z.
  void window(Form& form, const Transform& pose) const {
    const bool slit = style_ == "cupola_german", tall = style_ == "cupola_american";
    const Vec2 pane = slit ? Vec2(0.17, 0.042) : tall ? Vec2(0.2, 0.1) : Vec2(0.17, 0.06);
    const double roof = model_.height - pose.origin.y, cheek = 0.022;
    // The hood ends 30 mm above the pane or near the roof, whichever is lower. With a 0.06 pane
    // whose centre is 0.04 below the roof, that is min(0.052, 0.06), which leaves a brow 22 mm
    // thick. `above` must stay larger than half the pane, or the brow's height turns negative.
    const double above = std::min(roof + (tall ? -0.01 : 0.012), pane.y / 2 + 0.03);
    // Stops 5 mm above the body's foot when the pane sits low.
    const double below = std::min(pose.origin.y - 0.005, pane.y / 2 + 0.03);
    form.paint = PAINT;
    form.box({pane.x + 2 * cheek, above - pane.y / 2, 0.11}, pose * at({0, (above + pane.y / 2) / 2, 0.03}),
             0.005);
    form.box({pane.x + 2 * cheek, below - pane.y / 2, 0.1}, pose * at({0, -(below + pane.y / 2) / 2, 0.035}),
             0.005);
    for (const double side : {-1.0, 1.0})
      form.box({cheek, above + below, 0.1},
               pose * at({side * (pane.x + cheek) / 2, (above - below) / 2, 0.035}), 0.005);
    form.paint = GLASS;
    // The pane's face is at z = -0.003, behind the brow at -0.025 and the cheeks at -0.015, so it
    // looks recessed.
    form.box({pane.x, pane.y, 0.03}, pose * at({0, 0, 0.012}), 0);
  }

  // A bearing that runs all around and a breastwork ahead.
  void open_ring(Form& form) const {
    const double high = model_.height;
    wall(form, 0, 0.06, {1, 0.99}, {0.8, 0.8});
    const Polygon outer = rim(0.985), inner = rim(0.915);
    Polygon shield;  // from the left over the front to the right
    const int sides = int(outer.size());
    // Runs past the end of the outline and wraps by modulo: with 24 points it takes 13 to 23, then
    // 0 and 1. The start is a fixed index, so it depends on the number and order of points in
    // Hatch::outline.
    for (int i = 13; i <= sides + 1; ++i) shield.push_back(outer[i % sides]);
    // The inner edge goes back the opposite way, so the strip closes without crossing itself.
    for (int i = sides + 1; i >= 13; --i) shield.push_back(inner[i % sides]);
    // The turn lays the outline's y along z and its thickness upright. At a height of 0.3 the slab
    // is 0.25 thick around 0.175, from 0.05 to the top, and so stands 10 mm deep in the bearing.
    form.slab(shield, high - 0.05, Transform{rotation(RIGHT, PI / 2), {0, (high + 0.05) / 2, 0}}, 0.004);
    form.paint = DARK;
    Path rail;
    for (const Vec2& p : rim(0.87)) rail.emplace_back(p.x, 0.066, p.y);
    form.tube(rail, 0.013, 8, true);
    bolts(form, 0.955, 0.06, 24, 0.008);
  }

  // Folds out beside the gunner; it stands on the breastwork.
  void shield(Form& form, double side) const {
    const double foot = record_.real("frame") - 0.045 + model_.height;
    form.paint = PAINT;
    // Ends of the plate as shares of width and length, for the right side; `side` mirrors x and
    // the angle below.
    const Vec2 rear = Vec2(0.487, 0) * size_, front = Vec2(0.38, -0.32) * size_;
    const Vec2 middle = (rear + front) * 0.5, along = rear - front;
    // Turns the local z axis onto the line from front to rear. On a fitting 1 m square the angle
    // is atan2(0.107, 0.32), about 18 degrees. The origin is 0.13 above the foot, half the plate's
    // height.
    const Transform pose{rotation(UP, side * std::atan2(along.x, along.y)),
                         {side * middle.x, foot + 0.13, middle.y}};
    const double long_side = length(along);
    const Polygon plate{{-long_side / 2, -0.13},
                        {long_side / 2, -0.13},
                        {long_side / 2, 0.05},
                        {long_side / 2 - 0.08, 0.13},
                        {-long_side / 2, 0.13}};
    // The inner turn takes the outline's x to local z, which puts the cut corner at the rear end.
    form.slab(plate, 0.014, pose * Transform{rotation(UP, -PI / 2), {}}, 0.003);
    form.paint = DARK;
    for (const double z : {-0.3, 0.3})
      form.rod(pose * Vec3(-side * 0.014, -0.14, z * long_side - 0.03),
               pose * Vec3(-side * 0.014, -0.14, z * long_side + 0.03), 0.012, 10);
  }

  const Hatch::Model& model_;
  std::string_view style_;
  Dict record_;
  Vec2 size_;
  // Runs parallel to forms_: add appends to both, and save pairs them by index.
  std::vector<std::string> names_;
  std::vector<Form> forms_;
};

}  // namespace

void make_roof_fittings() {
  // The temporary Fitting lives until save returns, so the node pointers hold while the file is
  // written.
  for (const Hatch::Model& model : Hatch::MODELS) Fitting(model).save();
}

}  // namespace tess
