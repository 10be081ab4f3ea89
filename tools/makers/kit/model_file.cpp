#include "kit/model_file.hpp"

#include <cstring>
#include <map>

#include "engine/core/json.hpp"
#include "kit/outputs.hpp"

namespace tess {

namespace {

enum Code { HALF = 5123, WHOLE = 5125, FLOAT = 5126 };  // how numbers are stored

// Equal corners become one vertex.
struct Vertices {
  std::vector<Form::Corner> all;
  std::vector<std::uint32_t> order;

  explicit Vertices(const Form::Surface& surface) {
    std::map<std::array<std::int32_t, 11>, std::uint32_t> known;
    for (const Form::Corner& corner : surface.corners) {
      std::array<std::int32_t, 11> key;
      for (int i = 0; i < 3; ++i) {
        key[i] = std::int32_t(std::lround(corner.at[i] * 1e5));
        key[i + 3] = std::int32_t(std::lround(corner.normal[i] * 500));
      }
      const double rest[] = {corner.uv.x, corner.uv.y, corner.color.r, corner.color.g, corner.color.b};
      for (int i = 0; i < 5; ++i) key[i + 6] = std::int32_t(std::lround(rest[i] * 1000));
      const auto [found, is_new] = known.try_emplace(key, std::uint32_t(all.size()));
      if (is_new) all.push_back(corner);
      order.push_back(found->second);
    }
  }
};

class Writer {
 public:
  void add(const ModelFile::Node& node) {
    Dict record{{"name", node.name}};
    if (node.at != Vec3(0.0)) record.set("translation", list(node.at));
    if (node.turn != Basis(1.0)) {
      const Vec4 turn = quaternion(node.turn);
      record.set("rotation", Array{turn.x, turn.y, turn.z, turn.w});
    }
    if (node.mesh) {
      record.set("mesh", meshes_.size());
      add_mesh(node);
      for (const ModelFile::Coarser& form : node.coarser) add_mesh({node.name, form.mesh});
    }
    roots_.push(nodes_.size());
    nodes_.push(record);
  }

  Bytes file() {
    while (data_.size() % 4) data_.push_back(0);
    const Dict all{{"asset", Dict{{"version", "2.0"}, {"generator", "Tessmark"}}},
                   {"scene", 0},
                   {"scenes", Array{Dict{{"nodes", roots_}}}},
                   {"nodes", nodes_},
                   {"meshes", meshes_},
                   {"materials", materials_},
                   {"accessors", accessors_},
                   {"bufferViews", views_},
                   {"buffers", Array{Dict{{"byteLength", data_.size()}}}}};
    std::string text = Json::write(all, {.sorted = false}).value_or("");
    while (text.size() % 4) text += ' ';

    Bytes out;
    const auto put = [&out](std::uint32_t number) {
      for (int i = 0; i < 4; ++i) out.push_back(std::uint8_t(number >> 8 * i));
    };
    put(0x46546c67);  // "glTF"
    put(2);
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
    for (const Form::Surface& surface : node.mesh->surfaces) {
      if (surface.corners.empty()) continue;
      const Vertices vertices(surface);
      std::vector<float> places, normals, uv;
      std::vector<std::uint16_t> colors;
      for (const Form::Corner& corner : vertices.all) {
        append(places, corner.at);
        append(normals, corner.normal);
        uv.insert(uv.end(), {float(corner.uv.x), float(corner.uv.y)});
        for (double part : {corner.color.r, corner.color.g, corner.color.b})
          colors.push_back(std::uint16_t(std::lround(linear_light(clamp(part, 0, 1)) * 65535)));
        colors.push_back(std::uint16_t(std::lround(clamp(corner.color.a, 0, 1) * 65535)));
      }
      Dict attributes{{"POSITION", numbers(places, "VEC3", FLOAT, &vertices)},
                      {"NORMAL", numbers(normals, "VEC3", FLOAT)},
                      {"TEXCOORD_0", numbers(uv, "VEC2", FLOAT)},
                      {"COLOR_0", numbers(colors, "VEC4", HALF)}};
      Dict primitive{{"attributes", attributes}, {"material", material(surface.finish)}};
      if (vertices.all.size() < 65536) {
        primitive.set("indices",
                      numbers(std::vector<std::uint16_t>(vertices.order.begin(), vertices.order.end()),
                              "SCALAR", HALF));
      } else {
        primitive.set("indices", numbers(vertices.order, "SCALAR", WHOLE));
      }
      if (!node.blends.empty()) primitive.set("targets", targets(vertices, node.blends));
      primitives.push(primitive);
    }
    for (const ModelFile::Blend& blend : node.blends) names.push(blend.name);
    Dict mesh{{"name", node.name}, {"primitives", primitives}};
    if (!names.empty()) mesh.set("extras", Dict{{"targetNames", names}});
    if (!node.coarser.empty()) mesh.set("extras", Dict{{"coarser", coarser(node.coarser)}});
    meshes_.push(mesh);
  }

