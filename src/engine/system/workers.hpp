#pragma once

// Work beside the game, on a pool of threads: decoding files, transfers, looking up names.
//
//   Workers::start(this, [path] { return Image::read(path); },
//                  [this](const Image& image) { show(image); });
//
// The job runs on another thread and touches nothing of the game, nor values that the game
// still holds. Its result arrives on the main thread within a frame, also in a paused tree,
// and vanishes when the owner is gone by then. A Task may wait for it instead:
//
//   const auto read = [path] { return Image::read(path); };
//   const std::optional<Image> image = co_await Workers::result(*this, read);
//
// Give such a job a name: what a lambda holds is freed twice by GCC 12 when it is made within
// the co_await.

#include <functional>
#include <memory>
#include <utility>

#include "engine/scene/task.hpp"

namespace tess::Workers {

namespace detail {
void start(Object* owner, std::function<void()> job, std::function<void()> then);
}

template <class Job, class Done>
void start(Object* owner, Job job, Done done) {
  using Result = std::invoke_result_t<Job&>;
  auto result = std::make_shared<std::unique_ptr<Result>>();
  detail::start(
      owner, [=]() mutable { *result = std::make_unique<Result>(job()); },
      [=]() mutable { done(std::move(**result)); });
}

template <class Job>
TaskOf<std::invoke_result_t<Job&>> result(Object& owner, Job job) {
  using Result = std::invoke_result_t<Job&>;
  const auto result = std::make_shared<std::optional<Result>>();
  start(&owner, std::move(job), [result](Result done) { *result = std::move(done); });
  while (!result->has_value()) co_await next_frame();
  co_return std::move(**result);
}

// A job without a result.
void run(std::function<void()> job);

// Returns once nothing is left to do, so that all results arrive in the next frame: how fast the
// machine is then changes nothing.
void finish();

// The last line of a program, after the tree has gone. Jobs get a moment to finish;
// one that hangs is left behind.
[[noreturn]] void leave(int exit_code);

}  // namespace tess::Workers
