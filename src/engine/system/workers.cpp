/*
 * Runs jobs on a pool of detached threads and brings their results back to the scene tree. A
 * started job is numbered and queued; the worker that has run it leaves just the number in a
 * locked list, and a service of the tree empties that list in its frame and calls the matching
 * continuation. One mutex guards the queue and the thread counts and is released while a job runs.
 * Jobs without a result go straight to the pool.
 */
#include "engine/system/workers.hpp"

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <cstdlib>
#include <deque>
#include <map>
#include <mutex>
#include <thread>
#include <vector>

#include "engine/scene/tree.hpp"

namespace tess::Workers {

namespace {

constexpr int MOST_THREADS = 12;  // jobs that wait for the network must not hold up those that decode
constexpr auto PATIENCE = std::chrono::milliseconds(500);

// The threads are never joined, so what they use is never destroyed.
struct Pool {
  std::mutex guard;
  std::condition_variable wanted, idle;
  std::deque<std::function<void()>> jobs;
  int threads = 0, free = 0;

  void add(std::function<void()> job) {
    const std::lock_guard lock(guard);
    jobs.push_back(std::move(job));
    // A thread counts as free from its creation until it takes a job. With 2 jobs queued and 1
    // thread free another is made; at 12 threads the job waits in the queue.
    if (int(jobs.size()) > free && threads < MOST_THREADS) {
      ++threads;
      ++free;
      std::thread([this] { work(); }).detach();
    }
    wanted.notify_one();
  }

  void work() {
    std::unique_lock lock(guard);
    while (true) {
      wanted.wait(lock, [this] { return !jobs.empty(); });
      auto job = std::move(jobs.front());
      jobs.pop_front();
      --free;
      lock.unlock();
      job();
      // What the job holds is destroyed while the lock is open and before the thread counts as
      // free: a destructor may thus call add(), and finish() waits for it too.
      job = nullptr;
      lock.lock();
      ++free;
      idle.notify_all();
    }
  }

  void finish() {
    std::unique_lock lock(guard);
    idle.wait(lock, [this] { return jobs.empty() && free == threads; });
  }
  bool give_up() {
    std::unique_lock lock(guard);
    // Jobs not yet begun are dropped, so the wait is only for those that are running.
    jobs.clear();
    return idle.wait_for(lock, PATIENCE, [this] { return free == threads; });
  }
};

Pool& pool() {
  static Pool* const only = new Pool;
  return *only;
}

// What to do with the results stays with the tree, on the main thread; a worker only
// reports the number of the job it has done.
class Returns : public Node {
 public:
  struct Done {
    std::mutex guard;
    std::vector<std::uint64_t> jobs;
  };

  Returns() { set_mode(Mode::ALWAYS); }

  void expect(Handle<Object> owner, std::function<void()> job, std::function<void()> then) {
    expected_[++last_] = {std::move(owner), std::move(then)};
    // The job shares ownership of the list, so a worker that ends after this node is gone still
    // has somewhere to write.
    pool().add([job = std::move(job), number = last_, done = done_] {
      job();
      const std::lock_guard lock(done->guard);
      done->jobs.push_back(number);
    });
  }

 private:
  struct Expected {
    Handle<Object> owner;
    std::function<void()> then;
  };

  void frame(double) override {
    std::vector<std::uint64_t> done;
    {
      const std::lock_guard lock(done_->guard);
      done.swap(done_->jobs);
    }
    // Results that arrive in the same frame are handed out in the order the jobs were started, not
    // the order they ended.
    std::ranges::sort(done);
    for (const std::size_t number : done) {
      // The entry leaves the map before the call, so the continuation can start new jobs.
      const std::map<std::size_t, Expected>::node_type result = expected_.extract(number);
      if (result.mapped().owner) result.mapped().then();
    }
  }

  std::shared_ptr<Done> done_ = std::make_shared<Done>();
  std::map<std::uint64_t, Expected> expected_;
  std::uint64_t last_ = 0;
};

}  // namespace

void detail::start(Object* owner, std::function<void()> job, std::function<void()> then) {
  SceneTree* tree = SceneTree::current();
  if (!tree) return;
  Returns* returns = tree->service<Returns>("Workers");
  if (!returns) returns = &tree->add_service<Returns>("Workers");
  returns->expect(owner, std::move(job), std::move(then));
}

void run(std::function<void()> job) {
  pool().add(std::move(job));
}

void finish() {
  pool().finish();
}

void leave(int exit_code) {
  // std::exit destroys static objects, which a job still running might use. Otherwise std::_Exit
  // skips that, and the streams are flushed by hand.
  if (pool().give_up()) std::exit(exit_code);
  std::fflush(nullptr);
  std::_Exit(exit_code);
}

}  // namespace tess::Workers
