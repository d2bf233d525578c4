#include <doctest/doctest.h>

#include "app/account/account_switch.h"
#include "app/account/own_status.h"
#include "app/account/session.h"
#include "app/messages/message_actions.h"
#include "app/messages/message_requests.h"
#include "app/messages/read_marks.h"
#include "app/people/friend_changes.h"
#include "app/people/member_roles.h"
#include "app/settings/account_document.h"
#include "app/settings/notification_settings.h"
#include "app/settings/spoiler_mode.h"
#include "app/settings/user_settings.h"
#include "base/text/encodings.h"
#include "discord/model/type_numbers.h"
#include "discord/routes/channels.h"
#include "discord/routes/messages.h"
#include "discord/routes/notification_settings.h"
#include "discord/routes/relationships.h"
#include "discord/settings_proto/fields.h"
#include "discord/settings_proto/settings.h"
#include "discord/testing/edits.h"
#include "store/channels.h"
#include "store/members.h"
#include "store/messages.h"
#include "store/notification_settings.h"
#include "store/permissions_change.h"
#include "store/read_states.h"
#include "store/relationships.h"
#include "testing/convergence/lost_line.h"
#include "text/format/local_time.h"
#include "ui/guild_menu/mark_read.h"
#include "ui/server/rights_guard.h"
#include "ui/sidebar/channel_order.h"

// A change that the user makes while the session is lost shows at once, and stays until the server has answered it,
// whatever READY says.
namespace {

using namespace std::chrono_literals;
using namespace discord::testing;
using app::App;
using discord::model::notification_level::NOTHING, discord::model::notification_level::ONLY_MENTIONS;

namespace routes = discord::routes;
namespace settings_proto = discord::settings_proto;

struct Scene : testing::LostLine {
  Snowflake message, poll, stranger;  // `stranger`: a conversation with one

