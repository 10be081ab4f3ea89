/*
 * Defines named Paint constants, each a pointer to a finish in Stuff followed by colours and
 * numbers in the order Paint takes them. Several paints can share one finish, so a change to that
 * finish reaches all that point to it. Being inline, a constant is one object with one address,
 * however many sources include the header.
 */
#pragma once

// The palette: muted greens, sands and greys, bare steel where paint wears off, and
// one warm accent.

#include "models/finishes.hpp"

namespace tess::Paints {

// The paints on the PAINTED finish, down to ACCENT, give no fifth value, so Paint's own default
// stands there.
inline const Paint OLIVE{&Stuff::PAINTED, hex_color("6c7153"), 0.55, hex_color("a3a294")};
inline const Paint GREEN{&Stuff::PAINTED, hex_color("525c44"), 0.5, hex_color("9a9b8c")};
inline const Paint SAND{&Stuff::PAINTED, hex_color("a8986f"), 0.5, hex_color("8b8a7e")};
inline const Paint GREY{&Stuff::PAINTED, hex_color("82867e"), 0.5, hex_color("b4b3a8")};
inline const Paint ACCENT{&Stuff::PAINTED, hex_color("b06f3b"), 0.45, hex_color("a3a294")};
inline const Paint IRON{&Stuff::IRON, hex_color("5d5a53"), 0.6, hex_color("9b968b"), 0.12};
inline const Paint RUST{&Stuff::IRON, hex_color("75594a"), 0.4, hex_color("8f8478"), 0.16};
inline const Paint STEEL{&Stuff::STEEL, hex_color("9b9b93"), 0.5, hex_color("c9c8be")};
inline const Paint DARK{&Stuff::BLACKENED, hex_color("3b3d39"), 0.5, hex_color("7d7c74")};
inline const Paint BRASS{&Stuff::BRASS, hex_color("b0945a"), 0.4, hex_color("d6c08a")};

inline const Paint KHAKI{&Stuff::CANVAS, hex_color("8d8660"), 0.25, hex_color("b0a984"), 0.12};
inline const Paint CANVAS_GREEN{&Stuff::CANVAS, hex_color("687050"), 0.25, hex_color("949a78"), 0.12};
// Despite the name, this one and CANVAS_DARK rest on the CLOTH finish, so a change to
// Stuff::CANVAS does not reach them.
inline const Paint CANVAS_SAND{&Stuff::CLOTH, hex_color("b1a277"), 0.25, hex_color("cabd97"), 0.1};
inline const Paint CANVAS_DARK{&Stuff::CLOTH, hex_color("4f563f"), 0.25, hex_color("7a7f64"), 0.12};
inline const Paint BLANKET{&Stuff::BLANKET, hex_color("77786a"), 0.2, hex_color("96968a"), 0.14};
inline const Paint WEBBING{&Stuff::ROPE, hex_color("7d7656"), 0.2, hex_color("a29b7a")};
inline const Paint ROPE{&Stuff::ROPE, hex_color("a8946a"), 0.3, hex_color("c4b48c"), 0.15};

inline const Paint BOARDS{&Stuff::WOOD, hex_color("a3865b"), 0.45, hex_color("c7b088"), 0.14};
inline const Paint HANDLE{&Stuff::TIMBER, hex_color("b3925f"), 0.3, hex_color("cfb88c"), 0.12};
inline const Paint BARK{&Stuff::BARK, hex_color("6d5a47"), 0.3, hex_color("93805f"), 0.2};
inline const Paint END_GRAIN{&Stuff::TIMBER, hex_color("c2a473"), 0.2, hex_color("d6c096"), 0.1};

inline const Paint PLASTIC{&Stuff::PLASTIC, hex_color("5f6852"), 0.4, hex_color("8b9278")};
inline const Paint RUBBER{&Stuff::RUBBER, hex_color("2f302d"), 0.35, hex_color("565650"), 0.1};
inline const Paint LEATHER{&Stuff::LEATHER, hex_color("7a5538"), 0.5, hex_color("ab8459"), 0.12};
// Stops after the first colour; the values left out take Paint's defaults.
inline const Paint GLASS{&Stuff::GLASS, hex_color("33454a")};
inline const Paint LEAVES{&Stuff::LEAF, hex_color("66783f"), 0.3, hex_color("8c9a58"), 0.5};
// The 0 and the empty braces hold the third and fourth places, so that the fifth value can be
// given by position.
inline const Paint TWIGS{&Stuff::TWIG, hex_color("6f5a42"), 0, {}, 0.2};

}  // namespace tess::Paints
