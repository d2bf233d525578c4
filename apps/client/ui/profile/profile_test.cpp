#include <doctest/doctest.h>

#include "app/messages/drafts.h"
#include "app/messages/send_message.h"
#include "app/navigation.h"
#include "app/people/profiles.h"
#include "backend/commands/messages.h"
#include "backend/commands/relationships.h"
#include "backend/commands/requests.h"
#include "backend/commands/servers.h"
#include "backend/events/games.h"
#include "backend/events/requests.h"
#include "backend/events/session.h"
#include "base/json/parse.h"
#include "demo/data/people.h"
#include "demo/data/profiles.h"
#include "store/presences.h"
#include "store/users.h"
#include "testing/client.h"
#include "testing/signed_in.h"
#include "toolkit/keyboard.h"
#include "ui/accounts/own_popout.h"
#include "ui/main_frame/frame_pieces.h"
#include "ui/profile/full_profile_host.h"
#include "ui/profile/header/status_answer.h"
#include "ui/profile/message_field.h"
#include "ui/profile/popout_host.h"
#include "ui/profile/profile_colours.h"
#include "ui/profile/sections/note.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/names.h"

namespace ui::profile {
namespace {

namespace commands = backend::commands;
namespace events = backend::events;

constexpr Vec2 AT{300, 60};

struct Profiles {
  testing::Client client;
  app::App& app = client.app;

  void frames(int n) {
    client.screen.frames(n, [this](Context& ctx) { main_frame::draw_frame_pieces(app, ctx); });
  }
  void click(std::string_view label) {
    client.screen.click(label, [this](Context& ctx) { main_frame::draw_frame_pieces(app, ctx); });
    frames(3);
  }
  void toggle(Snowflake user) { toggle_user_popout(app, *store::user(app.store(), user), demo::LOUNGE, AT); }
  static std::string path(Snowflake user) { return fmt::format("/users/{}/profile", user.value); }
  void receive(Snowflake user) {
    client.answer(path(user), demo::build_profile(user, demo::LOUNGE));
    frames(3);
  }
  void open(Snowflake user) {
    toggle(user);
    frames(2);
    receive(user);
  }
  void rest_on(Vec2 point) {
    client.screen.move(point);
    for (int i = 0; i < 3; ++i) {
      frames(2);
      client.screen.advance(1);
    }
  }
  void answer(std::string_view path, std::string_view body) {
    client.answer(path, *json::parse(body));
    frames(3);
  }
  bool painted(std::string_view text) { return client.screen.painted(text); }
  const std::optional<User>& shown() { return app.state<UserPopout>().user; }
};

}

TEST_CASE("profile popout: asks for the profile once and tells what it says") {
  Profiles profiles;
  profiles.toggle(demo::QUILL);
  profiles.frames(3);
  CHECK(profiles.client.asked(Profiles::path(demo::QUILL))->path.ends_with(to_string(demo::LOUNGE)));
  CHECK(profiles.painted("Quill"));
  profiles.receive(demo::QUILL);
  profiles.client.forget_sent();
  profiles.frames(3);
  CHECK_FALSE(profiles.client.asked(Profiles::path(demo::QUILL)));
  for (const char* text : {"quill", "he/him", "2 Mutual Servers", "Feather"}) CHECK(profiles.painted(text));
}

TEST_CASE("profile popout: a long look fetches the profile anew, and keeps the old one when that fails") {
  Profiles profiles;
  profiles.open(demo::PEBBLE);
  profiles.client.forget_sent();
  for (int minute = 0; minute < 6; ++minute) {
    profiles.client.screen.advance(60);
    profiles.frames(1);
  }
  profiles.client.answer(Profiles::path(demo::PEBBLE), std::unexpected(base::Error{"lost"}));
  CHECK(app::find_profile(profiles.app, demo::PEBBLE, demo::LOUNGE));
}

TEST_CASE("profile popouts keep Tab inside") {
  Profiles profiles;
  SUBCASE("somebody's") {
    profiles.open(demo::QUILL);
  }
  SUBCASE("one's own") {
    accounts::own_popout::toggle(profiles.app, Rect::from_size({80, 700}, {200, 40}));
  }
  const auto draw = [&](Context& ctx) {
    CentralPanel{}.show(ctx, [](Ui& ui) { button(ui, "Behind"); });
    main_frame::draw_frame_pieces(profiles.app, ctx);
  };
  auto& screen = profiles.client.screen;
  screen.frames(3, draw);
  for (int presses = 0; presses < 30; ++presses) {
    screen.key(Key::Tab);
    screen.frames(2, draw);
    REQUIRE(focused_layer(screen.ctx()));
    REQUIRE(focused_layer(screen.ctx())->order == Order::Foreground);
  }
}

TEST_CASE("profile popout: a second click on the same name closes it, one on another moves it") {
  Profiles profiles;
  profiles.open(demo::QUILL);
  profiles.toggle(demo::PEBBLE);
  profiles.frames(3);
  CHECK(profiles.shown()->id == demo::PEBBLE);

  // The press already closes it; the click that it becomes doesn't open it again.
  auto& screen = profiles.client.screen;
  screen.move({1200, 700});
  screen.press();
  profiles.frames(1);
  CHECK_FALSE(profiles.shown());
  screen.release();
  screen.frame([&](Context& ctx) {
    main_frame::draw_frame_pieces(profiles.app, ctx);
    profiles.app.later([&](App&) { profiles.toggle(demo::PEBBLE); });
  });
  CHECK_FALSE(profiles.shown());
  profiles.frames(1);
  profiles.toggle(demo::PEBBLE);
  CHECK(profiles.shown());
}

TEST_CASE("profile popout: Enter sends what was typed, below the status that it answers") {
  Profiles profiles;
  profiles.open(demo::PEBBLE);
  start_status_reply(profiles.app, demo::PEBBLE, "rewriting it from scratch");
  profiles.frames(1);
  profiles.client.screen.type("again?");
  profiles.frames(1);
  profiles.client.screen.key(Key::Enter);
  profiles.frames(2);
  CHECK(profiles.shown());
  CHECK(profiles.client.sent<commands::SendMessage>().message.content ==
        "> -# *Replied to Pebble's status*\n> rewriting it from scratch\nagain?");
}

TEST_CASE("profile popout: an answer to a status leaves a half-written message where it is") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  const User ben = *store::user(ana.app.store(), server.person("ben").id);
  app::message_user(ana.app, ben.id);  // the conversation has his id until it is created
  server.settle();
  const Snowflake conversation = *app::place(ana.app).channel;
  REQUIRE(conversation != ben.id);
  ana.type("We need to talk, but");
  toggle_user_popout(ana.app, ben, {}, AT);
  server.settle();
  start_status_reply(ana.app, ben.id, "On holiday!");
  ana.type("Have fun");
  ana.key(Key::Enter);
  const auto sent = server.ask("ben", "GET", fmt::format("/channels/{}/messages", conversation.value)).body;
  REQUIRE(sent.items().size() == 1);
  CHECK(sent.items()[0]["content"].text() == "> -# *Replied to ben's status*\n> On holiday!\nHave fun");
  CHECK(app::draft(ana.app, conversation).text == "We need to talk, but");
}

