#include <doctest/doctest.h>

#include "app/account/account_switch.h"
#include "app/toasts.h"
#include "app/wishes/channel_settings.h"
#include "discord/testing/audit.h"
#include "discord/testing/edits.h"
#include "store/channels.h"
#include "store/guilds.h"
#include "store/permissions.h"
#include "testing/clicks.h"
#include "ui/channel_settings/guidelines.h"

namespace {

using namespace discord::testing;
using app::wishes::OpenChannelSettings, json::object, toolkit::Key;

struct Settings {
  void open(Snowflake channel, const char* tab = "", OpenChannelSettings::Part part = {}) {
    ana.app.later(OpenChannelSettings{channel, tab, part});
    server.settle();
  }
  void retype(const char* field, std::string_view text) {
    ana.app.ctx().request_focus(toolkit::Id::of(std::string_view(field)));
    ana.key(Key::A, {.ctrl = true});
    ana.type(text);
  }
  std::string last_body() {
    server.settle();
    std::string body;
    for (const auto& seen : server.seen("/channels/"))
      if (seen.method != "GET") body = seen.body;
    return body;
  }
  const json::Value& record(Snowflake channel) { return server.channel(channel).record; }

  testing::Server server;
  testing::SignedIn ana{server, "ana"};
};

TEST_CASE_FIXTURE(Settings, "channel settings: the gear and the menus lead there, and deleting closes them") {
  ana.click("Edit Channel");
  CHECK(ana.shows("CHANNEL TOPIC"));
  ana.key(Key::Escape);

  ana.right_click("Voice Channels");
  ana.click("Edit Category");
  CHECK(ana.shows("CATEGORY NAME"));
  CHECK_FALSE(ana.shows("SLOWMODE"));

  ana.click("Delete Category");
  CHECK(ana.shows("Are you sure you want to delete Voice Channels?"));
  click_last(ana, "Delete Category");
  CHECK(ana.shows("Category deleted."));
  CHECK_FALSE(ana.screen.find("Overview"));
  CHECK_FALSE(server.world.channels.contains(VOICE_CHANNELS));
}

TEST_CASE_FIXTURE(Settings, "channel settings: only what was changed is saved, with the flags of others") {
  open(RECIPES);
  retype("channel_name", "Sweet  Things");
  ana.click("Spoiler Channel");
  change_channel(server.world, server.channel(RECIPES), object({{"flags", 1}, {"topic", "Ben's"}}));

  ana.click("Save Changes");

  CHECK(last_body() == R"({"flags":2097153,"name":"sweet--things"})");
  CHECK_FALSE(ana.shows("Save Changes"));
}

TEST_CASE_FIXTURE(Settings, "channel settings: the answer to a save doesn't undo what somebody has changed since") {
  open(RECIPES);
  retype("channel_name", "sweets");
  server.weather = [](const Seen& seen) { return seen.method == "PATCH" ? Fate::LateAnswer : Fate::Fine; };
  ana.click("Save Changes");
  change_channel(server.world, server.channel(RECIPES), object({{"name", "cakes"}}));
  server.settle();
  server.release();
  server.settle();
  CHECK(store::channel(ana.app.store(), RECIPES)->name == "cakes");
}

TEST_CASE_FIXTURE(Settings, "channel settings: a blank name and a refusal keep the edits") {
  open(LOUNGE);
  retype("channel_name", "  ");
  ana.click("Save Changes");
  CHECK(ana.shows("Channel names must be between 1 and 100 characters long."));

  retype("channel_name", "Back Room");
  server.fault("/channels/121", {.status = 403, .code = 50013});
  ana.click("Save Changes");
  CHECK(ana.shows("Couldn't save the channel"));

  ana.click("Save Changes");
  CHECK(record(LOUNGE)["name"].text() == "Back Room");
}

TEST_CASE_FIXTURE(Settings, "channel settings: a voice channel's region is chosen among those that are offered") {
  change_channel(server.world, server.channel(LOUNGE), object({{"bitrate", 384'000}, {"rtc_region", "japan"}}));
  open(LOUNGE);
  CHECK(ana.shows("96kbps"));
  scroll_and_click(ana, "Japan");
  CHECK_FALSE(ana.shows("London"));
  ana.click("Automatic");

  ana.click("Save Changes");

  CHECK(last_body() == R"({"rtc_region":null})");
  CHECK(ana.shows("Automatic"));
}

TEST_CASE_FIXTURE(Settings, "channel settings: a forum's tags are made, changed and removed") {
  const auto tags = [&] { return record(QUESTIONS)["available_tags"].items(); };
  open(QUESTIONS, "", OpenChannelSettings::Tags);
  ana.key(Key::Enter);
  CHECK(tags().size() == 2);
  retype("forum_tag_name", " Soup ");
  ana.key(Key::Enter);
  CHECK(last_body() == R"({"emoji_id":null,"emoji_name":null,"moderated":false,"name":"Soup"})");

  ana.click("Soup");
  ana.click("Tag emoji");
  ana.type("tomato");
  ana.key(Key::Enter);
  server.fault("/channels/113/tags", {.status = 403, .code = 50013});
  ana.click("Save");
  CHECK(ana.shows("Couldn't save the tag"));
  ana.click("Save");
  CHECK(tags().back()["emoji_name"].text() == "🍅");

  ana.click("Baking");
  ana.click("Remove Tag");
  CHECK_FALSE(ana.screen.find("Baking"));
  CHECK(tags().size() == 2);
}

TEST_CASE_FIXTURE(Settings, "channel settings: picked emoji go into the default reaction and the guidelines") {
  open(QUESTIONS, "", OpenChannelSettings::DefaultReaction);
  ana.type("tomato");
  ana.key(Key::Enter);
  scroll_and_click(ana, "Add Emoji");
  ana.type("carrot");
  ana.key(Key::Enter);

  ana.click("Save Changes");

  CHECK(last_body() == R"({"default_reaction_emoji":{"emoji_id":null,"emoji_name":"🍅"},"topic":"🥕"})");
}

TEST_CASE("channel settings: the guidelines take no emoji of another server") {
  testing::Server server;
  server.person("ana").user.set("premium_type", 2);  // so she may use them in messages
  testing::SignedIn ana{server, "ana"};
  const auto pick = [&](const char* name) {
    ana.key(Key::A, {.ctrl = true});
    ana.type(name);
    ana.key(Key::Enter);
  };
  const json::Value spokeshave = json::object({{"id", 77}, {"name", "spokeshave"}});
  server.gateway.tell(ana.app.store()->me->id, "GUILD_EMOJIS_UPDATE",
                      json::object({{"guild_id", WORKSHOP}, {"emojis", json::list({spokeshave})}}));
  ana.app.later(OpenChannelSettings{QUESTIONS});
  server.settle();
  ana.click("Add Emoji");

  pick("spokeshave");
  CHECK(ana.shows("Only this server's emoji can be used here."));
  CHECK_FALSE(ana.shows("Save Changes"));

  pick("teapot");
  CHECK(ana.shows("<:teapot:"));
}

TEST_CASE("channel settings: the toolbar marks the selection of the guidelines") {
  struct Case {
    std::string text;
    toolkit::CursorRange selected;
    std::string_view marker;
    std::string marked;
    toolkit::CursorRange then_selected;
  };
  const Case cases[] = {
      {"süßlich", {3, 3}, "**", "süß****lich", {5, 5}},
      {"a b c", {3, 2}, "`", "a `b` c", {3, 4}},
      {"a\nb\nc", {0, 5}, "> ", "> a\n> b\n> c", {2, 11}},
      {"a\nbc\nd", {3, 4}, "> ", "a\n> bc\nd", {5, 6}},
      {std::string(4093, 'x'), {0, 1}, "||", std::string(4093, 'x'), {0, 1}},
  };
  toolkit::testing::Harness screen;
  for (Case each : cases) {
    ui::DraftField field{screen.ctx(), toolkit::Id::of("field"), each.text};
    field.select(each.selected);
    ui::channel_settings::apply_format_marker(field, each.marker);
    CHECK(each.text == each.marked);
    CHECK(field.selection() == each.then_selected);
  }
}

TEST_CASE_FIXTURE(Settings, "channel settings: a channel is locked to a role, and the audit log tells") {
  testing::SignedIn ben{server, "ben"}, dan{server, "dan"};
  const auto& log = server.guild(KITCHEN).collections[AUDIT_LOG];
  const size_t logged = log.size();
  open(RECIPES, "PERMISSIONS");
  CHECK(ana.shows("Permissions synced with category"));

  server.weather = [](const Seen& seen) { return seen.method == "PUT" ? Fate::LateRequest : Fate::Fine; };
  ana.click("Private Channel");
  CHECK(ana.screen.find("Private Channel")->value == "off");  // until the server has accepted it
  server.weather = {};
  server.release();
  server.settle();
  CHECK(ana.screen.find("Private Channel")->value == "on");
  ana.click("Add a role or member");
  ana.type(" COOK");
  CHECK_FALSE(ana.shows("Guests"));
  ana.click("Cooks");
  ana.click("Allow View Channel");
  ana.click("Save Changes");

  CHECK_FALSE(store::can_view_channel(ben.app.store(), RECIPES));
  CHECK(store::can_view_channel(dan.app.store(), RECIPES));
  CHECK(log.size() == logged + 3);

  server.fault("/channels/110", {.kind = discord::testing::Fault::Stall});
  ana.click("Sync Now");
  CHECK(ana.shows("Syncing…"));
  server.release();
  CHECK(ana.shows("@everyone will be able to see #recipes."));
  CHECK_FALSE(record(RECIPES)["permission_overwrites"].items().empty());
  ana.click("Continue");
  CHECK(record(RECIPES)["permission_overwrites"].items().empty());
  CHECK_FALSE(ana.shows("Remove"));

  ana.click("Private Channel");
  ana.click("Sync Now");
  CHECK(ana.shows("@everyone will be able to see #recipes."));  // one "Continue" is for one change
}

TEST_CASE_FIXTURE(Settings, "channel settings: closing a channel doesn't wait until it may have its new name") {
  testing::SignedIn ben{server, "ben"};
  open(RECIPES);
  retype("channel_name", "staff");
  server.fault("/channels/112", {.kind = discord::testing::Fault::RateLimit, .method = "PATCH", .seconds = 300});
  ana.click("Save Changes");
  SUBCASE("by the switch") {
    ana.click("Permissions");
    CHECK_FALSE(ana.shows("Syncing…"));
    ana.click("Private Channel");
    CHECK_FALSE(store::can_view_channel(ben.app.store(), RECIPES));
  }
  SUBCASE("by a permission") {
    ana.click("Permissions");
    ana.click("Deny View Channel");
    ana.click("Save Changes");
    CHECK_FALSE(store::can_view_channel(ben.app.store(), RECIPES));
  }
  SUBCASE("for good") {
    ana.click("Delete Channel");
    testing::click_last(ana, "Delete Channel");
    CHECK_FALSE(server.world.channels.contains(RECIPES));
  }
}

TEST_CASE_FIXTURE(Settings, "channel settings: a channel that was private for a while follows its category again") {
  open(RECIPES, "PERMISSIONS");
  const std::vector<const char*> ways[] = {
      {"Private Channel", "Private Channel"},
      {"Deny View Channel", "Save Changes", "Inherit View Channel", "Save Changes"},
  };
  for (const auto& clicks : ways) {
    for (const char* control : clicks) ana.click(control);
    CHECK(record(RECIPES)["permission_overwrites"].items().empty());
    CHECK(ana.shows("Permissions synced with category"));
  }
}

TEST_CASE_FIXTURE(Settings, "channel settings: saving @everyone's overwrite doesn't undo the private switch") {
  open(RECIPES, "PERMISSIONS");
  ana.click("Deny Manage Channel");
  ana.click("Private Channel");

  ana.click("Save Changes");

  CHECK(last_body() == R"({"allow":"0","deny":"1040","id":"100","type":0})");
}

TEST_CASE_FIXTURE(Settings,
                  "channel settings: a permission keeps its place when the sync is broken, and for any role") {
  const auto place = [&] { return ana.screen.find("Deny Manage Channel")->rect; };
  open(RECIPES, "PERMISSIONS");
  REQUIRE(ana.shows("Permissions synced with category"));
  const toolkit::Rect synced = place();
  const json::Value entry = object({{"id", MODERATORS}, {"type", 0}, {"allow", "0"}, {"deny", "2048"}});
  change_channel(server.world, server.channel(RECIPES), object({{"permission_overwrites", json::list({entry})}}));
  REQUIRE(ana.shows("Sync Now"));
  CHECK(place() == synced);
  ana.click("Moderators");
  REQUIRE(ana.shows("Remove"));
  CHECK(place() == synced);
}

TEST_CASE_FIXTURE(Settings,
                  "channel settings: an entry and a sync take what the server has, though the gateway is late") {
  const auto set_entry = [&](Snowflake channel, const char* allow, const char* deny) {
    const json::Value entry = object({{"id", KITCHEN}, {"type", 0}, {"allow", allow}, {"deny", deny}});
    change_channel(server.world, server.channel(channel), object({{"permission_overwrites", json::list({entry})}}));
  };
  set_entry(RECIPES, "2048", "0");
  open(RECIPES, "PERMISSIONS");
  server.world.tell = [](auto&&...) {};
  set_entry(RECIPES, "0", "2048");
  ana.click("Deny Manage Channel");
  ana.click("Save Changes");
  CHECK(last_body() == R"({"allow":"0","deny":"2064","id":"100","type":0})");

  const Snowflake category = id_of(record(RECIPES)["parent_id"]);
  set_entry(category, "0", "1024");
  ana.click("Sync Now");
  CHECK(ana.shows("@everyone won't be able to see #recipes any more."));
  ana.click("Continue");
  CHECK(record(RECIPES)["permission_overwrites"] == record(category)["permission_overwrites"]);
}

TEST_CASE_FIXTURE(Settings, "channel settings: Tab keeps the focused control above the unsaved-changes bar") {
  open(RECIPES, "PERMISSIONS");
  ana.click("Deny Manage Channel");
  for (int step = 0; step < 20; ++step) {
    ana.key(Key::Tab);
    ana.screen.advance(1);
    server.settle();
    const auto* focused = ana.screen.find(*ana.app.ctx().focused());
    REQUIRE(focused->rect.max.y < ana.screen.find("Save Changes")->rect.min.y);
  }
}

TEST_CASE_FIXTURE(Settings, "channel settings: bitrate and user limit slide, by the arrow keys too") {
  change_channel(server.world, server.channel(LOUNGE), object({{"bitrate", 64'000}, {"user_limit", 0}}));
  open(LOUNGE);
  for (const toolkit::WidgetNode& widget : ana.screen.widgets()) {
    if (widget.kind != toolkit::WidgetNode::Slider) continue;
    ana.app.ctx().request_focus(widget.id);
    server.settle();
    ana.key(Key::ArrowRight);
  }

  ana.click("Save Changes");

  CHECK(last_body() == R"({"bitrate":65000,"user_limit":1})");
}

TEST_CASE_FIXTURE(Settings, "channel settings: a stage has no user limit, and at most 64 kbps") {
  const json::Value stage = object({{"name", "Podium"}, {"type", 13}, {"bitrate", 96'000}});
  const Snowflake id = add_channel(server.world, server.guild(KITCHEN), stage).id;
  server.settle();
  open(id);
  CHECK(ana.shows("64kbps"));
  CHECK_FALSE(ana.screen.find("∞"));
  CHECK_FALSE(ana.shows("Save Changes"));
}

TEST_CASE("channel settings: they are offered by the rights that one has in the channel") {
  testing::Server server;
  const auto change_rights = [&](const char* person, uint64_t allow, uint64_t deny) {
    const auto channels = {RECIPES, TEXT_CHANNELS};
    for (const Snowflake channel : channels)
      server.ask("ana", "PUT",
                 fmt::format("/channels/{}/permissions/{}", channel.value, server.person(person).id.value),
                 object({{"type", 1}, {"allow", std::to_string(allow)}, {"deny", std::to_string(deny)}}));
  };
  server.ask("ana", "PATCH", "/guilds/100/roles/101", object({{"permissions", std::to_string(1 << 10 | 1 << 4)}}));
  change_rights("ben", 1 << 4, 0);
  change_rights("cleo", 0, 1 << 4);
  testing::SignedIn ben{server, "ben"}, cleo{server, "cleo"};

  cleo.right_click("recipes");
  CHECK(cleo.shows("Copy Channel ID"));
  CHECK_FALSE(cleo.shows("Edit Channel"));
  ben.right_click("Text Channels");
  CHECK(ben.shows("Edit Category"));
  ben.key(Key::Escape);
  ben.right_click("recipes");
  click_last(ben, "Edit Channel");
  ben.click("Spoiler Channel");
  ben.click("Save Changes");
  CHECK_FALSE(ben.shows("Save Changes"));
  CHECK(server.channel(RECIPES).record["flags"].integer() == 1u << 21);
}

TEST_CASE_FIXTURE(Settings, "channel settings: the picker works by keys, and Escape closes only the picker") {
  open(RECIPES, "PERMISSIONS");
  ana.click("Add a role or member");
  ana.key(Key::Escape);
  ana.click("Add a role or member");

  ana.key(Key::ArrowDown);
  ana.key(Key::Enter);

  CHECK(server.seen("/channels/112/permissions/101").size() == 1);

  ana.click("Add a role or member");
  ana.type("coo");
  ana.key(Key::Enter);
  CHECK(server.seen("/channels/112/permissions/102").size() == 1);
}

TEST_CASE_FIXTURE(Settings, "channel settings: a member is added and removed without touching the others") {
  const json::Value before = record(PANTRY)["permission_overwrites"];
  open(PANTRY, "PERMISSIONS");
  ana.click("Add a role or member");
  ana.type("dan");
  click_last(ana, "Dan Okafor");
  CHECK(last_body() == fmt::format(R"({{"allow":"0","deny":"0","id":"{}","type":1}})", server.person("dan").id.value));

  ana.click("Deny View Channel");
  click_last(ana, "Moderators");
  ana.click("Remove");

  CHECK(record(PANTRY)["permission_overwrites"] == before);
  CHECK_FALSE(ana.shows("Save Changes"));
}

// Somebody who manages channels without being an administrator, in the permissions of a channel.
struct Moderator {
  Moderator() {
    cleo.app.later(OpenChannelSettings{RECIPES, "PERMISSIONS", {}});
    server.settle();
  }

  testing::Server server;
  const json::Value rights = object({{"permissions", std::to_string(1 << 28 | 1 << 10 | 1 << 4)}});
  const bool has_rights = server.ask("ana", "PATCH", "/guilds/100/roles/101", rights).status == 200;
  testing::SignedIn cleo{server, "cleo"};
};

TEST_CASE_FIXTURE(Moderator, "channel settings: who makes a channel private still sees it, and can switch it back") {
  cleo.click("Private Channel");
  CHECK(store::can_view_channel(cleo.app.store(), RECIPES));
  CHECK(store::is_hidden_from_everyone(cleo.app.store(), *store::channel(cleo.app.store(), RECIPES)));
  cleo.click("Private Channel");
  CHECK_FALSE(store::is_hidden_from_everyone(cleo.app.store(), *store::channel(cleo.app.store(), RECIPES)));
}

TEST_CASE_FIXTURE(Moderator, "channel settings: who may not keep their own access doesn't make a channel private") {
  server.fault("/channels/112/permissions/" + to_string(server.person("cleo").id),
               {.status = 403, .code = 50013, .method = "PUT"});
  cleo.click("Private Channel");
  CHECK(cleo.shows("Couldn't change who can see the channel"));
  CHECK(store::can_view_channel(cleo.app.store(), RECIPES));
}

TEST_CASE_FIXTURE(
    Moderator,
    "channel settings: who made a channel private, and reloads while that is on its way, did make it private") {
  server.weather = [](const Seen& seen) { return seen.method == "PUT" ? Fate::LateAnswer : Fate::Fine; };
  cleo.click("Private Channel");
  cleo.app.later(app::reload_account);
  server.settle();
  server.weather = {};
  server.release();
  server.settle();
  CHECK(store::is_hidden_from_everyone(cleo.app.store(), *store::channel(cleo.app.store(), RECIPES)));
  CHECK(store::can_view_channel(cleo.app.store(), RECIPES));
}

TEST_CASE_FIXTURE(Settings, "channel settings: a sync asks and tells its user also where the settings have closed") {
  const auto deny = [&](Snowflake channel, const char* permissions) {
    const json::Value entry = object({{"id", KITCHEN}, {"type", 0}, {"allow", "0"}, {"deny", permissions}});
    change_channel(server.world, server.channel(channel), object({{"permission_overwrites", json::list({entry})}}));
  };
  const Snowflake category = id_of(record(RECIPES)["parent_id"]);
  deny(RECIPES, "2048");
  deny(category, "1024");
  open(RECIPES, "PERMISSIONS");
  server.weather = [](const Seen&) { return Fate::LateAnswer; };
  ana.click("Sync Now");
  SUBCASE("closed") {
    ana.key(Key::Escape);
    server.weather = {};
    server.release();
    CHECK(ana.shows("@everyone won't be able to see #recipes any more."));
    ana.click("Continue");
    CHECK(record(RECIPES)["permission_overwrites"] == record(category)["permission_overwrites"]);
  }
  SUBCASE("reloaded") {
    ana.app.later(app::reload_account);
    server.settle();
    server.weather = {};
    server.release();
    CHECK(ana.shows("Couldn't sync the permissions"));
  }
}

TEST_CASE("channel settings: nobody locks themselves out of a channel unasked") {
  testing::Server server;
  const json::Value moderators = object({{"permissions", std::to_string(1 << 28 | 1 << 10 | 1 << 4)}});
  server.ask("ana", "PATCH", "/guilds/100/roles/101", moderators);
  testing::SignedIn cleo{server, "cleo"};
  const auto still_sees = [&] { return store::can_view_channel(cleo.app.store(), RECIPES); };
  cleo.app.later(OpenChannelSettings{RECIPES, "PERMISSIONS", {}});
  server.settle();

  cleo.click("Deny View Channel");
  cleo.click("Save Changes");
  CHECK(store::is_hidden_from_everyone(cleo.app.store(), *store::channel(cleo.app.store(), RECIPES)));
  CHECK(still_sees());

  click_last(cleo, "Cleo Marsh");
  cleo.click("Remove");
  CHECK(cleo.shows("You won't see #recipes yourself any more"));
  cleo.key(Key::Escape);
  CHECK(still_sees());
  cleo.click("Deny View Channel");
  cleo.click("Save Changes");
  CHECK(still_sees());
  cleo.click("Continue");
  CHECK_FALSE(still_sees());
  CHECK_FALSE(cleo.shows("Nothing to see here"));
}

}
