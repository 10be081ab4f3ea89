// Parts of guns and of their fire control that are modelled, not put together in code.
// Each fills a unit box, or a unit cylinder that runs ahead from its origin, and is
// stretched to the gun it belongs to; here they are built in the proportions of a usual one.

#include "engine/core/text.hpp"
#include "kit/model_file.hpp"
#include "models/models.hpp"
#include "models/paints.hpp"

namespace tess {

namespace {

// A lathe turns its profile around the upright y axis, so a distance along a profile becomes a
// distance towards −z once this is applied.
const Transform AHEAD = pose_at({}, {-90, 0, 0});  // what stood up now looks along −z
// The opposite quarter turn: what stood up looks back along +z.
const Transform BEHIND = pose_at({}, {90, 0, 0});
const Transform ACROSS = pose_at({}, {0, 0, -90});  // … and here along +x

// Smoothbores: the game replaces these by its own finishes, found by their names.
const Finish ENAMEL{"Olive baked enamel", 0.24, 0.77, 2, hex_color("747a64")};
const Finish PHOSPHATE{"Phosphated steel", 0.28, 0.75, 2.7, hex_color("484f46")};
const Finish COLLARS{"Machined collars", 0.31, 0.67, 4, hex_color("777b6c")};
const Finish SLEEVE{"Dark woven sleeve", 0.02, 0.92, 4, hex_color("4f5448")};
const Finish RECESS{"Blackened recess", 0.18, 0.81, 4, hex_color("30362f")};
const Finish WITNESS{"Chamber witness mark", 0.27, 0.72, 4, hex_color("8b795b")};
// The others keep theirs.
const Finish HOWITZER{"Howitzer enamel", 0.22, 0.76, 2, hex_color("777d63")};
const Finish FORGED{"Howitzer steel", 0.3, 0.7, 3, hex_color("5b6057")};

// Keeps the address of the finish, not a copy, so it has to be given one that lives as long as the
// paint does. The finishes at namespace scope do; a temporary would leave the pointer dangling.
// The tint is white, and wear is off unless asked for.
Paint plain(const Finish& finish, double wear = 0) {
  return {&finish, {1, 1, 1}, wear, {1.25, 1.25, 1.2}, 0.04};
}

struct Set {  // the same recipe serves both families
  // Roles rather than colours: receiver() and recoil() take a whole Set and name the role, so one
  // recipe paints a smoothbore or a howitzer.
  Paint body, steel, collar, dark, mark;
};
const Set SMOOTHBORE{plain(ENAMEL), plain(PHOSPHATE), plain(COLLARS), plain(RECESS), plain(WITNESS)};
// The first three roles get wear of 0.4, while the recess and the mark stay unworn. COLLARS,
// RECESS and WITNESS are shared with SMOOTHBORE, so a change to one of those finishes shows on
// both families.
const Set HOWITZERS{plain(HOWITZER, 0.4), plain(FORGED, 0.4), plain(COLLARS, 0.4), plain(RECESS),
                    plain(WITNESS)};

// ---- Barrels: 48 and 22 radii long

struct Band {
  Paint paint;
  // A point at x = 0 lies at the breech end and one at x = 1 at the muzzle; y = 1 is the full
  // radius of the barrel.
  std::vector<Vec2> profile;  // distance ahead by radius, as shares
};
// Turns each band into its own solid of revolution, since the paint is set per shape. The result
// has radius 1 and is `slender` units long, so its bevels and bolts keep true proportions until
// make_guns() squeezes the length to 1. Neighbouring bands must repeat their shared end point, or
// a gap opens between them.
void barrel(Form& form, double slender, const std::vector<Band>& bands) {
  for (const Band& band : bands) {
    form.paint = band.paint;
    std::vector<Vec2> profile;
    // Swaps the pair, because a lathe wants the radius first and the height second. With slender =
    // 48 the point {0.4, 1} becomes radius 1 at 19.2 units ahead.
    for (const Vec2& p : band.profile) profile.emplace_back(p.y, p.x * slender);
    form.add(lathe(profile, 28), AHEAD);
  }
}

// The bands run from the closed breech face to the muzzle, each starting at the point where the
// one before it ended. The widest part is the extractor, which holds radius 1 from 0.4 to 0.525.
// The last band folds back inside the muzzle and closes at 0.98, which makes a dark hole 0.02 × 48
// = 0.96 radii deep instead of a bore through the whole barrel.
void smoothbore_barrel(Form& form) {
  const Set& s = SMOOTHBORE;
  const Paint woven = plain(SLEEVE);
  // The 48 has to agree with the slender value in make_guns() and with the boxes below; otherwise
  // the saved barrel is not one unit long or the clamps slide off their collars.
  barrel(form, 48,
         {{s.steel, {{0, 0}, {0, 0.95}, {0.018, 0.95}, {0.034, 0.8}}},
          // The thermal jacket, in two lengths with the fume extractor between.
          {s.collar, {{0.034, 0.8}, {0.034, 0.855}, {0.036, 0.87}, {0.043, 0.87}, {0.045, 0.855}}},
          {woven, {{0.045, 0.855}, {0.2, 0.85}}},
          {s.collar, {{0.2, 0.85}, {0.2, 0.87}, {0.207, 0.87}, {0.207, 0.85}}},
          {woven, {{0.207, 0.85}, {0.365, 0.845}}},
          {s.collar, {{0.365, 0.845}, {0.365, 0.87}, {0.373, 0.87}, {0.375, 0.86}}},
          {s.body,
           {{0.375, 0.86},
            {0.388, 0.965},
            {0.394, 0.99},
            {0.4, 1},
            {0.525, 1},
            {0.531, 0.99},
            {0.538, 0.96},
            {0.556, 0.83}}},
          {s.collar, {{0.556, 0.83}, {0.556, 0.86}, {0.563, 0.86}, {0.563, 0.83}}},
          {woven, {{0.563, 0.83}, {0.745, 0.815}}},
          {s.collar, {{0.745, 0.815}, {0.745, 0.84}, {0.752, 0.84}, {0.752, 0.815}}},
          {woven, {{0.752, 0.815}, {0.93, 0.8}}},
          {s.collar, {{0.93, 0.8}, {0.93, 0.83}, {0.938, 0.83}, {0.94, 0.82}}},
          {s.steel, {{0.94, 0.82}, {0.962, 0.94}, {0.966, 0.96}, {1, 0.96}, {1, 0.9}}},
          {s.dark, {{1, 0.9}, {0.98, 0.88}, {0.98, 0}}}});
  // The clamp of the extractor, and the bolts that close the jacket's seam.
  form.paint = s.collar;
  // These shares are the middles of four collars, for example 0.37 for the one from 0.365 to
  // 0.375, which puts its box at z = −17.76. The box spans 0.845 to 0.905 in height, so it is sunk
  // into the collar and still stands out above it.
  for (const double ahead : {0.204, 0.37, 0.56, 0.749})
    form.box({0.1, 0.06, 0.2}, at({0, 0.875, -48 * ahead}), 0.01);
}

// Built like the smoothbore, with its widest part, the hoop of radius 1, close to the breech at
// 0.058 to 0.235. The dark end is 0.035 × 22 = 0.77 radii deep.
void howitzer_barrel(Form& form) {
  const Set& s = HOWITZERS;
  barrel(form, 22,
         {{s.steel, {{0, 0}, {0, 0.93}, {0.05, 0.93}}},
          {s.body, {{0.05, 0.93}, {0.052, 0.985}, {0.058, 1}, {0.235, 1}, {0.243, 0.985}, {0.245, 0.95}}},
          {s.collar, {{0.245, 0.95}, {0.268, 0.95}, {0.272, 0.92}}},
          {s.body, {{0.272, 0.92}, {0.42, 0.9}, {0.425, 0.865}}},
          {s.steel, {{0.425, 0.865}, {0.43, 0.84}, {0.9, 0.78}}},
          {s.body, {{0.9, 0.78}, {0.93, 0.89}, {0.937, 0.915}, {1, 0.915}, {1, 0.86}}},
          {s.dark, {{1, 0.86}, {0.965, 0.84}, {0.965, 0}}}});
  // A key along the hoop keeps it from turning in its cradle.
  form.paint = s.collar;
  // The box reaches from 1.6 to 5.0 radii ahead, which is 0.073 to 0.227 of the length and
  // therefore stays within the hoop.
  form.box({0.3, 0.14, 3.4}, at({0, 0.93, -3.3}), 0.02);
}

// ---- Receivers: the chamber's housing; the breech block slides behind it

void receiver(Form& form, const Set& s, const Vec3& size, bool round) {
  const Vec3 half = size / 2.0;
  // Taken from the smaller side, so that the opening drawn on the rear face fits whichever way the
  // housing is longer: 0.42 by 0.31 gives 0.093.
  const double throat = 0.3 * std::min(size.x, size.y);
  form.paint = s.body;
  // Seen from behind: heavy corners that are cut away.
  const Polygon outline = rounded({size.x, size.y}, (round ? 0.3 : 0.17) * size.y, round ? 3 : 1);
  // The block covers 0.48 of the length and its middle is at 0.08, not at the origin, which is why
  // the slab is moved by the mean of both ends.
  const double front = -0.16 * size.z, rear = 0.32 * size.z;
  form.add(slab(outline, rear - front, 0.006), at({0, 0, (front + rear) / 2}));
  // The hoop in front of it, with a groove where the barrel is screwed in.
  const double hoop = 0.46 * size.y;
  form.paint = s.steel;
  // Distances in this profile count forward from the front face of the block. The last one, 0.34,
  // ends at −0.16 − 0.34 = −0.5 of the length. The dip to 0.93 of the radius between 0.15 and 0.19
  // is the groove.
  form.lathe({{0, 0},
              {hoop, 0},
              {hoop, 0.13 * size.z},
              {0.93 * hoop, 0.15 * size.z},
              {0.93 * hoop, 0.19 * size.z},
              {hoop, 0.21 * size.z},
              {0.98 * hoop, 0.3 * size.z},
              {0.84 * hoop, 0.34 * size.z},
              {0, 0.34 * size.z}},
             at({0, 0, front}) * AHEAD, 24);
  // Cheeks behind, open in the middle for the block.
  form.paint = s.body;
  // A cheek covers 0.43 to 0.5 of the width and begins at 0.32 of the length, exactly where the
  // block ends.
  for (const double side : {-1.0, 1.0}) {
    form.box({0.07 * size.x, 0.7 * size.y, 0.18 * size.z}, at({side * 0.465 * size.x, 0, 0.41 * size.z}),
             0.004);
    // The paint belongs to the form and holds until it is set again, so it goes back to the body's
    // after the bolts; without that the second cheek would come out in the collar's paint.
    form.paint = s.collar;
    // The turn by −90 degrees times the side lays a bolt that stood up along +x or −x, so both
    // heads point outwards.
    for (const double y : {-0.24, 0.24})
      form.bolt(at({side * half.x * 0.99, y * size.y, 0.1 * size.z}) * pose_at({}, {0, 0, -side * 90}),
                0.013);
    form.paint = s.body;
  }
  form.paint = s.dark;
  // A disc 3 mm thick that lies on the rear face and so is not buried in it. Its radius is 1.36 ×
  // 0.3 = 0.408 of the smaller side, about 0.126 for the smoothbore.
  form.lathe({{0, 0}, {1.36 * throat, 0}, {1.36 * throat, 0.003}, {0, 0.003}}, at({0, 0, rear}) * BEHIND, 24);
  form.paint = s.mark;  // where the loader reads whether the chamber is closed
  // Centred on the top face, so half of its 8 mm is sunk and 4 mm stand out.
  form.box({0.09 * size.x, 0.008, 0.2 * size.z}, at({0.2 * size.x, half.y, 0.1 * size.z}), 0);
}

// ---- Recoil gear: two cylinders in a cradle

void recoil(Form& form, const Set& s, const Vec3& size, bool round) {
  // Chosen together so that a cylinder's widest part stays inside the box: for 0.46 by 0.21 the
  // offset is 0.147 and the radius 0.082, which ends at 0.229 of a half width of 0.23.
  const double apart = 0.32 * size.x, radius = 0.39 * size.y;
  for (const double side : {-1.0, 1.0}) {
    const Transform axis = at({side * apart, 0, 0}) * AHEAD;
    form.paint = s.body;
    // The tube stops at 0.28 while the collar starts at 0.25, so they overlap and leave no seam.
    form.lathe({{0, -0.46 * size.z},
                {0.78 * radius, -0.46 * size.z},
                {0.88 * radius, -0.44 * size.z},
                {0.88 * radius, 0.28 * size.z},
                {0, 0.28 * size.z}},
               axis, 20);
    form.paint = s.collar;
    // After the front rim at 0.5 the profile turns back to 0.44 at half the radius, which leaves a
    // shallow recess in the end.
    form.lathe({{0, 0.25 * size.z},
                {radius, 0.25 * size.z},
                {radius, 0.45 * size.z},
                {0.9 * radius, 0.5 * size.z},
                {0.5 * radius, 0.5 * size.z},
                {0.5 * radius, 0.44 * size.z},
                {0, 0.44 * size.z}},
               axis, 20);
    form.paint = s.steel;
    // Two bands of 0.97 of the radius stand out from the tube, which has 0.88.
    for (const double ahead : {-0.36, 0.02})
      form.lathe({{0, ahead * size.z},
                  {0.97 * radius, ahead * size.z},
                  {0.97 * radius, (ahead + 0.06) * size.z},
                  {0, (ahead + 0.06) * size.z}},
                 axis, 20);
    form.paint = s.collar;
    // Sits on the rear end of the tube, which its profile puts at −0.46 ahead, and looks back.
    form.bolt(at({side * apart, 0, 0.46 * size.z}) * BEHIND, 0.4 * radius);
  }
  // The cradle: a yoke below, and above a saddle that the barrel slides in.
  form.paint = s.steel;
  // For either yoke the crossbar spans −0.5 to −0.3 of the height and the post −0.35 to 0.15, so
  // the post is rooted in the bar.
  for (const double z : {-0.22, 0.26}) {
    form.box({size.x, 0.2 * size.y, 0.12 * size.z}, at({0, -0.4 * size.y, z * size.z}), 0.005);
    form.box({0.3 * size.x, 0.5 * size.y, 0.09 * size.z}, at({0, -0.1 * size.y, z * size.z}), 0.005);
  }
  form.paint = s.body;
  form.box({round ? 0.2 : 0.26 * size.x, 0.12 * size.y, 0.86 * size.z}, at({0, 0.18 * size.y, 0}), 0.005);
  form.paint = s.collar;
  form.box({0.1 * size.x, 0.1 * size.y, 0.5 * size.z}, at({0, 0.45 * size.y, 0}), 0.004);
  // Joins the saddle, which ends at 0.24 of the height, to the rail, which begins at 0.4: the post
  // runs from 0.22 to 0.42.
  form.box({0.06 * size.x, 0.2 * size.y, 0.08 * size.z}, at({0, 0.32 * size.y, 0}), 0.003);
}

// ---- Stabilisers and rangefinders

const Finish CASE = Stuff::PAINTED;  // rangefinders wear the vehicle's livery
const Finish GLASS{"Fire control glass", 0.5, 0.14, 1};
const Paint BOX{&CASE, hex_color("6a7263"), 0.5, hex_color("a1a496")};
const Paint BARE{&CASE, hex_color("8f8f86"), 0.4, hex_color("c2c1b7")};
const Paint BLACK{&CASE, hex_color("2f322f"), 0.4, hex_color("555750")};
const Paint LENS{&GLASS, hex_color("3d6068"), 0, {}, 0};

// A stepped connector whose foot is at `place`. It is turned as a whole from UP to `out`, for
// which the callers pass unit directions, and it stands 32 mm high. It leaves BARE as the form's
// paint.
void plug(Form& form, const Vec3& place, const Vec3& out) {
  form.paint = BARE;
  form.lathe({{0, 0}, {0.019, 0}, {0.019, 0.012}, {0.015, 0.016}, {0.015, 0.032}, {0, 0.032}},
             {shortest_turn(UP, out), place}, 12);
}

// A gyroscope in a round case, and the box that listens to it.
void azimuth_stabilizer(Form& form) {
  form.paint = BOX;
  form.box({0.3, 0.03, 0.24}, at({0, 0.015, 0}), 0.004);
  // The case stands off the middle at x = −0.04 to make room for the box on its right; the lathe's
  // axis is moved, so the band and the lid's bolts below use the same offset.
  form.lathe(
      {{0, 0.02}, {0.098, 0.02}, {0.105, 0.03}, {0.105, 0.15}, {0.098, 0.165}, {0.06, 0.175}, {0, 0.175}},
      at({-0.04, 0, 0}), 24);
  form.box({0.085, 0.12, 0.2}, at({0.105, 0.085, 0}), 0.006);
  form.paint = BARE;
  form.lathe({{0.106, 0.088}, {0.112, 0.09}, {0.112, 0.1}, {0.106, 0.102}}, at({-0.04, 0, 0}), 24);
  // The lid slopes from 0.165 at radius 0.098 to 0.175 at 0.06, so at the bolts' radius of 0.08 it
  // is about 0.17 high, which is where they sit.
  for (int i = 0; i < 6; ++i)
    form.bolt(at({-0.04 + 0.08 * std::cos(TAU * i / 6), 0.17, 0.08 * std::sin(TAU * i / 6)}), 0.006);
  for (const double x : {-0.135, 0.135})
    for (const double z : {-0.105, 0.105}) form.bolt(at({x, 0.03, z}), 0.008);
  // The box is 0.12 high around 0.085, so its top, and the foot of the plugs, is at 0.145.
  for (const double z : {-0.06, 0.0, 0.06}) plug(form, {0.105, 0.145, z}, UP);
  form.paint = BLACK;
  // Starts inside the plug at z = 0.06, whose top is at 0.177, and ends just below the lid of the
  // case, so neither end of the cable shows.
  form.tube(curve(std::array{Vec3(0.105, 0.17, 0.06), Vec3(0.09, 0.2, 0.04), Vec3(0.03, 0.195, 0),
                             Vec3(-0.04, 0.17, 0)},
                  5),
            0.007, 8);
}

// A hydraulic ram with its valve block.
void elevation_stabilizer(Form& form) {
  // The ram lies along z: its rear end is at 0.13 and the rod's tip, 0.26 further ahead, at −0.13,
  // so it is centred over the base.
  const Transform axis = at({0, 0.07, 0.13}) * AHEAD;
  form.paint = BOX;
  form.lathe({{0, 0}, {0.045, 0}, {0.05, 0.006}, {0.05, 0.19}, {0.045, 0.2}, {0, 0.2}}, axis, 20);
  form.paint = BARE;
  // Begins at 0.19, before the barrel ends at 0.2, so the gland closes over it and the rod comes
  // out of the gland.
  form.lathe({{0, 0.19}, {0.055, 0.19}, {0.055, 0.21}, {0.022, 0.216}, {0.022, 0.26}, {0, 0.26}}, axis, 20);
  form.lathe({{0.05, 0.02}, {0.056, 0.02}, {0.056, 0.04}, {0.05, 0.04}}, axis, 20);
  form.paint = BOX;
  form.box({0.16, 0.07, 0.12}, at({0, 0.14, 0.04}), 0.006);
  form.box({0.2, 0.028, 0.24}, at({0, 0.014, 0}), 0.004);
  form.box({0.05, 0.05, 0.05}, at({0, 0.04, 0.08}), 0.004);
  form.paint = BLACK;
  // The hoses leave from inside the valve block and come down on the gland. Their ends are 0.03
  // beside and 0.04 above the ram's axis, hence 0.05 from it and within the gland's radius of
  // 0.055.
  for (const double x : {-0.05, 0.05})
    form.tube(curve(std::array{Vec3(x, 0.165, 0.03), Vec3(x, 0.19, 0), Vec3(x, 0.16, -0.05),
                               Vec3(x * 0.6, 0.11, -0.06)},
                    5),
              0.008, 8);
  plug(form, {0.08, 0.14, 0.04}, RIGHT);
  form.paint = BARE;
  for (const double x : {-0.085, 0.085})
    for (const double z : {-0.1, 0.1}) form.bolt(at({x, 0.028, z}), 0.008);
}

// A long tube that looks ahead at both its ends; the gunner turns their pictures into one.
void optical_rangefinder(Form& form) {
  // Height of the tube's axis; the heads, lenses, collars and eyepiece are placed from it, while
  // the feet stand on y = 0.
  const double y = 0.115;
  form.paint = BOX;
  const Transform axis = at({0, y, 0.02}) * ACROSS;
  // The tube ends at ±0.25 and the heads begin at ±0.23, so its ends are hidden in them.
  form.lathe({{0, -0.25}, {0.058, -0.25}, {0.062, -0.24}, {0.062, 0.24}, {0.058, 0.25}, {0, 0.25}}, axis, 24);
  for (const double side : {-1.0, 1.0}) {
    const double x = side * 0.3;
    form.paint = BOX;
    form.box({0.14, 0.17, 0.2}, at({x, y, 0}), 0.014);
    form.add(hoop(rounded({0.085, 0.095}, 0.012, 1), 0.04, 0.012), at({x, y, -0.115}));
    form.paint = LENS;
    // The head's front face is at z = −0.1, in the middle of this pane of 6 mm, so 3 mm of glass
    // stand ahead of it, within the frame added just before.
    form.box({0.085, 0.095, 0.006}, at({x, y, -0.1}), 0);
    form.paint = BARE;
    form.lathe({{0.06, -0.01}, {0.07, -0.01}, {0.07, 0.01}, {0.06, 0.01}}, at({side * 0.2, y, 0.02}) * ACROSS,
               24);
    form.paint = BOX;
    form.box({0.05, 0.06, 0.12}, at({side * 0.15, 0.03, 0.02}), 0.005);
    form.paint = BARE;
    for (const double z : {-0.06, 0.06}) form.bolt(at({x, y + 0.085, z}), 0.007);
  }
  form.paint = BOX;
  form.box({0.12, 0.07, 0.1}, at({0, y + 0.06, 0.02}), 0.008);
  form.paint = BLACK;
  // Starts at the back face of the little housing above the tube, z = 0.07, and widens at the end
  // into an eyecup.
  form.lathe({{0, 0}, {0.022, 0}, {0.022, 0.03}, {0.028, 0.034}, {0.028, 0.05}, {0, 0.05}},
             at({0, y + 0.04, 0.07}) * BEHIND, 16);
}

void laser_rangefinder(Form& form) {
  // The case is drawn from its side: the first coordinate runs from the front at −0.1 to the rear
  // at 0.12, and the slab's depth of 0.26 becomes the width.
  form.paint = BOX;
  // Seen from −x, −z lies to the left.
  form.slab({{-0.1, 0.02}, {0.12, 0.02}, {0.12, 0.13}, {0.085, 0.165}, {-0.08, 0.18}, {-0.1, 0.165}}, 0.26,
            Transform{rotation(Angles{0, -90, 0}), {}}, 0.01);
  form.box({0.31, 0.022, 0.2}, at({0, 0.011, 0.01}), 0.004);
  // Adds one lens with a hood around it on the front face at z = −0.1. The hood's profile returns
  // to its first point, so it is a closed ring with an inside wall. The lens bulges 12 mm at its
  // middle, less than either hood's length, so it stays behind the rim. LENS is left as the paint,
  // and what follows has to set its own.
  const auto eye = [&](double x, double y, double radius, double hood) {
    form.paint = BOX;
    form.lathe({{radius, 0},
                {radius * 1.25, 0},
                {radius * 1.25, hood * 0.85},
                {radius * 1.16, hood},
                {radius, hood},
                {radius, 0}},
               at({x, y, -0.1}) * AHEAD, 22);
    form.paint = LENS;
    form.lathe({{0, 0.012}, {radius * 0.7, 0.008}, {radius, 0}, {0, 0}}, at({x, y, -0.1}) * AHEAD, 22);
  };
  eye(-0.05, 0.095, 0.045, 0.028);
  eye(0.07, 0.095, 0.026, 0.022);
  form.paint = BOX;
  // Tilted by 6 degrees so that the front edge dips about 4 mm over the eyes.
  form.box({0.27, 0.008, 0.08}, pose_at({0, 0.186, -0.085}, {-6, 0, 0}), 0.003);
  for (const double side : {-1.0, 1.0})
    for (const double y : {0.06, 0.085, 0.11})
      form.box({0.012, 0.01, 0.15}, at({side * 0.134, y, 0.01}), 0.002);
  form.paint = BARE;
  for (const double x : {-0.14, 0.14})
    for (const double z : {-0.07, 0.09}) form.bolt(at({x, 0.022, z}), 0.007);
  plug(form, {0.06, 0.08, 0.12}, BACK);
}

// ---- The carousel that carries ten rounds in two decks: 1.3 m wide, 0.34 m high

const Finish FRAME{"Loader frame", 0.36, 0.69, 4};
const Paint FRAMED{&FRAME, hex_color("606c61"), 0.4, hex_color("959b8c")};
const Paint RAIL{&FRAME, hex_color("838677"), 0.4, hex_color("b5b6a6")};
const Paint INSERT{&FRAME, hex_color("3d4641"), 0.3, hex_color("6c746a")};

// Builds the carrier in metres around its axis, in one of two grades. With `full` unset the round
// parts have half the sides or so, boxes lose their bevels, and the catches, hub bolts and teeth
// are left out, while the outer size is the same, so both files fit the same place.
void carousel(Form& form, bool full) {
  constexpr int SLOTS = 10;
  const double rim = 0.65, high = 0.17, hub = 0.13;
  const int sides = full ? 40 : 20;
  // Floor, the deck between projectiles and charges, and the hoop on top.
  const auto deck = [&](double y, double inner, double thick, const Paint& paint) {
    form.paint = paint;
    form.add(lathe({{inner, y}, {rim, y}, {rim, y + thick}, {inner, y + thick}, {inner, y}}, sides));
  };
  deck(-high, hub, 0.014, FRAMED);
  deck(-0.004, full ? 0.3 : 0.4, 0.008, FRAMED);
  deck(high - 0.02, rim - 0.035, 0.02, RAIL);
  form.paint = INSERT;
  form.add(lathe({{0, -high},
                  {hub, -high},
                  {hub, -high + 0.07},
                  {0.1, -high + 0.08},
                  {0.1, 0.08},
                  {0.085, 0.1},
                  {0, 0.1}},
                 full ? 24 : 12));
  // Uprights and dividers stand between the slots: the half step puts them at 18, 54, 90 degrees
  // and so on, and the rounds' own places at 0, 36, 72.
  for (int i = 0; i < SLOTS; ++i) {
    const Transform turn{rotation(Angles{0, 360 * (i + 0.5) / SLOTS, 0}), {}};
    form.paint = RAIL;
    form.box({0.026, 2 * high - 0.03, 0.03}, turn * at({0, 0, rim - 0.024}), full ? 0.003 : 0);
    form.paint = FRAMED;
    // The lower divider starts at −0.156, the top of the floor; the upper one is sunk 4 mm into
    // the middle deck.
    for (const double y : {-high + 0.03, 0.016})
      form.box({0.012, 0.032, 0.3}, turn * at({0, y, 0.46}), full ? 0.002 : 0);
    if (!full) continue;
    // The catch that holds each round by its base.
    const Transform slot{rotation(Angles{0, 360.0 * i / SLOTS, 0}), {}};
    form.paint = INSERT;
    for (const double y : {-high + 0.024, 0.014})
      form.box({0.07, 0.02, 0.018}, slot * at({0, y, rim - 0.03}), 0.002);
    form.paint = RAIL;
    form.bolt(turn * at({0, -high + 0.07, hub - 0.016}), 0.007);
  }
  if (!full) return;
  form.paint = INSERT;  // the teeth that the drive turns
  // Forty teeth at 9 degrees go once around the hub. They are centred 4 mm outside its radius and
  // 12 mm deep, so 10 mm stand out and 2 mm are rooted in it.
  for (int i = 0; i < 40; ++i)
    form.box({0.02, 0.024, 0.012},
             Transform{rotation(Angles{0, 9.0 * i, 0}), {}} * at({0, -high + 0.035, hub + 0.004}), 0);
}

// ---- Projectiles in flight: radius 0.5, the tip ahead, stretched 2.5 or 3.3 times

const Finish SHELL{"Projectile", 0.35, 0.6, 4};
Paint coat(std::string_view color) {
  return {&SHELL, hex_color(color), 0.3, hex_color("a9a799"), 0.05};
}
const Paint SHELL_STEEL = coat("8b8c85"), SHELL_BLACK = coat("3a3c38"), COPPER = coat("a9744a");

// Distance ahead by radius.
void turned(Form& form, const Paint& paint, std::initializer_list<Vec2> profile) {
  form.paint = paint;
  std::vector<Vec2> all;
  for (const Vec2& p : profile) all.emplace_back(p.y, p.x);
  form.add(lathe(all, 14), AHEAD);
}

// Each fin has a straight rear edge at `from` and a front edge that slopes from `to` at the root
// back to a shorter tip. For the dart, −0.62 to −0.3 with a sweep of 0.45, the tip ends at −0.62 +
// 0.55 × 0.32 = −0.444. The fin is turned around the body's axis while that still stands up, and
// then laid ahead. The first one is at 45 degrees, so four make an X.
void fins(Form& form, int count, double from, double to, double root, double tip, double sweep) {
  form.paint = SHELL_STEEL;
  for (int i = 0; i < count; ++i) {
    const Polygon side{{root, from}, {tip, from}, {tip, lerp(from, to, 1 - sweep)}, {root, to}};
    form.add(slab(side, 0.03), AHEAD * Transform{rotation(Angles{0, 360.0 * i / count + 45, 0}), {}});
  }
}

// Thinner than the bore: the body has radius 0.1 and the fins reach 0.4 of the 0.5 that a full
// calibre would take.
void flying_dart(Form& form) {
  turned(form, SHELL_STEEL, {{-0.62, 0}, {-0.62, 0.08}, {-0.58, 0.1}, {0.62, 0.1}});
  turned(form, SHELL_BLACK, {{0.62, 0.1}, {0.9, 0.055}, {1.06, 0}});
  fins(form, 4, -0.62, -0.3, 0.05, 0.4, 0.45);
}
void flying_heat(Form& form) {
  const Paint body = coat("6c7053");
  turned(form, SHELL_STEEL, {{-0.64, 0}, {-0.64, 0.14}, {-0.3, 0.16}, {-0.18, 0.3}});
  turned(form, body, {{-0.18, 0.3}, {-0.06, 0.48}, {0.26, 0.48}, {0.36, 0.42}, {0.46, 0.17}});
  turned(form, SHELL_BLACK, {{0.46, 0.17}, {0.9, 0.13}, {0.96, 0.09}, {0.98, 0}});
  fins(form, 6, -0.64, -0.34, 0.1, 0.47, 0.35);
}
// The copper band is the widest part at 0.5; the body stays just inside it at 0.49 or less.
void flying_he(Form& form) {
  const Paint body = coat("5f654f");
  turned(form, body, {{-0.64, 0}, {-0.64, 0.4}, {-0.48, 0.47}, {-0.42, 0.47}});
  turned(form, COPPER, {{-0.42, 0.47}, {-0.41, 0.5}, {-0.33, 0.5}, {-0.32, 0.48}});
  turned(form, body, {{-0.32, 0.48}, {0.16, 0.49}, {0.45, 0.42}, {0.74, 0.27}, {0.84, 0.18}});
  turned(form, SHELL_STEEL, {{0.84, 0.18}, {0.94, 0.12}, {1.0, 0.07}, {1.01, 0}});
}
void flying_hesh(Form& form) {
  const Paint body = coat("6b7466");
  turned(form, body, {{-0.58, 0}, {-0.58, 0.44}, {-0.48, 0.48}, {-0.42, 0.48}});
  turned(form, COPPER, {{-0.42, 0.48}, {-0.41, 0.5}, {-0.34, 0.5}, {-0.33, 0.48}});
  turned(form, body, {{-0.33, 0.48}, {0.42, 0.48}, {0.58, 0.43}, {0.68, 0.32}});
  turned(form, SHELL_BLACK, {{0.68, 0.32}, {0.74, 0.18}, {0.76, 0}});
}
// The body is split at 0 to 0.07 to let in a pale ring of the same radius, so the ring is a change
// of paint and not a step.
void flying_smoke(Form& form) {
  const Paint body = coat("8f8a72"), ring = coat("d2ccb2");
  turned(form, body, {{-0.64, 0}, {-0.64, 0.42}, {-0.5, 0.47}, {-0.42, 0.47}});
  turned(form, COPPER, {{-0.42, 0.47}, {-0.41, 0.5}, {-0.33, 0.5}, {-0.32, 0.48}});
  turned(form, body, {{-0.32, 0.48}, {0, 0.485}});
  turned(form, ring, {{0, 0.485}, {0.07, 0.485}});
  turned(form, body, {{0.07, 0.485}, {0.2, 0.48}, {0.48, 0.4}, {0.76, 0.25}});
  turned(form, SHELL_STEEL, {{0.76, 0.25}, {0.82, 0.19}, {0.95, 0.1}, {0.97, 0}});
}

void save(std::string_view name, const Form& form) {
  save_model(Text::format("assets/gun_system/%s.glb", name), form);
}

}  // namespace

// Builds and writes the models family by family. The order within a pass matters: a form is built
// in true proportions, shaded, and only then brought to unit size, so the shading sees the real
// shape.
void make_guns() {
  const struct {
    const char* name;
    void (*build)(Form&);
    // The same length in radii that the builder passes to barrel(); it is used to undo it.
    double slender;
  } BARRELS[] = {{"smoothbore_barrel", smoothbore_barrel, 48}, {"howitzer_barrel", howitzer_barrel, 22}};
  for (const auto& [name, build, slender] : BARRELS) {
    Form form;
    build(form);
    form.shade(0.5, false);
    // Shrinks the length alone, so the result is a cylinder of radius 1 and length 1 that starts
    // at the origin. fill() is not used here, since the barrel has to keep its origin at the
    // breech.
    form.place(scaled({1, 1, 1 / slender}));
    save(name, form);
  }
  for (const bool howitzer : {false, true}) {
    const Set& set = howitzer ? HOWITZERS : SMOOTHBORE;
    Form housing, cradle;
    receiver(housing, set, howitzer ? Vec3(0.43, 0.35, 0.39) : Vec3(0.42, 0.31, 0.43), howitzer);
    recoil(cradle, set, howitzer ? Vec3(0.55, 0.24, 0.54) : Vec3(0.46, 0.21, 0.52), howitzer);
    for (Form* form : {&housing, &cradle}) {
      form->shade(0.6, false);
      form->fill(Vec3(1), false);
    }
    save(howitzer ? "howitzer_receiver" : "smoothbore_receiver", housing);
    save(howitzer ? "howitzer_recoil" : "smoothbore_recoil", cradle);
  }

  const struct {
    const char* name;
    void (*build)(Form&);
    // Handed to fill() as it is, and set for the two rangefinders.
    bool standing;
  } DEVICES[] = {{"azimuth_stabilizer", azimuth_stabilizer, false},
                 {"elevation_stabilizer", elevation_stabilizer, false},
                 {"optical_rangefinder", optical_rangefinder, true},
                 {"laser_rangefinder", laser_rangefinder, true}};
  for (const auto& [name, build, standing] : DEVICES) {
    Form form;
    build(form);
    form.shade(0.7, true);
    form.fill(Vec3(1), standing);
    save(name, form);
  }
  for (const bool full : {true, false}) {
    Form form;
    carousel(form, full);
    form.shade(0.6, false);
    form.fill(Vec3(1), false);
    save(full ? "carousel_carrier" : "carousel_carrier_low", form);
  }

  const struct {
    const char* name;
    void (*build)(Form&);
  } FLYING[] = {{"flight_dart", flying_dart},
                {"flight_heat", flying_heat},
                {"flight_he", flying_he},
                {"flight_hesh", flying_hesh},
                {"flight_smoke", flying_smoke}};
  // Saved as built, without fitting to a box: the profiles are already in shares, and a dart
  // stretched to fill the width would lose its slimness against the other shells.
  for (const auto& [name, build] : FLYING) {
    Form form;
    build(form);
    save(name, form);
  }
}

}  // namespace tess
