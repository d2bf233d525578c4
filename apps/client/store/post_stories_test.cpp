#include <map>

#include <fmt/format.h>

#include "store/apply_ready.h"
#include "store/channels.h"
#include "store/messages.h"
#include "store/stories_test.h"

namespace store {
namespace {

// The posts of a forum.
class PostStory : public Story {
 public:
  explicit PostStory(unsigned seed) : Story(seed) { sign_in(); }

  void go_on() {
    const size_t lot = below(13);
    if (lot < 3 && late_dispatches_.size()) return hear();
    if (lot < 5) return ask(below(2) == 0);
    if (lot < 7) return answer();
    if (lot == 7) return below(4) ? void() : sign_in();
    if (lot == 8 || posts_.empty()) return write({++newest_});
    const auto& [id, post] = *std::next(posts_.begin(), ptrdiff_t(below(posts_.size())));
    if (lot == 9) return remove(id);
    if (lot == 10) return archive(id, !post.is_archived);
    edit(id, lot == 11 ? std::optional(++texts_) : std::nullopt);
  }

  std::string fault() {
    hear_and_answer_all();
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

 private:
  static constexpr uint64_t FIRST = 100;
  struct Post {
    bool is_archived = false;
    std::optional<int> text;
  };

  static std::string text(const Post& post) { return post.text ? std::to_string(*post.text) : ""; }
  static std::string record(Snowflake id, const Post& post) {
    return fmt::format(R"({{"id": "{}", "guild_id": "10", "parent_id": "20", "type": 11, "name": "post",
                            "thread_metadata": {{"archived": {}}}}})",
                       id.value, post.is_archived);
  }
  static Message first_message(Snowflake id, const Post& post) {
    return {.id = id, .channel_id = id, .author = {.id = {2}, .username = "ana"}, .content = text(post)};
  }

  static void apply_thread(Store& store, json::Reader& reader, AsOf as_of) {
    apply_channel_update(store, reader, as_of);
  }
  void hear_of_thread(Snowflake id) { dispatch(apply_thread, record(id, posts_.at(id))); }

  void write(Snowflake id) {
    tell(fmt::format("write {}", id.value));
    posts_[id] = {.text = ++texts_};
    hear_of_thread(id);
    late_dispatches_.push_back(
        [this, first = first_message(id, posts_.at(id))] { apply_first_message(store_, first, AsOf::now()); });
  }
  void remove(Snowflake id) {
    tell(fmt::format("remove {}", id.value));
    posts_.erase(id);
    late_dispatches_.push_back([this, id] { remove_channel(store_, id, AsOf::now()); });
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
    if (!text) return late_dispatches_.push_back([this, id] { remove_message(store_, id, id, AsOf::now()); });
    late_dispatches_.push_back([this, id, fresh = first_message(id, post)] {
      edit_message(store_, id, id, AsOf::now()) ? replace_message(store_, fresh, AsOf::now())
                                                : apply_first_message(store_, fresh, AsOf::now());
    });
  }

  void sign_in() {
    tell("sign in");
    late_dispatches_.clear();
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

  // Asks for the active or the archived posts. The server may have made the answer at any time between the two.
  void ask(bool archived) {
    tell(archived ? "ask for the archived" : "ask for the active");
    const auto page = [this, archived] {
      std::map<Snowflake, Post> page;
      for (const auto& [id, post] : posts_)
        if (post.is_archived == archived) page.emplace(id, post);
      return page;
    };
    late_answers_.push_back([this, page, asked = AsOf::asked(store_), then = page(), is_early = below(2) == 0] {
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

  std::map<Snowflake, Post> posts_;
  uint64_t newest_ = FIRST;
  int texts_ = 0;
};

}

TEST_CASE("a forum's posts are as the server has them, in whatever order dispatches and answers come") {
  play_stories<PostStory>();
}

}
