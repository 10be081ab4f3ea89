// Sample scenes for whoever works on the renderer: a vehicle of plain solids in the
// open and in a hall, with everything that light has to deal with.

#include "engine/render/camera.hpp"
#include "engine/render/light_nodes.hpp"
#include "engine/render/particles.hpp"
#include "engine/render/shapes.hpp"
#include "engine/ui/text_node.hpp"
#include "pages.hpp"
#include "settings/graphics.hpp"

namespace tess {

namespace {

MaterialRef paint(std::string_view color, double metallic = 0, double roughness = 0.85) {
  return Material::make(Material{.albedo = hex_color(color), .metallic = metallic, .roughness = roughness});
}

// The pose is relative to parent, so solids put into a vehicle move along with it.
MeshNode& put(Node& parent, MeshSurface surface, const MaterialRef& material, const Transform& where) {
  auto& node = parent.add<MeshNode>("Solid", Mesh::make(std::move(surface), material));
  node.set_pose(where);
  return node;
}

// A side view drawn out to a width: corners are z and y, clockwise seen from the left.
MeshSurface drawn_out(std::span<const Vec2> outline, double width) {
  MeshSurface solid;
  auto corner = [&](std::size_t i, double side) {
    // The modulo closes the outline: with six corners, index 6 is corner 0 again, which the last
    // edge needs.
    auto& p = outline[i % outline.size()];
    // An outline point holds z in x and the height in y. At width 2.2 and side -1, {-3.3, 0.85}
    // becomes (-1.1, 0.85, -3.3).
    return Vec3(side * width / 2, p.y, p.x);
  };
  for (std::size_t i = 0; i < outline.size(); ++i)
    add_quad(solid, corner(i, -1), corner(i, 1), corner(i + 1, 1), corner(i + 1, -1));
  // Both ends are fans of triangles around corner 0. Six corners give i = 1 to 4, so four
  // triangles an end. A fan fills an outline cleanly only when corner 0 sees all of it, so keep
  // outlines convex.
  for (std::size_t i = 1; i + 1 < outline.size(); ++i) {
    add_triangle(solid, corner(0, -1), corner(i, -1), corner(i + 1, -1));
    // The last two corners are swapped against the line above, so that this end faces the opposite
    // way.
    add_triangle(solid, corner(0, 1), corner(i + 1, 1), corner(i, 1));
  }
  // Has to follow the last face, as the normals are made from the finished triangles.
  make_flat_normals(solid);
  return solid;
}

// Adds wheels, end rollers and track links for both sides. Cylinders stand upright by default, so
// each is turned 90° about z to lie across the vehicle. The meshes of wheel and disc are made once
// and shared by all twelve places.
void add_running_gear(Node3D& vehicle, const MaterialRef& body, const MaterialRef& steel) {
  auto rubber = paint("2b2b2a", 0, 0.92);
  auto wheel = Mesh::make(Shapes::cylinder({.bottom = 0.38, .top = 0.38, .height = 0.3}), rubber);
  // Wider than the rubber, 0.33 against 0.3, so the disc shows 0.015 beyond it on each side
  // instead of sharing its end faces.
  auto disc = Mesh::make(Shapes::cylinder({.bottom = 0.28, .top = 0.28, .height = 0.33}), body);
  // One box mesh with many poses: the 160 links of both tracks are drawn from a single batch.
  auto links = InstanceSet::make(Mesh::make(Shapes::box({0.44, 0.035, 0.12}), steel));
  for (double side : {-1.42, 1.42}) {
    // Six wheels a side, from z -2.1 to -2.1 + 5 * 0.86 = 2.2.
    for (int i = 0; i < 6; ++i)
      for (auto& mesh : {wheel, disc})
        vehicle.add<MeshNode>("Wheel", mesh).set_pose(pose_at({side, 0.42, -2.1 + i * 0.86}, {0, 0, 90}));
    for (double end : {-2.95, 2.95})
      put(vehicle, Shapes::cylinder({.bottom = 0.3, .top = 0.3, .height = 0.3}), steel,
          pose_at({side, 0.72, end}, {0, 0, 90}));
    // The first 40 links of a side lie on the ground at 0.02, the other 40 run back on top at
    // 1.03.
    for (int i = 0; i < 80; ++i) {
      // Grows by one for each link, so the last index is the new one and the second side continues
      // after the first.
      links->resize(links->size() + 1);
      // Runs from -0.5 to 0.5 with both ends included, as 39 gaps lie between 40 links. The lower
      // run is 4.6 long, so link 0 is at z -2.3 and link 39 at 2.3; the upper run of 5.8 reaches
      // from -2.9 to 2.9.
      double share = i % 40 / 39.0 - 0.5;
      links->set_pose(links->size() - 1, at({side, i < 40 ? 0.02 : 1.03, share * (i < 40 ? 4.6 : 5.8)}));
    }
  }
  vehicle.add<BatchNode>("Track links", links);
}

// Builds a vehicle that faces -z, standing on height 0 of its own node, which the caller may pose
// afterwards. Later parts are fitted to the heights of earlier ones, so moving one means moving
// those that rest on it.
Node3D& add_vehicle(Node& parent, std::string_view color) {
  auto& vehicle = parent.add<Node3D>("Vehicle");
  auto body = paint(color, 0, 0.62), steel = paint("5b5f60", 0.8, 0.4), dark = paint("3a3d36", 0, 0.8);
  const Vec2 hull[] = {{-3.3, 0.85}, {-2.3, 1.5}, {2.9, 1.5}, {3.1, 0.9}, {2.6, 0.45}, {-2.6, 0.45}};
  // Drawn out wider than the hull, 3.4 against 2.2, to cover the tracks. Its top lies at 1.52,
  // just above the hull's 1.5: two faces at the same height would flicker.
  const Vec2 deck[] = {{-2.75, 1.2}, {-2.35, 1.52}, {3.0, 1.52}, {3.05, 1.2}};
  put(vehicle, drawn_out(hull, 2.2), body, {});
  put(vehicle, drawn_out(deck, 3.4), body, {});
  // Centred at 1.87 with a height of 0.7, so it reaches from the deck at 1.52 up to 2.22, where
  // the next cylinder begins.
  put(vehicle, Shapes::cylinder({.bottom = 1.2, .top = 0.95, .height = 0.7, .sides = 48}), body,
      at({0, 1.87, 0.1}));
  put(vehicle, Shapes::cylinder({.bottom = 0.32, .top = 0.3, .height = 0.22}), body, at({0.45, 2.33, 0.35}));
  put(vehicle, Shapes::box({0.5, 0.42, 0.5}), body, at({0, 1.9, -1.15}));
  // Lies along z, 4.2 long around -3.3, so from -1.2 to -5.4. The steel piece after it, 0.35 long
  // around -5.3, reaches a little beyond that end.
  put(vehicle, Shapes::cylinder({.bottom = 0.085, .top = 0.07, .height = 4.2}), body,
      pose_at({0, 1.93, -3.3}, {-90, 0, 0}));
  put(vehicle, Shapes::cylinder({.bottom = 0.11, .top = 0.11, .height = 0.35}), steel,
      pose_at({0, 1.93, -5.3}, {-90, 0, 0}));
  for (double side : {-1.35, 1.35}) put(vehicle, Shapes::box({0.35, 0.3, 0.9}), dark, at({side, 1.68, 1.9}));
  add_running_gear(vehicle, body, steel);
  return vehicle;
}

// The camera is aimed once, when it is made; it does not follow what it looks at.
void look(Node& parent, const Vec3& from, const Vec3& to, double fov) {
  auto& camera = parent.add<Camera>("Camera");
  camera.set_pose({facing(to - from), from});
  camera.lens.fov = fov;
}

void add_smoke(Node& parent, const Vec3& where) {
  Image puff(64, 64, Image::Format::RGBA);
  // The white puff fades from its middle, which lies between pixels 31 and 32. Alpha is 1 up to a
  // tenth of the radius and 0 from 32 pixels on, so corners, about 44.5 away, are clear and the
  // square of the quad stays unseen.
  for (int y = 0; y < 64; ++y)
    for (int x = 0; x < 64; ++x)
      puff.set_pixel(x, y, {1, 1, 1, 1 - smoothstep(0.1, 1, length(Vec2(x - 31.5, y - 31.5)) / 32)});
  auto material = Material::make(Material{.albedo_texture = Texture::make(puff),
                                          .unshaded = true,
                                          .mixing = Material::Mixing::ALPHA,
                                          .soft = 0.5,
                                          .faces_camera = true});
  auto& smoke = parent.add<Particles>("Smoke", Mesh::make(Shapes::quad({1.2, 1.2}), material));
  // The run beforehand is as long as one life, so the plume is already full in the first picture.
  // The ramp begins and ends at alpha 0, so that puffs neither pop up nor vanish at once.
  smoke.emission = {.amount = 40,
                    .life = 4,
                    .pre_run = 4,
                    .direction = {0.3, 1, 0.2},
                    .spread = 12,
                    .speed = {0.8, 1.4},
                    .scale = {0.7, 1.1},
                    .growth = {0.4, 1.2, 1.8, 2.2},
                    .ramp = {{0, hex_color("4a4a48").with_alpha(0)},
                             {0.15, hex_color("4a4a48").with_alpha(0.5)},
                             {1, hex_color("8a8d8c").with_alpha(0)}}};
  smoke.set_position(where);
  smoke.start();
}

// Trees as two batches, thinning out into the fog.
void add_trees(Node& parent) {
  auto crowns = InstanceSet::make(Mesh::make(Shapes::sphere(1.6, 4, 20, 14), paint("4d5f38", 0, 0.9)));
  auto trunks = InstanceSet::make(
      Mesh::make(Shapes::cylinder({.bottom = 0.2, .top = 0.12, .height = 3, .sides = 10}), paint("54483a")));
  // The fixed seed gives the same wood at every run. One more draw inside the loop would change
  // all trees after it.
  Random random(7);
  for (auto& set : {crowns, trunks}) set->resize(140);
  for (int i = 0; i < 140; ++i) {
    // Starts at z 20, behind the vehicles as the camera sees them, for it looks towards +z.
    Vec3 place(random.real(-120, 120), 0, random.real(20, 220));
    Vec3 size(random.real(0.7, 1.7), random.real(0.7, 1.7), random.real(0.7, 1.7));
    // The scale is applied first, about the crown's own centre, and then the move. In the other
    // order the place would be scaled too, and crowns would drift off their trunks.
    crowns->set_pose(i, at(place + Vec3(0, 4, 0)) * scaled(size));
    // Trunks keep their size: 3 high and centred at 1.5, they stand on the ground.
    trunks->set_pose(i, at(place + Vec3(0, 1.5, 0)));
  }
  parent.add<BatchNode>("Crowns", crowns);
  parent.add<BatchNode>("Trunks", trunks);
}

const Page FIELD{
    "field", "a sample scene in the open", [](Stage& stage) {
      Graphics::apply(SceneView::main());
      auto& root = stage.add<Node3D>("Field");
      auto environment = Environment::make();
      environment->sky =
          make_sky({hex_color("597e9d"), hex_color("a3b4ba"), hex_color("667166"), hex_color("8c9e99")});
      environment->ambient_color = hex_color("bdcbd3");
      environment->ambient_energy = 0.46;
      // Fog and glow follow the graphics settings and are on at any level above 0, whereas
      // occlusion needs TERRAIN at exactly 3. What the page shows therefore depends on the
      // settings.
      environment->fog = Graphics::level(Graphics::FOG) > 0;
      environment->fog_color = hex_color("97a7aa");
      environment->fog_density = 0.0026;
      environment->glow = Graphics::level(Graphics::GLOW) > 0;
      environment->occlusion = Graphics::level(Graphics::TERRAIN) == 3;
      root.add<EnvironmentNode>("Environment", environment);
      auto& sun = root.add<SunNode>("KeyLight");
      sun.set_angles({-37, 129, 0});
      sun.color = hex_color("fff2df");
      sun.energy = 1.21;
      Graphics::light_shadows(sun, 122);

      put(root, Shapes::plane({900, 900}), paint("74745a", 0, 0.95), {});
      add_vehicle(root, "6f7558");
      add_vehicle(root, "8a8468").set_pose(pose_at({9, 0, 14}, {0, 60, 0}));
      add_trees(root);
      put(root, Shapes::box({8, 4, 6}), paint("a09484"), pose_at({10, 2, 26}, {0, 20, 0}));
      // The roof sits on the box below: that one reaches 4, and a prism 2 high around 5 begins
      // there. It shares the turn of 20° and overhangs by 0.3 on each side.
      put(root, Shapes::prism({8.6, 2, 6.6}), paint("7a4a3a"), pose_at({10, 5, 26}, {0, 20, 0}));
      add_smoke(root, {0.5, 0.4, 13});
      auto& tag = root.add<TextNode>("Tag");
      tag.style = {
          .text = "铁壁三号", .size = 33, .outline = 6, .pixel = 0.009, .color = hex_color("efc788")};
      tag.set_position({0, 3.2, 0});
      look(root, {-6.2, 2.6, -8.2}, {0.3, 1.1, -0.4}, 42);
    }};

const Page HALL{"hall", "a sample scene under lamps", [](Stage& stage) {
                  Graphics::apply(SceneView::main());
                  auto& root = stage.add<Node3D>("Hall");
                  auto environment = Environment::make();
                  environment->background = hex_color("242b2b");
                  environment->ambient_color = hex_color("c1c8cb");
                  environment->ambient_energy = 0.45;
                  environment->glow = Graphics::level(Graphics::GLOW) > 0;
                  root.add<EnvironmentNode>("Environment", environment);
                  auto& day = root.add<SunNode>("Window");
                  day.set_angles({-29, -68, -10});
                  day.color = hex_color("cfe0ee");
                  day.energy = 0.46;
                  // Hangs a lamp at one point and aims it at another; range, cone and falloff are
                  // the same for both lamps.
                  auto hang = [&](const Vec3& from, const Vec3& to, double energy, std::string_view color) {
                    auto& lamp = root.add<LampNode>("Lamp");
                    lamp.set_pose({facing(to - from), from});
                    lamp.color = hex_color(color);
                    lamp.energy = energy;
                    lamp.range = 21;
                    lamp.cone = 52;
                    lamp.falloff = 0.74;
                    lamp.shadows = Graphics::level(Graphics::SHADOWS) > 0;
                  };
                  hang({-4.4, 8.25, -3.9}, {0, 0, 0}, 4.1, "fff0d8");
                  hang({4.8, 7.15, 4.8}, {0, 1.1, 0.6}, 2.8, "dfeaf5");

                  auto wall = paint("8d908c", 0, 0.9), girder = paint("566066", 0.3, 0.6);
                  put(root, Shapes::plane({40, 40}), paint("7d7f7c", 0, 0.7), {});
                  for (double side : {-15, 15}) put(root, Shapes::box({0.4, 10, 40}), wall, at({side, 5, 0}));
                  // The only wall across the hall. The end towards -z stays open, as the camera
                  // looks the other way.
                  put(root, Shapes::box({40, 10, 0.4}), wall, at({0, 5, 16}));
                  for (int i = 0; i < 6; ++i)
                    for (double side : {-14.5, 14.5})
                      put(root, Shapes::box({0.35, 10, 0.35}), girder, at({side, 5, -15 + i * 6.0}));
                  // Crates 0.9 high rest on the floor at 0.45; the last is raised by one crate to
                  // 1.35. The remainder by 3 spreads them over z 7.5, 6.4 and 5.3.
                  for (int i = 0; i < 5; ++i)
                    put(root, Shapes::box({1.2, 0.9, 0.9}), paint(i % 2 ? "8a6a3a" : "4d6048"),
                        pose_at({-7 + i * 0.4, i == 4 ? 1.35 : 0.45, 7.5 - i % 3 * 1.1}, {0, i * 13.0, 0}));
                  add_vehicle(root, "777d63");
                  look(root, {-6.4, 2.9, -7.4}, {0.2, 1, -0.2}, 46);
                }};

}  // namespace

}  // namespace tess
