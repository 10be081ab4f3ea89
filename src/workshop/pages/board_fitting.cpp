/*
 * Helps to fit an interior board to the surfaces around it: it measures the gap on each of four
 * sides, previews a fitted version and writes that to the board once confirmed. stage() keeps the
 * proposal in proposal_ and rebuilds the page, which then offers confirm and cancel in place of
 * the fitting and outline controls. apply() and drop() both empty proposal_. draw() must run
 * before draw_gaps(), which fills the labels made there and sends the guides and preview to the
 * view.
 */
#include "workshop/pages/board_fitting.hpp"

#include <cmath>

#include "engine/core/text.hpp"
#include "ui/kit/widgets.hpp"
#include "workshop/editor/outline_edit.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/pages/interior_tools.hpp"

namespace tess {

namespace {

constexpr std::string_view FITS[]{"适配当前截面", "对齐左侧", "对齐右侧", "对齐顶部", "对齐底部", "居中对齐"};
constexpr std::string_view SIDE_NAMES[]{"左侧", "右侧", "顶部", "底部"};

// One sum serves as test and result: if either distance is infinite or NaN, so is the sum, and a
// dash is shown. Distances of 0.8 and 0.45 give "1.25 m".
std::string extent(double a, double b) {
  return std::isfinite(a + b) ? Text::format("%.2f m", a + b) : "—";
}

// The wording carries the direction, inside or past the boundary, so the number is shown without
// its sign.
std::string caption(double gap) {
  switch (InteriorView::gap_state(gap)) {
    case InteriorView::ALIGNED:
      return "已对齐";
    case InteriorView::NO_WALL:
      return "边界未定义";
    case InteriorView::THROUGH:
      return Text::format("超出边界 %.2f m", std::abs(gap));
    default:
      return Text::format("间隙 %.2f m", std::abs(gap));
  }
}

}  // namespace

void BoardFitting::drop() {
  proposal_.reset();
  status_.clear();
}

// ---- The controls

void BoardFitting::draw(const Dict& board) {
  // Labels of the former page are let go first. With the assistant off no new ones are made, and
  // draw_gaps() then finds none and stops.
  notes_ = {};
  Workshop& editor = tools_.workshop();
  Column& sections = editor.sections();
  if (staged()) draw_staged(board);
  editor.kit.toggle("智能安装辅助", smart_, [this](bool on) {
    smart_ = on;
    drop();
    tools_.rebuild();
  });
  if (smart_) {
    notes_[0] = &UI::notice(sections, "", UI::TEXT);
    Grid& grid = sections.add<Grid>("Sides", 2);
    for (std::size_t side = 1; side < notes_.size(); ++side) {
      notes_[side] = &UI::notice(grid, "", UI::TEXT);
      notes_[side]->expand();
    }
    if (staged()) return;
    UI::options(sections, FITS, fit_, [this](int fit) {
      // drop() also clears the status line, which described a result of the former fit.
      fit_ = fit;
      drop();
      tools_.rebuild();
    });
    // The inset is a setting of this tool and not part of the board, hence edits_design is false.
    // It takes effect at the next stage().
    editor.kit.slider({.title = "预留间隙",
                       .value = inset_,
                       .low = 0,
                       .high = 0.24,
                       .step = 0.005,
                       .unit = " m",
                       .apply = [this](double inset) { inset_ = inset; },
                       .edits_design = false});
    UI::button(sections, "预览适配", [this, board] { stage(board); });
    if (!status_.empty()) UI::notice(sections, status_, UI::ACCENT);
  }
  if (staged()) return;
  if (board.is("kind", "BH04")) draw_outline(board);
  Row& finish = UI::row(sections);
  UI::label(finish, "内构颜色").expand();
  tools_.color_picker(finish, board, "finish");
}

void BoardFitting::draw_staged(const Dict& board) {
  Column& sections = tools_.workshop().sections();
  UI::notice(sections, InteriorLayout::name_of(board), UI::TEXT);
  UI::notice(sections, status_, UI::ACCENT);
  Row& row = FormKit::answers(sections);
  UI::prominent(UI::button(row, "确认应用", [this, board] { apply(board); }));
  UI::quiet(UI::button(row, "取消预览", [this] {
    tools_.clear_previews();
    tools_.rebuild();
  }));
}

void BoardFitting::draw_outline(Dict board) {
  Workshop& editor = tools_.workshop();
  OutlineEdit& edit = editor.sections().add<OutlineEdit>("BoardOutline");
  edit.points = InteriorLayout::outline(board);
  edit.point_filter = [](const Polygon& points) { return InteriorLayout::valid_outline(points); };
  edit.mirror_enabled = [&editor] { return editor.mirror_enabled; };
  // begin_edit() here and finish_edit() below enclose the changes made in between, so one pull at
  // the outline is one edit in the history.
  edit.begun.connect([&editor] { editor.history.begin_edit(); });
  edit.changed.connect([this, board](const Polygon& points) mutable {
    Array outline;
    for (const Vec2& point : points) outline.push(numbers(point));
    board.set("outline", outline);
    tools_.changed();
  });
  edit.ended.connect([&editor] { editor.history.finish_edit(); });
}

// ---- Proposals

InteriorGeometry::Readout BoardFitting::readout(const Dict& board) {
  return InteriorGeometry::bounds(tools_.context(), board,
                                  *InteriorLayout::surfaces(tools_.context(), int(board.whole("host"))),
                                  tools_.modules());
}

void BoardFitting::stage(const Dict& board) {
  const Shared<InteriorLayout::Sites> sites =
      InteriorLayout::surfaces(tools_.context(), int(board.whole("host")));
  // Measured from the board as it stands, which is not changed here. An empty result means that no
  // fit was possible, and only the status tells of it.
  proposal_ = InteriorGeometry::proposal(board, *sites, InteriorGeometry::Fit(fit_), inset_, readout(board));
  if (!proposal_) {
    status_ = "当前位置缺少闭合边界。可手动编辑或仅对齐已有边界。";
    tools_.workshop().message(status_);  // the page may be scrolled past its own line
  } else {
    const Vec3 before = board.vec3("size"), after = proposal_->vec3("size");
    status_ = Text::format("适配前 %.2f × %.2f m\n预览 %.2f × %.2f m", before.x, before.y, after.x, after.y);
  }
  tools_.rebuild();
}

void BoardFitting::apply(Dict board) {
  // Needs a proposal, so the button that leads here is drawn only while one is staged. The merge
  // must come before the reset, which discards the values it reads.
  board.merge(*proposal_);
  proposal_.reset();
  status_ = "已应用适配";
  tools_.changed();
  tools_.rebuild();
}

// ---- The picture

void BoardFitting::draw_gaps(const Dict& board) {
  if (board.empty() || !smart_ || !notes_[0]) return;
  const InteriorGeometry::Readout read = readout(board);
  const std::array<double, 4>& stops = read.stops;
  using namespace InteriorGeometry;
  notes_[0]->set_text(Text::format(
      "内部宽 %s · 高 %s\n%s", extent(stops[LEFT_EDGE], stops[RIGHT_EDGE]),
      extent(stops[TOP_EDGE], stops[BOTTOM_EDGE]),
      read.overlap.empty() ? "附近部件范围无重叠" : Text::format("包围范围重叠 %d 项", read.overlap.size())));
  // The colour is set on each call, so the overlap colour goes away once the overlap does.
  notes_[0]->set(Look::TEXT,
                 read.overlap.empty() ? Color(1, 1, 1) : InteriorView::COLORS[InteriorView::OVERLAP]);
  for (std::size_t side = 0; side < 4; ++side) {
    // Label 0 holds the summary, so each side uses the label one further on: gaps[2], the top,
    // goes to notes_[3].
    if (!notes_[side + 1]) continue;
    const double gap = read.gaps[side];
    notes_[side + 1]->set_text(Text::format("%s · %s", SIDE_NAMES[side], caption(gap)));
    notes_[side + 1]->set(Look::TEXT, InteriorView::COLORS[InteriorView::gap_state(gap)]);
  }
  tools_.view.board_guides(board, read);
  // The texts above keep describing the board as it stands. With a proposal staged, the guides are
  // set again from the proposal's own measurements, even if resolve() finds nothing to preview.
  if (!staged()) return;
  const std::optional<InteriorLayout::Fitting> planned =
      InteriorLayout::resolve(tools_.context(), InteriorLayout::BOARDS, *proposal_);
  if (planned) tools_.view.previews({&*planned, 1});
  tools_.view.board_guides(*proposal_, readout(*proposal_));
}

}  // namespace tess
