#pragma once

// What all screens have in common: the palette, the theme, the size of letters and the
// icons. The controls themselves are made with widgets.hpp.

#include <memory>
#include <string_view>

#include "engine/ui/control.hpp"

namespace tess::UI {

inline constexpr Color BACK = rgb(0x141618), PANEL = rgb(0x202326), SEAM = rgb(0x3a3d40),
                       TEXT = rgb(0xf0efe9), MUTED = rgb(0xaeb2b2), ACCENT = rgb(0xe6bb78),
                       GOOD = rgb(0xa7c5a4), WARN = rgb(0xf3aa79);
inline constexpr Color FRIEND = rgb(0x89bcdb), ENEMY = rgb(0xdf8c7f);  // the sides of a battle

inline constexpr const char* FONT_PATH = "assets/Workshop.otf";

// ---- The player's choice of sizes: small, standard, large

inline constexpr double FONT_SCALES[] = {0.875, 1, 1.125}, UI_SCALES[] = {0.9, 1, 1.1};
void apply_scale(int font_index, int interface_index);  // to all that is on the screen, and to what comes

int font_size(double base);                         // as the player wants it
void set_font_size(Control& control, double base);  // and so it stays when he changes his mind

// ---- Look

BoxStyle style(const Color& fill, const Color& line = {0, 0, 0, 0}, double radius = 2);
BoxStyle rail_style(const Color& fill, const Color& line);  // pressed or chosen
const std::shared_ptr<Theme>& theme();

// ---- Icons, each drawn once a run

TextureRef icon(std::string_view key);              // "workshop"; see glyphs.cpp
TextureRef glyph(std::string_view path);            // any path on a grid of 20 × 20
std::string_view glyph_path(std::string_view key);  // empty when there is none
std::vector<std::string_view> glyph_keys();

}  // namespace tess::UI
