// Reads binary glTF 2.0 files. Whatever the file claims about its own sizes is
// checked before it is believed.

#include <algorithm>
#include <cstring>
#include <map>

#include "engine/core/json.hpp"
#include "engine/core/text.hpp"
#include "engine/render/model.hpp"

namespace tess {

namespace {

// Nodes count once for each place they appear in. If every node named the next one twice, 64
// levels would double without end in sight; this stops them early.
constexpr std::size_t MOST_PARTS = 20'000;
// Also ends a chain of children that leads back to itself.
constexpr int MOST_DEPTH = 64;
constexpr std::size_t MOST_FORMS = 20;  // of one surface

std::uint32_t number_at(ByteView bytes, std::size_t at) {
  std::uint32_t number = 0;
  // Copied, since the address need not be aligned. The bytes are taken in the machine's own order,
  // which has to be little-endian as in the file. Past the end the answer is 0, so a file that is
  // too short fails the check of its header.
  if (at + 4 <= bytes.size()) std::memcpy(&number, bytes.data() + at, 4);
  return number;
}

// How numbers of one kind lie in the file.
struct Component {
  int code, size;
  double (*read)(const std::uint8_t*);
  double most;  // what stands for 1 in normalised numbers
};
template <class Number>
double read_as(const std::uint8_t* at) {
  Number number;
  std::memcpy(&number, at, sizeof number);
  return double(number);
}
// The 32-bit kinds have 1 as their divisor, so being normalised changes nothing for them. An
// unsigned byte of 51 becomes 51 / 255 = 0.2.
constexpr Component COMPONENTS[] = {
    {5120, 1, read_as<std::int8_t>, 127},    {5121, 1, read_as<std::uint8_t>, 255},
    {5122, 2, read_as<std::int16_t>, 32767}, {5123, 2, read_as<std::uint16_t>, 65535},
    {5125, 4, read_as<std::uint32_t>, 1},    {5126, 4, read_as<float>, 1},
};

int parts_of(std::string_view type) {
  // Matrices and unknown types give 0, which named_numbers takes as unreadable.
  return type == "SCALAR" ? 1 : type == "VEC2" ? 2 : type == "VEC3" ? 3 : type == "VEC4" ? 4 : 0;
}

// As many numbers as the file holds, `parts` for each element.
struct Numbers {
  std::vector<double> all;
  int parts = 0;
  std::size_t size() const { return parts ? all.size() / parts : 0; }
  double at(std::size_t element, int part, double fallback = 0) const {
    // Only the part is checked; the element must be below size(). Part 1 of element 2 in a VEC3
    // list lies at 2 · 3 + 1 = 7.
    return part < parts ? all[element * parts + part] : fallback;
  }
};

template <class Vector>
std::vector<Vector> vectors(const Numbers& numbers) {
  std::vector<Vector> list(numbers.size());
  for (std::size_t i = 0; i < list.size(); ++i)
    for (int k = 0; k < Vector::length(); ++k) list[i][k] = numbers.at(i, k);
  return list;
}

// Colours of materials are stored as light and held as they look.
double seen(double light) {
  // The sRGB curve: a straight piece near black and a power above it, meeting at about 0.04. A
  // light of 0.5 is held as about 0.735.
  return light <= 0.0031308 ? light * 12.92 : 1.055 * std::pow(light, 1 / 2.4) - 0.055;
}

Color color_of(const Array& parts, const Color& fallback) {
  if (parts.size() < 3) return fallback;
  // Alpha is a share and not a light, so it stays as stored, or 1 when absent.
  return {seen(parts.real(0)), seen(parts.real(1)), seen(parts.real(2)), parts.real(3, 1)};
}

Basis turned(double x, double y, double z, double w) {
  // The columns are where the x, y and z axes end up; the quaternion must have length 1. With z
  // and w both √½, a quarter turn about z, the first column is (0,1,0).
  return {Vec3(1 - 2 * (y * y + z * z), 2 * (x * y + z * w), 2 * (x * z - y * w)),
          Vec3(2 * (x * y - z * w), 1 - 2 * (x * x + z * z), 2 * (y * z + x * w)),
          Vec3(2 * (x * z + y * w), 2 * (y * z - x * w), 1 - 2 * (x * x + y * y))};
}

Transform pose_of(const Dict& node) {
  // Stored column by column, four numbers each; the fourth of every column is left out. A full
  // matrix takes precedence over separate scale, rotation and translation.
  if (Array m = node.array("matrix"); m.size() == 16) {
    auto column = [&](int i) { return Vec3(m.real(4 * i), m.real(4 * i + 1), m.real(4 * i + 2)); };
    return {{column(0), column(1), column(2)}, column(3)};
  }
  Array turn = node.array("rotation");
  Basis basis =
      turn.size() == 4 ? turned(turn.real(0), turn.real(1), turn.real(2), turn.real(3)) : Basis(1.0);
  // Scale acts first, along the part's own axes, and the rotation after it.
  return {basis * scaled(node.vec3("scale", Vec3(1.0))).basis, node.vec3("translation")};
}

std::string stem(std::string_view path) {
  path.remove_prefix(path.rfind('/') + 1);  // npos + 1 is 0
  // "assets/tank.v2.glb" gives "tank.v2"; a name without a dot stays whole.
  return std::string(path.substr(0, path.rfind('.')));
}

}  // namespace

// Serves for one file and one call of read. The constructor splits the file into its JSON and its
// binary chunk; read then walks the node tree from the chosen scene, fetching meshes, surfaces and
// materials as nodes name them. An unreadable node or surface makes the whole model null, while a
// texture that cannot be found in the file only leaves its slot empty.
class ModelReader {
 public:
  ModelReader(ByteView file, const std::string& path) : path_(path) {
    if (number_at(file, 0) != 0x46546c67 || number_at(file, 4) != 2) return;  // "glTF"
    // Chunks start after the 12 bytes of the header, each with 8 bytes of size and kind. A chunk
    // of 100 bytes at 12 puts the next one at 120. Unknown kinds are passed over.
    for (std::size_t at = 12; at + 8 <= file.size();) {
      std::size_t size = number_at(file, at), kind = number_at(file, at + 4);
      // The loop's condition ensures that this subtraction cannot wrap below zero.
      if (size > file.size() - at - 8) return;
      auto chunk = file.subspan(at + 8, size);
      if (kind == 0x4e4f534a) json_ = Json::parse(ByteView(chunk).chars()).value_or(Value()).dict();
      if (kind == 0x004e4942) binary_ = chunk;
      at += 8 + size;
    }
  }

