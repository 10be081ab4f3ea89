#pragma once

// Pictures that carry a vehicle: a whole blueprint file in a chunk of its own, which no
// other program looks at, or a design code as a QR code.

#include <functional>
#include <string>
#include <string_view>

#include "engine/core/bytes.hpp"
#include "engine/render/image.hpp"

namespace tess::SharePng {

inline constexpr int PIXELS_PER_MODULE = 5;           // of a new QR code
inline constexpr std::size_t LONGEST_QR_CODE = 2953;  // characters

bool is_png(ByteView file);

// Puts a blueprint file into a picture. Empty when `png` does not end like one of ours.
Bytes embed(ByteView png, ByteView blueprint);

struct Carried {
  Bytes blueprint;    // empty when the picture carries none
  std::string error;  // for the player; empty when all is well
};
Carried extract(ByteView png, std::size_t limit);  // bytes of the blueprint

Image preview(ByteView png);  // the small picture in a blueprint; empty when it is larger than it should be

Image make_qr(std::string_view code);  // grey; empty when the code is too long
// Empty when there is none. It may take seconds, and is asked whether it may go on.
std::string read_qr(
    ByteView png, const std::function<bool()>& goes_on = [] { return true; });

}  // namespace tess::SharePng
