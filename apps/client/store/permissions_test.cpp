#include <doctest/doctest.h>
#include <fmt/format.h>

#include "base/json/reader.h"
#include "discord/addresses.h"
#include "discord/api/server.h"
#include "store/apply_ready.h"
#include "store/channels.h"
#include "store/guilds.h"
#include "store/members.h"
#include "store/permissions.h"

namespace store {
namespace {

constexpr Snowflake ME{1}, GUILD{10}, CHANNEL{20}, THREAD{21};

// @everyone may view and write, role 11 also manages messages, role 12 is an administrator.
Store guild_with(std::string_view my_roles, std::string_view overwrites, uint64_t owner = 9) {
  const std::string text = fmt::format(
      R"({{"user": {{"id": "1", "username": "me"}}, "merged_members": [[{{"user_id": "1", "roles": [{}]}}]],
      "guilds": [{{"id": "10", "owner_id": "{}",
        "roles": [{{"id": "10", "permissions": "3072", "position": 0}}, {{"id": "11", "permissions": "8192", "position": 4}},
                  {{"id": "12", "permissions": "8", "position": 7}}, {{"id": "13", "permissions": "0", "position": 5}}],
        "channels": [{{"id": "20", "type": 0, "name": "talk", "permission_overwrites": [{}]}}],
        "threads": [{{"id": "21", "type": 11, "parent_id": "20", "name": "thread"}},
                    {{"id": "22", "type": 11, "parent_id": "404", "name": "orphan"}}]}}],
      "private_channels": [{{"id": "30", "type": 1, "recipients": [{{"id": "2", "username": "ana"}}]}}]}})",
      my_roles, owner, overwrites);
  Store store;
  json::Reader reader(text);
  apply_ready(store, reader);
  return store;
}

std::string overwrite(int id, int type, Permission allow, Permission deny) {
  return fmt::format(R"({{"id": "{}", "type": {}, "allow": "{}", "deny": "{}"}})", id, type, 1ull << allow,
                     1ull << deny);
}
// A permission that no case checks stands for "none".
constexpr Permission NONE = CREATE_EVENTS;

}

TEST_CASE("what I may do in a channel") {
  const std::string hide = overwrite(10, 0, NONE, VIEW_CHANNEL), show_11 = overwrite(11, 0, VIEW_CHANNEL, NONE),
                    hide_13 = overwrite(13, 0, NONE, VIEW_CHANNEL), show_me = overwrite(1, 1, VIEW_CHANNEL, NONE),
                    hide_me = overwrite(1, 1, NONE, VIEW_CHANNEL), show_other = overwrite(2, 1, VIEW_CHANNEL, NONE),
                    mute = overwrite(10, 0, NONE, SEND_MESSAGES);
  struct Case {
    const char* what;
    std::string my_roles, overwrites;
    bool view, send, manage;
    uint64_t owner = 9;
  };
  const Case cases[] = {
      {"everyone's bits", "", "", true, true, false},
      {"a role adds to them", "\"11\"", "", true, true, true},
      {"hidden from everyone, so nothing can be done there", "", hide, false, false, false},
      {"but not from a role of mine", "\"11\"", hide + "," + show_11, true, true, true},
      {"a role's grant wins over another's denial, whatever their order", "\"11\", \"13\"", show_11 + "," + hide_13,
       true, true, true},
      {"and the other way round", "\"13\", \"11\"", hide_13 + "," + show_11, true, true, true},
      {"a role I don't have says nothing", "", hide + "," + show_11, false, false, false},
      {"my own overwrite comes last", "\"11\"", hide_me + "," + show_11, false, false, false},
      {"also when it grants", "\"13\"", show_me + "," + hide + "," + hide_13, true, true, false},
      {"another member's is theirs", "", hide + "," + show_other, false, false, false},
      {"read only", "", mute, true, false, false},
      {"an administrator sees all", "\"12\"", hide + "," + hide_me + "," + mute, true, true, true},
      {"so does the owner", "", hide + "," + mute, true, true, true, 1},
  };
  for (const Case& c : cases) {
    INFO(std::string(c.what));
    const Store store = guild_with(c.my_roles, c.overwrites, c.owner);
    CHECK(can_view_channel(store, CHANNEL) == c.view);
    CHECK(can_view_channel(store, THREAD) == c.view);
    CHECK(can_send_messages(store, CHANNEL) == c.send);
    CHECK(can_manage_messages(store, CHANNEL) == c.manage);
    CHECK(is_hidden_from_everyone(store, *channel(store, CHANNEL)) == (c.overwrites.find(hide) != std::string::npos));
  }
}

