#include <array>
#include <deque>
#include <functional>
#include <random>

#include <doctest/doctest.h>
#include <fmt/format.h>

#include "store/channels.h"
#include "store/guild_notifications.h"
#include "store/guilds.h"
#include "store/members.h"
#include "store/names.h"
#include "store/relationships.h"
#include "store/users.h"

namespace store {
namespace {

constexpr Snowflake GUILD{1}, CHANNEL{10}, COOKS{20}, BAKERS{21}, ANA{30};

enum Fact : uint8_t {
  Name,
  Emoji,
  Stickers,
  CooksName,
  BakersName,
  ChannelName,
  Topic,
  Nick,
  Roles,
  Friend,
  Username,
  Flags,
  FACTS
};
using Facts = std::array<int, FACTS>;  // each is told as a number; 0: the role doesn't exist

using Apply = void (*)(Store&, json::Reader&, AsOf);

void apply_member(Store& store, json::Reader& reader, AsOf as_of) {
  apply_member_update(store, GUILD, reader, as_of);
}
void apply_channel(Store& store, json::Reader& reader, AsOf as_of) {
  apply_channel_update(store, reader, as_of);
}

std::string role_record(Snowflake id, int name) {
  return fmt::format(R"({{"id": "{}", "name": "{}"}})", id.value, name);
}

// What the gateway tells when a fact has changed.
std::pair<Apply, std::string> dispatch_of(Fact fact, int value) {
  const auto text = [&](const char* form) { return fmt::format(fmt::runtime(form), value); };
  const auto of_role = [&](Snowflake role) -> std::pair<Apply, std::string> {
    if (!value) return {apply_role_delete, fmt::format(R"({{"guild_id": "1", "role_id": "{}"}})", role.value)};
    return {apply_role_update, fmt::format(R"({{"guild_id": "1", "role": {}}})", role_record(role, value))};
  };
  switch (fact) {
  case Name:
    return {apply_guild_update, text(R"({{"id": "1", "name": "{}"}})")};
  case Emoji:
    return {apply_guild_update, text(R"({{"guild_id": "1", "emojis": [{{"id": "5", "name": "{}"}}]}})")};
  case Stickers:
    return {apply_guild_update, text(R"({{"guild_id": "1", "stickers": [{{"id": "6", "name": "{}"}}]}})")};
  case CooksName:
    return of_role(COOKS);
  case BakersName:
    return of_role(BAKERS);
  case ChannelName:
    return {apply_channel, text(R"({{"id": "10", "name": "{}"}})")};
  case Topic:
    return {apply_channel, text(R"({{"id": "10", "topic": "{}"}})")};
  case Nick:
    return {apply_member, text(R"({{"user": {{"id": "30"}}, "nick": "{}"}})")};
  case Roles:
    return {apply_member, text(R"({{"user": {{"id": "30"}}, "roles": ["{}"]}})")};
  case Friend:
    return {apply_relationship, text(R"({{"id": "30", "type": 1, "nickname": "{}"}})")};
  case Flags:
    return {apply_guild_settings_update, text(R"({{"guild_id": "1", "flags": {}}})")};
  default:
    return {apply_user_update, text(R"({{"id": "30", "username": "{}"}})")};
  }
}

// What a request is answered with: whole records.
std::pair<Apply, std::string> answer_with(const Facts& facts, size_t which) {
  std::string roles;
  for (const auto& [id, fact] : {std::pair(COOKS, CooksName), std::pair(BAKERS, BakersName)})
    if (facts[fact]) roles += (roles.empty() ? "" : ", ") + role_record(id, facts[fact]);
  switch (which) {
  case 0:
    return {apply_guild_update,
            fmt::format(R"({{"id": "1", "name": "{}", "roles": [{}], "emojis": [{{"id": "5", "name": "{}"}}],
                                                "stickers": [{{"id": "6", "name": "{}"}}]}})",
                        facts[Name], roles, facts[Emoji], facts[Stickers])};
  case 1:
    return {apply_channel,
            fmt::format(R"({{"id": "10", "type": 0, "guild_id": "1", "position": 7, "name": "{}", "topic": "{}"}})",
                        facts[ChannelName], facts[Topic])};
  case 2:
    return {apply_member,
            fmt::format(R"({{"user": {{"id": "30"}}, "nick": "{}", "roles": ["{}"]}})", facts[Nick], facts[Roles])};
  case 3:
    return {apply_user_update, fmt::format(R"({{"id": "30", "username": "{}"}})", facts[Username])};
  default:
    return {apply_relationship, fmt::format(R"({{"id": "30", "type": 1, "nickname": "{}"}})", facts[Friend])};
  }
}

