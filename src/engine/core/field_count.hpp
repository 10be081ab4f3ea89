#pragma once

// How many fields a plain struct has. What walks through all of them by hand says how many it knows,
// so that a new one doesn't compile before it has its line there too:
//
//   static_assert(field_count<Standing>() == 7, "carry the new field, then count it");
//
// A base counts as one field, a list written as `double tickets[2]` as two.

namespace tess {

namespace detail {
struct AnyField {
  template <class T>
  operator T() const;
};
}  // namespace detail

template <class Record, class... Known>
consteval int field_count() {
  if constexpr (requires { Record{Known()..., detail::AnyField()}; })
    return field_count<Record, Known..., detail::AnyField>();
  else
    return int(sizeof...(Known));
}

}  // namespace tess
