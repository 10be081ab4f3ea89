/*
 * Writes finished files for the makers, and turns a failure into a line on stderr and exit code 1,
 * so callers need no checks.
 */
#include "kit/outputs.hpp"

#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include "engine/core/files.hpp"

namespace tess {

void save_output(const std::string& path, ByteView content) {
  const FileError error = Files::write(std::filesystem::absolute(path).string(), content);
  if (error != FileError::NONE) give_up(path + ": " + describe(error));
}

void give_up(const std::string& reason) {
  std::fprintf(stderr, "%s\n", reason.c_str());
  std::exit(1);
}

}  // namespace tess
