/*
 * Packs models into one binary glTF file, each mesh along with its blends and its coarser forms. A
 * painted surface first becomes a MeshSurface, where equal corners share a vertex and numbers are
 * rounded to what the file can hold. Then its channels go into one byte buffer, and JSON records
 * point at them by index. Writer gathers buffer and records node by node, and file() frames both
 * once all nodes are in. Triangles are turned twice on the way, in surface_of and again in
 * corners(), so they leave with the winding they had in the Form.
 */
#include "kit/model_file.hpp"

#include <cstring>
#include <map>

#include "engine/core/json.hpp"
#include "engine/render/mesh_surface.hpp"
#include "kit/outputs.hpp"

namespace tess {

namespace {

// These are glTF's componentType codes: unsigned integers of 16 and of 32 bits, and 32-bit floats.
enum Code { HALF = 5123, WHOLE = 5125, FLOAT = 5126 };  // how numbers are stored
constexpr double MOST = 65535;                          // of a half one, that stands for 1

// The file wants faces counter-clockwise.
void turn_faces(std::vector<std::uint32_t>& corners) {
  // Swapping the last two corners of a triangle reverses its winding, so a second call undoes the
  // first.
  for (std::size_t i = 0; i < corners.size(); i += 3) std::swap(corners[i + 1], corners[i + 2]);
}

// The pointers lead into `form`, which has to outlive them. Without the empty surfaces, the lists
// of a form and of its coarser ones can be paired by position.
std::vector<const Form::Surface*> filled(const Form& form) {
  std::vector<const Form::Surface*> surfaces;
  for (const Form::Surface& surface : form.surfaces)
    if (!surface.corners.empty()) surfaces.push_back(&surface);
  return surfaces;
}

// Numbers as the file holds them, since the coarser forms are made of what the game will read.
double stored(double number) {
  // The volatile forces a real trip through a float, even where several of these calls are merged.
  const volatile float kept = float(number);  // GCC 12 would leave out the rounding of several at once
  return kept;
}
Vec3 stored(const Vec3& v) {
  return {stored(v.x), stored(v.y), stored(v.z)};
}
// Rounds to the nearest step of a normalized 16-bit number: 0.5 becomes 32768 / 65535, a little
// above one half.
double stored_share(double share) {
  return double(std::lround(clamp(share, 0, 1) * MOST)) * (1 / MOST);
}

void add_vertex(MeshSurface& surface, const Form::Corner& corner) {
  surface.positions.push_back(stored(corner.at));
  surface.normals.push_back(stored(corner.normal));
  surface.uv.emplace_back(stored(corner.uv.x), stored(corner.uv.y));
  // glTF keeps vertex colours in linear light, so the three colours are converted before they are
  // rounded. Alpha is a plain share and is not.
  const auto light = [](double part) { return stored_share(linear_light(clamp(part, 0, 1))); };
  const Color& color = corner.color;
  surface.colors.push_back({light(color.r), light(color.g), light(color.b), stored_share(color.a)});
}

void add_blend(MeshSurface& surface, const std::vector<Form::Corner>& corners,
               const ModelFile::Blend& blend) {
  // The shift is only known point by point, so its stretch around a corner is measured: each axis
  // is stepped by this much and the difference divided by it. A shift that doubles x gives (2, 0,
  // 0) for the first axis. The shift must therefore also work slightly beside the mesh.
  constexpr double STEP = 1e-4;
  MeshSurface::Blend& mixed = surface.blends.emplace_back(MeshSurface::Blend{.name = blend.name});
  for (const Form::Corner& corner : corners) {
    const Vec3 there = blend.shift(corner.at);
    Basis stretch;
    for (int i = 0; i < 3; ++i) {
      Vec3 beside = corner.at;
      beside[i] += STEP;
      stretch[i] = (blend.shift(beside) - there) / STEP;
    }
    // Targets hold differences from the unmixed mesh, not places; the same goes for the normals
    // below.
    mixed.moves.push_back(stored(there - corner.at));
    mixed.turns.push_back(stored(Transform{stretch, {}}.normal(corner.normal) - corner.normal));
  }
}

// Equal corners become one vertex.
MeshSurface surface_of(const Form::Surface& form, const std::vector<ModelFile::Blend>& blends = {}) {
  MeshSurface surface;
  std::vector<Form::Corner> corners;
  // The corners that became vertices, in the order of the vertices, so that blends can be worked
  // out from the unrounded values later.
  std::map<std::array<std::int32_t, 11>, std::uint32_t> known;
  for (const Form::Corner& corner : form.corners) {
    std::array<std::int32_t, 11> key;
    for (int i = 0; i < 3; ++i) {
      // Corners are equal when they round to the same steps: 0.01 mm for places, 1/500 for normals
      // and 1/1000 for the rest. The first corner of a group gives the vertex its exact values.
      key[i] = std::int32_t(std::lround(corner.at[i] * 1e5));
      key[i + 3] = std::int32_t(std::lround(corner.normal[i] * 500));
    }
    const double rest[] = {corner.uv.x, corner.uv.y, corner.color.r, corner.color.g, corner.color.b};
    for (int i = 0; i < 5; ++i) key[i + 6] = std::int32_t(std::lround(rest[i] * 1000));
    // The value offered is the index that this corner would get if it is new. It stays right
    // because `corners` and the surface's vertices grow together.
    const auto [found, is_new] = known.try_emplace(key, std::uint32_t(corners.size()));
    if (is_new) corners.push_back(corner), add_vertex(surface, corner);
    surface.indices.push_back(found->second);
  }
  turn_faces(surface.indices);
  // Blends go over the merged corners, so each has exactly one move and one turn for every vertex.
  for (const ModelFile::Blend& blend : blends) add_blend(surface, corners, blend);
  return surface;
}

// Takes nodes through add() and gives the bytes through file(). Records refer to each other by
// their position in the arrays below, so nothing may be removed or reordered once it was added.
class Writer {
 public:
  void add(const ModelFile::Node& node) {
    Dict record{{"name", node.name}};
    // Place and turn are left out where they equal glTF's defaults.
    if (node.at != Vec3(0.0)) record.set("translation", list(node.at));
    if (node.turn != Basis(1.0)) {
      const Vec4 turn = quaternion(node.turn);
      record.set("rotation", Array{turn.x, turn.y, turn.z, turn.w});
    }
    if (node.mesh) {
      // The mesh's index is read before add_mesh appends it; the other way round it would be one
      // too high.
      record.set("mesh", meshes_.size());
      add_mesh(node);
    }
    // Each node is a root of the scene, since there is no nesting. Its index, too, is taken before
    // the push.
    roots_.push(nodes_.size());
    nodes_.push(record);
  }

