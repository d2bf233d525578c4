#include <doctest/doctest.h>
#include <fmt/format.h>

#include "base/json/parse.h"
#include "discord/testing/edits.h"
#include "discord/testing/furniture.h"
#include "discord/testing/local_server.h"
#include "discord/testing/member_list.h"

namespace discord::testing {
namespace {

using json::object, json::Value;
using Texts = std::vector<std::string>;

struct Kitchen : LocalServer {
  Kitchen() {
    world.tell = [this](Snowflake to, std::string_view name, const Value&) {
      heard[std::string(name)].push_back(world.people.at(to).name);
    };
  }
  std::string id(std::string_view name) { return to_string(person(name).id); }

  Texts banned(const std::string& rest_of_path) {
    Texts names;
    const Value bans = ask("cleo", "GET", "/guilds/100/bans" + rest_of_path).body;
    for (const Value& ban : bans.items()) names.emplace_back(ban["user"]["username"].text());
    return names;
  }

  std::map<std::string, Texts> heard;  // by dispatch: who has heard it
};

TEST_CASE_FIXTURE(Kitchen, "test server: roles, ranks and overwrites decide who may do what") {
  struct Case {
    std::string who, method, path;
    int status, code;
  };
  const Case CASES[] = {
      {"ben", "GET", "/guilds/100/bans", 403, 50013},
      {"cleo", "GET", "/guilds/100/bans", 200, 0},
      {"finn", "GET", "/guilds/100/roles", 403, 50001},
      {"ben", "GET", "/channels/114/messages", 403, 50001},
      {"cleo", "GET", "/channels/114/messages", 200, 0},
      {"cleo", "PUT", "/guilds/100/bans/" + id("ana"), 403, 50013},
      {"cleo", "DELETE", "/guilds/100/roles/101", 403, 50013},
      {"cleo", "DELETE", "/guilds/100/roles/103", 204, 0},
      {"ben", "DELETE", "/invites/kitchen", 403, 50013},
      {"mallory", "POST", "/invites/kitchen", 403, 40007},
      {"finn", "POST", "/invites/kitchen", 200, 0},
      {"finn", "GET", "/guilds/100/roles", 200, 0},
      {"ana", "DELETE", "/guilds/100/bans/" + id("ben"), 404, 10026},
      {"ana", "POST", "/guilds/100/channels", 400, 50035},
      {"ana", "DELETE", "/users/@me/guilds/100", 400, 50055},
  };
  for (const Case& one : CASES) {
    INFO(one.who, " ", one.method, " ", one.path);
    const Reply reply = ask(one.who, one.method, one.path);
    CHECK(reply.status == one.status);
    CHECK(reply.body["code"].integer().value_or(0) == one.code);
  }
}

TEST_CASE_FIXTURE(Kitchen, "test server: a dispatch reaches only those who may see its subject") {
  post_message(world, channel(PANTRY), person("cleo"), object({{"content", "psst"}}));
  CHECK(heard["MESSAGE_CREATE"] == Texts{"ana", "cleo"});
  ask("ana", "PUT", "/guilds/100/bans/" + id("ben"));
  CHECK(heard["GUILD_BAN_ADD"] == Texts{"ana", "cleo"});
  CHECK(heard["GUILD_DELETE"] == Texts{"ben"});
}

TEST_CASE_FIXTURE(Kitchen, "test server: a ban takes back the messages that it asks for") {
  const auto write = [&](int64_t seconds_ago) {
    const Value message = post_message(world, channel(GENERAL), person("ben"), object({{"content", "boo"}}));
    channel(GENERAL).messages.back().set("timestamp", timestamp(-seconds_ago));
    return message["id"];
  };
  const Value old = write(7200), fresh = write(60);
  ask("ana", "PUT", "/guilds/100/bans/" + id("ben"), object({{"delete_message_seconds", 3600}}));
  const auto is_kept = [&](const Value& id) {
    return std::ranges::any_of(channel(GENERAL).messages, [&](const Value& each) { return each["id"] == id; });
  };
  CHECK(is_kept(old));
  CHECK_FALSE(is_kept(fresh));
  CHECK_FALSE(heard.contains("MESSAGE_DELETE_BULK"));  // people who may ban conclude it from the ban
}

TEST_CASE_FIXTURE(Kitchen, "test server: a channel takes the entries of the category that it is made in") {
  const auto make = [&](const Value& fields) {
    return ask("ana", "POST", "/guilds/100/channels", merged(object({{"name", "larder"}}), fields)).body;
  };
  const Value entries = json::list({object({{"id", KITCHEN}, {"type", 0}, {"allow", "0"}, {"deny", "1024"}})});
  const Value category = make(object({{"type", 4}, {"permission_overwrites", entries}}))["id"];
  CHECK(make(object({{"parent_id", category}}))["permission_overwrites"] == entries);
  CHECK(make(object({{"parent_id", category}, {"permission_overwrites", json::list()}}))["permission_overwrites"] ==
        json::list());
}

TEST_CASE_FIXTURE(Kitchen, "test server: channels that are synced with their category follow it") {
  const auto entries = [&](Snowflake channel) { return world.channels.at(channel).record["permission_overwrites"]; };
  const Value before = entries(PANTRY);
  ask("ana", "PUT", fmt::format("/channels/{}/permissions/{}", to_string(TEXT_CHANNELS), to_string(COOKS)),
      object({{"type", 0}, {"deny", 2048}}));
  CHECK(entries(TEXT_CHANNELS).items().size() == 1);
  CHECK(entries(GENERAL) == entries(TEXT_CHANNELS));
  CHECK(entries(PANTRY) == before);
}

TEST_CASE_FIXTURE(Kitchen, "test server: a channel goes with its events, but not while Community needs it") {
  ask("ana", "PATCH", "/guilds/100",
      object({{"features", json::list({"COMMUNITY"})}, {"rules_channel_id", GENERAL}, {"afk_channel_id", LOUNGE}}));
  CHECK(ask("ana", "DELETE", "/channels/111").body["code"].integer() == 50074u);
  CHECK(ask("ana", "DELETE", "/channels/121").status == 200);
  CHECK(guild(KITCHEN).record["afk_channel_id"].is_null());
  CHECK(ask("ana", "GET", "/guilds/100/scheduled-events").body.items().size() == 1);
  CHECK(heard["GUILD_SCHEDULED_EVENT_DELETE"].size() == 5);
}

TEST_CASE_FIXTURE(Kitchen, "test server: who joins is welcomed and stands first, unless invites are paused") {
  const Value pause = object({{"invites_disabled_until", timestamp(60)}});
  ask("ana", "PUT", "/guilds/100/incident-actions", pause);
  CHECK(ask("finn", "POST", "/invites/kitchen").status == 403);
  ask("ana", "PUT", "/guilds/100/incident-actions", object({}));
  CHECK(ask("finn", "POST", "/invites/kitchen").status == 200);
  CHECK(channel(GENERAL).messages.back()["type"].integer() == 7u);

  guild(KITCHEN).members.at(person("dan").id).set("joined_at", timestamp(60));
  const auto names = [&](const Value& search) {
    Texts found;
    const Value page = ask("ana", "POST", "/guilds/100/members-search", search).body;
    for (const Value& row : page["members"].items()) found.emplace_back(row["member"]["user"]["username"].text());
    return found;
  };
  CHECK(names(object({{"sort", 1}, {"limit", 2}})) == Texts{"dan", "finn"});
  const Value dan = object({{"guild_joined_at", (std::time(nullptr) + 60) * 1000}, {"user_id", person("dan").id}});
  CHECK(names(object({{"sort", 1}, {"limit", 1}, {"before", dan}})) == Texts{"finn"});
}

TEST_CASE_FIXTURE(Kitchen,
                  "test server: a new display name reaches one's own clients, friends and those in one's servers") {
  ask("ben", "POST", "/users/@me/relationships", object({{"username", "finn"}}));
  ask("finn", "PUT", "/users/@me/relationships/" + id("ben"));
  ask("ben", "PATCH", "/users/@me", object({{"global_name", "Benedict"}}));
  CHECK(std::ranges::count(heard["PRESENCE_UPDATE"], "finn") == 1);
  CHECK(heard["USER_UPDATE"] == Texts{"ben"});
  CHECK(std::ranges::count(heard["GUILD_MEMBER_UPDATE"], "ana") > 0);
}

TEST_CASE_FIXTURE(Kitchen, "test server: not everybody may call all, or a role that isn't for everybody") {
  const auto post = [&](const char* who) {
    return post_message(world, channel(GENERAL), person(who), object({{"content", "@everyone <@&101> <@&102>"}}));
  };
  const Value by_ana = post("ana"), by_ben = post("ben");
  CHECK(by_ana["mention_everyone"].boolean());
  CHECK(by_ana["mention_roles"].items().size() == 2);
  CHECK_FALSE(by_ben["mention_everyone"].boolean());
  CHECK(by_ben["mention_roles"].items().size() == 1);
  CHECK(person("eve").mentions.at(GENERAL) == 1);
  CHECK(person("dan").mentions.at(GENERAL) == 2);
}

TEST_CASE_FIXTURE(Kitchen, "test server: a deleted mention counts no longer, unless it was read") {
  const auto post = [&] {
    const Value mention = object({{"content", "<@" + id("dan") + ">"}});
    return std::string(post_message(world, channel(GENERAL), person("ana"), mention)["id"].text());
  };
  const std::string read = post(), deleted = post();
  ask("dan", "POST", "/channels/111/messages/" + read + "/ack", object({}));
  for (const std::string& message : {read, deleted}) {
    CHECK(person("dan").mentions.at(GENERAL) == 1);
    ask("ana", "DELETE", "/channels/111/messages/" + message);
  }
  CHECK(person("dan").mentions.at(GENERAL) == 0);
}

TEST_CASE_FIXTURE(Kitchen, "test server: AutoMod blocks what its rules name, and tells the moderators") {
  const auto post = [&](const char* who, std::string_view text) {
    return ask(who, "POST", "/channels/111/messages", object({{"content", text}})).status;
  };
  CHECK(post("ben", "Margarine!") == 400);
  CHECK(post("ben", "two microwaves") == 400);
  CHECK(post("ben", "margarines") == 200);
  CHECK(post("cleo", "Margarine!") == 200);  // moderators are exempt
  const Value& alert = channel(PANTRY).messages.back();
  CHECK(alert["embeds"].items().front()["description"].text() == "two microwaves");
}

TEST_CASE_FIXTURE(Kitchen, "test server: bans are paged and searched") {
  CHECK(banned("?limit=2") == Texts{"mallory", "trudy"});
  CHECK(banned("?after=" + id("trudy")) == Texts{"oscar"});
  CHECK(banned("?limit=1&before=" + id("oscar")) == Texts{"trudy"});
  CHECK(banned("/search?query=y+SALT") == Texts{"trudy"});
}

TEST_CASE_FIXTURE(Kitchen, "test server: a collection's record is made, changed and removed, all in the audit log") {
  const Value made = ask("ana", "POST", "/channels/111/webhooks",
                         object({{"name", "Bell"}, {"avatar", "data:image/png;base64,cGl4ZWxz"}}))
                         .body;
  const std::string path = "/webhooks/" + std::string(made["id"].text());
  const std::string avatar = fmt::format("/cdn/avatars/{}/{}.png?size=64", made["id"].text(), made["avatar"].text());
  CHECK(respond({"GET", avatar, "", {}}, {}).body == "pixels");
  CHECK(ask("ana", "GET", "/channels/111/webhooks").body == json::list({made}));
  CHECK(ask("ana", "PATCH", path, object({{"name", ""}})).status == 400);
  ask("ana", "PATCH", path, object({{"name", "Gong"}, {"id", "1"}}), {{"X-Audit-Log-Reason", "too%20quiet"}});
  CHECK(ask("ana", "DELETE", path).status == 204);
  CHECK(ask("ana", "GET", path).status == 404);

  const Value log = ask("ana", "GET", "/guilds/100/audit-logs?user_id=" + id("ana")).body["audit_log_entries"];
  REQUIRE(log.items().size() == 3);
  const Value& change = log.items()[1];
  CHECK(change["action_type"].integer() == 51);
  CHECK(change["reason"].text() == "too quiet");
  CHECK(to_text(change["changes"]) == R"([{"key":"name","new_value":"Gong","old_value":"Bell"}])");
}

TEST_CASE_FIXTURE(Kitchen, "test server: a member list has hoisted roles first, and only the channel's viewers") {
  const auto groups = [&](Snowflake id) { return to_text(member_list(world, channel(id), json::list())["groups"]); };
  CHECK(groups(GENERAL) == R"([{"count":1,"id":"101"},{"count":1,"id":"online"},{"count":3,"id":"offline"}])");
  CHECK(groups(PANTRY) == R"([{"count":1,"id":"101"},{"count":1,"id":"offline"}])");
}

TEST_CASE_FIXTURE(Kitchen, "test server: a guild is made from a template, arranged and deleted") {
  const Value wishes = *json::parse(R"({"name": "Shed", "system_channel_id": "01", "channels": [
      {"id": "00", "parent_id": null, "name": "Rooms", "type": 4}, {"id": "01", "parent_id": "00", "name": "nails"}]})");
  const Value shed = ask("finn", "POST", "/guilds", wishes).body;
  const std::string path = "/guilds/" + std::string(shed["id"].text());
  const Channel& nails = channel(id_of(shed["system_channel_id"]));
  const std::string category(nails.record["parent_id"].text());

