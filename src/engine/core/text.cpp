/*
 * Formats values into patterns and counts, cuts, lowers, splits and reads UTF-8 texts. What looks
 * at characters goes through next(), which decodes one code point and moves the index on by at
 * least one byte, so loops over broken bytes end as well. format_list() walks the pattern, has
 * each mark read by Argument::Mark and lets Argument::write() append the padded value. Views that
 * are returned point into the caller's text and must not outlive it.
 */
#include "engine/core/text.hpp"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>

namespace tess::Text {
namespace {

constexpr char32_t BROKEN = 0xFFFD;

// The character that starts at `at`, which moves behind it. Overlong forms,
// surrogates and numbers beyond U+10FFFF are broken, one byte at a time.
struct Next {
  char32_t character;
  bool valid;
};
// `at` must lie inside the text, since the first byte is read without a test. After a broken byte
// only that one is passed, so a good character right behind it is still found.
Next next(std::string_view text, std::size_t& at) {
  const auto byte = [&](std::size_t i) { return static_cast<unsigned char>(text[i]); };
  const auto broken = [&] {
    ++at;
    return Next{BROKEN, false};
  };
  const unsigned first = byte(at);
  if (first < 0x80) return {byte(at++), true};
  const std::size_t size = first >= 0xF0 ? 4 : first >= 0xE0 ? 3 : 2;
  const char32_t least = size == 4 ? 0x10000 : size == 3 ? 0x800 : 0x80;
  // Below 0xC2 are continuation bytes and the leads of overlong pairs, above 0xF4 what would
  // exceed U+10FFFF. The test of the size keeps the loop below from reading past the end.
  if (first < 0xC2 || first > 0xF4 || at + size > text.size()) return broken();
  // Keeps the lead byte's own bits: for three bytes the mask is 0xFF >> 4 = 0x0F. E2 82 AC gives
  // 2, then 0x82, then 0x20AC.
  char32_t character = first & (0xFF >> (size + 1));
  for (std::size_t i = 1; i < size; ++i) {
    if ((byte(at + i) & 0xC0) != 0x80) return broken();
    character = character << 6 | (byte(at + i) & 0x3F);
  }
  // E0 80 AF, for example, gives 0x2F, less than the 0x800 three bytes have to reach, and is
  // refused as overlong.
  if (character < least || character > 0x10FFFF || (character >= 0xD800 && character < 0xE000))
    return broken();
  at += size;
  return {character, true};
}

// Where the character with this number starts, at most the text's end.
std::size_t byte_of(std::string_view text, std::size_t character) {
  // Walks from the start on each call, so the time grows with the number. A count of npos simply
  // runs to the end.
  std::size_t at = 0;
  for (std::size_t i = 0; i < character && at < text.size(); ++i) next(text, at);
  return at;
}

// Capital letters from first to last, every `step`-th, are `shift` below their small form.
struct Capitals {
  char32_t first, last;
  int shift;
  int step = 1;
};
// Where capitals and small letters alternate, the step is 2: 0x100 becomes 0x101, while 0x101 is
// one off the step and stays. The one negative shift leads from 0x178 back to 0xFF.
constexpr Capitals CAPITALS[] = {
    {'A', 'Z', 32},       {0xC0, 0xD6, 32},       {0xD8, 0xDE, 32},       {0x100, 0x12E, 1, 2},
    {0x132, 0x136, 1, 2}, {0x139, 0x147, 1, 2},   {0x14A, 0x176, 1, 2},   {0x178, 0x178, -121},
    {0x179, 0x17D, 1, 2}, {0x386, 0x386, 38},     {0x388, 0x38A, 37},     {0x38C, 0x38C, 64},
    {0x38E, 0x38F, 63},   {0x391, 0x3A1, 32},     {0x3A3, 0x3AB, 32},     {0x400, 0x40F, 80},
    {0x410, 0x42F, 32},   {0x460, 0x480, 1, 2},   {0x48A, 0x4BE, 1, 2},   {0x4C1, 0x4CD, 1, 2},
    {0x4D0, 0x52E, 1, 2}, {0x1E00, 0x1E94, 1, 2}, {0x1EA0, 0x1EFE, 1, 2}, {0xFF21, 0xFF3A, 32},
};

char32_t lower(char32_t character) {
  // The first row that fits decides. A negative shift becomes a huge unsigned number, and the sum
  // wraps round to the right character.
  for (const auto& [first, last, shift, step] : CAPITALS)
    if (character >= first && character <= last && (character - first) % unsigned(step) == 0)
      return character + char32_t(shift);
  return character;
}

struct Digits {
  bool negative;
  std::string text;
};

Digits digits_of(std::int64_t whole) {
  // Negated as an unsigned number, because the magnitude of INT64_MIN, 2^63, does not fit a signed
  // one.
  const auto magnitude = std::uint64_t(whole);
  return {whole < 0, std::to_string(whole < 0 ? 0 - magnitude : magnitude)};
}

// In the shortest form that reads back the same when no precision is given.
Digits digits_of(double real, int precision) {
  if (std::isnan(real)) return {false, "nan"};
  if (std::isinf(real)) return {real < 0, "inf"};
  std::array<char, 400> digits;  // 309 before the point, at most 40 behind it
  char* const last = digits.data() + digits.size();
  // Only the magnitude is written here. The sign travels apart from it, so that write() can put
  // zeros between the two.
  const std::to_chars_result end = precision < 0
                                       ? std::to_chars(digits.data(), last, std::abs(real))
                                       : std::to_chars(digits.data(), last, std::abs(real),
                                                       std::chars_format::fixed, std::min(precision, 40));
  const std::string text(digits.data(), end.ptr);
  // -0.04 with one digit becomes "0.0", which holds nothing but zeros and the point, and so loses
  // its sign.
  return {real < 0 && text.find_first_not_of("0.") != std::string::npos, text};
}

// Toward zero; beyond 64 bit the nearest there is.
std::int64_t cut(double real) {
  // Converting a real that does not fit is undefined behavior, so NaN and both ends are sorted out
  // before the cast. 2^63 is the first real too large.
  if (std::isnan(real)) return 0;
  if (real >= 0x1p63) return INT64_MAX;
  return real <= -0x1p63 ? INT64_MIN : std::int64_t(real);
}

}  // namespace

// ---- Formatting

struct Argument::Mark {
  bool plus = false, zeros = false, left = false;
  int width = 0, precision = -1;
  char kind = 0;

