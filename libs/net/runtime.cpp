#include "net/runtime.h"

#include <csignal>
#include <deque>
#include <exception>
#include <mutex>
#include <optional>

#include <boost/asio/as_tuple.hpp>
#include <boost/asio/bind_cancellation_slot.hpp>
#include <boost/asio/cancellation_signal.hpp>
#include <boost/asio/co_spawn.hpp>
#include <boost/asio/io_context.hpp>
#include <boost/asio/post.hpp>
#include <boost/asio/steady_timer.hpp>
#include <boost/asio/thread_pool.hpp>
#include <boost/asio/use_awaitable.hpp>

#include "base/log.h"
#include "net/loop.h"
#include "net/manual_loop.h"

namespace asio = boost::asio;

namespace net {

struct Loop {
  std::optional<StandIn> stand_in;
  int blocking_tasks = 0;
  asio::io_context io{1};
  std::optional<asio::thread_pool> blocking;  // created when it is first needed, which is never in the loop of a call
  std::shared_ptr<void> connections;
};

namespace {

thread_local Loop* loop = nullptr;

// Makes `own` this thread's loop as long as the result is kept.
std::shared_ptr<void> enter(Loop& own) {
  return {nullptr, [before = std::exchange(loop, &own)](void*) { loop = before; }};
}

void log_failure(std::exception_ptr failure) {
  if (!failure) return;
  try {
    std::rethrow_exception(failure);
  } catch (const boost::system::system_error& error) {
    if (error.code() != asio::error::operation_aborted) log::error("talverno::net", "task failed: {}", error.what());
  } catch (const std::exception& error) {
    log::error("talverno::net", "task failed: {}", error.what());
  }
}

void spawn_main(Loop& own, Task<> main_task) {
  asio::co_spawn(own.io, std::move(main_task), [&own](std::exception_ptr failure) {
    log_failure(failure);
    own.io.stop();
  });
}

// Never expires. Cancelling it wakes the task that waits for it.
asio::steady_timer endless_timer() {
  return asio::steady_timer(loop->io, asio::steady_timer::time_point::max());
}

}

asio::io_context& loop_context() {
  return loop->io;
}

std::shared_ptr<void>& loop_connections() {
  return loop->connections;
}

const StandIn* loop_stand_in() {
  return loop->stand_in ? &*loop->stand_in : nullptr;
}

void run_loop(Task<> main_task) {
  // Writing to a peer that has gone should be an error like others, not end the program, whichever thread or library
  // does it. This needs a handler, not SIG_IGN, which the programs started by this one would inherit.
  std::signal(SIGPIPE, [](int) {});

  // Tasks that end with the loop may still use this variable.
  const std::shared_ptr<void> leave(nullptr, [](void*) { loop = nullptr; });
  Loop own;
  loop = &own;
  spawn_main(own, std::move(main_task));
  own.io.run();
  if (own.blocking) own.blocking->join();
}

ManualLoop::ManualLoop(Task<> main_task, StandIn stand_in) : loop_(std::make_unique<Loop>()) {
  loop_->stand_in = std::move(stand_in);
  spawn_main(*loop_, std::move(main_task));
}

ManualLoop::~ManualLoop() {
  const auto entered = enter(*loop_);
  if (loop_->blocking) loop_->blocking->join();
  loop_.reset();
}

bool ManualLoop::turn() {
  const auto entered = enter(*loop_);
  bool has_worked = false;
  while (loop_->io.poll() > 0 || (loop_->blocking_tasks > 0 && loop_->io.run_one() > 0)) has_worked = true;
  return has_worked;
}

void spawn(Task<> task) {
  asio::co_spawn(loop->io, std::move(task), log_failure);
}

Job start(Task<> task) {
  auto signal = std::make_shared<asio::cancellation_signal>();
  asio::co_spawn(
      loop->io, std::move(task),
      asio::bind_cancellation_slot(signal->slot(), [signal](std::exception_ptr failure) { log_failure(failure); }));
  Job job;
  job.state_ = std::move(signal);
  return job;
}

Job::~Job() {
  if (state_) std::static_pointer_cast<asio::cancellation_signal>(state_)->emit(asio::cancellation_type::terminal);
}

Job::Job(Job&&) noexcept = default;

Job& Job::operator=(Job&& other) noexcept {
  std::swap(state_, other.state_);
  Job ended(std::move(other));
  return *this;
}

Task<> sleep(std::chrono::milliseconds time) {
  asio::steady_timer timer(loop->io, time);
  co_await timer.async_wait(asio::use_awaitable);
}

Task<> run_blocking(std::function<void()> work) {
  const auto run = [](std::function<void()> work) -> Task<> {
    work();
    co_return;
  };
  ++loop->blocking_tasks;
  const std::shared_ptr<void> count(nullptr, [own = loop](void*) { --own->blocking_tasks; });
  if (!loop->blocking) loop->blocking.emplace(4);
  co_await asio::co_spawn(*loop->blocking, run(std::move(work)), asio::use_awaitable);
}

namespace {

struct Waiting {
  asio::steady_timer woken = endless_timer();
  std::shared_ptr<void> turn;
};

struct TurnState {
  bool taken = false;
  std::deque<std::weak_ptr<Waiting>> waiting;
};

// Dropping a turn passes it on to the next task. That holds even for a task that ended while the turn was on its way to
// it.
std::shared_ptr<void> make_turn(std::shared_ptr<TurnState> state) {
  return {state.get(), [state](void*) {
            while (!state->waiting.empty()) {
              const std::shared_ptr<Waiting> next = state->waiting.front().lock();
              state->waiting.pop_front();
              if (!next) continue;
              next->turn = make_turn(state);
              next->woken.cancel();
              return;
            }
            state->taken = false;
          }};
}

Task<std::shared_ptr<void>> take_turn(std::shared_ptr<TurnState> state) {
  if (!std::exchange(state->taken, true)) co_return make_turn(std::move(state));
  const auto waiting = std::make_shared<Waiting>();
  state->waiting.push_back(waiting);
  while (!waiting->turn) co_await waiting->woken.async_wait(asio::as_tuple(asio::use_awaitable));
  co_return std::move(waiting->turn);
}

struct QueueState {
  std::mutex lock;
  std::deque<std::shared_ptr<void>> values;
  asio::steady_timer* reader = nullptr;  // while a task waits for a value
};

Task<std::shared_ptr<void>> pop_value(std::shared_ptr<QueueState> state) {
  asio::steady_timer woken = endless_timer();
  // The task may end while it waits, and its loop with it. By then, another task may already be waiting.
  const std::shared_ptr<void> leave(nullptr, [&](void*) {
    const std::lock_guard lock(state->lock);
    if (state->reader == &woken) state->reader = nullptr;
  });
  while (true) {
    {
      const std::lock_guard lock(state->lock);
      if (!state->values.empty()) {
        auto value = std::move(state->values.front());
        state->values.pop_front();
        co_return value;
      }
      state->reader = &woken;
    }
    co_await woken.async_wait(asio::as_tuple(asio::use_awaitable));
    // If this task was ended meanwhile, it must leave the value to the next one.
    const auto ended = co_await asio::this_coro::cancellation_state;
    if (ended.cancelled() != asio::cancellation_type::none)
      throw boost::system::system_error(asio::error::operation_aborted);
  }
}

}

Turn::Turn() : state_(std::make_shared<TurnState>()) {}

Task<std::shared_ptr<void>> Turn::take() {
  return take_turn(std::static_pointer_cast<TurnState>(state_));
}

AnyQueue::AnyQueue() : state_(std::make_shared<QueueState>()) {}

void AnyQueue::push(std::shared_ptr<void> value) const {
  const auto state = std::static_pointer_cast<QueueState>(state_);
  const std::lock_guard lock(state->lock);
  state->values.push_back(std::move(value));
  if (!state->reader) return;
  // A timer may only be used on its loop's thread.
  asio::post(state->reader->get_executor(), [state] {
    const std::lock_guard lock(state->lock);
    if (state->reader) state->reader->cancel();
  });
}

Task<std::shared_ptr<void>> AnyQueue::pop() const {
  return pop_value(std::static_pointer_cast<QueueState>(state_));
}

}
