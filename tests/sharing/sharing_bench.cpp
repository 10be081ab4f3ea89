// How long vehicles take on their way in, out and into a list.

#include <benchmark/benchmark.h>

#include "engine/ui/stage.hpp"
#include "plain_thumbnails.hpp"
#include "sharing/library.hpp"
#include "sharing/share_card.hpp"
#include "support/user_folder.hpp"

namespace tess {
namespace {

const Dict& largest() {
  static const Dict design = Samples::read(-18)->design;
  return design;
}

Bytes packed() {
  return ShareBlueprint::pack(largest(), ShareBlueprint::metadata(largest(), "青岩", "张三", ""));
}

void Export(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(ShareBlueprint::to_code(packed()));
}
BENCHMARK(Export)->Unit(benchmark::kMillisecond);

void Import(benchmark::State& state) {
  const std::string code = ShareBlueprint::to_code(packed());
  for (auto _ : state) benchmark::DoNotOptimize(ShareBlueprint::from_code(code));
}
BENCHMARK(Import)->Unit(benchmark::kMillisecond);

void Save(benchmark::State& state) {
  const UserFolder folder;
  for (auto _ : state) benchmark::DoNotOptimize(Library::save(1, largest(), "青岩"));
}
BENCHMARK(Save)->Unit(benchmark::kMillisecond);

// What the warehouse does when it opens and after every change.
void ListAHundred(benchmark::State& state) {
  const UserFolder folder;
  (void)Library::save(1, largest(), "青岩");
  const auto entry = Library::read(1);
  for (int id = 2; id <= 100; ++id) (void)Library::duplicate(*entry);
  for (auto _ : state)
    for (const int id : Library::ids()) benchmark::DoNotOptimize(Library::read(id));
}
BENCHMARK(ListAHundred)->Unit(benchmark::kMillisecond);

// What is left of a frame's time while a card is drawn in high resolution; packing and
// reading it back run beside the game.
void DrawCard(benchmark::State& state) {
  Stage stage(320, 180);
  auto& thumbnails = stage.add<PlainThumbnails>();
  const CardMetrics metrics = ShareCard::metrics(largest());
  for (auto _ : state) {
    const auto card = ShareCard::render(stage.tree().top(), &thumbnails, largest(), metrics, {}, {}, 1.5);
    while (card.running()) stage.frames();
  }
}
BENCHMARK(DrawCard)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace tess