  const Value role = ask("finn", "POST", path + "/roles", object({{"permissions", 8}, {"color", 255}})).body;
  CHECK(role["permissions"].text() == "8");
  CHECK(role["colors"]["primary_color"].integer() == 255);
  const std::string overwrite = fmt::format("/channels/{}/permissions/{}", to_string(nails.id), role["id"].text());
  ask("finn", "PUT", overwrite, object({{"type", 0}, {"deny", 1024}}));
  REQUIRE(overwrites_of(world, nails).size() == 1);
  CHECK(overwrites_of(world, nails)[0].deny.has(model::VIEW_CHANNEL));
  ask("finn", "POST", path + "/emojis", object({{"name", "saw"}, {"image", "data:image/png;base64,cGl4ZWxz"}}));
  CHECK(ask("finn", "PATCH", path, object({{"name", "Barn"}})).body["emojis"].items().size() == 1);
  CHECK(ask("finn", "DELETE", "/channels/" + category).body["name"].text() == "Rooms");
  CHECK(nails.record["parent_id"].is_null());
  CHECK(ask("finn", "GET", path + "/audit-logs").body["audit_log_entries"].items().size() == 5);

  ask("finn", "DELETE", path);
  CHECK(heard["GUILD_DELETE"] == Texts{"finn"});
}

