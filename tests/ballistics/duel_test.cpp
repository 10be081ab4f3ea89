/*
 * Fights the same duel twice between two compiled samples. The story must name a wreck and be
 * equal to the letter, which fails if chance enters from outside the seed or something is carried
 * over from the first duel.
 */
#include "ballistics/duel.hpp"

#include <gtest/gtest.h>

#include "vehicle/compiler/samples.hpp"

namespace tess {
namespace {

Blueprint sample(std::string_view stem) {
  const auto found = std::ranges::find(Samples::SAMPLES, stem, &Samples::Sample::stem);
  return Compiler::compile(Samples::read(found->id)->design);
}

TEST(Duel, EndsWithAWreckAndTheSameStoryForTheSameSeed) {
  const Blueprint first = sample("offensive_tank"), second = sample("utility_assault_tank");
  const std::string story = duel(first, second, 1);
  EXPECT_NE(story.find("destroyed: "), story.npos) << story;
  EXPECT_EQ(story, duel(first, second, 1));
}

}  // namespace
}  // namespace tess
