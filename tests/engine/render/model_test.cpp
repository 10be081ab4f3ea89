/*
 * Builds small glTF files in memory, has Model read them and checks the parts, meshes, materials
 * and nodes that come out. One JSON text serves as the sound base. The later tests swap a single
 * piece of it through read_with, so a refusal can be put down to that one change.
 */
#include "engine/render/model.hpp"

#include <gtest/gtest.h>

#include "engine/render/drawable.hpp"
#include "model_files.hpp"

namespace tess {
namespace {

// A file with one triangle, wound as that format wants it: counter-clockwise from +z.
Bytes file(std::string json) {
  // 36 bytes of positions, then 12 bytes of indices, just as the two buffer views in JSON cut
  // them.
  Bytes data;
  for (float number : {0.f, 0.f, 0.f, 1.f, 0.f, 0.f, 0.f, 1.f, 0.f}) append(data, number);
  for (std::uint32_t i = 0; i < 3; ++i) append(data, i);
  return model_file(std::move(json), data);
}

// Nodes 0 and 2 are the roots and share mesh 0; node 1 hangs below node 0 and is turned a quarter
// about y.
constexpr const char* JSON = R"({
  "scenes": [{"nodes": [0, 2]}],
  "nodes": [{"name": "Core", "mesh": 0, "translation": [0, 2, 0], "children": [1]},
            {"name": "Outlet_1", "rotation": [0, 0.7071067811865476, 0, 0.7071067811865476], "scale": [2, 1, 1]},
            {"name": "Cylinder", "mesh": 0}],
  "meshes": [{"name": "Part", "primitives": [{"attributes": {"POSITION": 0}, "indices": 1, "material": 0}]}],
  "materials": [{"name": "Rubber", "alphaMode": "MASK", "pbrMetallicRoughness":
                 {"baseColorFactor": [0.21404114, 1, 0, 1], "metallicFactor": 0, "roughnessFactor": 0.75}}],
  "accessors": [{"bufferView": 0, "componentType": 5126, "count": 3, "type": "VEC3"},
                {"bufferView": 1, "componentType": 5125, "count": 3, "type": "SCALAR"}],
  "bufferViews": [{"buffer": 0, "byteLength": 36}, {"buffer": 0, "byteOffset": 36, "byteLength": 12}]
})";

TEST(Model, ReadsPartsMeshesAndMaterials) {
  auto model = Model::read(file(JSON), "assets/tank/engine.glb");
  ASSERT_TRUE(model);
  // The root takes its name from the path, without folder and ending.
  EXPECT_EQ(model->root().name, "engine");
  ASSERT_EQ(model->root().parts.size(), 2u);
  auto* core = model->root().child("Core");
  ASSERT_TRUE(core && core->mesh);
  EXPECT_EQ(core->mesh, model->root().child("Cylinder")->mesh);
  EXPECT_EQ(model->first_mesh(), core->mesh);

  auto& surface = core->mesh->surface(0);
  auto a = surface.positions[surface.corner(0)], b = surface.positions[surface.corner(1)],
       c = surface.positions[surface.corner(2)];
  // The file's order 0, 1, 2 gives +z for cross(b - a, c - a), so the swapped product is +z only
  // if reading turned the winding round.
  EXPECT_EQ(cross(c - a, b - a), Vec3(0, 0, 1));
  // The file brings no normals, so these were worked out from the triangle.
  EXPECT_TRUE(about_equal(surface.normals[0], {0, 0, 1}));

  auto& material = *core->mesh->material(0);
  EXPECT_EQ(material.name, "Rubber");
  // The file holds linear light, and 0.21404114 linear is 0.5 in sRGB.
  EXPECT_NEAR(material.albedo.r, 0.5, 1e-6);
  EXPECT_EQ(material.roughness, 0.75);
  EXPECT_EQ(material.mixing, Material::Mixing::CUTOUT);

  auto nodes = model->make_nodes();
  auto* outlet = nodes->below<Node3D>("Outlet_").at(0);
  // Scaling makes (1, 0, 0) into (2, 0, 0), the quarter turn takes that to (0, 0, -2), and the
  // parent's shift adds 2 in y.
  EXPECT_TRUE(about_equal(outlet->world() * Vec3(1, 0, 0), {0, 2, -2}));
  EXPECT_EQ(nodes->below<MeshNode>().size(), 2u);
}

ModelRef read_with(std::string_view part, std::string_view by) {
  std::string json = JSON;
  // The part must occur in JSON; only its first occurrence is replaced.
  auto at = json.find(part);
  EXPECT_NE(at, json.npos) << part;
  return Model::read(file(json.replace(at, part.size(), by)), "x.glb");
}

TEST(Model, BringsItsCoarserForms) {
  const ModelRef model = read_with("{\"POSITION\": 0}", R"({"POSITION": 0, "NORMAL": 0},
      "extras": {"coarser": [{"error": 0.5, "indices": 1}, {"error": 2}]})");
  ASSERT_TRUE(model);
  const MeshSurface& surface = model->first_mesh()->surface(0);
  ASSERT_EQ(surface.reduced.size(), 2u);
  EXPECT_EQ(surface.reduced[0].error, 0.5);
  EXPECT_EQ(surface.reduced[0].indices, surface.indices);
  // The second form names no indices and is still kept, with an empty list.
  EXPECT_TRUE(surface.reduced[1].indices.empty());
}

TEST(Model, RefusesWhatIsBroken) {
  auto broken = [](std::string_view part, std::string_view by) { return !read_with(part, by); };
  // An index beyond the end.
  EXPECT_TRUE(broken("\"count\": 3, \"type\": \"VEC3\"", "\"count\": 2, \"type\": \"VEC3\""));
  // A count too large for 32 bits.
  EXPECT_TRUE(broken("\"count\": 3, \"type\": \"VEC3\"", "\"count\": 99999999999, \"type\": \"VEC3\""));
  // 40 + 12 bytes end at 52, but the data has 48.
  EXPECT_TRUE(broken("\"byteOffset\": 36", "\"byteOffset\": 40"));
  EXPECT_TRUE(broken("\"children\": [1]", "\"children\": [0]"));  // below itself
  EXPECT_TRUE(broken("\"nodes\": [0, 2]", "\"nodes\": [7]"));
  // The coarser form asks for accessor 2 where only 0 and 1 exist.
  EXPECT_TRUE(broken("\"indices\": 1", R"("extras": {"coarser": [{"error": 1, "indices": 2}]})"));

  auto whole = file(JSON);
  // Cuts the file at every seventh length, from nothing at all to just short of whole.
  for (std::size_t size = 0; size < whole.size(); size += 7)
    EXPECT_FALSE(Model::read(ByteView(whole).first(size), "x.glb"));
  EXPECT_FALSE(Model::load("/no/such/model.glb"));
}

}  // namespace
}  // namespace tess
