/*
 * Draws small scenes through the SceneTest fixture and judges them by their pixels, by comparing
 * two pictures or by the view's counters. The usual path is look for the camera, show or add for
 * the things, then shoot for the picture. Many tests build one scene up step by step and shoot
 * after each step, so an expectation depends on all that was added or hidden before it. The last
 * test does without a window.
 */
#include "engine/core/text.hpp"
#include "engine/render/instance_set.hpp"
#include "engine/render/model.hpp"
#include "engine/render/offscreen_view.hpp"
#include "model_files.hpp"
#include "scenes.hpp"

namespace tess {
namespace {

using SceneDrawing = SceneTest;

// Compares channel by channel and leaves alpha out.
bool close(const Color& a, const Color& b, double tolerance = 0.02) {
  return std::abs(a.r - b.r) < tolerance && std::abs(a.g - b.g) < tolerance &&
         std::abs(a.b - b.b) < tolerance;
}

// Pixels whose brightness differs clearly, as a share of all.
double difference(const Image& a, const Image& b) {
  // Both pictures must have the same size, since b is read at the places of a.
  int count = 0;
  for (int y = 0; y < a.height(); ++y)
    for (int x = 0; x < a.width(); ++x) count += !close(a.pixel(x, y), b.pixel(x, y), 0.08);
  return double(count) / (a.width() * a.height());
}

// A solid without any symmetry: a wedge with a block on one side.
MeshSurface lopsided() {
  // The block sits off the middle in x, y and z, so a mirrored solid cannot pass for the plain
  // one.
  auto solid = Shapes::prism({2, 1, 1});
  add_surface(solid, Shapes::box({0.5, 1.4, 0.3}), at({0.8, 0.2, 0.4}));
  solid.uv.clear();
  return solid;
}

// The same solid as a file brings it: wound the other way round, and without normals.
std::unique_ptr<Node3D> imported(const MeshSurface& solid, const MaterialRef& material) {
  Bytes data;
  // Corners are written out one by one without sharing, so the file needs no indices.
  const int count = int(solid.corner_count());
  for (int i = 0; i < count; ++i) {
    // Swaps the first and last corner of each triangle: 0, 1, 2 become 2, 1, 0, and 3, 4, 5 become
    // 5, 4, 3.
    const Vec3& p = solid.positions[solid.corner(i / 3 * 3 + 2 - i % 3)];
    for (double part : {p.x, p.y, p.z}) append(data, float(part));
  }
  // The numbers filled in are the bytes, three floats of 4 for each corner, and the count of
  // corners.
  auto json = Text::format(R"({"scenes": [{"nodes": [0]}], "nodes": [{"name": "Solid", "mesh": 0}],
    "meshes": [{"primitives": [{"attributes": {"POSITION": 0}}]}], "bufferViews": [{"buffer": 0, "byteLength": %d}],
    "accessors": [{"bufferView": 0, "componentType": 5126, "count": %d, "type": "VEC3"}]})",
                           count * 12, count);
  auto nodes = Model::read(model_file(json, data), "solid.glb")->make_nodes();
  for (auto* node : nodes->below<MeshNode>()) node->material = material;
  // below() looks beneath the top node, which may be the one that carries the mesh.
  if (auto* top = dynamic_cast<MeshNode*>(nodes.get())) top->material = material;
  return nodes;
}

