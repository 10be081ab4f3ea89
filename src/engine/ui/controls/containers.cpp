/*
 * Containers measure their children and give them places. Measuring runs from `content_width` to
 * `content_height`, which takes a width because the height of a child can depend on it; `arrange`
 * then repeats the same sums with the real size and calls `put`. Rows, columns and grids split
 * their room through `distribute`, while the flow breaks lines by minimum widths. Margins, panels
 * and centres lay their children over one another inside `inset()`. Measuring and placing must use
 * the same widths and gaps, or children would be given less height than they asked for.
 */
#include "engine/ui/controls/containers.hpp"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace tess {

namespace {

// One child, column or row that wants room along a line.
struct Share {
  double least;
  double stretch;  // 0: no more than the least
};

// Those that expand share what the others leave, but none gets less than it needs.
std::vector<double> distribute(const std::vector<Share>& shares, double room) {
  std::vector<double> lengths;
  for (const Share& share : shares) lengths.push_back(share.least);
  std::vector<bool> grows;
  for (const Share& share : shares) grows.push_back(share.stretch > 0);
  // Growing shares split what is left by their stretch. One that would fall below its least is
  // fixed there, and the rest split again. With room 100 and leasts 60 and 10 of equal stretch,
  // the first round gives 50 each; the first is then fixed at 60 and the second gets 40. A
  // repeated round has fixed at least one more share, so the loop ends, and with none growing
  // nothing is divided by the zero stretch.
  for (bool settled = false; !settled;) {
    settled = true;
    double left = room, stretch = 0;
    for (std::size_t i = 0; i < shares.size(); ++i)
      grows[i] ? stretch += shares[i].stretch : left -= shares[i].least;
    for (std::size_t i = 0; i < shares.size(); ++i) {
      if (!grows[i]) continue;
      lengths[i] = left * shares[i].stretch / stretch;
      if (lengths[i] >= shares[i].least) continue;
      lengths[i] = shares[i].least;
      grows[i] = settled = false;
    }
  }
  // Whole units, without losing any over the line.
  double exact = 0, whole = 0;
  // Rounding the running total instead of the single length keeps the errors from adding up: three
  // equal shares of 100 become 33, 34 and 33. Lengths that don't grow stay as they are, fractions
  // included, and a growing one is not rounded below its least.
  for (std::size_t i = 0; i < shares.size(); ++i) {
    exact += lengths[i];
    if (grows[i]) lengths[i] = std::max(std::round(exact) - whole, shares[i].least);
    whole += lengths[i];
  }
  return lengths;
}

// Between so many neighbours.
double gaps(std::size_t count, double gap) {
  // The count is unsigned, so without the check an empty list would wrap round to a huge number of
  // gaps.
  return count > 1 ? gap * double(count - 1) : 0;
}

double sum(const std::vector<double>& lengths, double gap) {
  return std::accumulate(lengths.begin(), lengths.end(), 0.0) + gaps(lengths.size(), gap);
}

double widest(const std::vector<Control*>& children) {
  double width = 0;
  for (const Control* child : children) width = std::max(width, child->minimum_width());
  return width;
}

double start(Align align, double room, double used) {
  // Content too long for its room starts at 0 and runs over the end, rather than starting at a
  // negative place.
  if (align == Align::BEGIN || room <= used) return 0;
  // Rounded down to a whole unit: room 101 with 50 used starts at 25, not 25.5.
  return align == Align::END ? room - used : std::floor((room - used) / 2);
}

// Serves both `content_height` and `arrange`, so that heights are measured at the widths the
// children really get. The gaps come off first, and a child that does not expand sideways enters
// with stretch 0, which holds it at its minimum.
std::vector<double> row_widths(const std::vector<Control*>& children, double width, double gap) {
  std::vector<Share> shares;
  for (Control* child : children)
    shares.push_back({child->minimum_width(), child->expands(false) ? child->stretch() : 0});
  return distribute(shares, width - gaps(children.size(), gap));
}

}  // namespace

// ---- Row

std::span<const std::string_view> Row::kinds() const {
  static constexpr std::string_view KINDS[] = {"Row"};
  return KINDS;
}

void Row::set_align(Align align) {
  align_ = align;
  content_changed();
}

double Row::content_width() const {
  std::vector<double> widths;
  for (Control* child : arranged_children()) widths.push_back(child->minimum_width());
  return sum(widths, look(Look::GAP));
}

