// The hall itself: walls, windows, roof, lamps and crane.

#include "hall/shapes.hpp"

namespace tess::Hall {

namespace {

constexpr double WALL = 0.3;  // m that windows lie back
constexpr double CONCRETE_HEIGHT = 1.5, SEAM = 1.24;
constexpr Vec3 GROUND_LIGHT{0.36, 0.4, 0.4}, SKY_LIGHT{0.74, 0.85, 0.93};

const Paint STEEL = paint("566168"), PANEL = paint("9a9f9e"), BASE = paint("6d7674", CONCRETE),
            ROOF = paint("7c8284"), GUARD = paint("b08436"), CRANE = paint("c79a3e");

// A wall that is built along x, with the room at +z, and put in its place.
struct Wall {
  Form& form;
  Transform pose;
  double half;  // of its length

  // Facing the room, `out` metres in front of the wall.
  void panel(double from, double to, double low, double high, const Paint& look, double out = 0) const {
    form.paint = look;
    Form flat;
    flat.paint = look;
    quad(flat, {from, low, out}, {to - from, 0, 0}, {0, high - low, 0});
    form.add(flat, pose);
  }
  // `without` names the sides left out. FRONT is the one at low z, against the wall, where it
  // can't be seen.
  void solid(const Box& box, const Paint& look, int without = FRONT) const {
    Form part;
    part.paint = look;
    block(part, box, without);
    form.add(part, pose);
  }
  void closed(double from, double to, double low, double high) const {
    Form sheets;
    sheets.paint = paint("9a9f9e", SHEETS);
    quad(sheets, {from, low, 0}, {to - from, 0, 0}, {0, high - low, 0});
    // u counts sheets, one for 1.24 m, from the wall's middle: x = 6.2 gives 5. It comes from the
    // place and not from the panel's own edge, so panels above each other have their seams in
    // line. This has to happen before the pose moves the corners out of the wall's own
    // coordinates.
    for (Form::Corner& corner : sheets.surfaces[0].corners) corner.uv = {corner.at.x / SEAM, 0.5};
    form.add(sheets, pose);
  }
};

// A glowing quad whose corners take their colour from their height: ground light up to 2.1 m, sky
// light from 3.3 m, and half of both at 2.7 m. Between corners the colour just blends, so a tall
// quad would lose the horizon; callers have to cut it into strips where that shows.
void add_light(const Wall& wall, double from, double to, double low, double high, double out,
               const Finish& finish = GLOWING, const Rect& panes = {}) {
  // The horizon: what is below is the yard.
  constexpr double HORIZON = 2.1, HAZE = 1.2;
  const auto light = [&](double y) {
    return lerp(GROUND_LIGHT, SKY_LIGHT, smoothstep(HORIZON, HORIZON + HAZE, y));
  };
  Form pane;
  pane.paint = paint("ffffff", finish);
  quad(pane, {from, low, out}, {to - from, 0, 0}, {0, high - low, 0});
  for (Form::Corner& corner : pane.surfaces[0].corners) {
    corner.color = glow(light(corner.at.y));
    corner.uv = (Vec2(corner.at) - panes.low) / panes.size();
  }
  wall.form.add(pane, wall.pose);
}

void add_window(const Wall& wall, Form& frames, double middle, const Span& span) {
  const double left = middle - PANE / 2, right = middle + PANE / 2;
  // Rows are rounded to a height near 0.98 m: an opening of 6 m gives 6.12, so 6 rows of 1 m. The
  // pane's size then follows from the count and fills the opening without a rest.
  const int columns = 6, rows = int(std::lround((span.high - span.low) / 0.98));
  const Vec2 pane{PANE / columns, (span.high - span.low) / rows};
  // From a sill at 1.6 m the strips end at 2.2, 2.8 and 3.4 m; once past 3.3 m, where the haze
  // ends, one strip takes the rest. The 0.01 stops rounding from adding a sliver at the top. Each
  // strip gets the same Rect, so the panes' pattern runs on across them.
  for (double low = span.low; low < span.high - 0.01;) {  // in strips, for the horizon
    const double high = std::min(span.high, low < 3.3 ? low + 0.6 : span.high);
    add_light(wall, left, right, low, high, -WALL, PANES, Rect::at({left, span.low}, pane));
    low = high;
  }
  // Every third bar is a thick one.
  const Wall bars{frames, wall.pose, wall.half};
  // Of 7 upright bars, numbers 0, 3 and 6 are thick: both edges and the middle. They lie 5 cm
  // before the panes, so the two don't share a plane.
  for (int i = 0; i <= columns; ++i) {
    const double x = left + i * pane.x, half = i % 3 == 0 ? 0.05 : 0.025;
    bars.panel(x - half, x + half, span.low, span.high, STEEL, -WALL + 0.05);
  }
  for (int i = 0; i <= rows; ++i) {
    const double y = span.low + i * pane.y, half = i % 3 == 0 ? 0.05 : 0.025;
    bars.panel(left, right, y - half, y + half, STEEL, -WALL + 0.05);
  }
  // The opening's own depth.
  wall.solid({{left, span.low - 0.06, -WALL}, {right, span.low, 0.05}}, BASE, FRONT | BELOW | LEFT | RIGHT);
  constexpr int ALL = LEFT | RIGHT | BELOW | ABOVE | FRONT | REAR;
  // Thin boxes around the opening, each with just the face that looks into it: the lower one
  // above, the right one at the left edge, the left one at the right edge.
  wall.solid({{left, span.high, -WALL}, {right, span.high + 0.02, 0}}, PANEL, ALL & ~BELOW);
  wall.solid({{left - 0.02, span.low, -WALL}, {left, span.high, 0}}, PANEL, ALL & ~RIGHT);
  wall.solid({{right, span.low, -WALL}, {right + 0.02, span.high, 0}}, PANEL, ALL & ~LEFT);
}

void add_columns(const Wall& wall) {
  for (int i = 0; i <= BAYS; ++i) {
    // Columns stand on the borders of the bays, so there is one more than there are bays. The 2.0
    // keeps the half: 7 bays would run from -3.5 to 3.5 times BAY.
    const double x = (i - BAYS / 2.0) * BAY;
    // Two flanges and the web between them.
    wall.solid({{x - 0.19, 0, 0.5}, {x + 0.19, HEIGHT - 1.2, 0.54}}, STEEL, BELOW | ABOVE);
    wall.solid({{x - 0.03, 0, 0.02}, {x + 0.03, HEIGHT - 1.2, 0.5}}, STEEL, BELOW | ABOVE | FRONT | REAR);
    wall.solid({{x - 0.19, 0, 0}, {x + 0.19, HEIGHT - 1.2, 0.04}}, STEEL, BELOW | ABOVE | FRONT);
    wall.solid({{x - 0.24, 0, 0}, {x + 0.24, 1.15, 0.6}}, GUARD, BELOW | FRONT);
  }
}

void add_side(Plan& plan, bool left) {
  const Span span = left ? LEFT_WINDOWS : RIGHT_WINDOWS;
  // A reference into plan.building, so nothing is added there until the wall is done. The bars go
  // to plan.frames, which add_window may fill meanwhile.
  Piece& piece = plan.building.emplace_back(Piece{left ? "Left wall" : "Right wall"});
  // The turn points the wall's +z into the room: towards +x on the left, -x on the right. Its x
  // then runs along the hall, in opposite directions on the two sides.
  const Wall wall{piece.form, pose_at({left ? -HALF_WIDTH : HALF_WIDTH, 0, 0}, {0, left ? 90.0 : -90.0, 0}),
                  HALF_LENGTH};
  wall.panel(-wall.half, wall.half, 0, CONCRETE_HEIGHT, BASE);
  if (span.low > CONCRETE_HEIGHT) wall.closed(-wall.half, wall.half, CONCRETE_HEIGHT, span.low);
  wall.closed(-wall.half, wall.half, span.high, HEIGHT);
  for (int i = 0; i <= BAYS; ++i) {
    const double x = (i - BAYS / 2.0) * BAY, half = (BAY - PANE) / 2;
    wall.panel(std::max(x - half, -wall.half), std::min(x + half, wall.half), span.low, span.high, PANEL);
  }
  for (int i = 0; i < BAYS; ++i) add_window(wall, plan.frames, bay(i), span);
  add_columns(wall);
  // Pipes along the wall, and the crane's rail.
  wall.solid({{-wall.half, 8.25, 0.35}, {wall.half, 8.5, 0.72}}, STEEL, FRONT | LEFT | RIGHT);
}

void add_ventilator(Plan& plan, const Wall& wall, double x) {
  constexpr double Y = 8.4, HALF = 0.95;
  const Paint housing = paint("7d888c"), dark = paint("2d3336");
  wall.solid({{x - HALF, Y - HALF, 0}, {x + HALF, Y + HALF, 0.05}}, housing, FRONT);
  wall.form.paint = housing;
  // An outline of radius and height, turned about an axis that the pitch of 90 degrees points into
  // the room. The rim reaches from 0.05 to 0.35 m before the wall.
  wall.form.lathe({{0.78, 0.3}, {0.9, 0.3}, {0.9, 0.0}}, wall.pose * pose_at({x, Y, 0.05}, {90, 0, 0}), 28);
  wall.form.lathe({{0.78, 0.0}, {0.78, 0.3}}, wall.pose * pose_at({x, Y, 0.05}, {90, 0, 0}), 28);
  wall.form.paint = dark;
  wall.form.lathe({{0, 0.012}, {0.8, 0.012}}, wall.pose * pose_at({x, Y, 0.05}, {90, 0, 0}), 28);

  // The rotor is a prop of its own, built around its hub, and takes just the wall's yaw, as bake
  // poses props by place and yaw. At 0.2 m from the wall it sits inside the rim; the blades reach
  // out 0.73 m and the rim begins at 0.78.
  Prop rotor{.asset = "vent_rotor", .at = wall.pose * Vec3{x, Y, 0.2}, .yaw = angles_of(wall.pose.basis).yaw};
  rotor.form.paint = paint("8e999c");
  rotor.form.lathe({{0, 0.07}, {0.1, 0.05}, {0.13, -0.08}}, pose_at({}, {90, 0, 0}), 14);
  for (int i = 0; i < 5; ++i) {
    rotor.form.add(sheet(2, 1, [&](double u, double v) {
      const double out = lerp(0.1, 0.73, u), wide = lerp(0.1, 0.21, u);
      return rotation(BACK, TAU * i / 5) * Vec3{out, (0.5 - v) * 2 * wide, (v - 0.5) * 0.16};
    }));
  }
  plan.props.push_back(std::move(rotor));
}

void add_gate(const Wall& wall, double x) {
  constexpr double HALF = 3.2, HIGH = 5.6;
  const Paint leaf = paint("5f6f76");
  for (int i = 0; i < 7; ++i) {
    // Seven leaves of 0.8 m fill the 5.6 m of HIGH, with 3 cm between them, where the dark panel
    // behind shows.
    const double low = i * 0.8;
    wall.solid({{x - HALF, low + 0.015, 0}, {x + HALF, low + 0.785, 0.08}}, leaf,
               FRONT | (i == 0 ? int(BELOW) : 0));
    if (i != 4) continue;
    for (int k = 0; k < 6; ++k) {
      // Six panes in the fifth leaf, 1 cm before its face. They begin at 3.4 m, above the
      // horizon's haze, so they have plain sky light and need no strips.
      const double left = x - HALF + 0.35 + k * 0.98;
      add_light(wall, left, left + 0.78, low + 0.2, low + 0.62, 0.09);
    }
  }
  wall.panel(x - HALF, x + HALF, 0, HIGH, paint("2f3638"), 0.01);
  for (const double side : {-1, 1}) {
    const double at = x + side * (HALF + 0.2);
    wall.solid({{at - 0.17, 0, 0}, {at + 0.17, HIGH + 0.3, 0.35}}, GUARD);
  }
  wall.solid({{x - HALF - 0.37, HIGH, 0}, {x + HALF + 0.37, HIGH + 0.5, 0.4}}, STEEL);
}

void add_end(Plan& plan, bool rear) {
  Piece& piece = plan.building.emplace_back(Piece{rear ? "Rear wall" : "Front wall"});
  const Wall wall{piece.form, pose_at({0, 0, rear ? HALF_LENGTH : -HALF_LENGTH}, {0, rear ? 180.0 : 0.0, 0}),
                  HALF_WIDTH};
  wall.panel(-wall.half, wall.half, 0, CONCRETE_HEIGHT, BASE);
  wall.closed(-wall.half, wall.half, CONCRETE_HEIGHT, HEIGHT);
  for (const double x : {-11.9, 11.9}) wall.solid({{x - 0.17, 0, 0}, {x + 0.17, HEIGHT, 0.28}}, STEEL);
  wall.solid({{-wall.half, 6.2, 0}, {wall.half, 6.4, 0.12}}, STEEL, FRONT | LEFT | RIGHT);
  // Seen from the room, the rear wall's x runs the other way.
  if (rear) add_gate(wall, 3);
  // In the wall's own x: -5.5 on the rear wall is 5.5 in the hall, just as the gate at 3 stands
  // around -3, where add_floor paints its stripes.
  add_ventilator(plan, wall, rear ? -5.5 : -6);
  if (!rear) {  // a way out
    wall.solid({{4.4, 0, 0}, {5.6, 2.25, 0.06}}, paint("59646a"));
    wall.solid({{4.28, 0, 0}, {5.72, 2.37, 0.03}}, paint("b9bfbd"));
    // Frame, door and pane reach 0.03, 0.06 and 0.07 m out, so the smaller shows before the
    // larger. The pane ends at 1.95 m, below the horizon, and has ground light alone.
    add_light(wall, 4.75, 5.25, 1.35, 1.95, 0.07);
  }
}

void add_roof(Plan& plan) {
  Form& roof = plan.building.emplace_back(Piece{"Roof"}).form;
  roof.paint = ROOF;
  const double edges[] = {-HALF_WIDTH,
                          -ROOFLIGHT_X - ROOFLIGHT_WIDTH / 2,
                          -ROOFLIGHT_X + ROOFLIGHT_WIDTH / 2,
                          ROOFLIGHT_X - ROOFLIGHT_WIDTH / 2,
                          ROOFLIGHT_X + ROOFLIGHT_WIDTH / 2,
                          HALF_WIDTH};
  for (int i = 0; i < 5; ++i) {
    roof.paint = i % 2 ? paint("ffffff", GLOWING) : ROOF;
    if (i % 2) roof.paint.color = glow({0.8, 0.9, 0.97});
    // Naming x before z turns the face down into the hall; the floor's quads name z first and face
    // up.
    quad(roof, {edges[i], HEIGHT, -HALF_LENGTH}, {edges[i + 1] - edges[i], 0, 0}, {0, 0, 2 * HALF_LENGTH});
  }
  for (int i = 0; i <= BAYS; ++i) {
    const double z = clamp((i - BAYS / 2.0) * BAY, -HALF_LENGTH + 0.2, HALF_LENGTH - 0.2);
    roof.paint = STEEL;
    block(roof, {{-17.6, 9.7, z - 0.09}, {17.6, 9.86, z + 0.09}}, LEFT | RIGHT);
    block(roof, {{-17.6, 10.72, z - 0.09}, {17.6, 10.88, z + 0.09}}, LEFT | RIGHT);
    constexpr int FIELDS = 16;
    for (int k = 0; k < FIELDS; ++k) {
      const double from = lerp(-17.4, 17.4, k / double(FIELDS)),
                   to = lerp(-17.4, 17.4, (k + 1) / double(FIELDS));
      // 16 fields of 2.175 m, rising and falling in turn, so a rod starts where the last one
      // ended. The ends at 9.8 and 10.8 m lie inside the lower and the upper beam.
      const bool up = k % 2 == 0;
      roof.rod({from, up ? 9.8 : 10.8, z}, {to, up ? 10.8 : 9.8, z}, 0.05, 4);
    }
  }

  // If plan.building is a vector, adding a piece may move those before it, so roof must not be
  // used from here on.
  Form& lamps = plan.building.emplace_back(Piece{"Lamps"}).form;
  for (int i = 0; i < BAYS; ++i) {
    for (const double side : {-1, 1}) {
      for (const double x : LAMPS_X) {
        const Vec3 at{side * x, LAMP_HEIGHT, bay(i)};
        lamps.paint = paint("3f484c");
        lamps.rod(at + UP * 0.3, at + UP * 1.4, 0.02, 4);
        lamps.lathe({{0.28, -0.1}, {0.3, -0.05}, {0.12, 0.3}, {0, 0.34}}, tess::at(at), 12);
        lamps.paint = paint("ffffff", GLOWING);
        lamps.paint.color = glow({1, 0.93, 0.78});
        // The glowing disc lies 2 cm above the shade's rim. bake lights the hall from its own
        // points, placed by the same LAMPS_X, LAMP_HEIGHT and bays, so a lamp moved here alone
        // would leave its light behind.
        lamps.lathe({{0.28, -0.08}, {0, -0.08}}, tess::at(at), 12);
      }
    }
  }
}

void add_crane(Plan& plan) {
  constexpr double Z = 17.3, Y = 8.6, HOIST = 4.4;
  Form& crane = plan.building.emplace_back(Piece{"Crane"}).form;
  crane.paint = CRANE;
  for (const double z : {Z - 0.9, Z + 0.9})
    block(crane, {{-17.2, Y, z - 0.175}, {17.2, Y + 0.75, z + 0.175}}, 0);
  for (const double x : {-17.2, 17.2})
    block(crane, {{x - 0.2, Y - 0.05, Z - 1.7}, {x + 0.2, Y + 0.4, Z + 1.7}}, 0);
  crane.paint = paint("414b50");
  block(crane, {{HOIST - 0.6, Y + 0.75, Z - 1.1}, {HOIST + 0.6, Y + 1.1, Z + 1.1}}, 0);
  crane.rod({HOIST, Y + 0.8, Z}, {HOIST, Y - 0.6, Z}, 0.25, 12);

  // It hangs from its cables.
  Prop hook{.asset = "hoist_hook", .at = {HOIST, Y - 0.55, Z}};
  hook.form.paint = paint("2b3032");
  for (const double x : {-0.09, 0.09}) hook.form.rod({x, 0, 0}, {x, -1.35, 0}, 0.012, 5);
  hook.form.paint = CRANE;
  hook.form.box({0.34, 0.42, 0.2}, tess::at({0, -1.55, 0}), 0.02);
  hook.form.paint = paint("4a5256");
  hook.form.rod({0, -1.75, 0}, {0, -1.93, 0}, 0.035, 8);
  // The curve starts at 90 degrees, 0.12 m above its middle at -2.05: that is -1.93, just where
  // the straight rod ends.
  hook.form.tube(arc({0, -2.05, 0}, 0.12, radians(90), radians(-190), 10), 0.035, 7);
  plan.props.push_back(std::move(hook));
}

void add_floor(Plan& plan) {
  Form& floor = plan.floor;
  floor.paint = paint("8f8e89");
  // Both lists must rise and hold the deck's edges, so that quads end there and those under the
  // deck can be left out whole. That needs DECK.low.x between -7 and 0, and DECK.low.z between -10
  // and -3.
  const std::vector<double> xs{-18, -14, -10, -7, DECK.low.x, 0, DECK.high.x, 7, 10, 14, 18};
  const std::vector<double> zs{-21.45, -18, -14, -10, DECK.low.z, -3, 0, 3, DECK.high.z, 10, 14, 18, 21.45};
  for (std::size_t i = 0; i + 1 < xs.size(); ++i) {
    for (std::size_t k = 0; k + 1 < zs.size(); ++k) {
      const bool under =
          xs[i] >= DECK.low.x && xs[i + 1] <= DECK.high.x && zs[k] >= DECK.low.z && zs[k + 1] <= DECK.high.z;
      if (!under) quad(floor, {xs[i], 0, zs[k]}, {0, 0, zs[k + 1] - zs[k]}, {xs[i + 1] - xs[i], 0, 0});
    }
  }
  const auto strip = [&](const Vec2& low, const Vec2& high, const char* color, double up) {
    floor.paint = paint(color);
    quad(floor, {low.x, up, low.y}, {0, 0, high.y - low.y}, {high.x - low.x, 0, 0});
  };
  // Where the gate opens. Thinner lines are drawn by the game, see floor_marks.glsl.
  for (int i = 0; i < 9; ++i) {
    // Nine stripes of 0.36 m with gaps as wide, from -6.2 to -0.08: about the width of the gate,
    // which reaches from -6.2 to 0.2 in the hall's x.
    const double x = -6.2 + i * 0.72;
    strip({x, 18.6}, {x + 0.36, 18.75}, "b08a3c", 0.006);
  }
}

void add_deck(Plan& plan) {
  Form& deck = plan.deck;
  const double top = DECK.high.y;
  deck.paint = paint("83868a", POURED);
  quad(deck, {DECK.low.x, top, DECK.low.z}, {0, 0, DECK.size().z}, {DECK.size().x, 0, 0});
  deck.paint = paint("8f9392", POURED);
  block(deck, DECK, ABOVE | BELOW);
  const auto strip = [&](const Vec2& low, const Vec2& high, const char* color) {
    deck.paint = paint(color, POURED);
    // 3 mm above the deck, as two faces in one plane would flicker.
    quad(deck, {low.x, top + 0.003, low.y}, {0, 0, high.y - low.y}, {high.x - low.x, 0, 0});
  };
  const Vec2 low{DECK.low.x + 0.25, DECK.low.z + 0.25}, high{DECK.high.x - 0.25, DECK.high.z - 0.25};
  constexpr double WIDE = 0.12;
  strip(low, {low.x + WIDE, high.y}, "a88a3c");
  strip({high.x - WIDE, low.y}, high, "a88a3c");
  // The short strips fit between the long ones; at the same height they would otherwise overlap in
  // the corners.
  strip({low.x + WIDE, low.y}, {high.x - WIDE, low.y + WIDE}, "a88a3c");
  strip({low.x + WIDE, high.y - WIDE}, {high.x - WIDE, high.y}, "a88a3c");
  for (const double x : {-2.9, 2.9}) strip({x - 0.025, low.y + 0.5}, {x + 0.025, high.y - 0.5}, "45494b");
}

}  // namespace

void add_building(Plan& plan) {
  for (const bool first : {true, false}) {
    add_side(plan, first);
    add_end(plan, first);
  }
  add_roof(plan);
  add_crane(plan);
  add_floor(plan);
  add_deck(plan);
}

}  // namespace tess::Hall
