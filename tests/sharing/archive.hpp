#pragma once

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>

#include "sharing/library.hpp"
#include "vehicle/kit/sample_tank.hpp"

namespace tess {

// An archive of its own for every test, empty at first.
class ArchiveTest : public testing::Test {
 protected:
  ArchiveTest() { Files::set_user_folder(folder_); }
  ~ArchiveTest() override {
    Files::set_user_folder({});
    std::filesystem::remove_all(folder_);
  }
  static const Dict& tank() {
    static const Dict design = sample_tank();
    return design;
  }

  const std::string folder_ =
      std::filesystem::temp_directory_path() / ("archive_" + std::to_string(getpid()));
};

}  // namespace tess
