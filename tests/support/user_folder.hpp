#pragma once

#include <stdlib.h>

#include <string>

#include "engine/core/files.hpp"

namespace tess {

// An empty player's folder for one test; the files in it go with it.
class UserFolder {
 public:
  UserFolder() {
    char name[] = "/tmp/tessmark-XXXXXX";
    path_ = mkdtemp(name);
    Files::set_user_folder(path_);
  }
  ~UserFolder() {
    Files::set_user_folder({});
    Files::remove(path_);
  }
  UserFolder(const UserFolder&) = delete;
  UserFolder& operator=(const UserFolder&) = delete;

 private:
  std::string path_;
};

}  // namespace tess
