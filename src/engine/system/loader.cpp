/*
 * Keeps readers and loads in two maps, both by path. request() sends a reader to a worker and
 * keeps its future, state() asks that future without waiting, and take() removes the load and
 * hands out its result. The maps have no lock, so callers must not use them from several threads
 * at once; the worker gets copies and a promise.
 */
#include "engine/system/loader.hpp"

#include <algorithm>
#include <chrono>
#include <future>
#include <map>
#include <vector>

#include "engine/system/workers.hpp"

namespace tess::Loader {

namespace {

struct Load {
  std::vector<Handle<const Object>> owners;
  std::shared_future<std::shared_ptr<Resource>> result;

  bool running() const { return result.wait_for(std::chrono::seconds(0)) != std::future_status::ready; }
  bool wanted() const {
    return std::any_of(owners.begin(), owners.end(), [](const auto& owner) { return bool(owner); });
  }
};

std::map<std::string, Reader, std::less<>> paths;
std::map<std::string, Load, std::less<>> loads;

const Reader* reader_of(std::string_view path) {
  const auto known = paths.find(path);
  return known == paths.end() ? nullptr : &known->second;
}

void drop_unwanted() {
  // A running load stays even without owners; the next request() after its end drops it.
  std::erase_if(loads, [](const auto& load) { return !load.second.running() && !load.second.wanted(); });
}

}  // namespace

void add(std::string path, Reader reader) {
  paths.insert_or_assign(std::move(path), std::move(reader));
}

bool exists(std::string_view path) {
  return reader_of(path) != nullptr;
}

bool request(const Object* owner, const std::string& path) {
  drop_unwanted();
  const Reader* reader = reader_of(path);
  if (!reader) return false;
  // A finished load is joined too, so a failed path stays FAILED until it is taken or dropped.
  const auto [load, fresh] = loads.try_emplace(path);
  load->second.owners.emplace_back(owner);
  if (fresh) {
    auto result = std::make_shared<std::promise<std::shared_ptr<Resource>>>();
    load->second.result = result->get_future();
    // The reader is copied, so add() may replace it meanwhile.
    Workers::run([result, path, read = *reader] { result->set_value(read(path)); });
  }
  return true;
}

State state(std::string_view path) {
  const auto load = loads.find(path);
  if (load == loads.end()) return State::NONE;
  if (load->second.running()) return State::RUNNING;
  return load->second.result.get() ? State::DONE : State::FAILED;
}

std::shared_ptr<Resource> take(const std::string& path) {
  // get() blocks while the worker still reads.
  if (const auto load = loads.extract(path)) return load.mapped().result.get();
  const Reader* reader = reader_of(path);
  return reader ? (*reader)(path) : nullptr;
}

}  // namespace tess::Loader