  Scene() {
    Person& ben = server.person("ben");
    const auto answer = [](int id, const char* text) {
      return json::object({{"answer_id", id}, {"poll_media", json::object({{"text", text}})}});
    };
    const auto question = json::object(
        {{"question", json::object({{"text", "Tea?"}})}, {"answers", json::list({answer(1, "Yes"), answer(2, "No")})}});
    const json::Value soup = json::object(
        {{"content", "soup"}, {"embeds", json::list({json::object({{"type", "rich"}, {"title", "Soup"}})})}});
    message = id_of(post_message(server.world, server.channel(GENERAL), ben, soup));
    poll = id_of(post_message(server.world, server.channel(GENERAL), ben, json::object({{"poll", question}})));
    post_message(server.world, server.channel(RECIPES), ben, json::object({{"content", "leek"}}));
    const json::Value people = json::list({to_string(server.person("ana").id)});
    stranger = id_of(server.ask("finn", "POST", "/users/@me/channels", json::object({{"recipients", people}})).body);
    server.ask("finn", "POST", "/channels/" + to_string(stranger) + "/messages", json::object({{"content", "hello"}}));
    pass(3s);
  }
  static Snowflake id_of(const json::Value& record) { return *discord::model::id_from(record["id"]); }
  // From another device of ana's.
  void ask(const routes::Call& call) {
    const auto method = std::string(discord::http::name_of(call.method));
    server.ask("ana", method, call.path, call.body ? *call.body : json::Value());
  }
  void save(const settings_proto::Fields& settings) {
    const std::string record = text::base64(settings_proto::encode_fields(settings));
    server.ask("ana", "PATCH", "/users/@me/settings-proto/1", json::object({{"settings", record}}));
  }
  void lose_session() {
    server.gateway.forget();
    server.gateway.drop({});
  }
  void sign_in_anew() {
    const auto& connection = ana.app.state<app::Session>().connection;
    for (pass(100ms, 100ms); connection != app::Connection::Connected;) pass(100ms, 100ms);
    pass(1s, 100ms);
  }
};

void give_role(App& app, Snowflake user) {
  const auto effect = store::change_of_member_role(app.store(), KITCHEN, user, GUESTS, true);
  app::set_member_role(app, {KITCHEN, user, GUESTS, true}, *ui::server::check_rights(app, effect, {}), "Oh: {e}");
}

struct Kind {
  const char* name;
  void (*choose)(Scene&);
  int (*shown)(Scene&);
  void (*choose_elsewhere)(Scene&) = nullptr;  // another value, on another device; null: not possible
  int elsewhere = 0;                           // the value that then shows
  bool stays = false;                          // also if the change is refused
};

// clang-format off
constexpr Kind KINDS[] = {
    {"notifications",
     [](Scene& scene) { app::change_server_notifications(scene.ana.app, KITCHEN, {.level = NOTHING}); },
     [](Scene& scene) { return int(store::guild_notifications(scene.ana.app.store(), KITCHEN).level); },
     [](Scene& scene) { scene.ask(routes::change_guild_notifications({{KITCHEN, {.level = ONLY_MENTIONS}}})); }, 1},
    {"a status",
     [](Scene& scene) { app::set_status(scene.ana.app, "dnd"); },
     [](Scene& scene) { return int(app::own_status(scene.ana.app) == "dnd"); },
     [](Scene& scene) {
       scene.save(*settings_proto::parse_base64(*settings_proto::status_update({}, "idle", {})));
     }, 0, true},
    {"spoilers",
     [](Scene& scene) { app::set_spoiler_mode(scene.ana.app, app::SpoilerMode::Always); },
     [](Scene& scene) { return int(scene.ana.app.state<app::SpoilerMode>()); },
     [](Scene& scene) { scene.save(settings_proto::with_spoiler_mode({}, "IF_MODERATOR")); }, 1},
    {"a setting of the account",
     [](Scene& scene) { app::write_setting(scene.ana.app, "developer_mode", true); },
     [](Scene& scene) { return int(app::read_bool_setting(scene.ana.app, "developer_mode", false)); },
     [](Scene& scene) {
       scene.server.ask("ana", "PATCH", "/users/@me/settings", json::object({{"developer_mode", false}}));
     }},
    {"ignoring somebody",
     [](Scene& scene) { app::set_ignored(scene.ana.app, scene.server.person("ben").id, true); },
     [](Scene& scene) {
       const auto* ben = store::relationship(scene.ana.app.store(), scene.server.person("ben").id);
       return int(ben && ben->user_ignored);
     },
     [](Scene& scene) { scene.ask(routes::set_ignored(scene.server.person("ben").id, false)); }},
    {"blocking somebody",
     [](Scene& scene) { app::block_user(scene.ana.app, scene.server.person("ben").id); },
     [](Scene& scene) {
       const auto type = store::relationship_type(scene.ana.app.store(), scene.server.person("ben").id);
       return int(type == store::RelationshipType::Blocked);
     },
     [](Scene& scene) { scene.ask(routes::remove_relationship(scene.server.person("ben").id)); }},
    {"a role",
     [](Scene& scene) { give_role(scene.ana.app, scene.server.person("ben").id); },
     [](Scene& scene) {
       const auto* ben = store::member(scene.ana.app.store(), KITCHEN, scene.server.person("ben").id);
       return ben ? int(std::ranges::count(ben->roles, GUESTS)) : -1;
     },
     [](Scene& scene) {
       change_member(scene.server.world, scene.server.guild(KITCHEN), scene.server.person("ben").id,
                     json::object({{"roles", json::list()}}));
     }},
    {"the order of channels",
     [](Scene& scene) { ui::sidebar::reorder_channel(scene.ana.app, RECIPES, GENERAL, false); },
     [](Scene& scene) {
       const store::Store& store = scene.ana.app.store();
       return int(store::channel(store, RECIPES)->position < store::channel(store, GENERAL)->position);
     },
     [](Scene& scene) {
       change_channel(scene.server.world, scene.server.channel(RECIPES), json::object({{"position", 9}}));
     }},
    {"a pin",
     [](Scene& scene) { app::pin_message(scene.ana.app, GENERAL, scene.message, true); },
     [](Scene& scene) { return int(store::message(scene.ana.app.store(), GENERAL, scene.message)->pinned); },
     [](Scene& scene) { scene.ask(routes::set_pinned(GENERAL, scene.message, false)); }},
    {"deleting a message",
     [](Scene& scene) { app::delete_message(scene.ana.app, GENERAL, scene.message); },
     [](Scene& scene) {
       const store::Message* message = store::message(scene.ana.app.store(), GENERAL, scene.message);
       return int(!message || message->deleted || app::own_deletion(scene.ana.app, *message));
     }},
    {"removing embeds",
     [](Scene& scene) { app::suppress_embeds(scene.ana.app, GENERAL, scene.message, true); },
     [](Scene& scene) { return int(store::message(scene.ana.app.store(), GENERAL, scene.message)->embeds.size()); }},
    {"a vote",
     [](Scene& scene) { app::vote(scene.ana.app, GENERAL, scene.poll, {2}); },
     [](Scene& scene) {
       const auto& results = store::message(scene.ana.app.store(), GENERAL, scene.poll)->poll->results;
       return results ? int(std::ranges::count(results->answer_counts, true, &store::PollAnswerCount::me_voted)) : 0;
     },
     [](Scene& scene) { scene.ask(routes::vote(GENERAL, scene.poll, {})); }},
    {"accepting a message request",
     [](Scene& scene) { app::answer_message_request(scene.ana.app, scene.stranger, true); },
     [](Scene& scene) { return int(!store::channel(scene.ana.app.store(), scene.stranger)->is_message_request); }},
    {"declining a message request",
     [](Scene& scene) { app::answer_message_request(scene.ana.app, scene.stranger, false); },
     [](Scene& scene) { return int(!store::channel(scene.ana.app.store(), scene.stranger)); }},
    {"marking a channel as read",
     [](Scene& scene) { app::mark_channel_read(scene.ana.app, RECIPES); },
     [](Scene& scene) { return int(!store::channel_unread(scene.ana.app.store(), RECIPES)); }, nullptr, 0, true},
    {"marking a channel as unread",
     [](Scene& scene) { app::mark_unread_from(scene.ana.app, GENERAL, scene.message); },
     [](Scene& scene) { return int(store::channel_unread(scene.ana.app.store(), GENERAL)); }, nullptr, 0, true},
    {"marking a server as read",
     [](Scene& scene) { ui::guild_menu::mark_servers_read(scene.ana.app, std::array{KITCHEN}); },
     [](Scene& scene) { return int(!store::channel_unread(scene.ana.app.store(), RECIPES)); }, nullptr, 0, true},
};
// clang-format on

}

