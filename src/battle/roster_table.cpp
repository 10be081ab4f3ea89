/*
 * Lays out one pane or two with a row for each member shown, and later only changes the texts in
 * them. The rows are built with empty cells, whose labels are kept under the member's number;
 * fill() finds them by that number and may be called as often as needed. Building and filling have
 * to agree on the number and order of the score columns, which depend on online play and on an
 * objective.
 */
#include "battle/roster_table.hpp"

#include "engine/core/text.hpp"

namespace tess {

namespace {

constexpr double NAME = 94, SCORE = 33, CAPTURE = 42, VEHICLE = 104, STATUS = 76, HEIGHT = 29;

Label& cell(Node& row, std::string_view text, double width, const Color& color) {
  Label& made = UI::label(row, text, 14, color);
  const double room = UI::font_size(width);  // large letters need more
  made.set_minimum_size({room, HEIGHT});
  // The vehicle's column is told by its width alone: it may grow into spare room, while the others
  // stay fixed and cut long text short. Another column of 104 would grow too.
  made.set_maximum_size({width == VEHICLE ? INF : room, INF});
  made.set_ellipsis(true);
  return made;
}

Row& add_row(Node& pane) {
  Row& row = UI::row(pane);
  row.set(Look::GAP, 5);
  return row;
}

// Numbers stand close together, each below its heading.
std::vector<Label*> add_scores(Node& row, const std::vector<std::string>& texts, bool capture,
                               const Color& color) {
  Row& scores = UI::row(row);
  scores.set(Look::GAP, 0);
  std::vector<Label*> cells;
  for (const std::string& text : texts) {
    // The capture time, if there is one, is the last heading and gets 42 instead of 33.
    const bool last = cells.size() + 1 == texts.size();
    cells.push_back(&cell(scores, text, capture && last ? CAPTURE : SCORE, color));
    cells.back()->set_align(Align::CENTER);
  }
  return cells;
}

// The order decides: who has left reads so even with nothing remaining, and the table's state
// matters only for members with an active slot.
std::string status_word(const EncounterPlan::Member& member, RosterTable::State state) {
  if (member.left) return "已离开";
  if (member.remaining() == 0) return "淘汰";
  if (member.active_slot < 0) return "待出击";
  switch (state) {
    case RosterTable::State::COUNTDOWN:
      return "待命";
    case RosterTable::State::RESULT:
      return "存活";
    default:
      return "作战中";
  }
}

}  // namespace

RosterTable::RosterTable(const Kind& kind, const std::vector<Member>& members) : kind_(kind) {
  set(Look::GAP, 18);
  // A negative team belongs to neither side: the panes then show sides 0 and 1 under their
  // colours. For team 1, side 1 comes first as its own and side 0 second as the enemy.
  const int own = std::max(0, kind.team);
  for (int pane = 0; pane < (kind.battle.free_for_all ? 1 : 2); ++pane) {
    const int side = pane == 0 ? own : 1 - own;
    std::vector<const Member*> shown;
    for (const Member& member : members)
      if (kind.battle.free_for_all || member.team == side) shown.push_back(&member);
    std::ranges::sort(shown, {}, [](const Member* member) { return member->number; });
    const std::string_view title = kind.battle.free_for_all ? "四人混战"
                                   : kind.team < 0          ? (side == 0 ? "蓝方" : "红方")
                                                            : (pane == 0 ? "友军" : "敌军");
    add_pane(title, pane == 0 ? UI::FRIEND : UI::ENEMY, shown);
  }
}

std::vector<std::string> RosterTable::headings() const {
  std::vector<std::string> headings{"击毁", "阵亡"};
  // Assists go between kills and deaths. fill() writes by index and has to insert them at the same
  // place.
  if (kind_.online) headings.insert(headings.begin() + 1, "助攻");
  if (kind_.battle.has_objective()) headings.emplace_back("占领");
  return headings;
}

void RosterTable::add_pane(std::string_view title, const Color& color,
                           const std::vector<const Member*>& members) {
  Column& pane = UI::column(*this);
  pane.expand(true, false);
  pane.set(Look::GAP, 3);
  UI::label(pane, title, 17, color);
  Row& heads = add_row(pane);
  const std::vector<std::string> scores = headings();
  cell(heads, "参战者", NAME, UI::MUTED);
  add_scores(heads, scores, kind_.battle.has_objective(), UI::MUTED);
  cell(heads, "载具", VEHICLE, UI::MUTED).expand(true, false);
  cell(heads, "剩余 / 状态", STATUS, UI::MUTED);
  for (const Member* member : members) {
    const bool own = member->number == kind_.number;
    const Color& tone = own ? UI::ACCENT : UI::TEXT;
    Row& row = add_row(pane);
    const char* crew = kind_.online && member->peer <= 0 ? "◇ " : "";
    cell(row, crew + member->name + (own ? "（你）" : ""), NAME, tone);
    Line& line = lines_[member->number];
    // As many empty cells as there are headings, so that each score finds its label.
    line.scores =
        add_scores(row, std::vector<std::string>(scores.size()), kind_.battle.has_objective(), tone);
    line.vehicle = &cell(row, "", VEHICLE, tone);
    line.vehicle->expand(true, false);
    line.vehicle->set_touch(Touch::PASS);  // it has a tooltip
    line.status = &cell(row, "", STATUS, tone);
  }
}

void RosterTable::fill(const std::vector<Member>& members, State state) {
  for (const Member& member : members) {
    const auto line = lines_.find(member.number);
    // Skips members without a row; find() also adds no entry with null labels, as [] would.
    if (line == lines_.end()) continue;
    // Between sorties the last vehicle stays on show. Before the first both are negative, and the
    // dash keeps the slots from being read at −1.
    const int slot = member.active_slot >= 0 ? member.active_slot : member.last_slot;
    const std::string vehicle = slot < 0 ? "—" : member.slots[slot].vehicle->entry.name;
    std::vector<std::string> scores{std::to_string(member.kills), std::to_string(member.deaths)};
    if (kind_.online) scores.insert(scores.begin() + 1, std::to_string(member.assists));
    if (kind_.battle.has_objective()) scores.push_back(Text::format("%.0f 秒", member.told_capture()));
    for (std::size_t i = 0; i < scores.size(); ++i) line->second.scores[i]->set_text(scores[i]);
    line->second.vehicle->set_text(vehicle);
    line->second.vehicle->set_tooltip(vehicle);
    line->second.status->set_text(Text::format("%d   %s", member.remaining(), status_word(member, state)));
  }
}

}  // namespace tess
