#include <map>
#include <random>
#include <set>

#include <doctest/doctest.h>
#include <fmt/format.h>

#include "base/json/reader.h"
#include "store/apply_ready.h"
#include "store/messages.h"

namespace store {
namespace {

constexpr Snowflake DM{30};

// A conversation at the server, and a client that now and then loses its session. Each step is a random one.
class Story {
 public:
  explicit Story(unsigned seed) : numbers_(seed) {
    sign_in();
    write(below(120));
  }

  void go_on() {
    const HistoryState* list = history(store_, DM);
    const size_t lot = below(12);
    if (lot < 3) return write(below(3) ? 1 : below(90));
    if (lot == 3) {
      const bool is_newest = below(2) == 0;
      for (size_t count = below(4) ? 1 : below(90); count > 0; --count) remove(is_newest);
      return;
    }
    if (lot == 4) return is_connected_ ? lose_session() : sign_in();
    if (lot == 5 && list) return scroll(below(2) == 0);
    if (!is_connected_) return;
    if (asked_) return lot < 9 ? answer() : answer_late();
    if (!list || !list->is_live()) return ask(ask_for_newest(store_, DM), "newest");
    if (list->lacks_place()) return ask(ask_for_place(store_, DM), "place");
    if (lot == 6 && list->has_more) ask(ask_for_older(store_, DM), "older");
    if (lot == 7) {
      set_reading_place(store_, DM, {1000 + below(newest_ - 999)});
      ask(ask_for_place(store_, DM), "middle");
    }
    if (lot == 8 && list->place_end.value) ask(ask_to_fill_gap(store_, DM), "gap");
  }

  // Empty, or what is wrong with a list that says it is complete.
  std::string fault() const {
    const HistoryState* list = history(store_, DM);
    if (!is_connected_ || !list || list->live != HistoryState::Live::All) return "";
    std::set<uint64_t> shown;
    for (const Message& message : list->messages) shown.insert(message.id.value);
    for (const uint64_t id : shown)
      if (!said_.contains(id)) return fmt::format("shows {}, which was deleted", id);
    for (const uint64_t id : said_)
      if (!shown.contains(id) && list->covers({id})) return fmt::format("lacks {}", id);
    const auto is_missing = [&](uint64_t id) { return id > *shown.begin() && !shown.contains(id); };
    if (!shown.empty() && !list->has_gap() && std::ranges::any_of(said_, is_missing)) return "hides a gap";
    if (!said_.empty() && !list->covers({*said_.rbegin()})) return "lacks the newest";
    return "";
  }

  const std::string& told() const { return told_; }

 private:
  size_t below(size_t end) { return numbers_() % end; }
  void tell(std::string_view what) { (told_ += told_.empty() ? "" : ", ") += what; }

  void write(size_t count) {
    tell(fmt::format("write {}", count));
    for (; count > 0; --count) {
      said_.insert(++newest_);
      if (is_connected_) apply_message_create(store_, message(newest_));
    }
  }

  void remove(bool is_newest) {
    if (said_.empty()) return;
    const auto gone = is_newest ? std::prev(said_.end()) : std::next(said_.begin(), ptrdiff_t(below(said_.size())));
    tell(fmt::format("delete {}", *gone));
    if (is_connected_) remove_message(store_, DM, {*gone}, AsOf::now());
    said_.erase(gone);
  }

  void lose_session() {
    tell("lose the session");
    is_connected_ = false;
  }

  void sign_in() {
    tell("sign in");
    is_connected_ = true;
    json::Reader ready(R"({"user": {"id": "1", "username": "me"},
      "private_channels": [{"id": "30", "type": 1, "recipients": [{"id": "2", "username": "ana"}]}]})");
    apply_ready(store_, ready);
    if (asked_) late_ = std::exchange(asked_, {});
  }

  void scroll(bool up) {
    tell(up ? "scroll up" : "scroll down");
    const auto& messages = history(store_, DM)->messages;
    set_reading_place(store_, DM, up && !messages.empty() ? messages[below(messages.size())].id : Snowflake{});
  }

  struct Asked {
    PageQuestion question;
    std::vector<Message> page;  // as the server had it when asked
  };

  void ask(const PageQuestion& question, std::string_view what) {
    tell(fmt::format("ask for the {}", what));
    asked_ = Asked{question, page(question)};
  }

  // The server may have made the page at any time between question and answer.
  void answer() {
    tell("answer");
    const Asked asked = *std::exchange(asked_, {});
    apply_message_page(store_, DM, asked.question, below(2) ? asked.page : page(asked.question));
  }

  void answer_late() {
    if (!late_) return;
    tell("answer an old question");
    apply_message_page(store_, DM, late_->question, late_->page);
    late_.reset();
  }

  std::vector<Message> page(const PageQuestion& question) const {
    constexpr size_t SIZE = 50;
    std::vector<Message> page;
    if (question.after) {
      for (auto id = said_.upper_bound(question.after->value); id != said_.end() && page.size() < SIZE; ++id)
        page.push_back(message(*id));
      return page;
    }
    if (question.around) {
      auto id = said_.lower_bound(question.around->value);
      for (size_t before = 0; before < SIZE && id != said_.begin(); ++before) --id;
      for (; id != said_.end() && page.size() < 2 * SIZE; ++id) page.push_back(message(*id));
      return page;
    }
    auto id = question.before ? said_.lower_bound(question.before->value) : said_.end();
    while (id != said_.begin() && page.size() < SIZE) page.push_back(message(*--id));
    return page;
  }

  static Message message(uint64_t id) {
    return {.id = {id}, .channel_id = DM, .author = {.id = {2}, .username = "ana"}};
  }

  std::mt19937 numbers_;
  Store store_;
  std::set<uint64_t> said_;
  uint64_t newest_ = 1000;
  bool is_connected_ = false;
  std::optional<Asked> asked_, late_;
  std::string told_;
};

}

TEST_CASE("a list that says it is complete has what the server has, whatever came before") {
  constexpr unsigned STORIES = 5000, STEPS = 40;
  for (unsigned seed = 0; seed < STORIES; ++seed) {
    Story story(seed);
    for (unsigned step = 0; step < STEPS; ++step) {
      story.go_on();
      const std::string fault = story.fault();
      if (fault.empty()) continue;
      FAIL_CHECK("seed ", seed, ": the list ", fault, " after: ", story.told());
      return;
    }
  }
}

}