// A mirror turns the winding of each triangle round. If a way of drawing missed that, the solid
// would show its inner faces and differ from the reference.
TEST_F(SceneDrawing, ASolidIsRightSideOutHoweverItComes) {
  look({1, 2, 4}, {0, 0, 0});
  auto& sun = tree_->add<SunNode>("Sun");
  sun.set_angles({-40, 50, 0});
  auto paint = Material::make(Material{.albedo = hex_color("c08040")});
  auto mirror = scaled({-1, 1, 1});

  // The mirrored form made vertex by vertex is the reference.
  MeshSurface mirrored;
  add_surface(mirrored, lopsided(), mirror);
  auto& reference = show(mirrored, paint);
  auto wanted = shoot();
  reference.set_visible(false);
  // With the reference hidden the picture must change, or the comparisons that follow could pass
  // on an empty scene.
  EXPECT_GT(difference(wanted, shoot()), 0.05);

  // The same mirror as the pose of a node, with the vertices left alone.
  auto& node = show(lopsided(), paint, mirror);
  EXPECT_LT(difference(wanted, shoot()), 0.001);
  node.set_visible(false);

  auto set = InstanceSet::make(node.mesh);
  set->resize(2);
  // Plain and out of sight, so that one batch holds both a plain and a mirrored instance and the
  // facing has to be settled for each.
  set->set_pose(0, at({0, 500, 0}));
  set->set_pose(1, mirror);
  auto& batch = tree_->add<BatchNode>("Batch", set);
  EXPECT_LT(difference(wanted, shoot()), 0.001);

  // Mirrored twice it is the solid itself again.
  set->set_pose(1, {});
  auto plain = shoot();
  set->set_pose(1, mirror);
  // The mirror of the batch and that of the instance cancel out, so the winding must not be
  // turned.
  batch.set_pose(mirror);
  EXPECT_LT(difference(plain, shoot()), 0.001);
  // Proves that the plain and the mirrored picture can be told apart at all.
  EXPECT_GT(difference(plain, wanted), 0.02);

  batch.set_visible(false);
  tree_->top().add(imported(lopsided(), paint));
  EXPECT_LT(difference(plain, shoot()), 0.001);
}

// From strongest to weakest: the overlay, the drawable's material, its material for one surface,
// and the mesh's own.
TEST_F(SceneDrawing, MaterialsGiveWayInOrder) {
  look({0, 0, 5}, {0, 0, 0});
  auto mesh = Mesh::make(Shapes::quad({2, 2}), flat("ff0000"));
  auto other = Shapes::quad({2, 2});
  // Moves the second quad beside the first, so that each surface has a pixel of its own to be read
  // at.
  for (auto& p : other.positions) p.x += 2;
  mesh->add(other, flat("00ff00"));
  auto set = InstanceSet::make(mesh);
  set->resize(1);
  auto& node = tree_->add<MeshNode>("Node", mesh);
  auto& batch = tree_->add<BatchNode>("Batch", set);
  auto red = hex_color("ff0000"), green = hex_color("00ff00"), blue = hex_color("0000ff"),
       white = hex_color("ffffff");

  // The node and the batch stand in the same place and take turns, since both must follow the same
  // rules.
  for (Drawable* drawable : {static_cast<Drawable*>(&node), static_cast<Drawable*>(&batch)}) {
    node.set_visible(drawable == &node);
    batch.set_visible(drawable == &batch);
    auto seen = [&](const Color& first, const Color& second) {
      auto image = shoot();
      // The middle of a 320 × 200 picture falls on surface 0, the pixel 60 to its right on surface
      // 1.
      return close(image.pixel(160, 100), first) && close(image.pixel(220, 100), second);
    };
    EXPECT_TRUE(seen(red, green));
    drawable->set_surface_material(1, flat("0000ff"));
    EXPECT_TRUE(seen(red, blue));
    drawable->material = flat("ffffff");
    EXPECT_TRUE(seen(white, white));
    drawable->overlay = flat("000000");
    EXPECT_TRUE(seen({0, 0, 0}, {0, 0, 0}));
    drawable->overlay = nullptr;
    drawable->material = nullptr;
    // The blue set before comes back: material only covers the surface materials and does not
    // erase them.
    EXPECT_TRUE(seen(red, blue));
    // A null gives the surface back to the material of the mesh.
    drawable->set_surface_material(1, nullptr);
    EXPECT_TRUE(seen(red, green));
  }
}

