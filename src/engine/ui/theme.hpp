#pragma once

// How controls look: colours, boxes, sizes, fonts and images, by kind of control.
//
//   auto theme = std::make_shared<Theme>();
//   theme->of("Button").set(Look::BOX_HOVERED, {.fill = GREY}).set(Look::TEXT, WHITE);
//   theme->of("PrimaryAction").set(Look::BOX, {.fill = GOLD});   // a variation:
//   button.set_variation("PrimaryAction");
//   page.set_theme(theme);        // for everything below it
//   label.set(Look::TEXT, RED);   // for this one alone
//
// A control asks, in this order: itself; then for each theme above it, the nearest
// first, its variation, its kind and the kinds that this one is based on; then the
// standard theme, which answers everything.

#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "engine/render/texture.hpp"
#include "engine/ui/canvas/box_style.hpp"
#include "engine/ui/text/font.hpp"

namespace tess {

using FontRef = std::shared_ptr<const Font>;
using LookValue = std::variant<double, Color, BoxStyle, TextureRef, FontRef>;

template <class T>
struct LookEntry {
  std::uint8_t index;
};

namespace Look {

// ---- Boxes
inline constexpr LookEntry<BoxStyle> BOX{0}, BOX_HOVERED{1}, BOX_PRESSED{2}, BOX_DISABLED{3}, BOX_FOCUSED{4},
    BOX_READ_ONLY{5};
// The moving parts: a slider's and a progress bar's filled piece, a scroll bar's
// grabber, a menu's item under the pointer.
inline constexpr LookEntry<BoxStyle> FILLED{6}, FILLED_HOVERED{7}, FILLED_PRESSED{8};

// ---- Colours
inline constexpr LookEntry<Color> TEXT{20}, TEXT_HOVERED{21}, TEXT_PRESSED{22}, TEXT_DISABLED{23},
    TEXT_FOCUSED{24};
inline constexpr LookEntry<Color> ICON{25}, ICON_HOVERED{26}, ICON_PRESSED{27}, ICON_DISABLED{28},
    ICON_FOCUSED{29};
inline constexpr LookEntry<Color> TEXT_OUTLINE{30}, TEXT_SHADOW{31};
inline constexpr LookEntry<Color> PLACEHOLDER{32}, CARET{33}, SELECTION{34};
inline constexpr LookEntry<Color> MARK{35};  // ticks, switches, arrows, links

// ---- Sizes, in interface units
inline constexpr LookEntry<double> FONT_SIZE{40}, LINE_SPACING{41}, OUTLINE{42}, SHADOW_X{43}, SHADOW_Y{44};
inline constexpr LookEntry<double> GAP{45};         // between the children of a row; between icon and text
inline constexpr LookEntry<double> GAP_DOWN{46};    // between rows of a grid; between a menu's items
inline constexpr LookEntry<double> ICON_WIDTH{47};  // at most; 0: as wide as it is
inline constexpr LookEntry<double> BAR{48};         // thickness of a scroll bar
inline constexpr LookEntry<double> BAR_GAP{49};     // between it and the content

// ---- Images and fonts
inline constexpr LookEntry<TextureRef> HANDLE{60}, HANDLE_HOVERED{61}, HANDLE_DISABLED{62};
inline constexpr LookEntry<FontRef> FONT{70};

}  // namespace Look

// The entries of one kind of control, or of one control alone.
class Looks {
 public:
  template <class T>
  Looks& set(LookEntry<T> entry, std::type_identity_t<T> value) {
    put(entry.index, std::move(value));
    return *this;
  }
  template <class T>
  Looks& clear(LookEntry<T> entry) {
    put(entry.index, {}, false);
    return *this;
  }
  template <class T>
  const T* find(LookEntry<T> entry) const {
    for (const auto& [index, value] : entries_)
      if (index == entry.index) return std::get_if<T>(&value);
    return nullptr;
  }

 private:
  void put(std::uint8_t index, LookValue value, bool keep = true);
  std::vector<std::pair<std::uint8_t, LookValue>> entries_;  // a handful: a search beats a table
};

class Theme {
 public:
  // For editing at once; every control takes up what changed with the next layout.
  Looks& of(std::string_view kind);
  Looks& common();  // for all kinds that have no entry of their own

  const Looks* find(std::string_view kind) const;  // null when nothing is said about it
  const Looks& common() const { return common_; }

  struct Palette {
    Color back, panel, seam, text, muted, accent;
  };
  static std::shared_ptr<Theme> of_palette(const Palette& palette);  // says all that there is to say
  static const std::shared_ptr<Theme>& standard();

  static unsigned edition();  // grows with every change to any theme

 private:
  std::map<std::string, Looks, std::less<>> kinds_;
  Looks common_;
};

}  // namespace tess