  // Their meshes follow.
  Array coarser(const std::vector<ModelFile::Coarser>& forms) const {
    Array all;
    for (const ModelFile::Coarser& form : forms)
      all.push(Dict{{"mesh", meshes_.size() + 1 + all.size()}, {"error", form.error}});
    return all;
  }

  Array targets(const Vertices& vertices, const std::vector<ModelFile::Blend>& blends) {
    Array all;
    for (const ModelFile::Blend& blend : blends) {
      std::vector<float> moves, turns;
      for (const Form::Corner& corner : vertices.all) {
        constexpr double STEP = 1e-4;
        const Vec3 there = blend.shift(corner.at);
        Basis stretch;
        for (int i = 0; i < 3; ++i) {
          Vec3 beside = corner.at;
          beside[i] += STEP;
          stretch[i] = (blend.shift(beside) - there) / STEP;
        }
        append(moves, there - corner.at);
        append(turns, Transform{stretch, {}}.normal(corner.normal) - corner.normal);
      }
      all.push(Dict{{"POSITION", numbers(moves, "VEC3", FLOAT, &vertices)},
                    {"NORMAL", numbers(turns, "VEC3", FLOAT)}});
    }
    return all;
  }

  int material(const Finish& finish) {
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
  int numbers(const std::vector<Number>& all, const char* type, Code code, const Vertices* places = nullptr) {
    const std::size_t parts = type[0] == 'S' ? 1 : std::size_t(type[3] - '0'), first = data_.size();
    data_.resize(first + all.size() * sizeof(Number));
    std::memcpy(data_.data() + first, all.data(), all.size() * sizeof(Number));
    while (data_.size() % 4) data_.push_back(0);
    Dict accessor{{"bufferView", views_.size()},
                  {"componentType", int(code)},
                  {"count", all.size() / parts},
                  {"type", type}};
    if (code == HALF && parts > 1) accessor.set("normalized", true);
    if (places) {
      Vec3 low(INF), high(-INF);
      for (std::size_t i = 0; i < all.size(); i += 3) {
        const Vec3 p(all[i], all[i + 1], all[i + 2]);
        low = glm::min(low, p);
        high = glm::max(high, p);
      }
      accessor.set("min", list(low));
      accessor.set("max", list(high));
    }
    views_.push(Dict{{"buffer", 0}, {"byteOffset", first}, {"byteLength", all.size() * sizeof(Number)}});
    accessors_.push(accessor);
    return int(accessors_.size()) - 1;
  }

  static void append(std::vector<float>& to, const Vec3& v) {
    to.insert(to.end(), {float(v.x), float(v.y), float(v.z)});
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
  const std::size_t start = path.rfind('/') + 1;
  ModelFile{
      {{.name = path.substr(start, path.rfind('.') - start), .mesh = &form, .coarser = std::move(coarser)}}}
      .save(path);
}

}  // namespace tess
