#include <doctest/doctest.h>
#include <fmt/format.h>

#include "app/account/own_status.h"
#include "app/changes.h"
#include "app/messages/drafts.h"
#include "app/messages/history.h"
#include "app/messages/message_actions.h"
#include "app/messages/send_message.h"
#include "app/people/friend_changes.h"
#include "app/requests.h"
#include "app/settings/notification_settings.h"
#include "discord/routes/bans.h"
#include "discord/testing/edits.h"
#include "store/messages.h"
#include "store/notification_settings.h"
#include "store/relationships.h"
#include "testing/convergence/lost_line.h"
#include "ui/guild_pages/guild_pages.h"
#include "ui/moderation/dialogs.h"

// A request whose answer is lost may have been carried out: that is neither a success nor a refusal.
namespace {

using namespace std::chrono_literals;
using discord::testing::Fate, discord::testing::GENERAL, discord::testing::KITCHEN, discord::testing::Seen;

struct Losses : testing::LostLine {
  void mute(bool muted) {
    app::change_server_notifications(ana.app, KITCHEN, {.mute = discord::routes::Mute{.muted = muted, .seconds = -1}});
  }
  bool shows_muted() { return store::guild_notifications(ana.app.store(), KITCHEN).muted; }
  bool is_muted() {
    const auto& kept = server.person("ana").documents;
    const auto settings = kept.find("notifications " + to_string(KITCHEN));
    return settings != kept.end() && settings->second["muted"].boolean();
  }
  // Gives every request to a path that begins like this the same fate.
  void lose(std::string path, Fate fate) {
    server.weather = [=](const Seen& request) { return request.path.starts_with(path) ? fate : Fate::Fine; };
  }
};

constexpr const char* SETTINGS = "/users/@me/guilds/settings";

}

TEST_CASE_FIXTURE(Losses, "a setting is taken back only when the service refuses it") {
  SUBCASE("its answer is lost") {
    lose(SETTINGS, Fate::LostAnswer);
    mute(true);
    pass(3s);
    server.weather = {};
  }
  SUBCASE("the service has a fault, and the setting is changed again meanwhile") {
    server.fault(SETTINGS, {.status = 502, .times = 3});
    mute(false);
    mute(true);
  }
  SUBCASE("there is no network for some minutes") {
    server.weather = [](const Seen&) { return Fate::LostRequest; };
    be_cut_off(40);
    mute(true);
    pass(150s, 5s);
    CHECK(shows_muted());
    CHECK_FALSE(is_muted());
    server.weather = {};
    pass(600s, 5s);
  }
  pass(10s);
  CHECK(shows_muted());
  CHECK(is_muted());
  CHECK(errors() == 0);

  server.fault(SETTINGS, {.status = 403});
  mute(false);
  pass(1s);
  CHECK(shows_muted());
  CHECK(errors() == 1);
}

TEST_CASE_FIXTURE(Losses, "a channel's setting that was on its way at a kick doesn't show to whoever comes back") {
  const discord::model::Snowflake me = server.person("ana").id;
  lose(SETTINGS, Fate::LateAnswer);
  app::change_server_notifications(ana.app, KITCHEN, {.channels = {{GENERAL, {.level = 2}}}});
  server.settle();
  discord::testing::remove_member(server.world, server.guild(KITCHEN), me);
  server.settle();
  app::replace_beneath_changes(ana.app, [] {});
  server.release();
  server.settle();
  discord::testing::add_member(server.world, server.guild(KITCHEN), me);
  server.settle();
  CHECK(store::notification_level(ana.app.store(), GENERAL) == 0);
}

TEST_CASE_FIXTURE(Losses, "a fault that stays is told, and the setting taken back") {
  server.fault(SETTINGS, {.status = 500, .times = 1000});
  mute(true);
  for (int seconds = 0; shows_muted() && seconds < 120; ++seconds) pass(1s);
  CHECK_FALSE(shows_muted());
  CHECK(errors() == 1);
}

