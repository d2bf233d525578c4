#include <array>

#include <fmt/format.h>

#include "store/channels.h"
#include "store/date.h"
#include "store/guilds.h"
#include "store/members.h"
#include "store/names.h"
#include "store/notification_settings.h"
#include "store/relationships.h"
#include "store/stories_test.h"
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
using Facts = std::array<int, FACTS>;  // each has a number as its value; 0: the role doesn't exist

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

// What the gateway sends when a fact has changed.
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

enum Record : uint8_t { OfGuild, OfChannel, OfMember, OfUser, OfFriend, RECORDS };

std::optional<Record> record_with(Fact fact) {
  if (fact == Flags) return {};
  return fact <= BakersName ? OfGuild
         : fact <= Topic    ? OfChannel
         : fact <= Roles    ? OfMember
         : fact == Friend   ? OfFriend
                            : OfUser;
}

// Answers to requests contain whole records.
std::pair<Apply, std::string> answer_with(const Facts& facts, Record record) {
  std::string roles;
  for (const auto& [id, fact] : {std::pair(COOKS, CooksName), std::pair(BAKERS, BakersName)})
    if (facts[fact]) roles += (roles.empty() ? "" : ", ") + role_record(id, facts[fact]);
  switch (record) {
  case OfGuild:
    return {apply_guild_update,
            fmt::format(R"({{"id": "1", "name": "{}", "roles": [{}], "emojis": [{{"id": "5", "name": "{}"}}],
                                                "stickers": [{{"id": "6", "name": "{}"}}]}})",
                        facts[Name], roles, facts[Emoji], facts[Stickers])};
  case OfChannel:
    return {apply_channel,
            fmt::format(R"({{"id": "10", "type": 0, "guild_id": "1", "position": 7, "name": "{}", "topic": "{}"}})",
                        facts[ChannelName], facts[Topic])};
  case OfMember:
    return {apply_member,
            fmt::format(R"({{"user": {{"id": "30"}}, "nick": "{}", "roles": ["{}"]}})", facts[Nick], facts[Roles])};
  case OfUser:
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

class TableStory : public Story {
 public:
  explicit TableStory(unsigned seed) : Story(seed) {
    facts_.fill(1);
    run(dispatch_of(Flags, 1), AsOf::now());
    run({apply_guild_create, R"({"id": "1", "channels": [{"id": "10", "type": 0, "position": 7}]})"}, AsOf::now());
    for (int record = 0; record < RECORDS; ++record) run(answer_with(facts_, Record(record)), AsOf::now());
  }

  void go_on() {
    switch (below(6)) {
    case 0:
    case 1:
      return others_change(Fact(below(FACTS)));
    case 2:
      return hear();
    case 3:
      return ask(Record(below(RECORDS)));
    case 4:
      return answer();
    default:
      return change(Fact(below(FACTS)), below(2) == 0);
    }
  }

  std::string fault() {
    hear_and_answer_all();
    if (!flickered_.empty()) return flickered_;
    if (has_open_changes(store_)) return "waits for ever";
    const Facts known = known_to(store_);
    for (size_t fact = 0; fact < FACTS; ++fact)
      if (known[fact] != facts_[fact])
        return fmt::format("has {} for fact {}, not {}", known[fact], fact, facts_[fact]);
    return channel(store_, CHANNEL)->position == 7 ? "" : "has moved the channel";
  }

 private:
  void run(const std::pair<Apply, std::string>& news, AsOf as_of) { apply(news.first, news.second, as_of); }
  bool is_role(Fact fact) const { return fact == CooksName || fact == BakersName; }

  void become(Fact fact, int value) {
    facts_[fact] = value;
    const auto [function, text] = dispatch_of(fact, value);
    const bool is_deleted = !value;
    late_dispatches_.push_back([=, this] {
      const auto hear = [=, this](AsOf as_of) { apply(function, text, as_of); };
      is_deleted ? hear(AsOf::now()) : store::hear(store_, hear);
      check_mine();
    });
  }
  void others_change(Fact fact) {
    if (!facts_[fact]) return;  // a role that has gone
    const int value = is_role(fact) && below(3) == 0 ? 0 : ++last_;
    if (!value && mine_ && mine_->fact == fact) mine_.reset();
    tell(fmt::format("{} becomes {}", int(fact), value));
    become(fact, value);
  }

  // The server may have made the answer at any time between question and answer.
  void ask(Record record) {
    tell(fmt::format("ask for {}", int(record)));
    const bool knows_mine = mine_ && mine_->is_answered;
    late_answers_.push_back([=, this, asked = AsOf::asked(store_), then = facts_, is_early = below(2) == 0] {
      if (knows_mine) mine_.reset();  // so it may show something newer
      run(answer_with(is_early ? then : facts_, record), asked);
      check_mine();
    });
  }

  // I change something, which shows at once or only with the answer. The server refuses it, or accepts it some time
  // before the answer arrives.
  void change(Fact fact, bool shows) {
    const int before = known_to(store_)[fact], value = last_ + 1;
    if (has_open_changes(store_) || !before) return;
    tell(fmt::format("set {} to {}{}", int(fact), ++last_, shows ? " early" : ""));
    const uint32_t change = begin_change(store_);
    const AsOf undo = AsOf::taken_back(store_);
    mine_ = {.fact = fact, .value = value, .shows = shows};
    if (shows) run(dispatch_of(fact, value), AsOf::mine());
    late_answers_.push_back([=, this] {
      const bool is_taken = facts_[fact] && below(3);
      tell(is_taken ? "take it" : "refuse it");
      if (is_taken) become(fact, value);
      late_answers_.push_back([=, this, facts = facts_] {
        if (is_taken) return change_taken(fact, facts, change);
        mine_.reset();
        if (shows) run(dispatch_of(fact, before), undo);
        end_change(store_, change);
      });
    });
  }
  void change_taken(Fact fact, const Facts& facts, uint32_t change) {
    const AsOf as_of = AsOf::taken(store_, change);
    const auto record = record_with(fact);
    if (record) run(answer_with(facts, *record), as_of);
    if (mine_) mine_->is_answered = true;
    if (mine_) mine_->shows |= record.has_value();
    check_mine();
    late_dispatches_.push_back([=, this] {  // the gateway has caught up
      mine_.reset();
      end_change(store_, change);
    });
  }
  void check_mine() {
    if (!mine_ || !mine_->shows) return;
    const int shown = known_to(store_)[mine_->fact];
    if (shown == mine_->value || !shown || !flickered_.empty()) return;  // 0: a role that has gone
    flickered_ = fmt::format("showed {} for fact {}, not my {}", shown, int(mine_->fact), mine_->value);
  }

  // What I have changed, until the gateway has caught up with it.
  struct Mine {
    Fact fact;
    int value;
    bool shows = false, is_answered = false;
  };

  Facts facts_{};
  int last_ = 1;
  std::optional<Mine> mine_;
  std::string flickered_;
};

}

TEST_CASE("each table has what the server has, in whatever order dispatches, answers and refusals come") {
  play_stories<TableStory>();
}

}