TEST_CASE("profile popout: what was typed waits in the conversation when a press beside it closes it") {
  Profiles profiles;
  profiles.open(demo::PEBBLE);
  profiles.client.screen.type("again?");
  profiles.frames(1);
  close_profiles(profiles.app);
  profiles.frames(1);
  app::message_user(profiles.app, demo::PEBBLE);
  CHECK(app::draft(profiles.app, *app::place(profiles.app).channel).text == "again?");
}

TEST_CASE("profile popout: a friendship ends only after a question") {
  Profiles profiles;
  profiles.open(demo::QUILL);
  profiles.click("Friend");
  profiles.click("Remove Friend");
  CHECK_FALSE(profiles.client.has_sent<commands::UpdateFriend>());
  profiles.click("Remove Friend");
  const auto change = profiles.client.sent<commands::UpdateFriend>();
  CHECK(change.user == demo::QUILL);
  CHECK_FALSE(change.add);
  CHECK(change.location == "User Profile");
}

TEST_CASE("profile popout: follows what others change while it is open") {
  testing::Server server;
  testing::SignedIn ben{server, "ben"};
  ben.click("Cleo Marsh");
  REQUIRE(ben.shows("Message @Cleo Marsh"));
  const std::string member = "/guilds/100/members/" + to_string(server.person("cleo").id);
  server.ask("ana", "PATCH", member, json::object({{"nick", "Chef"}}));
  CHECK(ben.shows("Message @Chef"));
}