  ModelRef read() {
    nodes_ = json_.array("nodes");
    Dict scene = json_.array("scenes").dict(std::size_t(json_.whole("scene")));
    auto model = std::make_shared<Model>();
    model->root_.name = stem(path_);
    for (const Value& number : scene.array("nodes")) {
      std::optional<Model::Part> part = read_part(number.whole(-1), 0);
      if (!part) return nullptr;
      model->root_.parts.push_back(std::move(*part));
    }
    if (model->root_.parts.empty()) return nullptr;
    if (model->root_.parts.size() == 1) {
      // Moved out first: the part lives inside the root's own list, which the assignment to the
      // root replaces.
      Model::Part only = std::move(model->root_.parts[0]);
      model->root_ = std::move(only);
    }
    return model;
  }

 private:
  std::optional<Model::Part> read_part(std::int64_t number, int depth) {
    // The count is raised last, so numbers that name no node do not add to it.
    if (number < 0 || std::size_t(number) >= nodes_.size() || depth > MOST_DEPTH ||
        ++part_count_ > MOST_PARTS)
      return {};
    Dict node = nodes_.dict(std::size_t(number));
    Model::Part part;
    part.name = node.text("name");
    part.pose = pose_of(node);
    if (node.has("mesh")) {
      part.mesh = mesh(node.whole("mesh"));
      if (!part.mesh) return {};
    }
    for (const Value& child : node.array("children")) {
      std::optional<Model::Part> below = read_part(child.whole(-1), depth + 1);
      if (!below) return {};
      part.parts.push_back(std::move(*below));
    }
    return part;
  }

