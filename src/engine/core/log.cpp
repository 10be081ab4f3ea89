/*
 * Writes log lines to standard output and standard error. The public functions all end in line,
 * which sends one finished line and flushes it.
 */
#include "engine/core/log.hpp"

#include <cstdio>
#include <mutex>
#include <set>
#include <string>

#include "engine/core/json.hpp"

namespace tess::Log {
namespace {

void line(std::FILE* stream, std::string text) {
  text += '\n';
  std::fwrite(text.data(), 1, text.size(), stream);
  std::fflush(stream);
}

}  // namespace

void record(std::string_view tag, const Value& record) {
  line(stdout, "[" + std::string(tag) + "] " + Json::write(record).value_or("null"));
}

void error(std::string_view text) {
  line(stderr, std::string(text));
}

void error_once(std::string_view key, std::string_view text) {
  static std::mutex guard;  // loaders on worker threads miss files too
  static std::set<std::string, std::less<>> told;
  const std::lock_guard lock(guard);
  // Insertion succeeds only for a new key, and keys stay until the program ends. The message is
  // written while the lock is held.
  if (told.emplace(key).second) error(text);
}

}  // namespace tess::Log