  // Reads what follows a "%" and answers where it ends.
  std::size_t read(std::string_view pattern, std::size_t at) {
    // Past the end it answers 0, which is neither flag nor digit nor kind, so a pattern that
    // breaks off within a mark needs no further test.
    const auto here = [&] { return at < pattern.size() ? pattern[at] : '\0'; };
    const auto number = [&] {
      int n = 0;
      // Capped at every digit, so that a long row of them cannot overflow: "999" goes 9, 99, 200.
      for (; here() >= '0' && here() <= '9'; ++at) n = std::min(n * 10 + (here() - '0'), 200);
      return n;
    };
    // A leading 0 is taken as a flag, not as part of the width: "05" means zeros and width 5.
    for (; here() == '+' || here() == '0' || here() == '-'; ++at) {
      plus |= here() == '+';
      zeros |= here() == '0';
      left |= here() == '-';
    }
    width = number();
    if (here() == '.') {
      ++at;
      // A point without digits behind it means precision 0, not the default.
      precision = number();
    }
    kind = here();
    return at + 1;
  }
};

void Argument::write(std::string& out, const Mark& mark) const {
  // A text stays a text under every mark, and a precision cuts it by characters. For numbers the
  // mark decides; precision matters only to 'f', and a whole number comes out the same under 's'
  // and 'd'.
  Digits body;
  if (kind_ == TEXT)
    body = {false, std::string(mark.precision < 0 ? text_ : first(text_, std::size_t(mark.precision)))};
  else if (mark.kind == 'f')
    body = digits_of(kind_ == REAL ? real_ : double(whole_), mark.precision < 0 ? 6 : mark.precision);
  else if (mark.kind == 's' && kind_ == REAL)
    body = digits_of(real_, -1);
  else
    body = digits_of(kind_ == REAL ? cut(real_) : whole_);

  const std::string_view sign = body.negative ? "-" : mark.plus && kind_ != TEXT ? "+" : "";
  // The width counts characters, not bytes, so that texts with accents line up.
  const std::size_t used = sign.size() + length(body.text), width = std::size_t(mark.width);
  const std::size_t missing = width > used ? width - used : 0;
  // Zeros go between sign and digits, spaces outside: -42 under "%05d" has 3 characters, lacks 2
  // and becomes "-0042". A '-' flag outweighs the zeros, and texts get spaces.
  const bool zeros = mark.zeros && !mark.left && kind_ != TEXT;
  if (!mark.left && !zeros) out.append(missing, ' ');
  out += sign;
  if (zeros) out.append(missing, '0');
  out += body.text;
  if (mark.left) out.append(missing, ' ');
}

std::string format_list(std::string_view pattern, std::initializer_list<Argument> values) {
  std::string out;
  out.reserve(pattern.size() + values.size() * 8);
  const Argument* value = values.begin();
  while (true) {
    const std::size_t percent = pattern.find('%');
    // substr() with npos takes all that is left, so the tail is written before the loop ends.
    out += pattern.substr(0, percent);
    if (percent == std::string_view::npos) return out;

    Argument::Mark mark;
    std::size_t end = mark.read(pattern, percent + 1);
    // Only a bare "%%" counts; with flags or a width in between it falls to the last branch.
    if (mark.kind == '%' && end == percent + 2) {
      out += '%';
    } else if ((mark.kind == 's' || mark.kind == 'd' || mark.kind == 'f') && value != values.end()) {
      (value++)->write(out, mark);
    } else {
      out += '%';  // no mark of ours, or nothing left to put there: shown as it stands
      // Only the percent sign is used up. What follows it is looked at again as ordinary pattern,
      // and no value is spent.
      end = percent + 1;
    }
    pattern.remove_prefix(end);
  }
}

std::string size(std::int64_t bytes) {
  constexpr const char* UNITS[] = {"KiB", "MiB", "GiB", "TiB"};
  if (bytes < 1024) return format("%d B", bytes);
  double amount = double(bytes) / 1024;
  std::size_t unit = 0;
  // 1572864 bytes are 1536 KiB, divided once more 1.5 MiB. The unit stops at TiB, where the number
  // just goes on growing.
  for (; amount >= 1024 && unit < 3; ++unit) amount /= 1024;
  return format("%.1f %s", amount, UNITS[unit]);
}

// ---- Characters

std::size_t length(std::string_view text) {
  std::size_t count = 0;
  // A broken byte counts as one character, as it does in first() and part(), so that their numbers
  // fit together.
  for (std::size_t at = 0; at < text.size(); ++count) next(text, at);
  return count;
}

std::string_view first(std::string_view text, std::size_t count) {
  return text.substr(0, byte_of(text, count));
}

std::string_view part(std::string_view text, std::size_t from, std::size_t count) {
  // byte_of() stops at the text's end, so a start beyond it gives an empty view where substr()
  // alone would throw.
  return first(text.substr(byte_of(text, from)), count);
}

std::u32string characters(std::string_view text) {
  std::u32string result;
  result.reserve(text.size());
  for (std::size_t at = 0; at < text.size();) result += next(text, at).character;
  return result;
}

void append(std::string& text, char32_t c) {
  // Surrogates and numbers beyond Unicode would make the text invalid UTF-8, so the replacement
  // character goes in instead.
  if (c > 0x10FFFF || (c >= 0xD800 && c < 0xE000)) c = BROKEN;
  const auto tail = [&](int shift) { text += char(0x80 | (c >> shift & 0x3F)); };
  if (c < 0x80) {
    text += char(c);
  } else if (c < 0x800) {
    // 0xE9 gives 0xC0 | 3 = C3, and its low six bits give 0x80 | 0x29 = A9.
    text += char(0xC0 | c >> 6);
    tail(0);
  } else if (c < 0x10000) {
    text += char(0xE0 | c >> 12);
    tail(6);
    tail(0);
  } else {
    text += char(0xF0 | c >> 18);
    tail(12);
    tail(6);
    tail(0);
  }
}

// ---- Words

bool is_space(char32_t c) {
  return (c >= 9 && c <= 13) || c == ' ' || c == 0x85 || c == 0xA0 || c == 0x1680 ||
         (c >= 0x2000 && c <= 0x200A) || c == 0x2028 || c == 0x2029 || c == 0x202F || c == 0x205F ||
         c == 0x3000;
}

bool turns_writing(char32_t c) {
  return (c >= 0x202A && c <= 0x202E) || (c >= 0x2066 && c <= 0x2069);
}

std::string_view trim(std::string_view text) {
  // Starts with the ends crossed over: when nothing but white space comes, neither moves, and the
  // empty view is returned.
  std::size_t begin = text.size(), end = 0;
  for (std::size_t at = 0; at < text.size();) {
    const std::size_t start = at;
    if (is_space(next(text, at).character)) continue;
    begin = std::min(begin, start);
    end = at;
  }
  return begin < end ? text.substr(begin, end - begin) : std::string_view();
}

std::string lower(std::string_view text) {
  std::string result;
  result.reserve(text.size());
  // A broken byte comes out as U+FFFD, which takes three bytes, so the result can be longer than
  // the text.
  for (std::size_t at = 0; at < text.size();) append(result, lower(next(text, at).character));
  return result;
}

std::vector<std::string_view> words(std::string_view text) {
  std::vector<std::string_view> result;
  std::size_t begin = 0;
  // Runs once more with `at` at the end, to store a word that no white space follows; the break
  // below then leaves the loop.
  for (std::size_t at = 0; at <= text.size();) {
    const std::size_t start = at;
    if (at < text.size() && !is_space(next(text, at).character)) continue;
    if (start > begin) result.push_back(text.substr(begin, start - begin));
    if (start == text.size()) break;
    begin = at;
  }
  return result;
}

std::vector<std::string_view> split(std::string_view text, std::string_view separator) {
  std::vector<std::string_view> result;
  // An empty separator would be found at 0 again and again, so the text then stays one part.
  // "a,,b" gives "a", "" and "b", an empty text one empty part.
  while (!separator.empty()) {
    const std::size_t at = text.find(separator);
    if (at == std::string_view::npos) break;
    result.push_back(text.substr(0, at));
    text.remove_prefix(at + separator.size());
  }
  result.push_back(text);
  return result;
}

std::string join(const std::vector<std::string>& parts, std::string_view separator) {
  std::string result;
  for (std::size_t i = 0; i < parts.size(); ++i) {
    if (i) result += separator;
    result += parts[i];
  }
  return result;
}

std::string replace(std::string_view text, std::string_view sought, std::string_view by) {
  std::string result;
  // Works on the parts of the source, so what is put in is not searched again. An empty `sought`
  // leaves the text as it is.
  const std::vector<std::string_view> parts = split(text, sought);
  for (std::size_t i = 0; i < parts.size(); ++i) {
    if (i) result += by;
    result += parts[i];
  }
  return result;
}

bool is_whole(std::string_view text) {
  if (text.starts_with('-') || text.starts_with('+')) text.remove_prefix(1);
  return !text.empty() && std::all_of(text.begin(), text.end(), [](char c) { return c >= '0' && c <= '9'; });
}

std::optional<std::int64_t> to_whole(std::string_view text) {
  if (!is_whole(text)) return std::nullopt;
  // from_chars() takes a minus but no plus. After is_whole() only digits follow the sign, so the
  // one failure left is a number beyond 64 bits.
  if (text.starts_with('+')) text.remove_prefix(1);
  std::int64_t number;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  return error == std::errc() ? std::optional(number) : std::nullopt;
}

std::optional<double> to_real(std::string_view text) {
  // The plus of "+-5" stays, so that from_chars() refuses it; without it the rest would read as
  // -5.
  if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
  double number;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  // The end is compared so that "1.5km" fails rather than giving 1.5. from_chars() also reads
  // "inf" and "nan", which the last test turns away.
  if (error != std::errc() || end != text.data() + text.size() || !std::isfinite(number)) return std::nullopt;
  return number;
}

// ---- Bytes from outside

bool is_utf8(std::string_view bytes) {
  if (is_ascii(bytes)) return true;
  for (std::size_t at = 0; at < bytes.size();)
    if (!next(bytes, at).valid) return false;
  return true;
}

bool is_ascii(std::string_view bytes) {
  return std::all_of(bytes.begin(), bytes.end(), [](char c) { return static_cast<unsigned char>(c) < 0x80; });
}

std::optional<std::string> from_utf8(std::string_view bytes) {
  if (!is_utf8(bytes)) return std::nullopt;
  if (bytes.starts_with("\xEF\xBB\xBF")) bytes.remove_prefix(3);
  return std::string(bytes);
}

std::string percent_encoded(std::string_view text) {
  constexpr std::string_view DIGITS = "0123456789ABCDEF";
  std::string result;
  for (const char c : text) {
    // Goes by bytes, not characters: C3 A9 becomes "%C3%A9". Unsigned, as a negative char would
    // give a wrong index into DIGITS.
    const auto byte = static_cast<unsigned char>(c);
    if ((c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') ||
        std::string_view("-._~").find(c) != std::string_view::npos) {
      result += c;
    } else {
      result += '%';
      result += DIGITS[byte >> 4];
      result += DIGITS[byte & 15];
    }
  }
  return result;
}

}  // namespace tess::Text