TEST_CASE_FIXTURE(Losses, "a setting that was carried out stays, though no answer ever arrives") {
  lose(SETTINGS, Fate::LostAnswer);
  mute(true);
  pass(120s);
  CHECK(is_muted());
  CHECK(shows_muted());
}

TEST_CASE_FIXTURE(Losses, "what may be repeated isn't called failed when an answer is lost") {
  const discord::model::Snowflake message = store::history(ana.app.store(), GENERAL)->messages.back().id,
                                  mine = store::history(ana.app.store(), GENERAL)->messages.front().id;
  lose("/", Fate::LostAnswer);
  app::add_reaction(ana.app, GENERAL, message, {.name = "🐙"});
  app::set_status(ana.app, "dnd");
  app::block_user(ana.app, server.person("dan").id);
  app::start_edit(ana.app, GENERAL, mine);
  app::draft(ana.app, GENERAL).edits.at(mine).text = "Sit down.";
  app::save_edit(ana.app, GENERAL, mine);
  pass(2s);
  server.weather = {};
  pass(10s);
  CHECK(errors() == 0);
  CHECK(store::relationship_type(ana.app.store(), server.person("dan").id) == store::RelationshipType::Blocked);
  CHECK(store::message(ana.app.store(), GENERAL, mine)->content == "Sit down.");
  app::delete_message(ana.app, GENERAL, message);
  lose("/channels/", Fate::LostAnswer);
  pass(2s);
  server.weather = {};
  pass(10s);
  CHECK(errors() == 0);
  CHECK_FALSE(store::message(ana.app.store(), GENERAL, message));
}

TEST_CASE_FIXTURE(Losses, "a post's first message that another device has unpinned stays so when it is read anew") {
  const auto is_post = [](const auto& entry) {
    return entry.second.record["name"].text() == "My sourdough stays flat";
  };
  const discord::model::Snowflake post = std::ranges::find_if(server.world.channels, is_post)->first;
  const std::string pins = fmt::format("/channels/{}/pins/", post.value);
  app::go_to_channel(ana.app, post);
  server.settle();
  lose(pins, Fate::LateAnswer);
  app::pin_message(ana.app, post, post, true);
  server.settle();
  server.ask("ana", "DELETE", pins + to_string(post));
  server.settle();
  server.gateway.hold(true);  // the gateway can't say yet that this was all
  server.release();
  server.settle();
  store::read_anew(ana.app.store(), post);
  server.settle();
  server.release();
  server.settle();
  server.gateway.hold(false);
  pass(30s);
  CHECK_FALSE(store::message(ana.app.store(), post, post)->pinned);
}

TEST_CASE_FIXTURE(Losses, "deleting what somebody else has deleted meanwhile succeeds") {
  app::request(ana.app, discord::routes::remove_ban(KITCHEN, server.person("ben").id), "Oh: {e}", "Ban revoked.");
  CHECK(ana.shows("Ban revoked."));
}

TEST_CASE_FIXTURE(Losses, "a friend request that arrived isn't called failed") {
  const auto dan = server.person("dan").id;
  store::RelationshipType wanted = store::RelationshipType::Outgoing;
  lose("/users/@me/relationships", Fate::LostAnswer);
  SUBCASE("by name") {
    app::request_friend(ana.app, "dan");
  }
  SUBCASE("from a profile") {
    app::change_friendship(ana.app, dan, true, "User Profile");
  }
  SUBCASE("and neither is one that didn't arrive called sent") {
    lose("/users/@me/relationships", Fate::LostRequest);
    wanted = store::RelationshipType::None;
    app::request_friend(ana.app, "dan");
    app::change_friendship(ana.app, dan, true, "User Profile");
  }
  for (int seconds = 0; seconds < 30 && errors() == 0; ++seconds) pass(1s);
  CHECK(store::relationship_type(ana.app.store(), dan) == wanted);
  CHECK((errors() == 0) == (wanted != store::RelationshipType::None));
}