TEST_CASE("profile popout: a role that is taken away is gone at once, and back when the server refuses") {
  Profiles profiles;
  profiles.open(demo::QUILL);
  profiles.click("Remove role");
  const std::string path = fmt::format("/guilds/{}/members/{}/roles/", demo::LOUNGE.value, demo::QUILL.value);
  const auto change = profiles.client.asked(path);
  REQUIRE(change);
  CHECK(change->method == commands::Method::Delete);
  CHECK_FALSE(profiles.painted("Feather"));
  profiles.click("Add Role");
  CHECK(profiles.painted("Feather"));
  CHECK_FALSE(profiles.painted("@everyone"));

  const auto role = discord::model::id_from(std::string_view(change->path).substr(path.size()));
  const auto has_role = [&] {
    return std::ranges::count(app::find_profile(profiles.app, demo::QUILL, demo::LOUNGE)->guild_member->roles, role) >
           0;
  };
  CHECK_FALSE(has_role());
  profiles.client.answer(path, std::unexpected(discord::http::ApiError({"Missing Permissions"}, 403)));
  CHECK(has_role());
}

TEST_CASE("full profile: has what the popout leaves out, and saves a note when it changed") {
  Profiles profiles;
  profiles.open(demo::QUILL);
  profiles.click("2 Mutual Servers");
  CHECK_FALSE(profiles.shown());
  CHECK(profiles.painted("Modders Corner"));
  CHECK(profiles.painted("Member Since"));
  profiles.client.forget_sent();

  const auto edit_note = [&](const char* typed) {
    profiles.app.ctx().request_focus(Id::of("profile_note", demo::QUILL));
    profiles.frames(2);
    profiles.client.screen.type(typed);
    profiles.frames(2);
    profiles.app.ctx().surrender_focus(Id::of("profile_note", demo::QUILL));
    profiles.frames(3);
  };
  edit_note("  ");
  CHECK_FALSE(profiles.client.has_sent<commands::HttpRequest>());
  edit_note("likes feathers ");
  const auto saved = profiles.client.sent<commands::HttpRequest>();
  CHECK(saved.path == "/users/@me/notes/1002");
  CHECK((*saved.body)["note"].text() == "likes feathers");

  // The gateway reports late what another device wrote earlier.
  const std::string older = to_text(json::object({{"id", demo::QUILL}, {"note", "likes ink"}}));
  profiles.client.receive(backend::events::Gateway{discord::gateway::Dispatch{"USER_NOTE_UPDATE", older}});
  CHECK(note_about(profiles.app, demo::QUILL) == "likes feathers");
}

TEST_CASE("full profile: nobody is said to have no friends in common before that is known") {
  testing::Server server;
  discord::testing::Fault fault{.kind = discord::testing::Fault::Stall, .times = 9};
  SUBCASE("on its way") {}
  SUBCASE("failed") {
    fault = {.status = 500, .times = 99};
  }
  server.fault("/users/" + to_string(server.person("ben").id) + "/profile", fault);
  testing::SignedIn ana{server, "ana"};
  open_full_profile(ana.app, *store::user(ana.app.store(), server.person("ben").id), discord::testing::KITCHEN);
  CHECK(ana.shows("Activity"));
  CHECK_FALSE(ana.shows("No Mutual Friends"));
}

TEST_CASE("full profile: applications have a card of their own") {
  Profiles profiles;
  open_full_profile(profiles.app, {.id = demo::BOT, .username = "bot", .bot = true}, demo::LOUNGE);
  profiles.frames(2);
  CHECK_FALSE(profiles.painted("Member Since"));
  profiles.receive(demo::BOT);
  CHECK(profiles.painted("Bio"));
  CHECK(profiles.painted("Member Since"));
  CHECK(profiles.painted("Add App"));
}

TEST_CASE("full profile: a recent song has a menu that plays it, and the small picture a tooltip of its own") {
  Profiles profiles;
  json::Reader presence = json::lenient(std::string_view(R"({"user": {"id": "1002"}, "status": "online", "activities": [
    {"type": 0, "name": "Chess", "application_id": "7",
     "assets": {"large_image": "1", "large_text": "The board", "small_image": "2", "small_text": "A pawn"}}]})"));
  store::apply_presence(profiles.app.store(), presence, store::AsOf::now());
  open_full_profile(profiles.app, *store::user(profiles.app.store(), demo::QUILL), demo::LOUNGE, Section::Activity);
  profiles.frames(2);
  profiles.receive(demo::QUILL);
  profiles.answer("/outbox", R"({"entries": [{"id": "5", "extra": {"type": "listened_session_extra",
    "entries": [{"media": {"title": "Blue", "external_id": "abc"}}]}}]})");

  const auto texts = profiles.client.screen.texts();
  const Vec2 title = std::ranges::find(texts, "Chess", &testing::Screen::PaintedText::text)->rect.min;
  profiles.rest_on(title + Vec2{-60, 10});
  CHECK(profiles.painted("The board"));
  profiles.rest_on(title + Vec2{-20, 70});
  CHECK((profiles.painted("A pawn") && !profiles.painted("The board")));

  const auto controls = profiles.client.screen.widgets();
  profiles.app.ctx().request_focus(
      std::ranges::find(controls.rbegin(), controls.rend(), "More", &WidgetNode::label)->id);
  profiles.frames(1);
  profiles.client.screen.key(Key::Enter);
  profiles.frames(3);
  CHECK(profiles.painted("Play on Spotify"));
  profiles.client.screen.key(Key::Escape);
  profiles.frames(2);
  CHECK((!profiles.painted("Play on Spotify") && profiles.painted("Blue")));
}