TEST_CASE("what isn't known doesn't forbid, but nothing unknown is shown") {
  const Store store = guild_with("", "");
  CHECK(can_view_channel(store, {30}));
  CHECK(allows(store, {404}, SEND_MESSAGES));
  CHECK_FALSE(can_view_channel(store, {404}));
  CHECK_FALSE(can_view_channel(store, {22}));  // a thread whose channel we don't see
  CHECK_FALSE(my_guild_permissions(store, {404}));
  CHECK_FALSE(can_manage_messages(store, {30}));
  CHECK(can_pin_messages(store, {30}));
  CHECK_FALSE(can_pin_messages(store, CHANNEL));
  CHECK(guild_permissions(Store(), GUILD).bits == 0);
}

TEST_CASE("bits follow every change of roles, members and overwrites") {
  Store store = guild_with("", "");
  const auto may = [&](Permission permission) { return my_channel_permissions(store, THREAD)->has(permission); };
  CHECK(may(VIEW_CHANNEL));
  set_overwrite(store, CHANNEL, {.id = GUILD, .deny = {1ull << VIEW_CHANNEL}}, AsOf::now());
  CHECK_FALSE(may(VIEW_CHANNEL));
  set_member_role(store, GUILD, ME, {12}, true, AsOf::now());
  CHECK(may(VIEW_CHANNEL));
  json::Reader role(R"({"guild_id": "10", "role": {"id": "12", "permissions": "0"}})");
  apply_role_update(store, role, AsOf::now());
  CHECK_FALSE(may(VIEW_CHANNEL));
  remove_overwrite(store, CHANNEL, GUILD, AsOf::now());
  CHECK(may(VIEW_CHANNEL));
  json::Reader deletion(R"({"guild_id": "10", "role_id": "10"})");
  apply_role_delete(store, deletion, AsOf::now());
  CHECK_FALSE(may(VIEW_CHANNEL));
}

TEST_CASE("who is timed out only looks on until it ends, unless they are an administrator") {
  Store store = guild_with("\"11\"", "");
  const auto time_out = [&](std::string_view until) {
    const std::string text = fmt::format(R"({{"user": {{"id": "1"}}, "communication_disabled_until": {}}})", until);
    json::Reader member(text);
    apply_member_update(store, GUILD, member, AsOf::now());
  };
  time_out("\"2099-01-01T00:00:00+00:00\"");
  CHECK(can_view_channel(store, CHANNEL));
  CHECK_FALSE(can_send_messages(store, CHANNEL));
  CHECK_FALSE(can_manage_messages(store, CHANNEL));
  CHECK_FALSE(guild_permissions(store, GUILD).has(MANAGE_MESSAGES));
  CHECK(my_timeout_end(store, CHANNEL) == 4070908800);
  time_out("\"2020-01-01T00:00:00+00:00\"");
  CHECK(can_send_messages(store, CHANNEL));
  CHECK_FALSE(my_timeout_end(store, CHANNEL));
  time_out("\"2099-01-01T00:00:00+00:00\"");
  set_member_role(store, GUILD, ME, {12}, true, AsOf::now());
  CHECK(can_send_messages(store, CHANNEL));
  CHECK_FALSE(my_timeout_end(store, CHANNEL));
}