TEST_CASE("what is changed while the session is lost shows until the server has answered") {
  for (const Kind& kind : KINDS) {
    for (const bool is_taken : {true, false}) {
      INFO(std::string(kind.name), std::string(is_taken ? ", taken" : ", refused"));
      Scene scene;
      const int before = kind.shown(scene);
      std::vector<Seen> held;
      scene.server.weather = [&](const Seen& request) {
        if (request.method == "GET") return Fate::Fine;
        held.push_back(request);
        return Fate::LateRequest;
      };
      kind.choose(scene);
      const int chosen = kind.shown(scene);
      CHECK(chosen != before);
      scene.server.settle();
      REQUIRE(held.size() >= 1);
      scene.lose_session();
      if (kind.choose_elsewhere) kind.choose_elsewhere(scene);
      scene.sign_in_anew();
      CHECK(kind.shown(scene) == chosen);

      if (!is_taken)
        scene.server.fault(held[0].path, {.status = 403, .code = 50013, .method = held[0].method, .times = 9});
      scene.server.weather = {};
      scene.server.release();
      scene.server.settle();
      const int last = is_taken ? chosen : kind.choose_elsewhere ? kind.elsewhere : before;
      CHECK(kind.shown(scene) == (kind.stays ? chosen : last));
      scene.pass(30s);
      CHECK(kind.shown(scene) == (kind.stays ? chosen : last));
      scene.lose_session();
      scene.sign_in_anew();
      CHECK(kind.shown(scene) == last);
    }
  }
}

