/*
 * Keeps a read-only text of coloured lines, dropping the oldest beyond the limit. Each addition
 * rebuilds the string and hands it to the field with the bytes cut, so selection and scrolling
 * carry on.
 */
#include "engine/ui/controls/text_log.hpp"

#include <algorithm>

namespace tess {

TextLog::TextLog(int most_lines) : most_lines_(most_lines) {
  set_read_only(true);
  set_many_lines(true);
  set_focus(Focus::CLICK);
  follow_end();
}

void TextLog::add_line(const std::vector<Label::Part>& parts) {
  std::string all = text();
  if (lines_ > 0) all += '\n';
  for (const Label::Part& part : parts) {
    // One line stays one line, whatever it holds.
    std::string flat = part.text;
    std::replace(flat.begin(), flat.end(), '\n', ' ');
    all += flat;
    runs_.push_back({all.size(), part.color});
  }
  std::size_t cut = 0;
  if (++lines_ > most_lines_) {
    --lines_;
    cut = all.find('\n') + 1;
    all.erase(0, cut);
    // Run ends are byte offsets: cutting "ab\n" removes runs ending by 2 and moves the others back
    // by 3.
    std::erase_if(runs_, [&](const ColorRun& run) { return run.end < cut; });
    for (ColorRun& run : runs_) run.end -= cut;
  }
  go_on_with(std::move(all), cut);
}

}  // namespace tess