  MeshRef mesh(std::int64_t number) {
    // Nodes that name the same mesh share one object. The reference stays valid while the mesh is
    // read, as a map does not move its entries.
    auto& known = meshes_[number];
    if (!known) known = read_mesh(json_.array("meshes").dict(std::size_t(number)));
    return known;
  }

  MeshRef read_mesh(const Dict& record) {
    MeshRef mesh = Mesh::make();
    mesh->name = record.text("name");
    for (const Value& value : record.array("primitives")) {
      Dict primitive = value.dict();
      std::optional<MeshSurface> surface =
          read_surface(primitive, record.dict("extras").array("targetNames"));
      if (!surface) return nullptr;
      MaterialRef paint = primitive.has("material")
                              ? material(primitive.whole("material"), !surface->colors.empty())
                              : nullptr;
      mesh->add(std::move(*surface), paint);
    }
    return mesh;
  }

  std::optional<MeshSurface> read_surface(const Dict& primitive, const Array& blend_names) {
    // glTF takes 4, separate triangles, when no mode is given; 1 means separate lines. Strips,
    // fans, loops and points are refused.
    std::int64_t mode = primitive.whole("mode", 4);
    if (mode != 4 && mode != 1) return {};
    Dict channels = primitive.dict("attributes");
    MeshSurface surface;
    surface.kind = mode == 1 ? MeshSurface::Kind::LINES : MeshSurface::Kind::TRIANGLES;
    surface.positions = vectors<Vec3>(numbers(channels, "POSITION"));
    surface.normals = vectors<Vec3>(numbers(channels, "NORMAL"));
    surface.tangents = vectors<Vec4>(numbers(channels, "TANGENT"));
    surface.uv = vectors<Vec2>(numbers(channels, "TEXCOORD_0"));
    surface.uv2 = vectors<Vec2>(numbers(channels, "TEXCOORD_1"));
    Numbers colors = numbers(channels, "COLOR_0");
    for (std::size_t i = 0; i < colors.size(); ++i)
      surface.colors.push_back({colors.at(i, 0), colors.at(i, 1), colors.at(i, 2), colors.at(i, 3, 1)});
    Array targets = primitive.array("targets");
    for (std::size_t i = 0; i < targets.size(); ++i) {
      Dict target = targets.dict(i);
      // Names lie in the extras of the mesh and belong to the targets by position.
      surface.blends.push_back({blend_names.text(i), vectors<Vec3>(numbers(target, "POSITION")),
                                vectors<Vec3>(numbers(target, "NORMAL"))});
    }
    surface.indices = indices(primitive, surface.positions.size());
    const Array coarser = primitive.dict("extras").array("coarser");
    if (coarser.size() > MOST_FORMS) return {};
    // The coarser forms bring only an index and an error, and draw from the vertices of the full
    // surface.
    for (const Value& form : coarser)
      surface.reduced.push_back({form.dict().real("error"), indices(form.dict(), surface.positions.size())});
    // Has to stand before the next two steps, which use the indices to reach into the positions.
    if (broken_ || !is_sound(surface)) return {};
    if (surface.kind == MeshSurface::Kind::TRIANGLES) turn_faces(surface);
    // After the turning, because the winding decides which way a normal points. This dissolves the
    // index, so a surface that came without normals loses its coarser forms.
    if (surface.normals.empty() && surface.kind == MeshSurface::Kind::TRIANGLES) make_flat_normals(surface);
    return surface;
  }

