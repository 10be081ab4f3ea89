#pragma once

// What travels to the graphics card for one picture: blocks of numbers and
// instances. All is gathered first and sent at once.

#include <cstring>
#include <vector>

#include "engine/render/drawing/surface_buffers.hpp"

namespace tess::drawing {

class FrameData {
 public:
  using Place = std::uint32_t;  // of a block, in bytes

  void clear();
  std::uint8_t* make_block(int size, Place& place);  // good until the next one is made
  template <class Data>
  Place add_block(const Data& data) {
    Place place = 0;
    std::memcpy(make_block(sizeof data, place), &data, sizeof data);
    return place;
  }
  std::vector<Instance>& instances() { return instances_; }
  const std::uint8_t* block(Place place) const { return blocks_.data() + place; }
  const Instance* instance(std::size_t number) const { return instances_.data() + number; }

  void send();
  void bind(int block, Place place, int size) const;
  unsigned instance_buffer() const { return instance_buffer_.get(); }

 private:
  std::vector<std::uint8_t> blocks_;
  std::vector<Instance> instances_;
  GpuName block_buffer_{GpuName::Kind::BUFFER}, instance_buffer_{GpuName::Kind::BUFFER};
};

}  // namespace tess::drawing
