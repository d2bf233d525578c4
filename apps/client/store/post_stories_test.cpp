#include <deque>
#include <functional>
#include <map>
#include <random>

#include <doctest/doctest.h>
#include <fmt/format.h>

#include "base/json/reader.h"
#include "store/apply_ready.h"
#include "store/channels.h"
#include "store/messages.h"

namespace store {
namespace {

// The posts of a forum at the server, and a client whose gateway and whose answers are late, each by itself.
class Story {
 public:
  explicit Story(unsigned seed) : numbers_(seed) { sign_in(); }

  void go_on() {
    const size_t lot = below(13);
    if (lot < 3 && hears_late_.size()) return hear();
    if (lot < 5) return ask(below(2) == 0);
    if (lot < 7) return answer();
    if (lot == 7) return below(4) ? void() : sign_in();
    if (lot == 8 || posts_.empty()) return write({++newest_});
    const auto& [id, post] = *std::next(posts_.begin(), ptrdiff_t(below(posts_.size())));
    if (lot == 9) return remove(id);
    if (lot == 10) return archive(id, !post.is_archived);
    edit(id, lot == 11 ? std::optional(++texts_) : std::nullopt);
  }

  // Once everything has been told and answered: empty, or what is wrong.
  std::string fault() {
    while (!hears_late_.empty()) hear();
    while (!answers_.empty()) answer();
    for (const auto& [id, post] : posts_) {
      const Channel* known = channel(store_, id);
      if (!known && post.is_archived) continue;
      if (!known) return fmt::format("doesn't know {}", id.value);
      if (known->thread_metadata->archived != post.is_archived)
        return fmt::format("takes {} for archived or not", id.value);
      if (!knows_first_message(store_, id)) ask_singly(id);
      const Message* first = message(store_, id, id);
      if ((first ? first->content : "") != text(post)) return fmt::format("shows an old text of {}", id.value);
    }
    for (uint64_t id = FIRST; id <= newest_; ++id)
      if (!posts_.contains({id}) && channel(store_, {id})) return fmt::format("keeps {}", id);
    return "";
  }

  const std::string& told() const { return told_; }

 private:
  static constexpr uint64_t FIRST = 100;
  struct Post {
    bool is_archived = false;
    std::optional<int> text;
  };

  size_t below(size_t end) { return numbers_() % end; }
  void tell(std::string_view what) { (told_ += told_.empty() ? "" : ", ") += what; }
  static std::string text(const Post& post) { return post.text ? std::to_string(*post.text) : ""; }
  static std::string record(Snowflake id, const Post& post) {
    return fmt::format(R"({{"id": "{}", "guild_id": "10", "parent_id": "20", "type": 11, "name": "post",
                            "thread_metadata": {{"archived": {}}}}})",
                       id.value, post.is_archived);
  }
  static Message first_message(Snowflake id, const Post& post) {
    return {.id = id, .channel_id = id, .author = {.id = {2}, .username = "ana"}, .content = text(post)};
  }

  void hear() {
    tell("hear");
    hears_late_.front()();
    hears_late_.pop_front();
  }
  void hear_of_thread(Snowflake id) {
    hears_late_.push_back([this, text = record(id, posts_.at(id))] {
      json::Reader reader(text);
      apply_channel_update(store_, reader, AsOf::now());
    });
  }

  void write(Snowflake id) {
    tell(fmt::format("write {}", id.value));
    posts_[id] = {.text = ++texts_};
    hear_of_thread(id);
    hears_late_.push_back(
        [this, first = first_message(id, posts_.at(id))] { apply_first_message(store_, first, AsOf::now()); });
  }
  void remove(Snowflake id) {
    tell(fmt::format("remove {}", id.value));
    posts_.erase(id);
    hears_late_.push_back([this, id] { remove_channel(store_, id, AsOf::now()); });
  }
  void archive(Snowflake id, bool is_archived) {
    tell(fmt::format("{} {}", is_archived ? "archive" : "wake", id.value));
    posts_.at(id).is_archived = is_archived;
    hear_of_thread(id);
  }
  void edit(Snowflake id, std::optional<int> text) {
    Post& post = posts_.at(id);
    if (!post.text) return;
    tell(fmt::format("{} the text of {}", text ? "edit" : "delete", id.value));
    post.text = text;
    if (!text) return hears_late_.push_back([this, id] { remove_message(store_, id, id, AsOf::now()); });
    hears_late_.push_back([this, id, fresh = first_message(id, post)] {
      edit_message(store_, id, id, AsOf::now()) ? replace_message(store_, fresh, AsOf::now())
                                                : apply_first_message(store_, fresh, AsOf::now());
    });
  }

  void sign_in() {
    tell("sign in");
    hears_late_.clear();
    std::string threads;
    for (const auto& [id, post] : posts_)
      if (!post.is_archived) threads += (threads.empty() ? "" : ", ") + record(id, post);
    const std::string ready = fmt::format(R"({{"user": {{"id": "1", "username": "me"}}, "guilds": [{{"id": "10",
        "channels": [{{"id": "20", "type": 15, "name": "forum"}}], "threads": [{}]}}]}})",
                                          threads);
    json::Reader reader(ready);
    apply_ready(store_, reader);
    ask(true);
    ask(false);
  }

  // Active or archived posts. Worked out anywhere between question and answer.
  void ask(bool archived) {
    tell(archived ? "ask for the archived" : "ask for the active");
    const auto page = [this, archived] {
      std::map<Snowflake, Post> page;
      for (const auto& [id, post] : posts_)
        if (post.is_archived == archived) page.emplace(id, post);
      return page;
    };
    answers_.push_back([this, page, asked = AsOf::asked(store_), then = page(), is_early = below(2) == 0] {
      for (const auto& [id, post] : is_early ? then : page()) {
        const std::string text = record(id, post);
        json::Reader reader(text);
        if (apply_channel_update(store_, reader, asked)) answer_with(id, post, asked);
      }
    });
  }
  void answer_with(Snowflake id, const Post& post, AsOf asked) {
    answer_first_message(store_, id, post.text ? std::optional(first_message(id, post)) : std::nullopt, asked);
  }
  void ask_singly(Snowflake id) { answer_with(id, posts_.at(id), AsOf::asked(store_)); }

  void answer() {
    if (answers_.empty()) return;
    tell("answer");
    const size_t which = below(answers_.size());
    const auto apply = std::move(answers_[which]);
    answers_.erase(answers_.begin() + ptrdiff_t(which));
    apply();
  }

  std::mt19937 numbers_;
  Store store_;
  std::map<Snowflake, Post> posts_;
  uint64_t newest_ = FIRST;
  int texts_ = 0;
  std::deque<std::function<void()>> hears_late_;  // dispatches, which keep their order
  std::vector<std::function<void()>> answers_;
  std::string told_;
};

}

TEST_CASE("a forum's posts are as the server has them, in whatever order dispatches and answers come") {
  constexpr unsigned STORIES = 5000;
  for (unsigned seed = 0; seed < STORIES; ++seed) {
    Story story(seed);
    for (unsigned step = 0; step < 5 + seed % 40; ++step) story.go_on();
    const std::string fault = story.fault();
    if (fault.empty()) continue;
    FAIL_CHECK("seed ", seed, ": the client ", fault, " after: ", story.told());
    return;
  }
}

}
