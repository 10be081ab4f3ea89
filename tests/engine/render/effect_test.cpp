/*
 * Checks effects, which are shaders written as text with inputs that materials can set, from
 * reading the declared inputs to the pixels drawn. Drawing tests build a small scene whose colours
 * can be worked out by hand, draw it and compare single pixels. Values set on a node take
 * precedence over those of its material, and these over the defaults in the text.
 */
#include "engine/render/gpu.hpp"
#include "engine/render/screen_effect.hpp"
#include "scenes.hpp"

namespace tess {
namespace {

constexpr const char* SOURCE = R"(// Colours from every kind of input.
#pragma unshaded
uniform bool doubled;
uniform float share = 0.25;
uniform vec4 tint : color = vec4(1.0, 0.0, 0.0, 1.0);
uniform vec3 extra = vec3(0.5);
uniform vec4 plots[3];
uniform mat4 turn;
uniform sampler2D picture;

#pragma vertex
void shape(inout Vertex vertex) { vertex.position.y += extra.x * 0.0; }

#pragma fragment
void paint(inout Look look) {
  look.albedo = tint.rgb * (doubled ? 2.0 : 1.0) + plots[2].rgb + (turn * vec4(0.0, 0.0, 0.0, 1.0)).rgb +
                texture(picture, vec2(0.5)).rgb * share;
}
)";

// Needs no window: it looks at the inputs as values and draws nothing.
TEST(Effect, KeepsItsInputs) {
  Effect effect("test/inputs", SOURCE);
  EXPECT_EQ(effect.inputs().size(), 7u);
  auto material = Material::make(&effect);
  EXPECT_FALSE(material->standard());
  EXPECT_EQ(std::get<bool>(material->get("doubled")), false);
  EXPECT_EQ(std::get<double>(material->get("share")), 0.25);
  EXPECT_EQ(std::get<Vec3>(material->get("extra")), Vec3(0.5));

  auto copy = material->copy();
  // A whole number stays an int in the material, although the shader declares a float.
  copy->set("share", 1);
  // An unknown name is ignored: reading it back gives the variant's first alternative.
  copy->set("no such input", 5.0);
  copy->set("tint", hex_color("336699"));
  EXPECT_EQ(std::get<int>(copy->get("share")), 1);
  EXPECT_EQ(std::get<Color>(copy->get("tint")), hex_color("336699"));
  // The copy has its own values, so the original still holds the default.
  EXPECT_EQ(std::get<double>(material->get("share")), 0.25);
  EXPECT_EQ(copy->get("no such input").index(), 0u);
  EXPECT_EQ(Effect::named("no/such/effect"), nullptr);
}

class EffectDrawing : public SceneTest {
 protected:
  // Leaves alpha out. The tolerance of 0.02 is about 5 of 255 steps, enough for rounding.
  static bool close(const Color& a, const Color& b) {
    return std::abs(a.r - b.r) < 0.02 && std::abs(a.g - b.g) < 0.02 && std::abs(a.b - b.b) < 0.02;
  }
};

TEST_F(EffectDrawing, InputsReachTheShader) {
  // Static, as the material refers to it by address and the fixture is torn down only after the
  // test's locals are gone.
  static Effect effect("test/inputs", SOURCE);
  look({0, 0, 5}, {0, 0, 0});
  auto material = Material::make(&effect);
  auto& node = show(Shapes::quad({2, 2}), material);
  // Draws the scene anew on each call, so a change made just before must show.
  auto middle = [&] { return shoot().pixel(160, 100); };
  material->set("share", 0.0);
  EXPECT_TRUE(close(middle(), {1, 0, 0}));
  material->set("tint", hex_color("004040"));
  EXPECT_TRUE(close(middle(), hex_color("004040")));
  node.set_input("tint", hex_color("405060"));  // without touching the material
  EXPECT_TRUE(close(middle(), hex_color("405060")));
  // Black on the node hides the material's tint from here on, so the sum holds only what the other
  // inputs add.
  node.set_input("tint", Color{0, 0, 0});
  // Only the third entry is read by the shader; the white ones would show if the order or spacing
  // of the array were wrong.
  material->set("plots", std::vector<Vec4>{Vec4(1.0), Vec4(1.0), Vec4(0, 1, 0, 0)});
  EXPECT_TRUE(close(middle(), {0, 1, 0}));
  // The matrix is applied to the origin, so its shift along z comes out as blue.
  material->set("turn", at({0, 0, 1}));
  EXPECT_TRUE(close(middle(), {0, 1, 1}));
  // The red texel times a share of 1 adds the channel still missing from {0, 1, 1}.
  material->set("picture", Texture::make(Image(1, 1, Image::Format::RGB, {1, 0, 0})));
  material->set("share", 1);
  EXPECT_TRUE(close(middle(), {1, 1, 1}));
}

TEST_F(EffectDrawing, LevelsAreBuiltApart) {
  look({0, 0, 5}, {0, 0, 0});
  constexpr const char* TEXT = R"(
#pragma unshaded
void paint(inout Look look) {
  look.albedo = vec3(1.0, 0.0, 0.0);
#if LEVEL >= 2
  look.albedo = vec3(0.0, 0.0, 1.0);
#endif
}
)";
  // Name and text are equal and only the level differs, so a built shader must not be shared by
  // name alone.
  static Effect low("test/levels", TEXT, 1), high("test/levels", TEXT, 2);
  auto& node = show(Shapes::quad({2, 2}), Material::make(&low));
  EXPECT_TRUE(close(shoot().pixel(160, 100), {1, 0, 0}));
  node.material = Material::make(&high);
  EXPECT_TRUE(close(shoot().pixel(160, 100), {0, 0, 1}));
}

