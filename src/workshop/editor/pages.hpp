#pragma once

// The pages of the workshop: their keys, titles and categories, and the cards that lead to
// them. Keys are also what issues of the compiler name.

#include <string_view>
#include <vector>

namespace tess::Pages {

struct Page {
  std::string_view key, title;
};
struct Category {
  std::string_view title, icon;
  std::vector<Page> pages;
};
extern const std::vector<Category> CATEGORIES;

int category_of(std::string_view page);  // −1 when unknown
std::string_view title(std::string_view page);

struct Card {
  std::string_view key, page, title, about, icon;
  std::string_view picture;  // empty: named after the key
  std::string_view kind;     // of module, that the page offers first
};
std::vector<const Card*> cards(const Category& category);

// ---- Groups that behave alike

bool is_interior(std::string_view page);    // planning of the space inside
bool is_protection(std::string_view page);  // skirts and grilles
bool is_composite(std::string_view page);
bool is_sight(std::string_view page);
bool is_module(std::string_view page);   // lists things that stand inside
bool is_outside(std::string_view page);  // edits what an open vehicle doesn't show

// The list of the design that a page edits; empty for none.
std::string_view collection(std::string_view page);

}  // namespace tess::Pages