TEST_CASE_FIXTURE(Losses, "a message that arrived isn't called failed, however its answer was lost") {
  const auto& sent = app::draft(ana.app, GENERAL).outbox.sent;
  SUBCASE("just before the machine went to sleep") {
    be_cut_off(2);
    lose("/channels/111/messages", Fate::LostAnswer);
    app::send_message(ana.app, GENERAL, "good night");
    server.settle();
    REQUIRE(sent.size() == 1);
    server.weather = {};
    clock.pass(8h);
    pass(10s);
    CHECK(errors() == 0);
  }
  SUBCASE("and a page names it later") {
    be_cut_off(40);
    lose("/channels/111/messages", Fate::LostAnswer);
    app::send_message(ana.app, GENERAL, "good night");
    pass(120s);
    REQUIRE(sent.size() == 1);
    CHECK(sent[0].state == app::SentMessage::IsOnItsWay);
    server.weather = {};
    server.gateway.forget();
    pass(120s);
  }
  CHECK(sent.empty());
  const auto& all = store::history(ana.app.store(), GENERAL)->messages;
  CHECK(std::ranges::count(all, "good night", &store::Message::content) == 1);
  CHECK_FALSE(all.back().failed);
}

TEST_CASE_FIXTURE(Losses, "a message whose channel went while its answer was lost is refused at once") {
  lose("/channels/111/messages", Fate::LostRequest);
  app::send_message(ana.app, GENERAL, "anybody?");
  server.settle();
  discord::testing::remove_channel(server.world, server.channel(GENERAL));
  server.weather = {};
  pass(3s);
  REQUIRE(app::draft(ana.app, GENERAL).outbox.sent.size() == 1);
  CHECK(app::draft(ana.app, GENERAL).outbox.sent[0].state == app::SentMessage::Failed);
}

TEST_CASE_FIXTURE(Losses, "a friend request follows what was asked about the same person before") {
  const auto dan = server.person("dan").id;
  app::block_user(ana.app, dan);
  pass(2s);
  server.weather = [](const Seen& request) { return request.method == "DELETE" ? Fate::LostRequest : Fate::Fine; };
  app::unblock_user(ana.app, dan);
  app::change_friendship(ana.app, dan, true, "User Profile");
  server.settle();
  server.weather = {};
  pass(10s);
  CHECK(relationship(server.person("ana"), dan) == store::RelationshipType::Outgoing);
}

TEST_CASE_FIXTURE(Losses, "a Boost that was given isn't called failed, since its user would give another one") {
  ana.screen.resize({1800, 1100});
  ui::guild_pages::open_guild_page(ana.app, KITCHEN, ui::guild_pages::GuildPageKind::Boosts);
  server.settle();
  ana.click("Boost This Server");
  server.weather = [is_lost = false](const Seen& request) mutable {
    return request.method == "PUT" && !std::exchange(is_lost, true) ? Fate::LostAnswer : Fate::Fine;
  };
  ana.click("Boost");
  SUBCASE("at once") {}
  SUBCASE("after a reload") {
    app::reload_account(ana.app);
  }
  pass(3s);
  CHECK(ana.shows("Boosted! Thanks for supporting this server."));
  CHECK(errors() == 0);
}

TEST_CASE_FIXTURE(Losses, "a kick whose answer was lost doesn't hit a member who has come back since") {
  const store::Snowflake ben = server.person("ben").id;
  auto& members = server.guild(KITCHEN).members;
  const json::Value member = members.at(ben);
  ui::moderation::ask_to_kick(ana.app, {KITCHEN, {.id = ben, .username = "ben"}});
  server.settle();
  lose("/", Fate::LostAnswer);
  be_cut_off(30);
  ana.click("Kick");
  pass(20s);
  REQUIRE_FALSE(members.contains(ben));
  members[ben] = member;
  server.weather = {};
  pass(5min);
  CHECK(members.contains(ben));
}
