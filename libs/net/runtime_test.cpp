#include <string>
#include <thread>

#include <doctest/doctest.h>

#include "net/runtime.h"

using namespace std::chrono_literals;

TEST_CASE("a queue gives what other threads push, in order") {
  net::Queue<int> numbers;
  std::string seen;
  std::thread writer([&] {
    for (int number : {1, 2, 3}) {
      std::this_thread::sleep_for(2ms);
      numbers.push(number);
    }
  });
  const auto read = [](net::Queue<int> numbers, std::string& seen) -> net::Task<> {
    while (seen.size() < 3) seen += std::to_string(co_await numbers.pop());
  };
  net::run_loop(read(numbers, seen));
  writer.join();
  CHECK(seen == "123");
}

TEST_CASE("a queue can be used on after its reader's loop has ended") {
  net::Queue<int> numbers;
  const auto read = [](net::Queue<int> numbers) -> net::Task<> { co_await numbers.pop(); };
  const auto main = [&]() -> net::Task<> {
    net::spawn(read(numbers));
    co_await net::sleep(1ms);
  };
  net::run_loop(main());
  numbers.push(1);
  net::run_loop(read(numbers));
}

TEST_CASE("a queue wakes the reader that has taken the place of one that was ended") {
  const auto main = []() -> net::Task<> {
    net::Queue<int> numbers, seen;
    const auto read = [](net::Queue<int> numbers, net::Queue<int> seen) -> net::Task<> {
      seen.push(co_await numbers.pop());
    };
    net::Job reader = net::start(read(numbers, seen));
    co_await net::sleep(1ms);
    reader = net::start(read(numbers, seen));
    co_await net::sleep(5ms);
    numbers.push(7);
    CHECK(co_await net::within(5s, seen.pop()) == 7);
  };
  net::run_loop(main());
}

TEST_CASE("a dropped job ends its task, and its turn goes to the next") {
  std::string seen;
  const auto take = [](net::Turn turn, net::Queue<char> taken, char name) -> net::Task<> {
    const auto held = co_await turn.take();
    taken.push(name);
  };
  const auto main = [&]() -> net::Task<> {
    net::Turn turn;
    net::Queue<char> taken;
    auto held = co_await turn.take();
    {
      const net::Job dropped = net::start(take(turn, taken, 'b'));
      net::spawn(take(turn, taken, 'c'));
      co_await net::sleep(1ms);
    }
    co_await net::sleep(1ms);
    held.reset();
    seen += co_await taken.pop();
    co_await turn.take();
  };
  net::run_loop(main());
  CHECK(seen == "c");
}

TEST_CASE("blocking work runs elsewhere, what follows runs on the loop") {
  std::thread::id loop, work, after;
  const auto main = [&]() -> net::Task<> {
    loop = std::this_thread::get_id();
    co_await net::run_blocking([&] { work = std::this_thread::get_id(); });
    after = std::this_thread::get_id();
  };
  net::run_loop(main());
  CHECK(work != loop);
  CHECK(after == loop);
}
