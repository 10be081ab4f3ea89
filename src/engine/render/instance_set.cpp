#include "engine/render/instance_set.hpp"

#include <epoxy/gl.h>

#include <algorithm>
#include <cstring>

#include "engine/render/drawing/uploads.hpp"
#include "engine/render/gpu.hpp"

namespace tess {

namespace {

Transform pose_of(const Instance& instance) {
  Transform pose;
  for (int row = 0; row < 3; ++row) {
    for (int column = 0; column < 3; ++column) pose.basis[column][row] = instance.rows[row][column];
    pose.origin[row] = instance.rows[row][3];
  }
  return pose;
}

constexpr int ROWS = 12, COLOR = 4;  // numbers

}  // namespace

InstanceSetRef InstanceSet::make(MeshRef mesh) {
  auto set = std::make_shared<InstanceSet>();
  set->mesh = std::move(mesh);
  return set;
}

void InstanceSet::resize(int count) {
  std::size_t had = instances_.size();
  instances_.resize(std::max(count, 0));
  for (std::size_t i = had; i < instances_.size(); ++i) instances_[i].number = float(i);
  changed();
}

int InstanceSet::drawn() const {
  return drawn_ < 0 ? size() : std::min(drawn_, size());
}

void InstanceSet::set_drawn(int count) {
  if (count == drawn_) return;
  drawn_ = count;
  changed();
}

Transform InstanceSet::pose(int i) const {
  return pose_of(instances_[i]);
}

void InstanceSet::set_pose(int i, const Transform& pose) {
  instances_[i].set_pose(pose);
  changed();
}

Color InstanceSet::color(int i) const {
  const auto& tint = instances_[i].tint;
  return {tint[0], tint[1], tint[2], tint[3]};
}

void InstanceSet::set_color(int i, const Color& color) {
  auto& tint = instances_[i].tint;
  tint[0] = float(color.r), tint[1] = float(color.g), tint[2] = float(color.b), tint[3] = float(color.a);
  sent_ = false;
}

Vec4 InstanceSet::custom(int i) const {
  const auto& numbers = instances_[i].custom;
  return {numbers[0], numbers[1], numbers[2], numbers[3]};
}

void InstanceSet::set_custom(int i, const Vec4& numbers) {
  for (int k = 0; k < 4; ++k) instances_[i].custom[k] = float(numbers[k]);
  sent_ = false;
}

void InstanceSet::load(std::span<const float> numbers, bool with_colors) {
  auto step = std::size_t(with_colors ? ROWS + COLOR : ROWS);
  resize(int(numbers.size() / step));
  for (std::size_t i = 0; i < instances_.size(); ++i) {
    std::memcpy(instances_[i].rows, &numbers[i * step], ROWS * sizeof(float));
    if (with_colors) std::memcpy(instances_[i].tint, &numbers[i * step + ROWS], COLOR * sizeof(float));
  }
}

std::vector<float> InstanceSet::numbers(bool with_colors) const {
  std::vector<float> numbers;
  numbers.reserve(instances_.size() * (ROWS + COLOR));
  for (const Instance& instance : instances_) {
    numbers.insert(numbers.end(), &instance.rows[0][0], &instance.rows[0][0] + ROWS);
    if (with_colors) numbers.insert(numbers.end(), instance.tint, instance.tint + COLOR);
  }
  return numbers;
}

const Box& InstanceSet::bounds() const {
  Box own = mesh ? mesh->bounds() : Box();
  if (measured_ && own == mesh_bounds_) return bounds_;
  measured_ = true;
  mesh_bounds_ = own;
  bounds_ = Box();
  if (!own.empty())
    for (int i = 0; i < drawn(); ++i) bounds_.add(transformed(own, pose(i)));
  return bounds_;
}

double InstanceSet::stretch() const {
  if (stretch_ == 0)
    for (int i = 0; i < drawn(); ++i) stretch_ = std::max(stretch_, tess::stretch(pose(i)));
  return stretch_;
}

InstanceSet::Runs InstanceSet::runs() const {
  if (!Gpu::ready()) return {};
  if (!sent_ || card_.buffer.get() == 0) send();
  std::uint32_t buffer = card_.buffer.get();
  return {{buffer, 0, upright_}, {buffer, std::size_t(upright_), drawn() - upright_}};
}

void InstanceSet::send() const {
  ++drawing::uploads;
  auto mirrors = [](const Instance& instance) { return pose_of(instance).mirrors(); };
  auto end = instances_.begin() + drawn();
  glBindBuffer(GL_ARRAY_BUFFER, card_.buffer.make());
  auto load = [](const Instance* first, std::size_t count) {
    glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(count * sizeof(Instance)), first, GL_DYNAMIC_DRAW);
  };
  if (std::none_of(instances_.begin(), end, mirrors)) {
    upright_ = drawn();
    load(instances_.data(), drawn());
  } else {
    std::vector<Instance> sorted(instances_.begin(), end);
    auto first_mirrored = std::stable_partition(sorted.begin(), sorted.end(), std::not_fn(mirrors));
    upright_ = int(first_mirrored - sorted.begin());
    load(sorted.data(), sorted.size());
  }
  sent_ = true;
}

}  // namespace tess
