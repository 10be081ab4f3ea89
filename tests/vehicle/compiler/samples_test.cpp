#include "vehicle/compiler/samples.hpp"

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>

#include "engine/core/json.hpp"
#include "vehicle/kit/sample_tank.hpp"

namespace tess {
namespace {

class SampleCatalog : public testing::Test {
 protected:
  void SetUp() override {
    std::filesystem::create_directories(folder_);
    Files::set_data_roots({folder_ + "/data"});
    Files::set_user_folder(folder_ + "/user");
    Samples::forget();
  }
  void TearDown() override {
    Files::set_data_roots({});
    Files::set_user_folder({});
    std::filesystem::remove_all(folder_);
    Samples::forget();
  }
  static Dict named(std::string_view name) {
    Dict design = sample_tank();
    design.set("warehouse", Dict{{"name", name}});
    return design;
  }
  void write(int index, std::string_view name) {
    const std::string path = folder_ + "/data/" + Samples::design_file(Samples::SAMPLES[index]);
    ASSERT_EQ(Json::save(path, named(name)), FileError::NONE);
    Files::set_data_roots({folder_ + "/data"});  // forgets what was missing
  }

  std::string folder_ = std::filesystem::temp_directory_path() / ("samples_" + std::to_string(getpid()));
};

TEST_F(SampleCatalog, LeavesOutWhatItCannotRead) {
  EXPECT_TRUE(Samples::catalog().empty());
  EXPECT_FALSE(Samples::random_entry());
  write(3, "四号");
  write(1, "二号");
  const auto entries = Samples::catalog();
  ASSERT_EQ(entries.size(), 2u);
  EXPECT_EQ(entries[0].id, -16);
  EXPECT_EQ(entries[1].name, "四号");
  EXPECT_TRUE(entries[0].summary.flag("ready"));
  EXPECT_GT(entries[0].summary.real("mass"), 10000);

  Dict(entries[0].design).remove("hull");  // a copy: the next caller sees it whole
  EXPECT_TRUE(Samples::catalog()[0].design.has("hull"));
}

}  // namespace
}  // namespace tess