  Bytes file() {
    while (data_.size() % 4) data_.push_back(0);
    // Comes after the padding, so that byteLength matches the chunk that is written.
    const Dict all{{"asset", Dict{{"version", "2.0"}, {"generator", "Tessmark"}}},
                   {"scene", 0},
                   {"scenes", Array{Dict{{"nodes", roots_}}}},
                   {"nodes", nodes_},
                   {"meshes", meshes_},
                   {"materials", materials_},
                   {"accessors", accessors_},
                   {"bufferViews", views_},
                   {"buffers", Array{Dict{{"byteLength", data_.size()}}}}};
    // The JSON chunk is filled up to a multiple of four with spaces, which keep it valid JSON; the
    // binary one takes zeros.
    std::string text = Json::write(all, {.sorted = false}).value_or("");
    while (text.size() % 4) text += ' ';

    Bytes out;
    const auto put = [&out](std::uint32_t number) {
      // Lowest byte first, as the format asks: 0x46546c67 goes out as 67 6c 54 46, the letters
      // "glTF".
      for (int i = 0; i < 4; ++i) out.push_back(std::uint8_t(number >> 8 * i));
    };
    put(0x46546c67);  // "glTF"
    put(2);
    // The whole length: 12 bytes of file header and 8 before each of the two chunks make the 28.
    put(std::uint32_t(28 + text.size() + data_.size()));
    put(std::uint32_t(text.size()));
    put(0x4e4f534a);  // "JSON"
    out.insert(out.end(), text.begin(), text.end());
    put(std::uint32_t(data_.size()));
    put(0x004e4942);  // "BIN"
    out.insert(out.end(), data_.begin(), data_.end());
    return out;
  }

