#include <atomic>
#include <chrono>
#include <future>

#include <doctest/doctest.h>

#include "media/decoding/budget.h"
#include "media/decoding/workers.h"

namespace decoding {
namespace {

using media::Owner;

constexpr Owner ANA{1}, BEN{2};

// A job that runs until the test lets it end.
struct Slow {
  std::promise<void> started, may_end;

  Workers::Job job(Owner owner, std::function<void()> ended = {}) {
    return {.owner = owner,
            .memory = FIRST_MEMORY,
            .weight = 60 << 20,
            .run =
                [this](size_t) {
                  started.set_value();
                  may_end.get_future().wait();
                  return 0;
                },
            .ended = std::move(ended)};
  }
};

}

TEST_CASE("one person's jobs hold only so many bytes, and tell when there is room again") {
  Slow slow;
  std::promise<bool> has_room;
  Workers workers;
  CHECK(workers.has_room_for(ANA, 60 << 20));  // otherwise a large file could never be shown
  workers.add(slow.job(ANA, [&] { has_room.set_value(workers.has_room_for(ANA, 60 << 20)); }));
  slow.started.get_future().wait();
  CHECK_FALSE(workers.has_room_for(ANA, 1 << 20));
  CHECK(workers.has_room_for(ANA, 20 << 10));  // an avatar
  CHECK(workers.has_room_for(BEN, 60 << 20));
  slow.may_end.set_value();
  CHECK(has_room.get_future().get());
}

TEST_CASE("ten huge files of one person that take for ever keep nobody else's waiting") {
  std::promise<void> started, may_end;
  const auto end = may_end.get_future().share();
  std::atomic<int> huge = 0;
  Workers workers;
  for (int i = 0; i < 10; ++i)
    workers.add({.owner = ANA, .memory = FIRST_MEMORY, .run = [&, end](size_t memory) {
                   if (memory < MOST_MEMORY) return MOST_MEMORY;
                   if (++huge == 1) started.set_value();
                   end.wait();
                   return MOST_MEMORY;
                 }});
  started.get_future().wait();
  for (int i = 0; i < 3; ++i) {
    std::promise<size_t> done;
    workers.add({.owner = BEN, .memory = FIRST_MEMORY, .run = [&](size_t memory) {
                   if (memory < RESERVED_MEMORY) return RESERVED_MEMORY;
                   done.set_value(memory);
                   return memory;
                 }});
    CHECK(done.get_future().get() == RESERVED_MEMORY);
  }
  CHECK(huge == 1);
  may_end.set_value();
}

TEST_CASE("the workers may end on one of their own threads") {
  struct LastOwner {
    std::shared_ptr<Workers> workers;
    std::promise<void>& has_ended;
    ~LastOwner() {
      workers.reset();
      has_ended.set_value();
    }
  };
  std::promise<void> may_end, has_ended;
  auto last = std::make_shared<LastOwner>(std::make_shared<Workers>(), has_ended);
  Workers& workers = *last->workers;
  auto wait = [last = std::move(last), end = may_end.get_future().share()](size_t) {
    end.wait();
    return size_t{};
  };
  workers.add({.owner = ANA, .memory = FIRST_MEMORY, .run = std::move(wait)});
  may_end.set_value();
  CHECK(has_ended.get_future().wait_for(std::chrono::seconds(20)) == std::future_status::ready);
}

}