TEST_CASE_FIXTURE(Kitchen, "test server: an account's settings keep what a change doesn't name") {
  ask("ben", "PATCH", "/users/@me/settings", object({{"render_embeds", false}}));
  ask("ben", "PATCH", "/users/@me/settings", object({{"locale", "de"}}));
  CHECK(to_text(ask("ben", "GET", "/users/@me/settings").body) == R"({"locale":"de","render_embeds":false})");
  CHECK(to_text(ask("ana", "GET", "/users/@me/settings").body) == "{}");
}

TEST_CASE("test server: a multipart body gives its fields and files") {
  const MultipartForm form = read_multipart(
      "--b\r\nContent-Disposition: form-data; name=\"tags\"\r\n\r\ntea\r\n"
      "--b\r\nContent-Disposition: form-data; name=\"file\"; filename=\"a.png\"\r\nContent-Type: image/png\r\n\r\n"
      "one\r\n\r\ntwo\r\n--b--\r\n");
  CHECK(to_text(form.fields) == R"({"tags":"tea"})");
  REQUIRE(form.files.size() == 1);
  CHECK(form.files[0].name == "a.png");
  CHECK(form.files[0].bytes == "one\r\n\r\ntwo");
}

TEST_CASE_FIXTURE(Kitchen, "test server: when sloppy it leaves out, nulls and quotes") {
  set_sloppy();
  const Value member = ask("ana", "GET", "/guilds/100/members/" + id("ben")).body;
  CHECK_FALSE(member.has("nick"));
  CHECK((member.has("roles") && member["roles"].is_null()));
  CHECK(member["user"]["public_flags"].text() == "0");
}

}
}