double Row::content_height(double width) const {
  const std::vector<Control*> children = arranged_children();
  const std::vector<double> widths = row_widths(children, width, look(Look::GAP));
  double height = 0;
  for (std::size_t i = 0; i < children.size(); ++i)
    height = std::max(height, children[i]->minimum_height(fitted_width(*children[i], widths[i])));
  return height;
}

void Row::arrange() {
  const std::vector<Control*> children = arranged_children();
  const double gap = look(Look::GAP);
  const std::vector<double> widths = row_widths(children, size().x, gap);
  // A child that expands uses up the spare room, which leaves the alignment next to nothing to
  // move.
  double x = start(align_, size().x, sum(widths, gap));
  for (std::size_t i = 0; i < children.size(); ++i) {
    put(*children[i], Rect::at({x, 0}, {widths[i], size().y}));
    x += widths[i] + gap;
  }
}

// ---- Column

std::span<const std::string_view> Column::kinds() const {
  static constexpr std::string_view KINDS[] = {"Column"};
  return KINDS;
}

double Column::content_width() const {
  return widest(arranged_children());
}

double Column::content_height(double width) const {
  // Children are measured at the full width of the column, since `arrange` gives them that too.
  std::vector<double> heights;
  for (Control* child : arranged_children())
    heights.push_back(child->minimum_height(fitted_width(*child, width)));
  return sum(heights, look(Look::GAP));
}

void Column::arrange() {
  const std::vector<Control*> children = arranged_children();
  const double gap = look(Look::GAP);
  std::vector<Share> shares;
  for (Control* child : children)
    shares.push_back(
        {child->minimum_height(fitted_width(*child, size().x)), child->expands(true) ? child->stretch() : 0});
  // Spare height goes to the children that expand downwards. Without one it stays empty below the
  // last child, as the column starts at 0.
  const std::vector<double> heights = distribute(shares, size().y - gaps(children.size(), gap));
  double y = 0;
  for (std::size_t i = 0; i < children.size(); ++i) {
    put(*children[i], Rect::at({0, y}, {size().x, heights[i]}));
    y += heights[i] + gap;
  }
}

// ---- Flow

std::span<const std::string_view> Flow::kinds() const {
  static constexpr std::string_view KINDS[] = {"Flow"};
  return KINDS;
}

double Flow::content_width() const {
  return widest(arranged_children());
}

double Flow::content_height(double width) const {
  return walk(width, false);
}

void Flow::arrange() {
  walk(size().x, true);
}

// Measures and places in one routine, so both break the lines at the same children. With `place`
// false nothing is moved and just the total height counts.
double Flow::walk(double width, bool place) const {
  const double gap = look(Look::GAP), gap_down = look(Look::GAP_DOWN);
  const std::vector<Control*> children = arranged_children();
  double y = 0;
  // One round is one line, made of the children from `first` up to but not including `end`.
  for (std::size_t first = 0, end; first < children.size(); first = end) {
    double used = 0, height = 0;
    for (end = first; end < children.size(); ++end) {
      const double needed = children[end]->minimum_width();
      // The first child of a line is taken even if it is too wide; otherwise `end` would stay at
      // `first` and the loop would not move on. The tiny allowance keeps rounding errors from
      // breaking a line that fits exactly. At width 100 and gap 10, children of 40, 40 and 30 give
      // a line of 90 and then one of 30.
      if (end > first && used + gap + needed > width + 1e-6) break;
      used += (end > first ? gap : 0) + needed;
      height = std::max(height, children[end]->minimum_height(needed));
    }
    if (first > 0) y += gap_down;
    double x = 0;
    for (std::size_t i = first; place && i < end; ++i) {
      const double slot = children[i]->minimum_width();
      // Children share the height of the tallest in their line but keep their minimum width, so
      // the rest of the line stays free.
      put(*children[i], Rect::at({x, y}, {slot, height}));
      x += slot + gap;
    }
    y += height;
  }
  return y;
}

// ---- Grid

std::span<const std::string_view> Grid::kinds() const {
  static constexpr std::string_view KINDS[] = {"Grid"};
  return KINDS;
}