TEST_CASE("full profile: shows what somebody does, whatever times their program gives") {
  Profiles profiles;
  json::Reader presence = json::lenient(std::string_view(R"({"user": {"id": "1002"}, "status": "online", "activities": [
    {"type": 0, "name": "Chess", "timestamps": {"start": 9223372036854775809, "end": 9223372036854775807}}]})"));
  store::apply_presence(profiles.app.store(), presence, store::AsOf::now());
  open_full_profile(profiles.app, *store::user(profiles.app.store(), demo::QUILL), demo::LOUNGE, Section::Activity);
  profiles.frames(2);
  profiles.receive(demo::QUILL);
  CHECK(profiles.painted("Chess"));
}

TEST_CASE("own popout: the games that have no tile are counted and named") {
  Profiles profiles;
  app::load_profile(profiles.app, demo::ME);
  profiles.receive(demo::ME);
  events::GameInfoLoaded games;
  app::edit_profiles(profiles.app, demo::ME, [&](UserProfile& mine) {
    mine.widgets = {{{"favorite_games", {}}}};
    for (uint64_t id = 1; id <= 6; ++id) {
      mine.widgets[0].data.games.push_back({.game_id = {id}});
      games.games.push_back({.id = {id}, .name = fmt::format("Game {}", id)});
    }
  });
  accounts::own_popout::toggle(profiles.app, {{8, 740}, {360, 790}});
  profiles.client.receive(std::move(games));
  profiles.frames(3);
  const auto texts = profiles.client.screen.texts();
  const auto count = std::ranges::find(texts, "+2", &testing::Screen::PaintedText::text);
  REQUIRE(count != texts.end());
  profiles.rest_on(count->rect.center());
  CHECK(profiles.painted("Game 5\nGame 6"));
}

TEST_CASE("profile colours: both go the way that the first one needs") {
  UserProfile profile;
  CHECK_FALSE(theme_of(&profile));
  profile.user_profile = ProfileMeta{.theme_colors = std::vector<uint32_t>{0xFFFFFF, 0x000000}};
  const auto light = theme_of(&profile);
  CHECK(light->top == Colour{255, 255, 255, 255});
  CHECK(light->bottom == Colour{153, 153, 153, 255});
  CHECK(palette_on(light).text_normal == Colour{0, 0, 0, 245});
  profile.user_profile->theme_colors = {0x000000, 0xFFFFFF};
  const auto dark = theme_of(&profile);
  CHECK(dark->bottom == Colour{102, 102, 102, 255});
  CHECK(palette_on(dark).text_normal == Colour{245, 245, 245, 245});
}

TEST_CASE("profiles: what is known of somebody serves where nothing better is") {
  Profiles profiles;
  const auto receive = [&](std::optional<Snowflake> guild, const char* since) {
    app::load_profile(profiles.app, demo::QUILL, guild);
    json::Value profile = demo::build_profile(demo::QUILL, guild);
    profile.set("premium_since", since);
    profiles.client.answer(Profiles::path(demo::QUILL), std::move(profile));
  };
  const auto known = [&](std::optional<Snowflake> guild) -> std::string {
    const UserProfile* profile = app::find_profile(profiles.app, demo::QUILL, guild);
    return profile ? profile->premium_since : "none";
  };
  CHECK(known(demo::LOUNGE) == "none");
  receive(demo::CORNER, "corner");
  CHECK(known(demo::LOUNGE) == "corner");
  receive({}, "account");
  CHECK(known(demo::LOUNGE) == "account");
  receive(demo::LOUNGE, "lounge");
  CHECK(known(demo::LOUNGE) == "lounge");
}

}