  static bool is_sound(const MeshSurface& surface) {
    std::size_t count = surface.positions.size();
    // A channel is either absent or has one value for each position; later code indexes them all
    // alike.
    auto fits = [&](auto& channel) { return channel.empty() || channel.size() == count; };
    for (const MeshSurface::Blend& blend : surface.blends)
      if (!fits(blend.moves) || !fits(blend.turns)) return false;
    const auto exist = [&](const std::vector<std::uint32_t>& indices) {
      return std::ranges::all_of(indices, [&](std::uint32_t index) { return index < count; });
    };
    if (!exist(surface.indices)) return false;
    for (const MeshSurface::Reduced& form : surface.reduced)
      if (!exist(form.indices)) return false;
    for (const Vec3& p : surface.positions)
      if (!finite(p)) return false;
    return count > 0 && fits(surface.normals) && fits(surface.tangents) && fits(surface.uv) &&
           fits(surface.uv2) && fits(surface.colors);
  }

  static void turn_faces(MeshSurface& surface) {
    std::vector<std::uint32_t>& indices = surface.indices;
    // Turning works on an index, so the plain order of the vertices is written out first.
    if (indices.empty())
      for (std::size_t i = 0; i < surface.positions.size(); ++i) indices.push_back(std::uint32_t(i));
    turn_faces(indices);
    for (MeshSurface::Reduced& form : surface.reduced) turn_faces(form.indices);
  }
  static void turn_faces(std::vector<std::uint32_t>& indices) {
    // Drops an incomplete triangle at the end, 8 entries becoming 6, so that i + 2 stays in range
    // below.
    indices.resize(indices.size() / 3 * 3);
    // glTF winds front faces counterclockwise and this engine clockwise: 0, 1, 2 becomes 0, 2, 1.
    for (std::size_t i = 0; i < indices.size(); i += 3) std::swap(indices[i + 1], indices[i + 2]);
  }

  // None when it names none: such a form shows nothing.
  std::vector<std::uint32_t> indices(const Dict& record, std::size_t vertices) {
    // Larger than any vertex number, so is_sound refuses the surface. The range is tested before
    // the cast because casting a double that does not fit is undefined.
    constexpr auto NOWHERE = std::uint32_t(-1);
    std::vector<std::uint32_t> indices;
    for (const double index : numbers(record, "indices").all)
      indices.push_back(index >= 0 && index < double(vertices) ? std::uint32_t(index) : NOWHERE);
    return indices;
  }

  // The numbers that `record[key]` names; none when it names none.
  Numbers numbers(const Dict& record, std::string_view key) {
    if (!record.has(key)) return {};
    Numbers numbers = named_numbers(record.whole(key));
    // A channel that is named but yields nothing is an error, not an absent channel. The flag is
    // never cleared, so each surface read after it fails too.
    broken_ |= numbers.all.empty();
    return numbers;
  }

  Numbers named_numbers(std::int64_t number) const {
    Dict accessor = json_.array("accessors").dict(std::size_t(number));
    Dict view = json_.array("bufferViews").dict(std::size_t(accessor.whole("bufferView", -1)));
    std::int64_t code = accessor.whole("componentType");
    const Component* kind =
        std::find_if(std::begin(COMPONENTS), std::end(COMPONENTS), [&](auto& c) { return c.code == code; });
    Numbers numbers;
    numbers.parts = parts_of(accessor.text("type"));
    if (kind == std::end(COMPONENTS) || numbers.parts == 0) return {};

    std::int64_t element = std::int64_t(kind->size) * numbers.parts;
    auto limit = std::int64_t(binary_.size());
    // Without a stride the elements lie tightly packed. A given one must not be shorter than an
    // element.
    std::int64_t count = accessor["count"].whole(0, 0, limit),
                 stride = view["byteStride"].whole(element, element, 1024);
    std::int64_t first = view["byteOffset"].whole(0, 0, limit) + accessor["byteOffset"].whole(0, 0, limit);
    // The last element needs no padding after it: ten elements of 12 bytes at stride 16 end at 9 ·
    // 16 + 12 = 156. Testing this before the reserve keeps a false count from claiming memory.
    if (count == 0 || first + (count - 1) * stride + element > limit) return {};
    double unit = accessor.flag("normalized") ? 1 / kind->most : 1;
    numbers.all.reserve(std::size_t(count * numbers.parts));
    for (std::int64_t i = 0; i < count; ++i)
      for (int k = 0; k < numbers.parts; ++k)
        numbers.all.push_back(kind->read(binary_.data() + first + i * stride + k * kind->size) * unit);
    return numbers;
  }

