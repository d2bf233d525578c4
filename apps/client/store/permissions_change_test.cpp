#include <doctest/doctest.h>
#include <fmt/format.h>

#include "base/json/reader.h"
#include "store/apply_ready.h"
#include "store/channels.h"
#include "store/permissions_change.h"

namespace store {
namespace {

constexpr Snowflake ME{1}, BEN{2}, GUILD{10}, MODERATORS{11}, COOKS{12}, CHANNEL{20};

constexpr uint64_t bits(std::initializer_list<Permission> permissions) {
  uint64_t all = 0;
  for (const Permission each : permissions) all |= 1ull << each;
  return all;
}
constexpr uint64_t VIEW = bits({VIEW_CHANNEL}), MANAGE = bits({MANAGE_ROLES});

// Everyone sees the channels; I am one of the moderators, who manage roles, and Ben is a cook.
Store kitchen(Snowflake owner = {9}) {
  const std::string text = fmt::format(
      R"({{"user": {{"id": "1", "username": "me"}}, "merged_members": [[{{"user_id": "1", "roles": ["11"]}}]],
      "guilds": [{{"id": "10", "owner_id": "{}", "channels": [{{"id": "20", "type": 0, "name": "talk"}}],
        "roles": [{{"id": "10", "permissions": "{}"}}, {{"id": "11", "permissions": "{}", "position": 4}},
                  {{"id": "12", "permissions": "0", "position": 2}}]}}]}})",
      owner.value, VIEW, MANAGE | bits({KICK_MEMBERS}));
  Store store;
  json::Reader reader(text);
  apply_ready(store, reader);
  return store;
}

using Overwrites = std::vector<PermissionOverwrite>;
const PermissionOverwrite HIDDEN{.id = GUILD, .deny = {VIEW}}, FOR_MODERATORS{.id = MODERATORS, .allow = {VIEW}},
    FOR_COOKS{.id = COOKS, .allow = {VIEW}}, NO_COOKS{.id = COOKS, .deny = {VIEW}},
    FOR_BEN{.id = BEN, .for_member = true, .allow = {VIEW}};

RightsChange change(const Overwrites& before, const Overwrites& after, std::optional<Snowflake> named = {}) {
  Store store = kitchen();
  for (const PermissionOverwrite& overwrite : before) set_overwrite(store, CHANNEL, overwrite, AsOf::now());
  return change_of_overwrites(store, *channel(store, CHANNEL), after, named);
}

}

TEST_CASE("other overwrites show a channel to some, hide it from others, and may lock their user out") {
  struct Case {
    const char* what;
    Overwrites before, after;
    std::vector<Snowflake> shown_to, hidden_from;
    uint64_t lost = 0;
  };
  const Case cases[] = {
      {"nothing changes", {HIDDEN, FOR_MODERATORS}, {FOR_MODERATORS, HIDDEN}, {}, {}},
      {"a private channel is opened, to the cooks as to everyone", {HIDDEN, FOR_MODERATORS}, {}, {GUILD}, {}},
      {"but for those who are kept out", {HIDDEN, FOR_COOKS}, {NO_COOKS}, {GUILD}, {COOKS}},
      {"the moderators lose their own channel",
       {HIDDEN, FOR_MODERATORS},
       {HIDDEN, FOR_BEN},
       {BEN},
       {MODERATORS},
       VIEW | MANAGE},
      {"everyone loses it", {FOR_COOKS}, {HIDDEN, FOR_COOKS}, {}, {GUILD}, VIEW | MANAGE},
      {"its permissions can't be changed any more", {}, {{.id = MODERATORS, .deny = {MANAGE}}}, {}, {}, MANAGE},
      {"what can be undone is no loss",
       {},
       {{.id = MODERATORS, .deny = {bits({SEND_MESSAGES, KICK_MEMBERS})}}},
       {},
       {}},
  };
  for (const Case& c : cases) {
    INFO(std::string(c.what));
    const RightsChange found = change(c.before, c.after);
    CHECK(found.shown_to == c.shown_to);
    CHECK(found.hidden_from == c.hidden_from);
    CHECK(found.lost.bits == c.lost);
  }
  CHECK(change({HIDDEN, FOR_MODERATORS}, {FOR_MODERATORS}, GUILD).shown_to.empty());
}

TEST_CASE("a right that is taken from one's own role is gone, a role isn't while one manages roles") {
  const Store store = kitchen();
  const auto after = [&](uint64_t now) { return change_of_role(store, GUILD, MODERATORS, {now}).lost.bits; };
  CHECK(after(MANAGE | bits({KICK_MEMBERS, BAN_MEMBERS})) == 0);
  CHECK(after(MANAGE) == bits({KICK_MEMBERS}));
  CHECK(after(0) == (MANAGE | bits({KICK_MEMBERS})));
  CHECK(change_of_role(store, GUILD, COOKS, {}).lost.bits == 0);
  CHECK(change_of_role(store, GUILD, GUILD, {}).lost.bits == VIEW);
  CHECK(change_of_role(kitchen(ME), GUILD, GUILD, {}).lost.bits == 0);

  CHECK(change_of_member_role(store, GUILD, ME, MODERATORS, false).lost.has(MANAGE_ROLES));
  CHECK(change_of_member_role(store, GUILD, ME, COOKS, false).lost.bits == 0);
  CHECK(change_of_member_role(store, GUILD, BEN, MODERATORS, false).lost.bits == 0);
}

}
