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

TEST_CASE("a dropped job ends its task, and its turn goes to the next") {
  std::string seen;
  const auto take = [](net::Turn turn, std::string& seen, char name) -> net::Task<> {
    const auto held = co_await turn.take();
    seen += name;
    co_await net::sleep(name == 'a' ? 10ms : 0ms);
    seen += name;
  };
  const auto main = [&]() -> net::Task<> {
    net::Turn turn;
    net::spawn(take(turn, seen, 'a'));
    {
      const net::Job dropped = net::start(take(turn, seen, 'b'));
      net::spawn(take(turn, seen, 'c'));
      co_await net::sleep(2ms);
    }
    co_await net::sleep(40ms);
  };
  net::run_loop(main());
  CHECK(seen == "aacc");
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