// What is drawn later wins; the hull between the camera and all of it hides only what tests depth.
TEST_F(SceneDrawing, TransparentThingsKeepTheirOrder) {
  look({0, 0, 5}, {0, 0, 0});
  show(Shapes::quad({2, 2}), flat("404040"), at({0, 0, 1}));
  // One plate with alpha mixing. Its colour is fully opaque, so the pixel shows the topmost plate
  // and not a blend.
  struct Row {
    const char* color;
    int priority;
    double z;
    bool depth_test;
  };
  auto add = [&](const Row& row) -> MeshNode& {
    auto material = flat(row.color);
    material->mixing = Material::Mixing::ALPHA;
    material->priority = row.priority;
    material->depth_test = row.depth_test;
    return show(Shapes::quad({1, 1}), material, at({0, 0, row.z}));
  };
  // Draws everything added so far, so each check sets the newest plate against all those before
  // it.
  auto middle = [&] { return shoot().pixel(160, 100); };
  // The highest priority in this test, and still hidden, because it tests depth and stands behind
  // the hull.
  add({"ffffff", 12, 0, true});
  EXPECT_TRUE(close(middle(), hex_color("404040")));
  auto marker = flat("0080ff");  // opaque, and yet seen through the hull
  marker->depth_test = false;
  marker->priority = -8;
  show(Shapes::quad({1, 1}), marker, at({0, 0, -5}));
  EXPECT_TRUE(close(middle(), hex_color("0080ff")));
  // The marker's priority, but nearer and mixed.
  add({"ff0000", -8, 0, false});
  EXPECT_TRUE(close(middle(), hex_color("ff0000")));
  add({"00ff00", 4, -3, false});  // farther away, yet on top
  EXPECT_TRUE(close(middle(), hex_color("00ff00")));
  // Nearer than all the other plates, yet -2 stays below the 4 of the green one.
  add({"0000ff", -2, 2, false});
  EXPECT_TRUE(close(middle(), hex_color("00ff00")));
  add({"ffff00", 4, -2, false});  // same priority: the nearer one
  add({"00ffff", 4, -4, false});
  EXPECT_TRUE(close(middle(), hex_color("ffff00")));

  // With the camera inside a cloud: it covers its own priority and lower ones, not the marks above.
  auto cloud = flat("808080");
  cloud->mixing = Material::Mixing::ALPHA;
  // From inside only the back faces are seen, so without this the cloud would not show.
  cloud->both_faces = true;
  cloud->depth_test = false;
  cloud->priority = 4;
  // Centred on the camera, and so nearer than the yellow plate of the same priority 4.
  show(Shapes::sphere(2), cloud, at({0, 0, 5}));
  EXPECT_TRUE(close(middle(), hex_color("808080")));
  add({"ff00ff", 8, -3, false});
  EXPECT_TRUE(close(middle(), hex_color("ff00ff")));
}