 private:
  void add_mesh(const ModelFile::Node& node) {
    Array primitives, names;
    const std::vector<const Form::Surface*> forms = filled(*node.mesh);
    for (std::size_t i = 0; i < forms.size(); ++i) {
      MeshSurface surface = surface_of(*forms[i], node.blends);
      make_reduced(surface);
      for (const ModelFile::Coarser& coarser : node.coarser) {
        const std::vector<const Form::Surface*> fewer = filled(*coarser.mesh);
        // Only the number of filled surfaces is compared. The i-th surface here goes with the i-th
        // there, so a coarser form has to bring up its paints in the same order and keep at least
        // one part of each.
        if (fewer.size() != forms.size()) give_up(node.name + ": a coarser form has other paints");
        add_reduced(surface, surface_of(*fewer[i]), coarser.error);
      }
      primitives.push(primitive(std::move(surface), forms[i]->finish));
    }
    for (const ModelFile::Blend& blend : node.blends) names.push(blend.name);
    Dict mesh{{"name", node.name}, {"primitives", primitives}};
    // glTF has no field for the names of targets; by convention they stand in the mesh's extras.
    if (!names.empty()) mesh.set("extras", Dict{{"targetNames", names}});
    meshes_.push(mesh);
  }

  // The vertices that only its coarser forms take are among the others.
  Dict primitive(MeshSurface surface, const Finish& finish) {
    std::vector<float> uv;
    std::vector<std::uint16_t> colors;
    for (const Vec2& place : surface.uv) uv.insert(uv.end(), {float(place.x), float(place.y)});
    // The shares were rounded to steps of 1 / 65535 in stored_share, so this gives back the same
    // whole numbers.
    for (const Color& color : surface.colors)
      for (const double part : {color.r, color.g, color.b, color.a})
        colors.push_back(std::uint16_t(std::lround(part * MOST)));
    const Dict attributes{{"POSITION", places(surface.positions)},
                          {"NORMAL", numbers(floats(surface.normals), "VEC3", FLOAT)},
                          {"TEXCOORD_0", numbers(uv, "VEC2", FLOAT)},
                          {"COLOR_0", numbers(colors, "VEC4", HALF)}};
    Dict primitive{{"attributes", attributes}, {"material", material(finish)}};
    // The indices are moved out, but the count of positions is still needed here and for each
    // coarser form, as they all share these vertices.
    primitive.set("indices", corners(std::move(surface.indices), surface.positions.size()));
    if (!surface.blends.empty()) primitive.set("targets", targets(surface.blends));
    Array coarser;
    for (MeshSurface::Reduced& form : surface.reduced) {
      Dict record{{"error", form.error}};
      // A coarser form that has no triangles left keeps its record with the error alone, which
      // tells that nothing is drawn.
      if (!form.indices.empty())
        record.set("indices", corners(std::move(form.indices), surface.positions.size()));
      coarser.push(record);
    }
    if (!coarser.empty()) primitive.set("extras", Dict{{"coarser", coarser}});
    return primitive;
  }

  Array targets(const std::vector<MeshSurface::Blend>& blends) {
    Array all;
    for (const MeshSurface::Blend& blend : blends)
      all.push(
          Dict{{"POSITION", places(blend.moves)}, {"NORMAL", numbers(floats(blend.turns), "VEC3", FLOAT)}});
    return all;
  }

