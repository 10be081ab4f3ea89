/*
 * Judges whether stored values have the type, range and shape a caller asks for, answering false
 * and changing nothing. The ranged number tests all go through real_within(), so whole numbers and
 * vectors share its limit. fits() looks up each rule's key and hands the value found to obeys(),
 * while matches() walks a model and a value side by side, calling itself for nested lists and
 * records.
 */
#include "vehicle/design/checks.hpp"
#include "engine/core/color.hpp"

#include <algorithm>
#include <cmath>

namespace tess {

bool real_within(const Value& value, double low, double high) {
  const double number = value.real(NUMBER_LIMIT);
  // NUMBER_LIMIT itself is refused even when high equals it: 999999 can pass, 1000000 cannot. NaN
  // fails these comparisons and is refused too.
  return value.is_number() && std::abs(number) < NUMBER_LIMIT && number >= low && number <= high;
}

bool whole_within(const Value& value, double low, double high) {
  return value.is_whole() && real_within(value, low, high);
}

bool numbers_within(const Value& list, std::size_t count, double low, double high) {
  if (!list.is_array() || list.array().size() != count) return false;
  return std::ranges::all_of(list.array(),
                             [&](const Value& number) { return real_within(number, low, high); });
}

bool is_id(const Value& value, std::int64_t lowest) {
  return value.is_whole() && value.whole() >= lowest && value.whole() <= MAX_ID;
}

bool is_rgb(const Value& value) {
  return value.is_text() && value.as<std::string>().size() == 6 && is_hex_color(value.as<std::string>());
}

namespace {

bool obeys(const Value& value, const Rule& rule) {
  switch (rule.kind) {
    case Rule::FLAG:
      return value.kind() == Kind::BOOL;
    case Rule::TEXT:
      return value.is_text();
    case Rule::REAL:
      return real_within(value, rule.low, rule.high);
    case Rule::WHOLE:
      return whole_within(value, rule.low, rule.high);
    case Rule::VEC2:
      return numbers_within(value, 2, rule.low, rule.high);
    case Rule::VEC3:
      return numbers_within(value, 3, rule.low, rule.high);
    case Rule::LIST:
      return value.is_array();
    case Rule::RECORD:
      return value.is_dict();
  }
  return false;
}

}  // namespace

bool fits(const Dict& record, std::span<const Rule> rules) {
  return std::ranges::all_of(rules, [&](const Rule& rule) {
    const Value* value = record.find(rule.key);
    // A missing key passes only under an optional rule, but a value that is present must obey even
    // then. Keys without a rule are ignored.
    return value ? obeys(*value, rule) : rule.presence == Rule::OPTIONAL;
  });
}

bool matches(const Value& model, const Value& value) {
  switch (model.kind()) {
    case Kind::WHOLE:
    case Kind::REAL:
      // Whole and real numbers stand in for each other: a model of 1 accepts 1.5.
      return real_within(value, -NUMBER_LIMIT, NUMBER_LIMIT);
    case Kind::ARRAY:
      // Length and order must agree. The lambda swaps its arguments because matches() takes the
      // model first.
      return value.is_array() &&
             std::ranges::equal(value.array(), model.array(),
                                [](const Value& a, const Value& b) { return matches(b, a); });
    case Kind::DICT:
      return value.is_dict() && std::ranges::all_of(model.dict(), [&](const Dict::Entry& field) {
               const Value* found = value.dict().find(field.key);
               return found && matches(field.value, *found);
             });
    default:
      return value.kind() == model.kind();
  }
}

}  // namespace tess
