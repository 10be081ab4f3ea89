#pragma once

// Loads in the background what takes long, such as maps, by a path that names it.
//
//   Loader::add("maps/city/field.scene", build_city);
//   …
//   Loader::request(this, path);
//   if (Loader::state(path) != Loader::State::RUNNING) auto model = Loader::take<Model>(path);

#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "engine/scene/object.hpp"

namespace tess {

class Resource {
 public:
  virtual ~Resource() = default;
};

namespace Loader {

// Runs on a worker: it reads and decodes and touches nothing of the game. None: failed.
using Reader = std::function<std::shared_ptr<Resource>(const std::string& path)>;
void add(std::string path, Reader reader);

bool exists(std::string_view path);  // it can be asked for

enum class State { NONE, RUNNING, DONE, FAILED };

// Starts loading, or joins a load that runs already; false when there is nothing of
// this path. A result that nobody has taken is dropped once all who asked are gone.
bool request(const Object* owner, const std::string& path);
State state(std::string_view path);

// The result, which is then forgotten here. Waits for a load that still runs; loads
// at once what nobody has requested. None when it failed.
std::shared_ptr<Resource> take(const std::string& path);

template <class T>
std::shared_ptr<T> take(const std::string& path) {
  return std::dynamic_pointer_cast<T>(take(path));
}

}  // namespace Loader
}  // namespace tess