  int material(const Finish& finish) {
    // Equal finishes share one material across all nodes. `finishes_` and `materials_` grow in
    // step, so a position in one is the index in the other.
    for (std::size_t i = 0; i < finishes_.size(); ++i)
      if (finishes_[i] == finish) return int(i);
    finishes_.push_back(finish);
    const Color light = linear_light(finish.color);
    Dict record{{"name", finish.name},
                {"pbrMetallicRoughness", Dict{{"baseColorFactor", Array{light.r, light.g, light.b, 1.0}},
                                              {"metallicFactor", finish.metallic},
                                              {"roughnessFactor", finish.roughness}}}};
    materials_.push(record);
    return int(finishes_.size()) - 1;
  }

  // A channel of numbers; places need their extremes beside them.
  template <class Number>
  int numbers(const std::vector<Number>& all, const char* type, Code code, const Box* space = nullptr) {
    // The digit in the type's name is the count of parts: "VEC3" gives 3, while "SCALAR" has one.
    // `first` is a multiple of four because each channel ends with padding.
    const std::size_t parts = type[0] == 'S' ? 1 : std::size_t(type[3] - '0'), first = data_.size();
    data_.resize(first + all.size() * sizeof(Number));
    std::memcpy(data_.data() + first, all.data(), all.size() * sizeof(Number));
    while (data_.size() % 4) data_.push_back(0);
    Dict accessor{{"bufferView", views_.size()},
                  {"componentType", int(code)},
                  {"count", all.size() / parts},
                  {"type", type}};
    // Tells readers that 65535 means 1. Of the 16-bit channels this concerns the colours; indices
    // are scalars and stay whole numbers.
    if (code == HALF && parts > 1) accessor.set("normalized", true);
    if (space) accessor.set("min", list(space->low)), accessor.set("max", list(space->high));
    // The length leaves out the padding: three 16-bit indices are 6 bytes, and the next channel
    // starts 8 after this one.
    views_.push(Dict{{"buffer", 0}, {"byteOffset", first}, {"byteLength", all.size() * sizeof(Number)}});
    accessors_.push(accessor);
    return int(accessors_.size()) - 1;
  }

  int places(const std::vector<Vec3>& all) {
    // glTF demands the extremes for positions. They fit the floats exactly, since the places went
    // through stored() before.
    const Box space = Box::of(all);
    return numbers(floats(all), "VEC3", FLOAT, &space);
  }

  int corners(std::vector<std::uint32_t> all, std::size_t vertices) {
    turn_faces(all);
    // With 65535 vertices the highest index is 65534, which still fits. The value 65535 itself is
    // not allowed as a 16-bit index in glTF.
    if (vertices > MOST) return numbers(all, "SCALAR", WHOLE);
    return numbers(std::vector<std::uint16_t>(all.begin(), all.end()), "SCALAR", HALF);
  }

  static std::vector<float> floats(const std::vector<Vec3>& all) {
    std::vector<float> list;
    for (const Vec3& v : all) list.insert(list.end(), {float(v.x), float(v.y), float(v.z)});
    return list;
  }
  static Array list(const Vec3& v) { return {v.x, v.y, v.z}; }

  Array nodes_, roots_, meshes_, materials_, accessors_, views_;
  std::vector<Finish> finishes_;
  Bytes data_;
};

}  // namespace

Bytes ModelFile::glb() const {
  Writer writer;
  for (const Node& node : nodes) writer.add(node);
  return writer.file();
}

void ModelFile::save(const std::string& path) const {
  save_output(path, glb());
}

void save_model(const std::string& path, const Form& form, std::vector<ModelFile::Coarser> coarser) {
  // Without a slash rfind gives npos, and adding 1 wraps to 0, the start of the path.
  // "models/can.glb" has its slash at 6 and its dot at 10, so 3 letters from 7 on make the name
  // "can". Without a dot the count is huge and substr takes all the rest.
  const std::size_t start = path.rfind('/') + 1;
  ModelFile{
      {{.name = path.substr(start, path.rfind('.') - start), .mesh = &form, .coarser = std::move(coarser)}}}
      .save(path);
}

}  // namespace tess