TEST_CASE("what another device has changed after it, while the session was lost, counts") {
  for (const Kind& kind : KINDS) {
    if (!kind.choose_elsewhere) continue;
    INFO(std::string(kind.name));
    Scene scene;
    scene.lose_session();
    kind.choose(scene);
    const int chosen = kind.shown(scene);
    scene.server.settle();
    kind.choose_elsewhere(scene);
    scene.sign_in_anew();
    scene.pass(30s);
    CHECK(kind.shown(scene) == kind.elsewhere);
    CHECK(kind.elsewhere != chosen);
  }
}

TEST_CASE("a status that runs out without a line leaves the one that was set elsewhere meanwhile") {
  for (const int attempts : {2, 11, 15}) {  // the gateway is back before the status ends, before the new one, after it
    INFO(attempts);
    Scene scene;
    app::set_custom_status(scene.ana.app,
                           app::CustomStatus{.text = "Lunch", .expires_at_ms = uint64_t(format::now_ms()) + 60'000});
    scene.pass(3s);
    scene.server.weather = [](const Seen&) { return Fate::LostRequest; };
    scene.be_cut_off(attempts);
    scene.pass(90s);
    scene.save(*settings_proto::parse_base64(
        *settings_proto::status_update({}, "online", app::CustomStatus{.text = "Holiday"})));
    scene.server.weather = {};
    scene.pass(90s);
    REQUIRE(scene.ana.app.store()->own_custom_status);
    CHECK(scene.ana.app.store()->own_custom_status->text == "Holiday");
  }
}

// Also tried while a save is still fetching the newest record.
TEST_CASE("what is changed on a slow line has arrived after a reload or a change of account, or its user was told") {
  for (const Kind& kind : KINDS) {
    const bool is_read_mark = kind.stays && !kind.choose_elsewhere;  // its refusal isn't shown
    for (const bool reloads : {true, false}) {
      for (const bool is_taken : {true, false}) {
        if (is_read_mark && !reloads) continue;  // after coming back, the open channel is read anyway
        INFO(std::string(kind.name), std::string(reloads ? ", a reload" : ", another account"),
             std::string(is_taken ? ", taken" : ", refused"));
        Scene scene;
        const int before = kind.shown(scene);
        scene.server.weather = [](const Seen& one) { return one.path == "/gateway" ? Fate::Fine : Fate::LateRequest; };
        kind.choose(scene);
        const int chosen = kind.shown(scene);
        scene.server.settle();
        reloads ? app::reload_account(scene.ana.app) : scene.switch_to("ben");
        scene.sign_in_anew();
        if (!is_taken)
          for (const char* method : {"PUT", "PATCH", "POST", "DELETE"})
            scene.server.fault("/", {.status = 403, .code = 50013, .method = method, .times = 99});
        scene.server.weather = {};
        scene.server.release();
        bool is_told = false;
        for (int second = 0; second < 30; ++second) {
          scene.pass(1s);
          is_told |= scene.errors() > 0;
        }
        CHECK((is_told == !is_taken || is_read_mark));
        if (!reloads) scene.switch_to("ana");
        scene.sign_in_anew();
        if (is_taken || !kind.stays) CHECK(kind.shown(scene) == (is_taken ? chosen : before));
      }
    }
  }
}

TEST_CASE("a change that is never answered is given up after a reload or a change of account, too") {
  for (const bool reloads : {true, false}) {
    INFO(std::string(reloads ? "a reload" : "another account"));
    testing::LostLine line;
    line.pass(3s);
    line.server.weather = [](const Seen& one) {
      return one.path.contains("settings-proto") ? Fate::LostRequest : Fate::Fine;
    };
    app::set_status(line.ana.app, "dnd");
    line.server.settle();
    reloads ? app::reload_account(line.ana.app) : line.switch_to("ben");
    size_t told = 0;
    for (int second = 0; second < 120; ++second) {
      line.pass(1s);
      told = std::max(told, line.errors());
    }
    CHECK(told == 1);
  }
}
