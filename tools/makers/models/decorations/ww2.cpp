// Stowage of the great war on tracks.

#include "models/decorations/decorations.hpp"

namespace tess {

namespace {

// A steel dome over an oval head. `rim` widens it below `brow`, a share of its height.
Shell dome(Form& form, const Vec3& size, double brow, const std::function<Vec3(const Vec3&)>& rim) {
  const int rings = form.full() ? 12 : 5;
  std::vector<Vec2> profile;
  for (int i = 0; i <= rings; ++i) {
    const double angle = PI / 2 * i / rings;
    // The profile has unit size: the crown at (0, 1), then a quarter ellipse down to (1, brow).
    // With a brow of 0.42 the round part takes the upper 0.58 of the height.
    profile.emplace_back(std::sin(angle), brow + (1 - brow) * std::cos(angle));
  }
  // The wall below the brow is straight; its two middle rows exist to give `rim` points to move.
  // Without them a flare would be one flat band from brow to edge.
  for (double y : {brow * 0.66, brow * 0.33, 0.0}) profile.emplace_back(1, y);
  Shell steel = lathe(profile, form.sides(28));
  // `rim` sees the unit dome, with x and z from -1 to 1 and y from 0 at the edge to 1 at the
  // crown. The size comes after it, and 0.5 turns the unit radius into half the full width and
  // length.
  steel.bend([&](const Vec3& p) { return rim(p) * size * Vec3(0.5, 1, 0.5); });
  return steel;
}

// The inside, so that a helmet on its side or seen from below is not hollow paint.
void lining(Form& form, const Vec3& size) {
  form.paint = Paints::LEATHER;
  // These radii are shares of the full size, not halved as in dome(): 0.44 of a width of 0.235 is
  // 0.103, which stays inside the steel's half width of 0.1175.
  form.add(lathe({{0.44, 0.04}, {0.36, 0.3}, {0, 0.42}}, form.sides(16)).bend([&](const Vec3& p) {
    return p * size;
  }));
}

// Flared over ears and neck, with a step above the brow.
void german_helmet(Form& form) {
  const Vec3 size(0.235, 0.17, 0.285);
  form.paint = Paints::GREY.colored("5f665c");
  form.paint.wear = 0.35;
  form.add(dome(form, size, 0.42, [](const Vec3& p) {
    // `low` grows from 0 at y 0.46 to 1 at the edge, so the crown keeps its shape. The front is
    // -z. At the middle of the back edge the flare is 0.06 + 0.13 = 0.19, which lengthens z by
    // about 22 percent.
    const double low = smoothstep(0.46, 0.0, p.y), side = std::abs(p.x), rear = smoothstep(-0.5, 0.6, p.z);
    const double flare = low * (0.06 + 0.13 * rear + 0.05 * side);
    // The front rim stands higher than the neck.
    const double lift = low * 0.24 * smoothstep(0.1, -0.8, p.z) * (1 - low * 0.2);
    return Vec3(p.x * (1 + flare), p.y + lift, p.z * (1 + flare * 1.15));
  }));
  for (double side : {-1.0, 1.0}) {
    form.paint = Paints::STEEL;
    // The turn about z tips the upright bolt 80 degrees outwards, so its sign has to follow the
    // side.
    form.bolt(pose_at({side * 0.115, 0.085, -0.02}, {0, 0, -side * 80}), 0.008);
  }
  lining(form, size);
}

// A plain bowl with a small rim that runs straight around.
void soviet_helmet(Form& form) {
  const Vec3 size(0.245, 0.17, 0.285);
  form.paint = Paints::GREEN.colored("4e5a3e");
  form.paint.wear = 0.35;
  form.add(dome(form, size, 0.25, [](const Vec3& p) {
    const double low = smoothstep(0.3, 0.0, p.y);
    // The edge grows by 18 percent at the front, 9 at the back and 4 in between, where both steps
    // are 0.
    const double peak = low * (0.04 + 0.14 * smoothstep(-0.3, -1, p.z) + 0.05 * smoothstep(0.3, 1, p.z));
    return Vec3(p.x * (1 + low * 0.05), p.y - 0.02 * low, p.z * (1 + peak));
  }));
  form.paint = Paints::STEEL;
  // Two rivets sit on either side, 0.6 radians before and behind the middle. The x and z turns
  // share out 90 degrees by sine and cosine, so each rivet leans outwards from where it stands.
  for (double angle : {0.6, -0.6, PI - 0.6, PI + 0.6})
    form.bolt(pose_at({0.122 * std::cos(angle), 0.055, 0.14 * std::sin(angle)},
                      {90 * std::sin(angle), 0, -90 * std::cos(angle)}),
              0.005);
  lining(form, size);
}

// Tall and round, with a rolled rim, a short peak and a net of string.
void american_helmet(Form& form) {
  const Vec3 size(0.235, 0.19, 0.275);
  form.paint = Paints::OLIVE.colored("5a5c42");
  form.paint.wear = 0.3;
  // Kept under a name because the net below runs its points through the same shaping as the steel.
  const auto rim = [](const Vec3& p) {
    const double low = smoothstep(0.22, 0.0, p.y), front = smoothstep(0, -1, p.z);
    return Vec3(p.x * (1 + 0.06 * low), p.y + 0.05 * low * front, p.z * (1 + low * (0.05 + 0.1 * front)));
  };
  form.add(dome(form, size, 0.3, rim));
  lining(form, size);
  form.paint = Paints::ROPE.colored("7d7a58");
  if (!form.full()) return;
  for (int i = 0; i < 12; ++i) {
    for (double twist : {1.0, -1.0}) {
      Path string;
      for (int k = 0; k <= 8; ++k) {
        // Strings begin at 0.12 of the way down, since at 0 all 24 would meet in one point on the
        // crown. Those with opposite twist drift 0.75 radians either way and cross, which makes
        // the meshes.
        const double up = PI / 2 * (0.12 + 0.88 * k / 8), around = TAU * i / 12 + twist * 0.75 * k / 8;
        // This repeats the curve of dome() for a brow of 0.3, so the 0.3 and 0.7 must change
        // together with the brow passed above. The last point, k = 8, lies on the brow.
        const Vec3 on(std::sin(up) * std::cos(around), 0.3 + 0.7 * std::cos(up),
                      std::sin(up) * std::sin(around));
        // The factors 0.508 and 1.01 lift the string just off the steel: at the side by 0.008 *
        // 0.235, about 0.0019, or roughly its own radius.
        string.push_back(rim(on) * size * Vec3(0.508, 1.01, 0.508));
      }
      form.tube(string, 0.0018, 3);
    }
  }
}

void one_jerrycan(Form& form) {
  form.paint = Paints::OLIVE;
  jerrycan(form);
}

void jerrycan_rack(Form& form) {
  const Paint colors[] = {Paints::OLIVE, Paints::SAND, Paints::OLIVE, Paints::GREEN};
  for (int i = 0; i < 4; ++i) {
    // Each can is built in a form of its own, at the same detail, so that it can be squeezed and
    // turned as a whole without touching what the rack already holds.
    Form can(form.detail);
    can.paint = colors[i];
    jerrycan(can);
    // The squeeze acts first, on the can's own x, which the quarter turn then lays along the
    // rack's depth. The cans stand at x -0.267, -0.089, 0.089 and 0.267.
    form.add(can, pose_at({(i - 1.5) * 0.178, 0.014, 0}, {0, 90, 0}) * scaled({0.62, 1, 1}));
  }
  form.paint = Paints::IRON;
  for (double y : {0.02, 0.19}) {
    for (double z : {-1.0, 1.0}) form.box({0.76, 0.03, 0.006}, at({0, y, z * 0.115}), 0.002);
    for (double x : {-1.0, 1.0}) form.box({0.006, 0.03, 0.23}, at({x * 0.377, y, 0}), 0.002);
  }
  form.box({0.75, 0.008, 0.23}, at({0, 0.006, 0}), 0.002);
  // The inner posts at 0 and 0.18 to either side stand level with the gaps between cans, which are
  // 0.178 apart.
  for (double x : {-0.377, -0.18, 0.0, 0.18, 0.377})
    for (double z : {-1.0, 1.0}) form.box({0.02, 0.2, 0.006}, at({x, 0.1, z * 0.113}), 0.002);
  form.paint = Paints::WEBBING;
  form.box({0.75, 0.004, 0.03}, at({0, 0.474, 0}), 0);
}

void sandbags(Form& form) {
  const struct {
    Vec3 at;
    double turn;
    int seed;
  } BAGS[] = {{{-0.21, 0.075, 0.1}, 4, 1}, {{0.21, 0.075, 0.1}, -5, 2}, {{-0.2, 0.075, -0.11}, -3, 3},
              {{0.22, 0.078, -0.1}, 6, 4}, {{0.0, 0.2, 0.05}, 8, 5},    {{-0.02, 0.21, -0.12}, -7, 6}};
  for (const auto& bag : BAGS) {
    // Set anew for each bag, because the last pass left the rope's paint. The seed also picks the
    // shade: seeds 1 to 4 darken by 0.04, 0.08, 0.12 and 0.
    form.paint = darker(Paints::CANVAS_SAND, 0.04 * (bag.seed % 4));
    const Transform place = pose_at(bag.at, {0, bag.turn, 0});
    sack(form, {0.42, 0.165, 0.225}, place, bag.seed, 0.5);
    // The tied mouth.
    form.add(cushion({0.05, 0.09, 0.16}, 0.6, form.sides(10), 4), place * at({0.21, 0.005, 0}));
    form.paint = Paints::ROPE;
    if (form.full()) form.box({0.008, 0.07, 0.12}, place * at({0.2, 0.005, 0}), 0.003);
  }
}

void wooden_case(Form& form) {
  const Vec3 size(0.7, 0.365, 0.45);
  form.paint = Paints::BOARDS.colored("8b8a62");
  wooden_chest(form, size, 3);
  Random random(9);
  for (double x : {-0.26, 0.26}) {
    // Battens reach from z 0.212 to 0.232 and so stand 0.007 proud of the case, whose side is at
    // 0.225. The lid's batten is 0.47 long to cover their upper ends.
    for (double z : {-1.0, 1.0}) board(form, {0.07, 0.33, 0.02}, at({x, 0.168, z * 0.222}), random);
    board(form, {0.07, 0.02, 0.47}, at({x, 0.372, 0}), random);
  }
  for (double x : {-0.1, 0.1}) clasp(form, {x, 0.3, 0.212}, 0.06);
  form.paint = Paints::ROPE;
  for (double side : {-1.0, 1.0}) {
    const double x = side * 0.345;
    // Both ends lie at 0.345, just inside the case's side at 0.35, so the rope seems to come out
    // of the wood. `side` mirrors the outward bulge.
    const Vec3 loop[] = {{x, 0.24, -0.09},
                         {x + side * 0.014, 0.2, -0.07},
                         {x + side * 0.018, 0.17, 0},
                         {x + side * 0.014, 0.2, 0.07},
                         {x, 0.24, 0.09}};
    rope(form, curve(loop, form.full() ? 5 : 1), 0.009);
  }
}

void blankets(Form& form) {
  const Paint cloths[] = {Paints::BLANKET, Paints::BLANKET.colored("6b6f58"),
                          Paints::BLANKET.colored("8d8468")};
  for (int i = 0; i < 3; ++i) {
    form.paint = cloths[i];
    const double thick = 0.058, y = thick * (i + 0.5);
    // Each fold is 4 percent thicker than the step between folds, so that the ripples below open
    // no gaps. Adding `i` to the sampled point gives each fold its own ripples.
    Shell fold = cushion({0.53 - 0.012 * i, thick * 1.04, 0.355}, 0.28, form.sides(24), 6);
    fold.bend([&](const Vec3& p) {
      return p + Vec3(0, 0.006 * mottled(p + Vec3(i), 0.14), 0.008 * mottled(p + Vec3(3 + i), 0.1));
    });
    form.add(fold, at({0.006 * (i - 1), y, 0}));
  }
  for (double x : {-0.14, 0.14}) strap(form, x, scaled(rounded({0.365, 0.178}, 0.03, 3), {1, 1}, {0, 0.088}));
}

void ammunition_case(Form& form) {
  form.paint = Paints::GREEN;
  form.box({0.51, 0.2, 0.215}, at({0, 0.1, 0}), 0.006);
  form.box({0.525, 0.045, 0.23}, at({0, 0.222, 0}), 0.008);
  for (double z : {-1.0, 1.0}) {
    form.box({0.42, 0.11, 0.006}, at({0, 0.1, z * 0.109}), 0.003);  // a pressed panel
    form.box({0.38, 0.01, 0.008}, at({0, 0.185, z * 0.11}), 0.003);
  }
  for (double x : {-1.0, 1.0}) {
    form.paint = Paints::STEEL;
    form.box({0.008, 0.075, 0.05}, at({x * 0.26, 0.185, 0}), 0.002);
    form.paint = Paints::DARK;
    grip(form, {x * 0.256, 0.12, -0.05}, {x * 0.256, 0.12, 0.05}, {x * 0.014, -0.03, 0}, 0.005);
  }
  form.paint = Paints::DARK;
  grip(form, {-0.07, 0.244, 0}, {0.07, 0.244, 0}, {0, 0.026, 0}, 0.006);
  form.paint = Paints::SAND;
  form.paint.wear = 0;
  // The marks are 0.13, 0.11 and 0.09 long. Their back lies at z 0.112, exactly the face of the
  // pressed panel, so moving the panel means moving them.
  for (int i = 0; i < 3; ++i)
    form.box({0.13 - 0.02 * i, 0.008, 0.001}, at({-0.1, 0.13 - 0.018 * i, 0.1125}), 0);  // stencilled
}

void wooden_track(Form& form) {
  Random random(22);
  form.paint = Paints::BOARDS;
  // Planks 0.086 wide at steps of 0.092 leave gaps of 0.006. The bolts below use the same steps to
  // hit the middle of each plank.
  for (int i = 0; i < 4; ++i) board(form, {0.93, 0.035, 0.086}, at({0, 0.03, (i - 1.5) * 0.092}), random);
  for (double x : {-0.38, -0.13, 0.13, 0.38}) {
    form.paint = darker(Paints::BOARDS, 0.1);
    board(form, {0.07, 0.03, 0.36}, at({x, 0.062, 0}), random);
    form.paint = Paints::DARK;
    if (form.full())
      for (int i = 0; i < 4; ++i) form.bolt(at({x, 0.078, (i - 1.5) * 0.092}), 0.007);
  }
  form.paint = Paints::IRON;
  for (double x : {-1.0, 1.0}) form.box({0.03, 0.05, 0.37}, at({x * 0.455, 0.03, 0}), 0.003);
}

constexpr Decoration ALL[] = {
    {13, german_helmet},   {14, soviet_helmet}, {15, american_helmet}, {16, one_jerrycan},
    {17, jerrycan_rack},   {18, sandbags},      {19, wooden_case},     {20, blankets},
    {21, ammunition_case}, {22, wooden_track},
};

}  // namespace

// The span owns nothing; it stays valid because ALL has static storage.
std::span<const Decoration> war_decorations() {
  return ALL;
}

}  // namespace tess
