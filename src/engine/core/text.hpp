#pragma once

// Texts are UTF-8 everywhere. What counts characters counts code points.

#include <concepts>
#include <cstdint>
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace tess::Text {

// ---- Formatting, whatever the system's language

// A value handed to format().
class Argument {
 public:
  template <std::integral T>
  Argument(T number) : kind_(WHOLE), whole_(std::int64_t(number)) {}
  Argument(double number) : kind_(REAL), real_(number) {}
  Argument(std::string_view text) : kind_(TEXT), text_(text) {}
  Argument(const std::string& text) : Argument(std::string_view(text)) {}
  Argument(const char* text) : Argument(std::string_view(text)) {}

  struct Mark;  // one "%..." of a pattern
  void write(std::string& out, const Mark& mark) const;

 private:
  enum { WHOLE, REAL, TEXT } kind_;
  std::int64_t whole_ = 0;
  double real_ = 0;
  std::string_view text_;
};

std::string format_list(std::string_view pattern, std::initializer_list<Argument> values);

// %s %d %f and %%, with sign, zeros, width and precision: format("%+.1f km/h", speed).
// Every kind of value suits every mark: %d cuts a real toward zero, %s writes any
// number. What rounds to zero never reads "-0".
template <class... T>
std::string format(std::string_view pattern, const T&... values) {
  return format_list(pattern, {Argument(values)...});
}

std::string size(std::int64_t bytes);  // "1.4 MiB"

// ---- Characters

std::size_t length(std::string_view text);
std::string_view first(std::string_view text, std::size_t count);
std::string_view part(std::string_view text, std::size_t from, std::size_t count = std::string_view::npos);

std::u32string characters(std::string_view text);  // a broken byte becomes U+FFFD
void append(std::string& text, char32_t character);

// ---- Words

bool is_space(char32_t character);             // all white space, the wide one of Chinese texts too
bool turns_writing(char32_t character);        // embeds, overrides or isolates a direction of writing
std::string_view trim(std::string_view text);  // at both ends
std::string lower(std::string_view text);      // Latin, Greek, Cyrillic and wide letters
std::vector<std::string_view> words(std::string_view text);  // split at white space, none empty
std::vector<std::string_view> split(std::string_view text, std::string_view separator);  // keeps empty parts
std::string join(const std::vector<std::string>& parts, std::string_view separator);
std::string replace(std::string_view text, std::string_view sought, std::string_view by);

bool is_whole(std::string_view text);                         // digits with an optional sign
std::optional<std::int64_t> to_whole(std::string_view text);  // none when not whole or beyond 64 bit
std::optional<double> to_real(std::string_view text);         // finite decimal numbers

// ---- Bytes from outside

bool is_utf8(std::string_view bytes);
bool is_ascii(std::string_view bytes);
std::optional<std::string> from_utf8(std::string_view bytes);  // strict; one byte-order mark dropped
std::string percent_encoded(std::string_view text);            // for web addresses

}  // namespace tess::Text
