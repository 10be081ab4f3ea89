/*
 * Changes a string and the two ends of its selection as typing, erasing and key presses ask,
 * without drawing or telling listeners. Keys come in through key(), which turns them into moves,
 * erasures, inserts or clipboard work and answers whether the text changed, so that the caller
 * knows what to announce. Caret and anchor are byte offsets that step() moves over whole UTF-8
 * characters. Edits work on the range between them and leave both at one place.
 */
#include "engine/ui/controls/text_edit.hpp"

#include <algorithm>

#include "engine/core/text.hpp"
#include "engine/system/desktop.hpp"

namespace tess {

namespace {

// The start of the character after or before a place.
std::size_t step(std::string_view text, std::size_t from, bool forward) {
  // In UTF-8 the bytes after the first of a character have the form 10xxxxxx. In "aé", stepping
  // forward from 1 passes the byte at 2 and stops at 3.
  const auto inside = [&](std::size_t at) { return at < text.size() && (text[at] & 0xC0) == 0x80; };
  if (forward ? from >= text.size() : from == 0) return from;
  do from += forward ? 1 : -1;
  while (inside(from));
  return from;
}

char32_t character_at(std::string_view text, std::size_t at) {
  const std::u32string characters = Text::characters(text.substr(at, step(text, at, true) - at));
  return characters.empty() ? U' ' : characters[0];
}

// Marks and joiners belong to the character before them, and what follows a joiner too.
bool inside_character(std::string_view text, std::size_t at) {
  if (at == 0 || at >= text.size()) return false;
  const char32_t character = character_at(text, at);
  return character_at(text, step(text, at, false)) == 0x200D || (character >= 0x300 && character < 0x370) ||
         character == 0x200D || (character >= 0xFE00 && character < 0xFE10) ||
         (character >= 0x1F3FB && character <= 0x1F3FF);
}

enum class Class { SPACE, LETTER, SIGN };

Class class_of(char32_t character) {
  if (Text::is_space(character)) return Class::SPACE;
  // Outside ASCII, what is neither a space nor in the ranges below counts as a letter, so "naïve"
  // is one word.
  const bool sign = character < 0x80 && !(character >= '0' && character <= '9') &&
                    !((character | 0x20) >= 'a' && (character | 0x20) <= 'z') && character != '_';
  return sign || (character >= 0x3000 && character < 0x3040) || (character >= 0xFF00 && character < 0xFF10)
             ? Class::SIGN
             : Class::LETTER;
}

std::string on_one_line(std::string_view typed) {
  std::string result(typed);
  std::erase(result, '\r');
  std::replace(result.begin(), result.end(), '\n', ' ');
  return result;
}

}  // namespace

void TextEdit::set_text(std::string_view value) {
  text = value;
  caret = anchor = text.size();
}

void TextEdit::select(std::size_t from, std::size_t to) {
  anchor = std::min(from, text.size());
  caret = std::min(to, text.size());
}

void TextEdit::select_word(std::size_t at) {
  std::size_t from = std::min(at, text.size()), to = from;
  // Behind the last character there is none to judge, so the one before it decides the kind.
  if (from == text.size()) from = step(text, from, false);
  const Class kind = class_of(character_at(text, from));
  while (from > 0 && class_of(character_at(text, step(text, from, false))) == kind)
    from = step(text, from, false);
  while (to < text.size() && class_of(character_at(text, to)) == kind) to = step(text, to, true);
  select(from, to);
}

std::size_t TextEdit::next(std::size_t from, bool forward, bool word) const {
  // One visible character may be several code points, so the step goes on past marks and joined
  // parts.
  std::size_t at = step(text, from, forward);
  while (inside_character(text, at)) at = step(text, at, forward);
  // Hidden text offers no stops at words: such a jump goes right to its end or start.
  if (!word || secret) return word && secret ? (forward ? text.size() : 0) : at;
  // Over spaces first, then over letters of one kind.
  const auto ahead = [&] { return class_of(character_at(text, forward ? at : step(text, at, false))); };
  // In "ab cd", going forward stops at 2 and then at 5; going back from 5 stops at 3 and then at
  // 0.
  at = from;
  while (at != (forward ? text.size() : 0) && ahead() == Class::SPACE) at = step(text, at, forward);
  if (at == (forward ? text.size() : 0)) return at;
  const Class kind = ahead();
  while (at != (forward ? text.size() : 0) && ahead() == kind) at = step(text, at, forward);
  return at;
}

void TextEdit::move(std::size_t to, bool selecting) {
  caret = std::min(to, text.size());
  if (!selecting) anchor = caret;
}

bool TextEdit::insert(std::string_view typed) {
  if (read_only) return false;
  std::string fresh = many_lines ? std::string(typed) : on_one_line(typed);
  std::erase_if(fresh,
                [](char c) { return (static_cast<unsigned char>(c) < 0x20 && c != '\n') || c == 0x7F; });
  if (!Text::is_utf8(fresh)) return false;
  if (limit > 0) {
    // The selection makes room, as it is about to be replaced: with a limit of 10, a full text and
    // 3 characters selected, rest is 7 and 3 new ones fit.
    const std::size_t rest = Text::length(text) - Text::length(selected());
    fresh = Text::first(fresh, std::size_t(limit) > rest ? std::size_t(limit) - rest : 0);
  }
  if (fresh.empty() && (typed.empty() || !has_selection())) return false;
  const std::size_t at = begin();
  text.replace(at, end() - at, fresh);
  caret = anchor = at + fresh.size();
  return true;
}

bool TextEdit::erase(bool forward, bool word) {
  if (read_only) return false;
  // Without a selection, the anchor moves to make one of the character or word to go. At the
  // border of the text it stays empty and nothing is erased.
  if (!has_selection()) anchor = next(caret, forward, word);
  if (!has_selection()) return false;
  const std::size_t at = begin();
  text.erase(at, end() - at);
  caret = anchor = at;
  return true;
}

TextEdit::Answer TextEdit::copy(bool cut) {
  // Secret text doesn't reach the clipboard, yet the key counts as used.
  if (secret || !has_selection()) return Answer::USED;
  Desktop::copy(selected());
  return cut && erase(true, false) ? Answer::CHANGED : Answer::USED;
}

TextEdit::Answer TextEdit::key(const InputEvent& event) {
  if (event.kind != InputEvent::KEY || !event.pressed) return Answer::IGNORED;
  const auto changed = [](bool yes) { return yes ? Answer::CHANGED : Answer::USED; };
  const bool command = event.ctrl || event.meta;
  switch (event.key) {
    case KeyCode::LEFT:
    case KeyCode::RIGHT: {
      const bool forward = event.key == KeyCode::RIGHT;
      // A plain arrow drops the selection and stops at its edge instead of going a character
      // further.
      if (has_selection() && !event.shift && !command)
        move(forward ? end() : begin(), false);
      else
        move(next(caret, forward, command), event.shift);
      return Answer::USED;
    }
    case KeyCode::BACKSPACE:
      return changed(erase(false, command));
    case KeyCode::DELETE:
      return changed(erase(true, command));
    default:
      break;
  }
  if (!command || event.alt) return Answer::IGNORED;
  switch (event.key) {
    case KeyCode::A:
      select_all();
      return Answer::USED;
    case KeyCode::C:
      return copy(false);
    case KeyCode::X:
      return copy(!read_only);
    case KeyCode::V:
      return changed(insert(Desktop::clipboard()));
    default:
      return Answer::IGNORED;
  }
}

}  // namespace tess