// A barrel right before the eye, two plates 2 cm apart at 300 m through an 8° lens and
// hills beyond 4 km: the near plate must hide the far one in every frame.
TEST_F(SceneDrawing, DepthHoldsFromTheBarrelToTheHills) {
  // The same scene has to hold with either direction of depth.
  for (bool reversed_depth : {true, false}) {
    open(320, 200, reversed_depth);
    auto& camera = look({0, 0, 0}, {0, 0, -1});
    camera.lens.fov = 8;
    camera.lens.near = 0.075;
    show(Shapes::quad({8000, 8000}), flat("0000ff"), at({0, 0, -4100}));
    show(Shapes::quad({8000, 8000}), flat("ff00ff"), at({0, 0, -4120}));
    show(Shapes::quad({30, 30}), flat("00ff00"), at({0, 0, -300}));
    show(Shapes::quad({30, 30}), flat("ff0000"), at({0, 0, -300.02}));
    // At 0.1 m half the picture is 0.1 × tan 4° = 0.007 high, so 0.005 below the axis lies some 71
    // rows under the middle, near row 170.
    show(Shapes::quad({0.01, 0.002}), flat("ffffff"), at({0, -0.005, -0.1}));
    for (int frame = 0; frame < 30; ++frame) {
      // Tiny moves change the rounding of depth from frame to frame, which is when two close
      // plates would start to flicker.
      camera.set_position({0.0001 * frame, 0, 0.0037 * frame});
      camera.set_yaw(0.01 * frame);
      auto image = shoot();
      // Only the first frame, because the camera then moves back and turns away from the barrel.
      if (frame == 0) {
        EXPECT_TRUE(close(image.pixel(160, 170), {1, 1, 1}));
      }
      int plates = 0, hills = 0, hidden = 0;
      // Stops above the barrel, whose white would count as red below.
      for (int y = 0; y < 120; ++y) {
        for (int x = 0; x < 320; ++x) {
          auto color = image.pixel(x, y);
          plates += close(color, {0, 1, 0});
          hills += close(color, {0, 0, 1});
          // The far plate is red and the far hill magenta, so any red at all means that something
          // hidden came through.
          hidden += color.r > 0.1;
        }
      }
      // Makes sure that the plates and the hills really are in the picture.
      ASSERT_GT(plates, 10'000);
      ASSERT_GT(hills, 5'000);
      ASSERT_EQ(hidden, 0) << "frame " << frame;
    }
  }
}

// However far away, a line is there in every row it crosses, and keeps its ends' colours.
TEST_F(SceneDrawing, LinesAreNeverThinnerThanAPixel) {
  auto paint = flat("ffffff");
  paint->vertex_colors = true;
  for (double scale : {1.0, 0.5}) {
    SceneView::main().settings.scale = scale;
    for (double away : {5.0, 500.0}) {
      open(320, 200);
      look({0, 0, away}, {0, 0, 0});
      MeshSurface line;
      // The ends grow with the distance, so the line covers the same rows at 5 and at 500 while
      // its own width would shrink to nothing.
      add_line(line, Vec3(-0.2, -0.5, 0) * away, Vec3(0.2, 0.5, 0) * away, hex_color("ff0000"));
      // The second colour belongs to the upper end.
      line.colors[1] = hex_color("00ff00");
      show(line, paint);
      auto image = shoot();
      for (int y = 30; y < 170; ++y) {
        Color sum{0, 0, 0};
        for (int x = 0; x < 320; ++x) {
          auto pixel = image.pixel(x, y);
          // Smoothing and scaling spread the line over several pixels, and their shares add up to
          // a whole one only in linear light.
          sum = {sum.r + linear_light(pixel.r), sum.g + linear_light(pixel.g), sum.b + linear_light(pixel.b)};
        }
        ASSERT_GT(sum.r + sum.g, 0.8) << y;
        // Red fades into green from the bottom to the top, so the two change places at row 100,
        // the middle.
        ASSERT_EQ(sum.g > sum.r, y < 100) << y;
      }
    }
  }
}

TEST_F(SceneDrawing, OccludersHideWhatStandsWhollyBehind) {
  look({0, 0, 0}, {0, 0, -1});
  auto& wall = tree_->add<OccluderNode>("Wall", Vec3(4, 4, 0.2));
  wall.set_pose(pose_at({0, 0, -10}, {0, 10, 0}));
  struct Row {
    Vec3 place;
    bool hidden;
  };
  // At twice its distance the wall covers about 4 to each side. A ball of radius 0.4 at x = 3
  // reaches 3.4 and is hidden, while at y = 3.8 it reaches 4.2 and is seen. At -11 the limit is
  // about 2.2, right through the last ball.
  const Row rows[] = {{{0, 0, -20}, true}, {{3, 0, -20}, true}, {{4, 0, -20}, false},  {{0, 3.8, -20}, false},
                      {{0, 0, -9}, false}, {{1, 1, -11}, true}, {{2.2, 0, -11}, false}};
  auto& view = SceneView::main();
  auto& ball = show(Shapes::sphere(0.4), flat("ffffff"));
  for (auto& [place, hidden] : rows) {
    ball.set_position(place);
    // The round without occlusion shows that the ball would otherwise be drawn, and is not merely
    // out of view.
    for (bool on : {true, false}) {
      view.settings.occlusion = on;
      shoot();
      EXPECT_EQ(view.counters().calls, on && hidden ? 0 : 1) << place.x << ' ' << place.y << ' ' << place.z;
    }
  }
}

TEST_F(SceneDrawing, PointsAndRaysAgreeWithThePicture) {
  // An odd size and half the scale, so that a mix-up of drawn pixels and screen pixels shows.
  open(517, 303);
  auto& camera = look({3, 2, 5}, {0.3, 0.2, 0});
  SceneView::main().settings.scale = 0.5;
  const Vec3 point(0.4, 0.7, -0.3);
  show(Shapes::sphere(0.08), flat("ffffff"), at(point));
  for (bool parallel : {false, true}) {
    camera.lens.parallel = parallel;
    camera.lens.height = 4;
    auto image = shoot();
    // The mean of the white pixels, taken at their centres, is where the picture puts the point.
    Vec2 middle(0.0);
    int count = 0;
    for (int y = 0; y < image.height(); ++y)
      for (int x = 0; x < image.width(); ++x)
        if (image.pixel(x, y).g > 0.5) middle += Vec2(x + 0.5, y + 0.5), ++count;
    ASSERT_GT(count, 10);
    EXPECT_LT(distance(middle / double(count), camera.to_screen(point)), 1);

    SceneView::main().size = Vec2(517, 303) / 1.1;  // the units of controls
    auto at = camera.to_screen(point);
    auto ray = camera.ray(at);
    // For a direction of length 1 this is the distance of the point from the ray, so to_screen and
    // ray must undo each other.
    EXPECT_LT(length(cross(ray.direction, point - ray.origin)), 1e-6);
    EXPECT_TRUE(camera.in_view(point));
    EXPECT_TRUE(camera.behind(ray.origin - ray.direction));
  }
}

// Each view holds its own camera and ball below it in the tree. Neither ball may appear in the
// main picture or in the other view.
TEST_F(SceneDrawing, OffscreenViewsShowOnlyTheirOwn) {
  struct Shown {
    OffscreenView* view;
    Color color;
  };
  std::vector<Shown> views;
  for (auto* color : {"ff0000", "00ff00"}) {
    auto& view = tree_->add<OffscreenView>("View");
    view.set_size(64, 48);
    // Leaves alpha at 0 wherever nothing is drawn, which check reads in the corner.
    view.view.transparent = true;
    view.add<Camera>("Camera").set_position({0, 0, 5});
    view.add<MeshNode>("Ball", Mesh::make(Shapes::sphere(1), flat(color)));
    views.push_back({&view, hex_color(color)});
  }
  auto check = [](Shown& shown, int width, int height) {
    auto image = shown.view->read();
    ASSERT_EQ(image.width(), width);
    EXPECT_TRUE(close(image.pixel(width / 2, height / 2), shown.color));
    EXPECT_EQ(image.pixel(width / 2, height / 2).a, 1);
    EXPECT_EQ(image.pixel(0, 0).a, 0);
  };
  // This frame also draws the two views, so it has to come before they are read.
  EXPECT_TRUE(close(shoot().pixel(160, 100), {0, 0, 0}));
  for (auto& shown : views) check(shown, 64, 48);

  views[0].view->set_size(100, 30);
  // No more drawing from here: although its ball is hidden next, the second view must keep its old
  // picture.
  views[1].view->update = OffscreenView::Update::NEVER;
  views[1].view->first<MeshNode>()->set_visible(false);
  shoot();
  check(views[0], 100, 30);
  check(views[1], 64, 48);
}

// Without a window drawing does nothing and reading gives an empty image, but bounds still come
// from the mesh: a radius of 1 makes a size of 2.
TEST(SceneHeadless, GivesNoPictureAndNoHarm) {
  SceneTree tree;
  auto& view = tree.add<OffscreenView>("View");
  view.add<Camera>("Camera");
  auto& node = view.add<MeshNode>("Ball", Mesh::make(Shapes::sphere(1)));
  tree.frame(SceneTree::STEP);
  view.draw();
  EXPECT_TRUE(view.read().empty());
  EXPECT_TRUE(about_equal(node.bounds().size(), Vec3(2)));
}

}  // namespace
}  // namespace tess
