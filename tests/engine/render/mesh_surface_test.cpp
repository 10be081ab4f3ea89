/*
 * Checks the geometry of meshes: basic shapes, normals, tangents, indexing, joining, blends and,
 * at greatest length, the coarser forms that make_reduced() adds to a surface. A form is a list of
 * indices into the surface's own corners together with an error, so the tests take corners from
 * the form but positions, normals and colours from the surface. Volume, area, outline and the lean
 * of normals measure what a form has kept. Some tests pass over forms above a certain error, where
 * less is asked of them.
 */
#include "engine/render/mesh_surface.hpp"

#include <gtest/gtest.h>

#include "engine/core/inertia.hpp"
#include "engine/render/drawable.hpp"
#include "engine/render/shapes.hpp"

namespace tess {
namespace {

// Lists the corners in drawing order, three to a triangle, whether the surface has an index or
// not.
std::vector<Vec3> triangles(const MeshSurface& surface) {
  std::vector<Vec3> list;
  for (std::size_t i = 0; i < surface.corner_count(); ++i)
    list.push_back(surface.positions[surface.corner(i)]);
  return list;
}

// Solids are counted with the other winding, so a mesh that is right side out has a negative volume.
double volume(const MeshSurface& surface) {
  return -moments(triangles(surface)).volume;
}

// How far a vertex normal may lean away from a triangle it belongs to.
double worst_normal(const MeshSurface& surface) {
  // The result is a cosine, so 1 is a perfect fit. Triangles run clockwise seen from outside,
  // hence c − a comes before b − a.
  double worst = 1;
  for (std::size_t i = 0; i + 2 < surface.corner_count(); i += 3) {
    auto a = surface.positions[surface.corner(i)], b = surface.positions[surface.corner(i + 1)],
         c = surface.positions[surface.corner(i + 2)];
    for (int k = 0; k < 3; ++k)
      worst = std::min(worst, dot(surface.normals[surface.corner(i + k)], normalized(cross(c - a, b - a))));
  }
  return worst;
}

TEST(Shapes, AreClosedAndRightSideOut) {
  struct Row {
    const char* name;
    MeshSurface surface;
    double volume;
    Vec3 size;
  };
  // The area of a regular octagon of radius 1, about 2.83. The cut cone's factor is 3 / 3 · (1 +
  // 0.5 + 0.25) = 1.75, and the sphere of height 3 is an ellipsoid with half axes 1, 1.5 and 1.
  const double octagon = 8 * 0.5 * std::sin(TAU / 8);
  const Row rows[] = {
      {"box", Shapes::box({1, 2, 3}), 6, {1, 2, 3}},
      {"prism", Shapes::prism({1, 2, 3}), 3, {1, 2, 3}},
      {"cylinder",
       Shapes::cylinder({.bottom = 1, .top = 1, .height = 2, .sides = 8, .rings = 3}),
       octagon * 2,
       {2, 2, 2}},
      {"cut cone",
       Shapes::cylinder({.bottom = 1, .top = 0.5, .height = 3, .sides = 8}),
       octagon * 1.75,
       {2, 3, 2}},
      {"cone", Shapes::cylinder({.bottom = 1, .top = 0, .height = 3, .sides = 8}), octagon, {2, 3, 2}},
      {"sphere", Shapes::sphere(1, 3, 64, 64), 4 / 3.0 * PI * 1.5, {2, 3, 2}},
  };
  for (auto& row : rows) {
    EXPECT_NEAR(volume(row.surface), row.volume, row.volume * 0.005) << row.name;
    EXPECT_TRUE(about_equal(bounds(row.surface).size(), row.size)) << row.name;
    EXPECT_GT(worst_normal(row.surface), 0.8) << row.name;
  }
}

TEST(Surface, MakesNormalsFlatSmoothAndByGroup) {
  auto box = Shapes::box({2, 2, 2});
  make_flat_normals(box);
  EXPECT_EQ(box.positions.size(), 36u);
  EXPECT_NEAR(worst_normal(box), 1, 1e-12);

  make_smooth_normals(box);  // each corner's three faces count alike, however they were cut
  for (std::size_t i = 0; i < 36; ++i) EXPECT_TRUE(about_equal(box.normals[i], normalized(box.positions[i])));

  // The two x faces are flat, the four others are one round side.
  std::vector<int> groups{-1, -1, -1, -1, 5, 5, 5, 5, 5, 5, 5, 5};
  // One entry for each triangle: −1 keeps it flat, and those with the same number are smoothed
  // together.
  make_smooth_normals(box, groups);
  for (std::size_t i = 0; i < 36; ++i) {
    auto p = box.positions[i];
    // The x faces are the first four triangles, corners 0 to 11, and x is ±1 there, so (x, 0, 0)
    // is already a unit normal.
    auto wanted = i < 12 ? Vec3(p.x, 0, 0) : normalized(Vec3(0, p.y, p.z));
    EXPECT_TRUE(about_equal(box.normals[i], wanted)) << i;
  }
}

TEST(Surface, MakesTangentsAlongThePicture) {
  auto quad = Shapes::quad({1, 1});
  make_tangents(quad);
  EXPECT_EQ(quad.tangents[0], Vec4(1, 0, 0, 1));
  // Mirroring the picture turns the tangent round. w changes sign with it, so that cross(normal,
  // tangent) · w still points the same way.
  for (auto& uv : quad.uv) uv.x = 1 - uv.x;
  make_tangents(quad);
  EXPECT_EQ(quad.tangents[0], Vec4(-1, 0, 0, -1));
}

TEST(Surface, IndexesAndDissolves) {
  auto box = Shapes::box({1, 1, 1});
  auto before = triangles(box);
  dissolve_index(box);
  EXPECT_EQ(box.positions.size(), 36u);
  EXPECT_EQ(box.uv.size(), 36u);
  make_index(box);
  // Four corners for each of six faces: corners at one place stay apart where their normals
  // differ.
  EXPECT_EQ(box.positions.size(), 24u);
  EXPECT_EQ(triangles(box), before);
}

TEST(Surface, JoinsThroughMirroringPoses) {
  MeshSurface all;
  auto box = Shapes::box({1, 1, 1});
  make_tangents(box);
  add_surface(all, box, at({5, 0, 0}));
  // Mirroring turns the winding round and add_surface() must turn it back: otherwise this box of
  // volume 2 would count as −2, and the sum would be 0 instead of 4.
  add_surface(all, box, {scaled({-2, 1, 1}).basis, {-5, 0, 0}});
  auto bare = Shapes::box({1, 1, 1});
  bare.uv.clear();
  add_surface(all, bare);
  EXPECT_NEAR(volume(all), 4, 1e-9);
  EXPECT_NEAR(worst_normal(all), 1, 1e-9);
  // The box without uv is given some too, so that the list still fits all 3 · 24 corners.
  EXPECT_EQ(all.uv.size(), 72u);
  EXPECT_EQ(all.tangents[24].w, -all.tangents[0].w);
}

TEST(Surface, HasCoarserFormsThatStayCloseToIt) {
  auto ball = Shapes::sphere(1, 2, 64, 32);
  make_reduced(ball);
  ASSERT_GE(ball.reduced.size(), 2u);
  auto count = ball.indices.size();
  double error = 0;
  // Forms run from fine to coarse, with fewer corners and a greater error each time.
  for (auto& form : ball.reduced) {
    EXPECT_LT(form.indices.size(), count);
    EXPECT_GT(form.error, error);
    count = form.indices.size();
    error = form.error;
    auto coarse = ball;
    coarse.indices = form.indices;
    // Moving a surface of area 4π by the error changes the volume by about their product; 0.03
    // leaves room for the ball's flat facets.
    EXPECT_NEAR(volume(coarse), 4 / 3.0 * PI, 4 * PI * error + 0.03);
  }
  auto box = Shapes::box({1, 1, 1});
  make_reduced(box);
  EXPECT_TRUE(box.reduced.empty());
}

// Small parts go, flat faces stay flat.
TEST(Surface, KeepsHardEdgesInCoarserForms) {
  auto plate = Shapes::box({4, 1, 1});
  for (const double x : {-1, 0, 1}) add_surface(plate, Shapes::box(Vec3(0.02)), at({x, 0.51, 0}));
  make_reduced(plate);
  // 36 corners are the 12 triangles of a plain box, so by then the three small ones on top must be
  // gone.
  const auto bare = std::ranges::find(plate.reduced, 36u, [](auto& form) { return form.indices.size(); });
  ASSERT_NE(bare, plate.reduced.end());
  const auto& form = *bare;
  EXPECT_LT(form.error, 0.05);
  for (std::size_t i = 0; i < 36; i += 3) {
    const auto at = [&](int k) { return plate.positions[form.indices[i + k]]; };
    const Vec3 normal = normalized(cross(at(2) - at(0), at(1) - at(0)));
    for (int k = 0; k < 3; ++k) EXPECT_EQ(plate.normals[form.indices[i + k]], normal);
  }
}

TEST(Surface, KeepsShadesInCoarserForms) {
  MeshSurface strip;
  for (int i = 0; i < 20; ++i) add_quad(strip, {i, 0, 0}, {i, 0, 1}, {i + 1, 0, 1}, {i + 1, 0, 0});
  make_flat_normals(strip);
  // The strip is flat, so only the dark line across it at x = 7 speaks for keeping corners there.
  // Its 20 quads have 120 corners, and a form with fewer than 60 must still use a dark one.
  for (const Vec3& p : strip.positions) strip.colors.push_back(p.x == 7 ? Color{0, 0, 0} : Color{1, 1, 1});
  make_reduced(strip);
  ASSERT_FALSE(strip.reduced.empty());
  const auto& form = strip.reduced.front();
  EXPECT_LT(form.indices.size(), 60u);
  EXPECT_TRUE(std::ranges::any_of(form.indices, [&](auto i) { return strip.colors[i].g == 0; }));
}

// Thin plates lie on something that leaves their other side in the dark.
TEST(Surface, KeepsLightFacesLightInCoarserForms) {
  MeshSurface plates;
  for (const double x : {0, 2, 4}) add_surface(plates, Shapes::box({1.5, 0.01, 1}), at({x, 0, 0}));
  for (const Vec3& normal : plates.normals)
    plates.colors.push_back(normal.y > 0 ? Color{1, 1, 1} : Color{0, 0, 0});
  make_reduced(plates);
  ASSERT_FALSE(plates.reduced.empty());
  for (const MeshSurface::Reduced& form : plates.reduced) {
    for (std::size_t i = 0; i < form.indices.size(); i += 3) {
      const auto at = [&](int k) { return plates.positions[form.indices[i + k]]; };
      // Only triangles that face up are looked at. Top and bottom are 0.01 apart, so taking a dark
      // corner from below would hardly change the shape, and yet it would darken the top.
      if (normalized(cross(at(2) - at(0), at(1) - at(0))).y < 0.9) continue;
      for (int k = 0; k < 3; ++k) EXPECT_EQ(plates.colors[form.indices[i + k]].g, 1);
    }
  }
}

// A rail before a house is far thinner than what the house's coarser forms may be off.
TEST(Surface, LightsCoarserFormsByTheWayTheyFace) {
  MeshSurface house = Shapes::box({15, 12, 10});
  for (int i = 0; i < 8; ++i)
    add_surface(house, Shapes::box({2.4, 0.9, 0.05}), at({3.0 * (i % 4) - 4.5, 3.0 * (i / 4), 6}));
  make_reduced(house);
  ASSERT_FALSE(house.reduced.empty());
  for (const MeshSurface::Reduced& form : house.reduced) {
    for (std::size_t i = 0; i < form.indices.size(); i += 3) {
      const auto at = [&](int k) { return house.positions[form.indices[i + k]]; };
      const Vec3 side = cross(at(2) - at(0), at(1) - at(0));
      // The cross product is twice the area, so triangles below 0.5 are passed over. In the others
      // a normal may lean by up to about 72°, whose cosine is 0.3.
      if (length(side) < 1) continue;
      for (int k = 0; k < 3; ++k) EXPECT_GT(dot(house.normals[form.indices[i + k]], normalized(side)), 0.3);
    }
  }
}

// A slab whose sides are cut into cells of different sizes: the corners of one lie on another's edges.
TEST(Surface, LightsCoarserFormsOfCutPlates) {
  MeshSurface slab;
  // Cuts one side into columns × rows quads. The side faces along × up: z and y give −x, which is
  // outward at x = 0.
  const auto add_side = [&](const Vec3& corner, const Vec3& along, const Vec3& up, int columns, int rows) {
    const auto at = [&](int i, int k) {
      return corner + along * (double(i) / columns) + up * (double(k) / rows);
    };
    for (int i = 0; i < columns; ++i)
      for (int k = 0; k < rows; ++k) add_quad(slab, at(i, k), at(i, k + 1), at(i + 1, k + 1), at(i + 1, k));
  };
  const Vec3 x(0.09, 0, 0), y(0, 0.72, 0), z(0, 0, 1.3);
  // The first side has rows of 0.18 and its neighbours have rows of 0.24, so corners along their
  // shared edges do not meet.
  add_side({}, z, y, 3, 4), add_side(x + z, -z, y, 1, 3);
  add_side(x, -x, y, 1, 3), add_side(z, x, y, 1, 3);
  add_side(y, z, x, 3, 1), add_side(x, z, -x, 1, 1);
  make_flat_normals(slab);
  make_reduced(slab);
  ASSERT_FALSE(slab.reduced.empty());
  for (const MeshSurface::Reduced& form : slab.reduced) {
    for (std::size_t i = 0; i < form.indices.size(); i += 3) {
      const auto at = [&](int k) { return slab.positions[form.indices[i + k]]; };
      const Vec3 side = cross(at(2) - at(0), at(1) - at(0));
      if (length(side) < 0.1) continue;
      for (int k = 0; k < 3; ++k) EXPECT_GT(dot(slab.normals[form.indices[i + k]], normalized(side)), 0.3);
    }
  }
}

// A gun's barrel is seen for as long as the tank, and sandbags for as long as the wall they make.
TEST(Surface, KeepsRodsAndHeapsInCoarserForms) {
  MeshSurface rod = Shapes::cylinder({.bottom = 0.09, .top = 0.07, .height = 5, .sides = 18});
  MeshSurface wall;
  for (int i = 0; i < 40; ++i)
    add_surface(wall, Shapes::sphere(0.5, 1, 12, 6),
                at({0.5 * (i % 10), 0.16 * (i / 10), 0}) * scaled({0.6, 0.18, 0.3}));
  // The number is the greatest error looked at. For the rod it exceeds even the thickness of 0.18,
  // and still more than a fifth of the volume must be left.
  for (auto& [surface, far] : {std::pair(&rod, 0.3), std::pair(&wall, 0.14)}) {
    const double whole = volume(*surface);
    make_reduced(*surface);
    ASSERT_FALSE(surface->reduced.empty());
    for (const MeshSurface::Reduced& form : surface->reduced) {
      if (form.error > far) continue;
      MeshSurface coarse = *surface;
      coarse.indices = form.indices;
      EXPECT_GT(volume(coarse), 0.2 * whole) << form.error;
    }
  }
}

// A burnt tree is no pole.
TEST(Surface, KeepsBoughsInCoarserForms) {
  MeshSurface tree = Shapes::cylinder({.bottom = 0.3, .top = 0.15, .height = 9, .sides = 7});
  for (int i = 0; i < 8; ++i)
    add_surface(tree, Shapes::cylinder({.bottom = 0.1, .top = 0.01, .height = 2.4, .sides = 4}),
                pose_at({0, 0.4 * i, 0}, {0, 47.0 * i, 70}) * at({0, 1.3, 0}));
  make_reduced(tree);
  ASSERT_FALSE(tree.reduced.empty());
  for (const MeshSurface::Reduced& form : tree.reduced) {
    if (form.error > 0.7) continue;
    Box space;
    for (const std::uint32_t corner : form.indices) space.add(tree.positions[corner]);
    // The stem alone is 0.6 wide, so a width above 3 needs boughs.
    EXPECT_GT(space.size().x, 3) << form.error;
  }
}

// A stem that tapers is seen from ahead as well as from the side.
TEST(Surface, KeepsStemsRoundInCoarserForms) {
  MeshSurface stem = Shapes::cylinder({.bottom = 0.4, .top = 0.04, .height = 8, .sides = 12});
  // Adds up what each triangle covers when seen along one axis, front and back alike. The sum is
  // twice the area, which does not matter because only ratios are used.
  const auto outline = [&](const std::vector<std::uint32_t>& corners, int along) {
    double area = 0;
    for (std::size_t i = 0; i < corners.size(); i += 3) {
      const Vec3& from = stem.positions[corners[i]];
      area += std::abs(
          cross(stem.positions[corners[i + 1]] - from, stem.positions[corners[i + 2]] - from)[along]);
    }
    return area;
  };
  const std::vector<std::uint32_t> all = stem.indices;
  make_reduced(stem);
  ASSERT_FALSE(stem.reduced.empty());
  for (const MeshSurface::Reduced& form : stem.reduced) {
    // Both views are asked for, since a stem flattened to a card would all but vanish in one of
    // them.
    if (form.error > 1) continue;
    for (const int along : {0, 2})
      EXPECT_GT(outline(form.indices, along), 0.4 * outline(all, along)) << form.error;
  }
}

// An awning of boards side by side, each of one paint.
TEST(Surface, KeepsStripesApartInCoarserForms) {
  const Color paints[] = {{0.3, 0.1, 0.06}, {0.7, 0.6, 0.45}};
  MeshSurface cloth;
  for (int i = 0; i < 6; ++i) {
    MeshSurface stripe = Shapes::box({0.5, 0.03, 1.9});
    // The boards touch, so a triangle reaching across two of them would blend their paints. Red
    // alone tells these apart: 0.3 or 0.7.
    stripe.colors.assign(stripe.positions.size(), paints[i % 2]);
    add_surface(cloth, stripe, at({0.5 * i, 0, 0}));
  }
  add_surface(cloth, Shapes::sphere(0.2, 0.4, 16, 8), at({9, 0, 0}));  // or nothing were left to reduce
  make_reduced(cloth);
  ASSERT_FALSE(cloth.reduced.empty());
  for (const MeshSurface::Reduced& form : cloth.reduced) {
    for (std::size_t i = 0; i < form.indices.size(); i += 3)
      for (const int k : {1, 2})
        EXPECT_EQ(cloth.colors[form.indices[i]].r, cloth.colors[form.indices[i + k]].r) << form.error;
  }
}

// Single leaves are soon too small to be seen, but not the bush.
TEST(Surface, KeepsFoliageInCoarserForms) {
  MeshSurface bush;
  for (int i = 0; i < 400; ++i)
    add_surface(bush, Shapes::quad({0.1, 0.06}),
                pose_at({0.07 * (i % 10), 0.07 * (i / 10 % 10), 0.1 * (i / 100)}, {31.0 * i, 57.0 * i, 0}));
  const std::size_t whole = bush.corner_count();
  make_reduced(bush);
  ASSERT_FALSE(bush.reduced.empty());
  const auto area = [&](const std::vector<std::uint32_t>& corners) {
    double sum = 0;
    for (std::size_t i = 0; i < corners.size(); i += 3) {
      const Vec3& from = bush.positions[corners[i]];
      sum += length(cross(bush.positions[corners[i + 1]] - from, bush.positions[corners[i + 2]] - from)) / 2;
    }
    return sum;
  };
  // The leaves have an area of 400 · 0.1 · 0.06 = 2.4 together. To stay within 0.4 of that with
  // less than a third of the corners, the triangles that are left must be larger.
  EXPECT_LT(bush.reduced.back().indices.size(), whole / 3);
  for (const MeshSurface::Reduced& form : bush.reduced)
    EXPECT_NEAR(area(form.indices), 400 * 0.1 * 0.06, 0.4) << form.error;
}

// A ball that is shown as a disc needs few triangles.
TEST(Surface, ReducesToWhatItsScaleShows) {
  const auto triangles_at = [](double error, const Vec3& size) {
    MeshSurface ball = Shapes::sphere(0.5, 1, 32, 16);
    make_reduced(ball, {.size = size});
    // Starts from the whole ball in case no form fits. Forms run from fine to coarse, so the last
    // one that fits is the coarsest.
    std::size_t left = ball.corner_count() / 3;
    for (const MeshSurface::Reduced& form : ball.reduced)
      if (form.error <= error) left = form.indices.size() / 3;
    return left;
  };
  EXPECT_LT(triangles_at(0.01, {1, 1, 0.01}), triangles_at(0.01, Vec3(1)) / 2);
}

// A wall of 25 windows, each the whole picture, and a stick before it.
TEST(Surface, KeepsPatchworkInCoarserForms) {
  MeshSurface wall;
  for (int i = 0; i < 25; ++i) {
    const Vec3 low(i % 5, i / 5, 0);
    add_quad(wall, low, low + Vec3(0, 1, 0), low + Vec3(1, 1, 0), low + Vec3(1, 0, 0));
    // Six pairs for the two triangles of a quad. The picture starts again in each window, so
    // joining neighbours would change what is seen.
    wall.uv.insert(wall.uv.end(), {{0, 0}, {0, 1}, {1, 1}, {0, 0}, {1, 1}, {1, 0}});
  }
  make_flat_normals(wall);
  const auto whole = triangles(wall);
  add_surface(wall, Shapes::cylinder({.bottom = 0.05, .top = 0.05}), at({2, 2, 1}));
  make_reduced(wall, {.patchwork = false});
  ASSERT_FALSE(wall.reduced.empty());
  // The coarsest form must have lost the stick but no window. The windows were added first, so its
  // corners are the wall's first 150 in their old order.
  const auto& form = wall.reduced.back().indices;
  ASSERT_EQ(form.size(), whole.size());
  for (std::size_t i = 0; i < form.size(); ++i) EXPECT_EQ(form[i], wall.corner(i));
}

TEST(MeshNode, MixesOtherFormsInForItselfAlone) {
  auto surface = Shapes::quad({2, 2});
  MeshSurface::Blend bulge{"Outward flex", std::vector<Vec3>(4, {0, 0, 0.5}), {}};
  surface.blends = {bulge, {"Inward flex", std::vector<Vec3>(4, {0, 0, -0.25}), {}}};
  auto mesh = Mesh::make(surface);
  EXPECT_TRUE(mesh->has_blend("Inward flex"));
  EXPECT_FALSE(mesh->has_blend("Flex"));
  MeshNode node(mesh), other(mesh);
  // The quad lies at z = 0, so its depth is the sum of shift times weight: 0.5 · 0.5 = 0.25, and
  // with the second form 0.25 − 0.25 = 0.
  auto depth = [](const MeshNode& of) { return of.bounds().high.z; };
  node.set_blend("Outward flex", 0.5);
  EXPECT_EQ(depth(node), 0.25);
  EXPECT_EQ(depth(other), 0);
  node.set_blend("Inward flex", 1);
  EXPECT_EQ(depth(node), 0);
  node.set_blend("Outward flex", 0);
  EXPECT_EQ(depth(node), -0.25);
  // The new mesh has no such forms, so nothing may remain of the weights set before.
  node.mesh = Mesh::make(Shapes::quad({1, 1}));
  EXPECT_EQ(depth(node), 0);
}

}  // namespace
}  // namespace tess