  MaterialRef material(std::int64_t number, bool with_colors) {
    // Whether vertex colours apply is part of the material, so one record used with and without
    // them becomes two materials.
    auto& known = materials_[{number, with_colors}];
    if (known) return known;
    Dict record = json_.array("materials").dict(std::size_t(number));
    Dict finish = record.dict("pbrMetallicRoughness");
    known = Material::make(Material{});
    auto& material = *known;
    material.name = record.text("name");
    material.albedo = color_of(finish.array("baseColorFactor"), {1, 1, 1});
    material.albedo_texture = texture(finish.dict("baseColorTexture"));
    material.metallic = finish.real("metallicFactor", 1);
    material.roughness = finish.real("roughnessFactor", 1);
    material.normal_map = texture(record.dict("normalTexture"));
    material.normal_strength = record.dict("normalTexture").real("scale", 1);
    material.emission = color_of(record.array("emissiveFactor"), {0, 0, 0});
    material.emission_texture = texture(record.dict("emissiveTexture"));
    material.vertex_colors = with_colors;
    material.vertex_colors_linear = true;
    material.both_faces = record.flag("doubleSided");
    Dict extensions = record.dict("extensions");
    material.unshaded = extensions.has("KHR_materials_unlit");
    material.emission_strength =
        extensions.dict("KHR_materials_emissive_strength").real("emissiveStrength", 1);
    // A factor of 1, also taken when none is given, lands on 0.5; 0.4 gives 0.2.
    material.specular = 0.5 * extensions.dict("KHR_materials_specular").real("specularFactor", 1);
    // Any other mode leaves the mixing that Material starts with.
    if (record.is("alphaMode", "MASK")) material.mixing = Material::Mixing::CUTOUT;
    if (record.is("alphaMode", "BLEND")) material.mixing = Material::Mixing::ALPHA;
    material.cutout = record.real("alphaCutoff", 0.5);
    return known;
  }

  // A picture beside the file is shared by its path. One inside the file gets the path
  // it would have if it had been saved beside it: "oak.glb" with "bark": "oak_bark.png".
  TextureRef texture(const Dict& use) {
    if (!use.has("index")) return nullptr;
    Dict record = json_.array("textures").dict(std::size_t(use.whole("index")));
    Dict image = json_.array("images").dict(std::size_t(record.whole("source", -1)));
    std::string folder = path_.substr(0, path_.rfind('/') + 1);
    const Texture::Options options{.filter = Texture::Filter::ANISOTROPIC, .repeat = true};
    if (image.has("uri")) return Texture::load(folder + image.text("uri"), options);
    Dict view = json_.array("bufferViews").dict(std::size_t(image.whole("bufferView", -1)));
    auto limit = std::int64_t(binary_.size());
    std::int64_t first = view["byteOffset"].whole(0, 0, limit), size = view["byteLength"].whole(0, 0, limit);
    // Gives no texture but does not set broken_, so the model still loads.
    if (size == 0 || first + size > limit) return nullptr;
    std::string name = folder + stem(path_) + "_" + image.text("name") + ".png";
    return Texture::keep(Image::decode(binary_.subspan(std::size_t(first), std::size_t(size))), name,
                         options);
  }

  std::string path_;
  Dict json_;
  // A view into the caller's bytes, which must outlive the reader.
  ByteView binary_;
  Array nodes_;
  std::size_t part_count_ = 0;
  bool broken_ = false;  // something named could not be read
  std::map<std::int64_t, MeshRef> meshes_;
  std::map<std::pair<std::int64_t, bool>, MaterialRef> materials_;
};

ModelRef Model::read(ByteView file, const std::string& path) {
  return ModelReader(file, path).read();
}

}  // namespace tess