std::vector<double> Grid::widths(const std::vector<Control*>& cells, double width) const {
  // With fewer cells than columns the unused columns are left out, and so are their gaps.
  // `columns_` must be at least 1, because cell numbers are divided by it.
  std::vector<Share> shares(std::min(std::size_t(columns_), cells.size()), {0, 0});
  for (std::size_t i = 0; i < cells.size(); ++i) {
    Share& share = shares[i % columns_];
    share.least = std::max(share.least, cells[i]->minimum_width());
    // The largest stretch among its expanding cells counts for the whole column.
    if (cells[i]->expands(false)) share.stretch = std::max(share.stretch, cells[i]->stretch());
  }
  return distribute(shares, width - gaps(shares.size(), look(Look::GAP)));
}

std::vector<double> Grid::heights(const std::vector<Control*>& cells,
                                  const std::vector<double>& widths) const {
  // Rounds up, so a last row that is not full still counts: 7 cells in 3 columns make 3 rows. No
  // cells make none.
  std::vector<double> heights((cells.size() + columns_ - 1) / columns_, 0);
  for (std::size_t i = 0; i < cells.size(); ++i) {
    const double width = fitted_width(*cells[i], widths[i % columns_]);
    heights[i / columns_] = std::max(heights[i / columns_], cells[i]->minimum_height(width));
  }
  return heights;
}

double Grid::content_width() const {
  // A width of 0 leaves nothing to share out, so expanding columns fall back to their least and
  // the sum is the minimum width.
  return sum(widths(arranged_children(), 0), look(Look::GAP));
}

double Grid::content_height(double width) const {
  const std::vector<Control*> cells = arranged_children();
  return sum(heights(cells, widths(cells, width)), look(Look::GAP_DOWN));
}

void Grid::arrange() {
  const std::vector<Control*> cells = arranged_children();
  const std::vector<double> across = widths(cells, size().x);
  std::vector<Share> shares;
  // The measured heights become the least for the rows; rows with a cell that expands downwards
  // then share the spare height.
  for (double height : heights(cells, across)) shares.push_back({height, 0});
  for (std::size_t i = 0; i < cells.size(); ++i)
    if (cells[i]->expands(true))
      shares[i / columns_].stretch = std::max(shares[i / columns_].stretch, cells[i]->stretch());
  const double gap_down = look(Look::GAP_DOWN);
  const std::vector<double> down = distribute(shares, size().y - gaps(shares.size(), gap_down));
  Vec2 corner{0, 0};
  for (std::size_t i = 0; i < cells.size(); ++i) {
    const std::size_t column = i % columns_, row = i / columns_;
    // The first cell of a later row returns to the left edge, below the row just finished.
    if (column == 0 && row > 0) corner = {0, corner.y + down[row - 1] + gap_down};
    put(*cells[i], Rect::at(corner, {across[column], down[row]}));
    corner.x += across[column] + look(Look::GAP);
  }
}

// ---- Margins, panel, centre

std::span<const std::string_view> Margins::kinds() const {
  static constexpr std::string_view KINDS[] = {"Margins"};
  return KINDS;
}

void Margins::set_margins(const Sides& margins) {
  if (margins_ == margins) return;
  margins_ = margins;
  content_changed();
}

double Margins::content_width() const {
  // `inset()` is virtual, which lets a panel reuse this layout with the margins of its box.
  return widest(arranged_children()) + inset().sum().x;
}

double Margins::content_height(double width) const {
  const Sides margins = inset();
  // The children lie over one another, so the tallest decides and nothing is added up.
  double height = 0;
  for (Control* child : arranged_children())
    height = std::max(height, child->minimum_height(fitted_width(*child, width - margins.sum().x)));
  return height + margins.sum().y;
}

void Margins::arrange() {
  const Sides margins = inset();
  for (Control* child : arranged_children())
    put(*child, {margins.corner(), size() - Vec2(margins.right, margins.bottom)});
}

std::span<const std::string_view> Panel::kinds() const {
  static constexpr std::string_view KINDS[] = {"Panel"};
  return KINDS;
}

void Center::arrange() {
  const Sides margins = inset();
  for (Control* child : arranged_children()) {
    const double width = child->minimum_width();
    const Vec2 needed{width, child->minimum_height(width)}, room = size() - margins.sum();
    // When the room is too small the offset turns negative and the child sticks out on both sides
    // alike. `floor` keeps it on whole units.
    put(*child, Rect::at(margins.corner() + glm::floor((room - needed) * 0.5), needed));
  }
}

}  // namespace tess
