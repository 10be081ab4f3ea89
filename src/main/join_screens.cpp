// One line for each screen that stands higher up in the house:
//
//   Screens::workshop = make<Workshop>;

#include "main/root.hpp"
#include "range/test_range.hpp"

namespace tess {

namespace {

template <class T>
std::unique_ptr<T> make() {
  return std::make_unique<T>();
}

}  // namespace

void join_screens() {
  Screens::range = make<TestRange>;
}

}  // namespace tess