Facts known_to(const Store& store) {
  const auto number = [](std::string_view text) { return std::atoi(std::string(text).c_str()); };
  const Guild& known = *guild(store, GUILD);
  const Channel& place = *channel(store, CHANNEL);
  const Member& ana = *member(store, GUILD, ANA);
  return {number(known.name),
          number(known.emojis[0].name),
          number(known.stickers[0].name),
          number(role_name(store, GUILD, COOKS)),
          number(role_name(store, GUILD, BAKERS)),
          number(place.name),
          number(place.topic.value_or("")),
          number(ana.nick),
          int(ana.roles[0].value),
          number(relationship(store, ANA)->nickname),
          number(user(store, ANA)->username),
          int(guild_notifications(store, GUILD).flags)};
}

// A server, and a client whose gateway and whose answers are late, each by itself.
class Story {
 public:
  explicit Story(unsigned seed) : numbers_(seed) {
    facts_.fill(1);
    run(dispatch_of(Flags, 1), AsOf::now());
    run({apply_guild_create, R"({"id": "1", "channels": [{"id": "10", "type": 0, "position": 7}]})"}, AsOf::now());
    for (size_t which = 0; which < ANSWERS; ++which) run(answer_with(facts_, which), AsOf::now());
  }

  void go_on() {
    switch (below(6)) {
    case 0:
    case 1:
      return change(Fact(below(FACTS)));
    case 2:
      return hear();
    case 3:
      return ask(below(ANSWERS));
    case 4:
      return answer();
    default:
      return change_early();
    }
  }

  // Once everything has been told and answered: empty, or what is wrong.
  std::string fault() {
    while (!hears_late_.empty() || !answers_.empty()) hears_late_.empty() ? answer() : hear();
    if (has_flickered_) return "has shown something else before the gateway had caught up with a change";
    const Facts known = known_to(store_);
    for (size_t fact = 0; fact < FACTS; ++fact)
      if (known[fact] != facts_[fact])
        return fmt::format("has {} for fact {}, not {}", known[fact], fact, facts_[fact]);
    return channel(store_, CHANNEL)->position == 7 ? "" : "has moved the channel";
  }

  const std::string& told() const { return told_; }

 private:
  static constexpr size_t ANSWERS = 5;

  size_t below(size_t end) { return numbers_() % end; }
  void tell(std::string_view what) { (told_ += told_.empty() ? "" : ", ") += what; }
  void run(const std::pair<Apply, std::string>& news, AsOf as_of) {
    json::Reader reader = json::lenient(news.second);
    news.first(store_, reader, as_of);
    has_flickered_ |= mine_ && int(guild_notifications(store_, GUILD).flags) != *mine_;
  }

  void change(Fact fact) {
    const bool is_deleted = (fact == CooksName || fact == BakersName) && below(3) == 0;
    facts_[fact] = is_deleted ? 0 : ++last_;
    tell(fmt::format("{} becomes {}", int(fact), facts_[fact]));
    hears_late_.push_back(dispatch_of(fact, facts_[fact]));
  }
  void hear() {
    if (hears_late_.empty()) return;
    tell("hear");
    const auto [apply, text] = hears_late_.front();
    hears_late_.pop_front();
    if (apply) return run({apply, text}, AsOf::now());
    mine_.reset();
    end_change(store_);
  }

  // Worked out anywhere between question and answer.
  void ask(size_t which) {
    tell(fmt::format("ask for {}", which));
    answers_.push_back([this, which, asked = AsOf::asked(store_), then = facts_, is_early = below(2) == 0] {
      run(answer_with(is_early ? then : facts_, which), asked);
    });
  }
  void answer() {
    if (answers_.empty()) return;
    const size_t which = below(answers_.size());
    const auto apply = std::move(answers_[which]);
    answers_.erase(answers_.begin() + ptrdiff_t(which));
    tell("answer");
    apply();
  }

  // My own change shows at once, and is taken or refused later.
  void change_early() {
    if (mine_) return;
    const GuildNotifications before = guild_notifications(store_, GUILD);
    GuildNotifications after = before;
    after.flags = *(mine_ = ++last_);
    tell(fmt::format("set my flags to {}", after.flags));
    begin_change(store_);
    change_guild_notifications(store_, GUILD, after, AsOf::mine());
    answers_.push_back([this, before, after, as_of = AsOf::taken_back(store_), is_taken = below(2) == 0] {
      if (is_taken) {
        facts_[Flags] = int(after.flags);
        hears_late_.push_back(dispatch_of(Flags, facts_[Flags]));
        return hears_late_.push_back({});  // the gateway has caught up
      }
      mine_.reset();
      change_guild_notifications(store_, GUILD, before, as_of);
      end_change(store_);
    });
  }

  std::mt19937 numbers_;
  Store store_;
  Facts facts_{};
  int last_ = 1;
  std::optional<int> mine_;  // my flags, until the gateway has caught up with them
  bool has_flickered_ = false;
  std::deque<std::pair<Apply, std::string>> hears_late_;  // dispatches, which keep their order; none: it has caught up
  std::vector<std::function<void()>> answers_;
  std::string told_;
};

}

TEST_CASE("each table has what the server has, in whatever order dispatches, answers and refusals come") {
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