// A pane that shows what is behind it in other colours, and how far that is.
TEST_F(EffectDrawing, SeesWhatWasDrawnBefore) {
  static Effect effect("test/pane", R"(
#pragma unshaded
#pragma reads_drawn
#pragma reads_depth
void paint(inout Look look) { look.albedo = light_behind(vec2(0.0)).bgr * (ahead_behind() < 6.5 ? 0.0 : 1.0); }
)");
  // Depth can run either way, and the drawn picture can have several samples or one; the effect
  // must read the same from both.
  for (bool reversed_depth : {true, false}) {
    open(320, 200, reversed_depth);
    SceneView::main().settings.samples = reversed_depth ? 4 : 1;
    look({0, 0, 5}, {0, 0, 0});
    auto pane = Material::make(&effect);
    pane->mixing = Material::Mixing::ALPHA;
    show(Shapes::quad({4, 1}), pane, at({0, 0, 1}));
    // From the camera at z 5 the red bar is 6 m away and the green one 7 m, on either side of the
    // shader's limit of 6.5. Both stand 1 m to the side, so they appear 28 and 24 pixels from the
    // middle, in the proportion 1/6 to 1/7.
    show(Shapes::quad({1, 9}), flat("ff0000"), at({-1, 0, -1}));
    show(Shapes::quad({1, 9}), flat("00ff00"), at({1, 0, -2}));
    auto image = shoot();
    // This pixel lies above the pane and shows the bar itself. At row 100 the pane covers it and
    // turns it black.
    EXPECT_TRUE(close(image.pixel(132, 30), {1, 0, 0}));
    EXPECT_TRUE(close(image.pixel(132, 100), {0, 0, 0}));
    EXPECT_TRUE(close(image.pixel(184, 100), {0, 1, 0}));
  }
}

TEST_F(EffectDrawing, ScreenFillsLieWhereTheyAreAsked) {
  static Effect effect("test/fill", R"(
#pragma screen
#pragma reads_drawn
vec4 fill() { return vec4(at.x < 0.5 ? vec3(0.0, at.y, 0.0) : 1.0 - picture_at(at), 1.0); }
)");
  auto material = Material::make(&effect);
  Target target(100, 50);
  auto paint = [&] {
    Gpu::clear({1, 0, 0});
    // Covers columns 20 to 59 and rows 10 to 29. The left half grows greener downwards, the right
    // half inverts the red that was there before.
    fill(Rect::at({20, 10}, {40, 20}), *material);
  };
  target.begin();
  paint();
  auto picture = target.read();
  Gpu::draw_to_window(320, 200);
  paint();
  for (auto& image : {picture, read_window(320, 200)}) {
    EXPECT_TRUE(close(image.pixel(19, 11), {1, 0, 0}));
    // The middle of the top row is 0.5 / 20 = 0.025 down the fill, that of row 29 is 19.5 / 20 =
    // 0.975. An upside-down fill would swap them.
    EXPECT_TRUE(close(image.pixel(21, 10), {0, 0.025, 0}));
    EXPECT_TRUE(close(image.pixel(38, 29), {0, 0.975, 0}));
    EXPECT_TRUE(close(image.pixel(59, 20), {0, 1, 1}));
    EXPECT_TRUE(close(image.pixel(60, 30), {1, 0, 0}));
  }
}

}  // namespace
}  // namespace tess