TEST_CASE("who hasn't accepted the rules yet only looks on") {
  Store store = guild_with("", "");
  const auto become = [&](std::string_view text) {
    json::Reader member(text);
    apply_member_update(store, GUILD, member, AsOf::now());
  };
  become(R"({"user": {"id": "1"}, "pending": true})");
  CHECK(can_view_channel(store, CHANNEL));
  CHECK_FALSE(can_send_messages(store, CHANNEL));
  CHECK(must_accept_rules(store, CHANNEL));
  CHECK_FALSE(my_timeout_end(store, CHANNEL));
  become(R"({"user": {"id": "1"}, "pending": false})");
  CHECK(can_send_messages(store, CHANNEL));
  CHECK_FALSE(must_accept_rules(store, CHANNEL));
}

TEST_CASE("the service itself asks whoever creates something for the right to manage it") {
  Store store = guild_with("", "");
  const auto permit = [&](Permission right) {
    json::Value role = json::object({{"id", "10"}, {"permissions", std::to_string(1ull << right)}});
    const json::Value update = json::object({{"guild_id", "10"}, {"role", std::move(role)}});
    json::Reader reader(update);
    apply_role_update(store, reader, AsOf::now());
  };
  const std::string before = discord::server::base_url();
  permit(CREATE_EVENTS);
  CHECK(can_create(store, GUILD, CREATE_EVENTS));
  discord::server::set_base_url(discord::addresses::WEB);
  CHECK_FALSE(can_create(store, GUILD, CREATE_EVENTS));
  permit(MANAGE_EVENTS);
  CHECK(can_create(store, GUILD, CREATE_EVENTS));
  discord::server::set_base_url(before);
}

TEST_CASE("an archived thread needs more for a reaction, a read-only one allows none") {
  Store store = guild_with("", "");
  const auto may_react = [&](const char* thread) {
    const auto text = fmt::format(R"({{"id": "21", "guild_id": "10", "parent_id": "20", {}}})", thread);
    json::Reader reader(text);
    apply_channel_update(store, reader, AsOf::now());
    return can_add_reactions(store, THREAD);
  };
  json::Reader everyone(R"({"guild_id": "10", "role": {"id": "10", "permissions": "1088"}})");
  apply_role_update(store, everyone, AsOf::now());
  CHECK(may_react(R"("type": 11)"));
  CHECK_FALSE(may_react(R"("type": 11, "thread_metadata": {"archived": true})"));
  CHECK_FALSE(may_react(R"("type": 19)"));
  json::Reader writing(R"({"guild_id": "10", "role": {"id": "10", "permissions": "274877908032"}})");
  apply_role_update(store, writing, AsOf::now());
  CHECK(may_react(R"("type": 11, "thread_metadata": {"archived": true})"));
  CHECK_FALSE(may_react(R"("type": 11, "thread_metadata": {"archived": true, "locked": true})"));
}

TEST_CASE("who stands above whom") {
  Store store = guild_with("\"11\"", "");
  set_member_role(store, GUILD, {2}, {13}, true, AsOf::now());
  set_member_role(store, GUILD, {3}, {10}, true, AsOf::now());
  const auto is_above = [](const Store& store, uint64_t id, int32_t position) {
    return outranks_role(store, GUILD, Role{.id = {id}, .position = position});
  };
  CHECK(is_above(store, 5, 3));
  CHECK(is_above(store, 12, 4));  // of two at the same position the older ranks higher
  CHECK_FALSE(is_above(store, 11, 4));
  CHECK_FALSE(is_above(store, 5, 4));
  CHECK_FALSE(outranks(store, GUILD, {2}));
  CHECK(outranks(store, GUILD, {3}));
  CHECK(outranks(store, GUILD, {4}));
  CHECK_FALSE(outranks(store, GUILD, ME));
  CHECK_FALSE(outranks(store, GUILD, {9}));
  const Store owned = guild_with("", "", 1);
  CHECK(outranks(owned, GUILD, {2}));
  CHECK(is_above(owned, 5, 9));
}

}
