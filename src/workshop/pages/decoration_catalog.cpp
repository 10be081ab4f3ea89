/*
 * Lets the player find a kind of decoration by category, name or number and leaf through the
 * matches. draw() builds the search field, the category picker and an empty column; from then on
 * draw_cards() refills just that column from filtered(). A card reports its kind through chosen,
 * which the owner has to set beforehand. Favourites and recent kinds live in the shared
 * preferences, not in this object.
 */
#include "workshop/pages/decoration_catalog.hpp"

#include <algorithm>

#include "engine/core/files.hpp"
#include "engine/core/text.hpp"
#include "engine/ui/controls/text_field.hpp"
#include "settings/preferences.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/outside/addon_catalog.hpp"
#include "workshop/editor/workshop.hpp"

namespace tess {

namespace {

constexpr int PAGE_SIZE = 8, RECENT = 12;
// The picker's fixed entries, then the groups of Decor: category 5 is group 2.
enum Category { ALL, FAVORITES, RECENTLY, FIRST_GROUP };

}  // namespace

void DecorationCatalog::used(const std::string& kind) {
  std::vector<std::string>& recent = Preferences::live.decor_recent;
  // Removed first, so a kind used again moves to the front instead of standing there twice.
  std::erase(recent, kind);
  recent.insert(recent.begin(), kind);
  if (recent.size() > RECENT) recent.resize(RECENT);
  (void)Preferences::save_values();
}

void DecorationCatalog::draw() {
  Column& page = editor_.sections();
  TextField& search = page.add<TextField>("DecorationSearch", query_);
  search.set_placeholder("搜索装饰名称");
  search.set_clear_button(true);
  search.set_minimum_size({0, 44});
  search.changed.connect([this](const std::string& text) {
    query_ = Text::trim(text);
    page_ = 0;
    draw_cards();  // only these: the field keeps the keys
  });
  std::vector<std::string> categories{"全部", "收藏", "最近使用"};
  categories.insert(categories.end(), Decor::TITLES.begin(), Decor::TITLES.end());
  UI::options(page, categories, category_, [this](int entry) {
    category_ = entry;
    page_ = 0;
    draw_cards();
  });
  cards_ = &UI::column(page);
  draw_cards();
}

// The category picks the source list; then every kind must pass both the group and the search.
std::vector<std::string> DecorationCatalog::filtered() const {
  std::vector<std::string> kinds(Decor::kinds().begin(), Decor::kinds().end());
  if (category_ == FAVORITES) kinds = Preferences::live.decor_favorites;
  if (category_ == RECENTLY) kinds = Preferences::live.decor_recent;
  const std::string number = Text::lower(query_);
  std::erase_if(kinds, [&](const std::string& kind) {
    // Stored favourites and recent kinds may name something the catalogue does not know, and the
    // lines below look it up without a test.
    if (!Decor::has(kind)) return true;
    if (category_ >= FIRST_GROUP && Decor::group(kind) != category_ - FIRST_GROUP) return true;
    const bool named = Addons::spec(kind)->name.find(query_) != std::string_view::npos;
    // A match in either the name, as typed, or the stem, in lower case, is enough.
    return !query_.empty() && !named && Decor::stem(kind).find(number) == std::string::npos;
  });
  return kinds;
}

void DecorationCatalog::draw_cards() {
  if (!cards_) return;
  cards_->free_children();
  const std::vector<std::string> kinds = filtered();
  if (kinds.empty()) {
    UI::notice(*cards_, "暂无符合条件的装饰");
    return;
  }
  // Rounded up: 17 kinds give (17 + 7) / 8 = 3 pages.
  const int pages = (int(kinds.size()) + PAGE_SIZE - 1) / PAGE_SIZE;
  // The list may have become shorter since the page was chosen, for instance when the last
  // favourite on it lost its star.
  page_ = std::clamp(page_, 0, pages - 1);
  const int end = std::min(int(kinds.size()), (page_ + 1) * PAGE_SIZE);
  for (int i = page_ * PAGE_SIZE; i < end; ++i) {
    const std::string& kind = kinds[i];
    const std::string file = Decor::card_file(kind);
    Row& row = UI::row(*cards_);
    UI::card(row, Addons::spec(kind)->name, Decor::TITLES[Decor::group(kind)],
             Files::has_data(file) ? Texture::load(file, {.filter = Texture::Filter::MIPMAPS}) : nullptr,
             [this, kind] { chosen(kind); })
        .expand();
    // Redraws the cards, because a kind without its star has to leave the list of favourites.
    editor_.kit.star(row, Preferences::live.decor_favorites, kind, [this] { draw_cards(); });
  }
  if (pages == 1) return;
  editor_.kit.pager(
      page_, pages,
      [this](int next) {
        page_ = next;
        draw_cards();
      },
      &*cards_);
}

}  // namespace tess
