#pragma once

#include <algorithm>
#include <deque>
#include <functional>
#include <random>
#include <string>
#include <string_view>
#include <vector>

#include <doctest/doctest.h>

#include "base/json/reader.h"
#include "store/as_of.h"
#include "store/store.h"

namespace store {

// A server that changes, and a client that hears of it late: dispatches and answers are delayed independently of each
// other. Each kind of story says in go_on() what may happen next, and in fault() what is wrong in the client after
// everything has arrived.
class Story {
 public:
  explicit Story(unsigned seed) : numbers_(seed) {}
  const std::string& told() const { return told_; }

 protected:
  size_t below(size_t end) { return numbers_() % end; }
  void tell(std::string_view what) { (told_ += told_.empty() ? "" : ", ") += what; }

  void apply(const auto& function, const std::string& text, AsOf as_of) {
    json::Reader reader = json::lenient(text);
    function(store_, reader, as_of);
  }
  // Sends this through the gateway, after the dispatches that are still on their way.
  void dispatch(auto function, std::string text) {
    late_dispatches_.push_back([this, function, text = std::move(text)] {
      store::hear(store_, [=, this](AsOf as_of) { apply(function, text, as_of); });
    });
  }
  void hear() {
    if (late_dispatches_.empty()) return;
    tell("hear");
    const auto next = std::move(late_dispatches_.front());
    late_dispatches_.pop_front();
    next();
  }
  void answer() {
    if (late_answers_.empty()) return;
    tell("answer");
    const auto which = late_answers_.begin() + ptrdiff_t(below(late_answers_.size()));
    const auto next = std::move(*which);
    late_answers_.erase(which);
    next();
  }
  void hear_and_answer_all() {
    while (!late_dispatches_.empty() || !late_answers_.empty()) late_dispatches_.empty() ? answer() : hear();
  }

  Store store_;
  std::deque<std::function<void()>> late_dispatches_;  // these keep their order
  std::vector<std::function<void()>> late_answers_;

 private:
  std::mt19937 numbers_;
  std::string told_;
};

template <class Kind> void play_stories() {
  constexpr unsigned STORIES = 5000;
  for (unsigned seed = 0; seed < STORIES; ++seed) {
    Kind story(seed);
    for (unsigned step = 0; step < 5 + seed % 40; ++step) story.go_on();
    const std::string fault = story.fault();
    if (fault.empty()) continue;
    FAIL_CHECK("seed ", seed, ": the client ", fault, " after: ", story.told());
    return;
  }
}

}
