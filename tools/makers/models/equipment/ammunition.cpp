// Stowed rounds of unit size: the base at +z, the tip at −z. They lie in racks by the
// hundred, so each is a single turned body with few sides.

#include "engine/core/text.hpp"
#include "kit/model_file.hpp"
#include "models/models.hpp"
#include "models/paints.hpp"

namespace tess {

namespace {

const Finish ROUND{"Round", 0.34, 0.56, 4};

Paint coat(std::string_view color) {
  return {&ROUND, hex_color(color), 0.35, hex_color("c9c2ae"), 0.05};
}
const Paint BRASS = coat("c09b54"), GROOVE = coat("8b6b3f"), BAND = coat("ad824c"), STEEL = coat("8d8f8a"),
            BLACK = coat("3a3c38"), GREEN = coat("5d6650"), GREY = coat("6f7774"), FELT = coat("a8926a");

// A stretch of the body in one colour: radii and places from the base at 0 to the tip at 1.
struct Stretch {
  const Paint& paint;
  std::vector<Vec2> profile;
};

void turned(Form& form, std::vector<Stretch> stretches, int sides = 11) {
  const Vec2* before = nullptr;
  for (Stretch& stretch : stretches) {
    if (before && *before != stretch.profile.front())
      stretch.profile.insert(stretch.profile.begin(), *before);
    before = &stretch.profile.back();
    form.paint = stretch.paint;
    form.add(lathe(stretch.profile, sides));
  }
}

// The case with its rim, up to the mouth that holds the shell.
std::vector<Stretch> cased(double mouth, double neck, std::vector<Stretch> shell) {
  std::vector<Stretch> all{
      {BRASS, {{0, 0}, {0.5, 0}, {0.5, 0.018}, {0.44, 0.03}}},
      {GROOVE, {{0.44, 0.03}, {0.46, 0.05}}},
      {BRASS, {{0.46, 0.05}, {0.445, mouth - 0.07}, {neck, mouth - 0.02}, {neck, mouth}}},
  };
  for (Stretch& stretch : shell) all.push_back(std::move(stretch));
  return all;
}

// Four fins around the tail or the rod.
void fins(Form& form, const Paint& paint, double from, double to, double root, double tip) {
  form.paint = paint;
  for (int i = 0; i < 4; ++i) {
    const Polygon side{{root, from}, {tip, from + 0.01}, {tip, lerp(from, to, 0.45)}, {root, to}};
    form.add(slab(side, 0.035), Transform{rotation(Angles{0, 90.0 * i + 45, 0}), {}});
  }
}

// The dart stands out of its sabot.
void dart(Form& form) {
  turned(form,
         cased(0.56, 0.43,
               {{STEEL, {{0.42, 0.56}, {0.42, 0.62}}},
                {BAND, {{0.43, 0.62}, {0.43, 0.645}}},
                {STEEL, {{0.41, 0.645}, {0.4, 0.7}, {0.2, 0.735}, {0.26, 0.77}, {0.3, 0.775}, {0.1, 0.79}}},
                {BLACK, {{0.1, 0.79}, {0.095, 0.93}, {0, 1}}}}));
}

// A long probe before the charge.
void heat(Form& form) {
  const Paint body = coat("7e835d");
  turned(form, cased(0.55, 0.42,
                     {{BAND, {{0.43, 0.55}, {0.43, 0.575}}},
                      {body, {{0.41, 0.575}, {0.41, 0.74}, {0.33, 0.79}, {0.16, 0.82}}},
                      {BLACK, {{0.16, 0.82}, {0.14, 0.95}, {0.08, 0.985}, {0, 1}}}}));
}

void high_explosive(Form& form) {
  const Paint body = coat("af7550");
  turned(form, cased(0.54, 0.42,
                     {{BAND, {{0.43, 0.54}, {0.43, 0.565}}},
                      {body, {{0.41, 0.565}, {0.41, 0.7}, {0.38, 0.81}, {0.28, 0.9}, {0.19, 0.94}}},
                      {STEEL, {{0.19, 0.94}, {0.14, 0.98}, {0.06, 1}, {0, 1}}}}));
}

// Thin walls and a blunt, rounded head.
void squash_head(Form& form) {
  const Paint body = coat("879282");
  turned(form, cased(0.56, 0.44,
                     {{BAND, {{0.44, 0.56}, {0.44, 0.58}}},
                      {body, {{0.43, 0.58}, {0.43, 0.86}, {0.4, 0.92}}},
                      {BLACK, {{0.4, 0.92}, {0.32, 0.965}, {0.18, 0.993}, {0, 1}}}}));
}

void smoke(Form& form) {
  const Paint body = coat("aaa078"), ring = coat("d9d3ba");
  turned(form, cased(0.52, 0.42,
                     {{BAND, {{0.43, 0.52}, {0.43, 0.545}}},
                      {body, {{0.41, 0.545}, {0.41, 0.66}}},
                      {ring, {{0.412, 0.66}, {0.412, 0.7}}},
                      {body, {{0.41, 0.7}, {0.4, 0.82}, {0.3, 0.92}, {0.24, 0.95}}},
                      {STEEL, {{0.24, 0.95}, {0.2, 0.99}, {0, 1}}}}));
}

// A propellant charge in a case that burns away, all but its steel stub.
void charge(Form& form) {
  turned(form,
         {{STEEL, {{0, 0}, {0.5, 0}, {0.5, 0.03}, {0.47, 0.04}, {0.47, 0.14}}},
          {FELT, {{0.475, 0.14}, {0.475, 0.93}, {0.44, 0.975}}},
          {GREY, {{0.44, 0.975}, {0.3, 1}, {0, 1}}}},
         12);
}

void slim_projectile(Form& form) {
  turned(form, {{FELT, {{0, 0}, {0.44, 0}, {0.47, 0.02}, {0.47, 0.5}, {0.4, 0.52}}},
                {STEEL, {{0.4, 0.52}, {0.12, 0.56}, {0.12, 0.6}, {0.42, 0.64}}},
                {BAND, {{0.5, 0.64}, {0.5, 0.67}}},
                {STEEL, {{0.46, 0.67}, {0.44, 0.71}, {0.16, 0.75}, {0.1, 0.76}}},
                {BLACK, {{0.1, 0.76}, {0.095, 0.92}, {0, 1}}}});
}

void solid_projectile(Form& form) {
  turned(form, {{STEEL, {{0, 0}, {0.42, 0}, {0.46, 0.03}, {0.46, 0.12}}},
                {BAND, {{0.5, 0.12}, {0.5, 0.17}}},
                {GREY, {{0.47, 0.17}, {0.47, 0.52}, {0.44, 0.66}, {0.34, 0.82}, {0.18, 0.94}, {0, 1}}}});
}

// Folded fins behind a shell with a fuse.
void finned_projectile(Form& form) {
  turned(form, {{STEEL, {{0, 0}, {0.17, 0}, {0.17, 0.24}, {0.3, 0.3}}},
                {GREEN, {{0.3, 0.3}, {0.46, 0.36}}},
                {BAND, {{0.5, 0.36}, {0.5, 0.4}}},
                {GREEN, {{0.47, 0.4}, {0.47, 0.68}, {0.4, 0.83}, {0.24, 0.94}}},
                {STEEL, {{0.24, 0.94}, {0.16, 0.985}, {0, 1}}}});
  fins(form, STEEL, 0, 0.3, 0.1, 0.44);
}

struct Model {
  const char* name;
  void (*build)(Form& form);
  double slender;  // length by diameter, as it is drawn
};
constexpr Model MODELS[] = {{"round_dart", dart, 7.8},
                            {"round_heat", heat, 6.4},
                            {"round_he", high_explosive, 6.3},
                            {"round_hesh", squash_head, 5.8},
                            {"round_smoke", smoke, 6.9},
                            {"carousel_charge", charge, 3.5},
                            {"carousel_projectile_slim", slim_projectile, 4.4},
                            {"carousel_projectile_ap", solid_projectile, 3.3},
                            {"carousel_projectile_he", finned_projectile, 3.5}};

}  // namespace

void make_ammunition() {
  for (const Model& model : MODELS) {
    Form form;
    model.build(form);
    // Even shading and even texture need the true proportions.
    form.place(Transform{rotation(Angles{-90, 0, 0}), {}} * scaled({0.1, 0.1 * model.slender, 0.1}));
    form.shade(0.5, false);
    form.fill(Vec3(1), false);
    save_model(Text::format("assets/gun_system/%s.glb", model.name), form);
  }
}

}  // namespace tess
