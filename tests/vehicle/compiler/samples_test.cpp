/*
 * Checks that the catalog lists just the sample designs it can read, in the order of
 * Samples::SAMPLES, and hands out copies. The fixture points the data root at a folder of its own,
 * and calls Samples::forget before and after so that no entry outlives a test.
 */
#include "vehicle/compiler/samples.hpp"

#include <gtest/gtest.h>

#include "engine/core/json.hpp"
#include "support/user_folder.hpp"
#include "vehicle/kit/sample_tank.hpp"

namespace tess {
namespace {

class SampleCatalog : public testing::Test {
 protected:
  SampleCatalog() {
    Files::set_data_roots({data_});
    Samples::forget();
  }
  ~SampleCatalog() override {
    Files::set_data_roots({});
    Samples::forget();
  }
  static Dict named(std::string_view name) {
    Dict design = sample_tank();
    design.set("warehouse", Dict{{"name", name}});
    return design;
  }
  void write(int index, std::string_view name) {
    const std::string path = data_ + "/" + Samples::design_file(Samples::SAMPLES[index]);
    ASSERT_EQ(Json::save(path, named(name)), FileError::NONE);
    Files::set_data_roots({data_});  // forgets what was missing
  }

  // Declared before data_, because members are initialised in this order and data_ asks
  // Files::user for its path.
  const UserFolder folder_;
  const std::string data_ = Files::user("data");
};

TEST_F(SampleCatalog, LeavesOutWhatItCannotRead) {
  EXPECT_TRUE(Samples::catalog().empty());
  EXPECT_FALSE(Samples::random_entry());
  write(3, "四号");
  write(1, "二号");
  const auto entries = Samples::catalog();
  ASSERT_EQ(entries.size(), 2u);
  // Index 1 comes first although it was written second.
  EXPECT_EQ(entries[0].id, -16);
  EXPECT_EQ(entries[1].name, "四号");
  EXPECT_TRUE(entries[0].summary.flag("ready"));
  EXPECT_GT(entries[0].summary.real("mass"), 10000);

  Dict(entries[0].design).remove("hull");  // a copy: the next caller sees it whole
  EXPECT_TRUE(Samples::catalog()[0].design.has("hull"));
}

}  // namespace
}  // namespace tess
