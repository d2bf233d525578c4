/*
 * Tests the demo at two levels. Some cases call the data builders and the message store directly;
 * others queue commands, run the whole backend on a network loop and compare the events that come
 * out, in order. One case feeds those events into a real client and looks at its store, which
 * shows that the client understands what the demo sends.
 */
#include <doctest/doctest.h>

#include "backend/commands/messages.h"
#include "backend/commands/relationships.h"
#include "backend/commands/requests.h"
#include "backend/commands/servers.h"
#include "backend/commands/session.h"
#include "backend/events/messages.h"
#include "backend/events/session.h"
#include "backend/link.h"
#include "backend/thread_pipe.h"
#include "base/json/parse.h"
#include "base/json/reader.h"
#include "demo/data/history.h"
#include "demo/data/messages.h"
#include "demo/data/profiles.h"
#include "demo/data/stickers.h"
#include "demo/message_answers.h"
#include "demo/message_store.h"
#include "demo/message_tasks.h"
#include "demo/picture_size.h"
#include "demo/run.h"
#include "discord/model/guild_profile.h"
#include "discord/model/message.h"
#include "discord/model/profile.h"
#include "discord/routes/reactions.h"
#include "net/runtime.h"
#include "store/channels.h"
#include "store/members.h"
#include "store/relationships.h"
#include "testing/client.h"

using namespace demo;
using json::Value;
namespace commands = backend::commands;
namespace events = backend::events;
using namespace std::chrono_literals;

namespace {

constexpr Snowflake GENERAL{12}, DEV{13};

// Gateway events keep the service's name and their parsed data. The backend's own events get a
// short name and no data, as only their place in the order matters.
struct Told {
  std::string name;
  Value data;
};

// Empties the pipe and returns when no event is waiting. Kinds of events not named here are
// dropped, so they don't count towards the number a test waits for.
void listen(backend::ThreadPipe& pipe, std::vector<Told>& told) {
  while (const auto event = pipe.next_event(0)) {
    if (event->key() == &base::type_key<events::MessagesLoaded>) told.push_back({"page", {}});
    if (event->key() == &base::type_key<events::Snapshot>) told.push_back({"snapshot", {}});
    if (event->key() == &base::type_key<events::Ready>) told.push_back({"READY", {}});
    // Only a gateway event may be looked at as one, so all others have to leave the loop here.
    if (event->key() != &base::type_key<events::Gateway>) continue;
    const auto& report = event->look<events::Gateway>().report;
    if (const auto* dispatch = std::get_if<discord::gateway::Dispatch>(&report))
      told.push_back({dispatch->name, json::parse(dispatch->data).value()});
  }
}

// Runs the whole demo backend, a hundred times as fast, until it has sent that many events.
template <class... Command> std::vector<Told> ask_demo(size_t events, Command... command) {
  // The commands are queued before the backend starts, so it finds all of them waiting, in the
  // order given.
  backend::CommandQueue queue;
  const auto pipe = std::make_shared<backend::ThreadPipe>([](std::optional<base::Parcel>) {});
  (queue.push(base::Parcel::of(std::move(command))), ...);
  std::vector<Told> told;
  const auto ask = [&]() -> net::Task<> {
    const net::Job job = net::start(run(queue, backend::EventSender(pipe), 100));
    // Gives up after 5000 waits of a millisecond or more, so a missing event shows as a failed
    // check and not as a test that hangs. The result can be longer than asked for, because listen
    // takes everything that is waiting.
    for (int tries = 5000; told.size() < events && tries > 0; --tries) {
      co_await net::sleep(1ms);
      listen(*pipe, told);
    }
  };
  net::run_loop(ask());
  return told;
}

// Each name is followed by a space, the last one too, so expected texts have to end in one.
std::string names(const std::vector<Told>& told) {
  std::string names;
  for (const Told& one : told) names += one.name + " ";
  return names;
}

// The nonce is always "99"; the tests find it again in the echoed message and in the addresses of
// uploads.
commands::SendMessage say(std::string text) {
  return {{.channel_id = GENERAL, .content = std::move(text), .nonce = "99"}};
}

}

TEST_CASE("a session starts once its commands may follow, and others begin to write") {
  // The page is requested before the session is ready, yet has to arrive after READY.
  const auto told = ask_demo(8, commands::StartSession{}, commands::FetchMessages{GENERAL, {}});
  // Compares only the beginning, since further events may have arrived in the same round.
  CHECK(names(told).starts_with("snapshot GUILD_MEMBER_LIST_UPDATE READY page TYPING_START MESSAGE_CREATE "
                                "MESSAGE_UPDATE TYPING_START "));
}

TEST_CASE("ping is answered with pong, form with a form") {
  // Capitals here, and the spaces and line break around "Form" below, show that the demo ignores
  // case and surrounding white space.
  const auto told = ask_demo(4, say("PING"));
  REQUIRE(names(told) == "MESSAGE_CREATE MESSAGE_REACTION_ADD TYPING_START MESSAGE_CREATE ");
  CHECK(told[0].data["nonce"].text() == "99");
  CHECK(told[3].data["content"].text() == "pong! 🏓");
  // The answer has to be a reply to the very message that was sent.
  CHECK(told[3].data["referenced_message"]["id"].text() == told[0].data["id"].text());
  CHECK(names(ask_demo(3, say(" Form\n"))) == "MESSAGE_CREATE MESSAGE_REACTION_ADD INTERACTION_MODAL_CREATE ");
}

TEST_CASE("a sent file comes back as an attachment, a picture with its size") {
  commands::SendMessage message = say("");
  std::string bytes = "GIF89a";
  // A GIF's header gives width and height as two bytes each, low byte first: 0x20 0x01 is 0x0120,
  // or 288, and 0x10 0x00 is 16. The list of characters keeps the final zero, which a string
  // literal would lose.
  bytes += {'\x20', '\x01', '\x10', '\0'};
  bytes.resize(40);
  // Three cases: bytes in memory, a path that can't be read, and a second file with the name of
  // the first.
  message.message.attachments = {{"a.gif", std::make_shared<const std::string>(bytes)},
                                 {"b", "/no/such/file"},
                                 {"a.gif", std::make_shared<const std::string>("other")}};
  const auto told = ask_demo(1, message);
  const auto files = told.at(0).data["attachments"].items();
  REQUIRE(files.size() == 3);
  CHECK(files[0]["width"].integer() == 288);
  CHECK(files[0]["url"].text() == "bytes://demo-upload/99/a.gif");
  // An unreadable file is still listed, with size 0 and no width, and doesn't stop the message.
  CHECK(files[1]["size"].integer() == 0);
  CHECK(files[1]["width"].is_null());
  // Files of the same name need different addresses, or one would be shown in place of the other.
  CHECK(files[2]["url"].text() != files[0]["url"].text());
}

TEST_CASE("every message of every channel can be read, newest first; three pages back there are no more") {
  // Shared by all channels, so an id used in two of them fails as well.
  std::unordered_set<Snowflake> ids;
  // The channels that hold messages; categories and the voice channel are left out.
  for (const uint64_t channel : {12, 13, 14, 17, 18, 22, 23, 30, 31, 32, 33, 34}) {
    CAPTURE(channel);
    const auto page = build_channel_history({channel}, {});
    REQUIRE_FALSE(page.empty());
    // The greatest possible id, so that the first message of a page passes the comparison.
    Snowflake newer{~uint64_t(0)};
    for (const Value& message : page) {
      const auto record = message.as<discord::model::Message>();
      REQUIRE(record);
      CHECK(record->id < newer);
      // insert reports false for an id that is already there.
      CHECK(ids.insert(record->id).second);
      newer = record->id;
    }
  }
  CHECK(build_channel_history(GENERAL, {}).size() == 50);
  CHECK(build_channel_history(DEV, {}).size() == 5);
  CHECK(build_channel_history({16}, {}).empty());
  // The second argument is the point to read back from. The two ages used here, 25,490 and 25,500
  // seconds, lie on either side of the point where the demo stops giving older messages: the first
  // returns a full page, the second nothing.
  const auto small_talk = build_channel_history(DEV, snowflake_ago(25'490s));
  REQUIRE(small_talk.size() == 50);
  CHECK(small_talk[0]["content"].text() == "a magic number without a name? I'll allow it this time.");
  CHECK(build_channel_history(DEV, snowflake_ago(25'500s)).empty());
}

TEST_CASE("the thread of the main channel holds as many messages as its card says") {
  const auto page = build_channel_history(GENERAL, {});
  const auto first = std::ranges::find_if(page, [](const Value& message) { return message.has("thread"); });
  REQUIRE(first != page.end());
  const Value& thread = (*first)["thread"];
  // The card's number is a constant in the message builder and the thread's messages are kept
  // elsewhere; only this check holds them together. The thread is found by the id on its card.
  CHECK(build_channel_history(*discord::model::id_from(thread["id"]), {}).size() == thread["message_count"].integer());
}

TEST_CASE("a word in brackets adds to a message; a wrong one stays text") {
  const auto build = [](std::string_view text) { return build_message({1}, GENERAL, PEBBLE, text); };
  // Held as a value of its own, because the message it comes from is a temporary that ends with
  // this statement.
  const Value sticker = build("[[sticker:42:+2:a:b]]")["sticker_items"].items()[0];
  CHECK(sticker["format_type"].integer() == 2);
  CHECK(sticker["name"].text() == "a:b");
  // 256 is one more than the format's type can hold, so the format falls back to 1.
  CHECK(build("[[sticker:42:256:n]]")["sticker_items"].items()[0]["format_type"].integer() == 1);
  CHECK(build("[[thread]]   Plugin ideas?  ")["content"].text() == "Plugin ideas?");
  CHECK(build("[[embed:gallery]]")["embeds"].items().size() == 4);
  CHECK(build("[[embed:rich]]")["reactions"].items().size() == 2);
  CHECK(build("[[embed:Rich]]")["content"].text().empty());
  CHECK(build("[[embed:rich")["content"].text() == "[[embed:rich");
  // The word counts only at the very start of a text.
  CHECK(build("look: [[img]]")["attachments"].items().empty());
}

TEST_CASE("pins begin with the two oldest messages; a new one goes to the front, once") {
  // The sender gets no pipe, as this test reads the results from the world and not from events.
  World world{.events = backend::EventSender(nullptr)};
  CHECK(pinned_messages(world, DEV).front()["content"].text() == "# Writing a Plindor plugin");
  // Id 7 is older than the dated messages of the history, so it can reach the front only by being
  // pinned last. <@1000> mentions ME, which the check on mentions below needs.
  const Value message = build_message({7}, DEV, PEBBLE, "hi <@1000>");
  record_message(world, message);
  // Pinning a second time must change nothing: two pins from the history and this one make three
  // both times.
  for (int times : {1, 2}) {
    CAPTURE(times);
    set_message_pinned(world, DEV, {7}, true);
    CHECK(pinned_messages(world, DEV).size() == 3);
    CHECK(pinned_messages(world, DEV).front()["content"].text() == "hi <@1000>");
  }
  set_message_pinned(world, DEV, {7}, false);
  CHECK(pinned_messages(world, DEV).size() == 2);
  // Unpinning takes away the pin only; the message can still be found by mention and by text.
  CHECK(find_mentions(world).size() == 1);
  CHECK(find_messages(world, "hi").size() == 1);
}

TEST_CASE("search, pins and later pages follow edits and deletions") {
  const auto pipe = std::make_shared<backend::ThreadPipe>([](std::optional<base::Parcel>) {});
  const auto world = std::make_shared<World>(World{.events = backend::EventSender(pipe)});
  // Taken before the changes and used for its ids afterwards. The newest message comes first, so
  // back() is the oldest, which is also one of the two pinned from the start.
  const auto page = message_page(*world, DEV, {});
  delete_message(*world, DEV, page.back().id);
  edit_message(world, {DEV, page.front().id, "xylophone"});
  CHECK(message_page(*world, DEV, {}).size() == page.size() - 1);
  // The deleted message held this title, written here in small letters because search ignores
  // case.
  CHECK(find_messages(*world, "writing a plindor plugin").empty());
  CHECK(find_messages(*world, "xylophone").size() == 1);
  REQUIRE(pinned_messages(*world, DEV).size() == 1);
  // The second oldest message is the pin that remains. Its edit has to show among the pins too, so
  // they can't keep an old copy of the text.
  edit_message(world, {DEV, page[page.size() - 2].id, "marimba"});
  CHECK(pinned_messages(*world, DEV).front()["content"].text() == "marimba");
}

TEST_CASE("what the demo tells of members and friends reaches the store") {
  testing::Client client;
  // Three changes to friends made in different ways: Plindor Bot is added, Quill is removed by the
  // false, and Pebble (1001) gets a nickname through a plain HTTP request.
  for (const Told& told :
       ask_demo(4, commands::SubscribeMemberList{LOUNGE, GENERAL}, commands::UpdateFriend{BOT},
                commands::UpdateFriend{QUILL, false},
                commands::HttpRequest{"k", discord::http::Method::Patch, "/users/@me/relationships/1001",
                                      json::object({{"nickname", "Pebs"}})}))
    client.receive(events::Gateway{discord::gateway::Dispatch{told.name, to_text(told.data)}});

  const store::Store& store = client.app.store();
  REQUIRE(store::member_list(store, GENERAL));
  // Five members, each under a group header of their own.
  CHECK(store::member_list(store, GENERAL)->items.size() == 10);
  CHECK(store::relationship_type(store, BOT) == discord::model::RelationshipType::Friend);
  CHECK(store::relationship_type(store, QUILL) == discord::model::RelationshipType::None);
  CHECK(store::relationship(store, PEBBLE)->nickname == "Pebs");
}

TEST_CASE("reactions and deletions are requests, and show as the service would tell them") {
  using discord::http::Method;
  // The path comes from the client's own route function, so the test also shows that the demo can
  // read what the client writes, here a custom emoji with an id.
  const auto reaction = discord::routes::set_own_reaction(GENERAL, {5}, {.id = {{77}}, .name = "whisk"}, true);
  const auto told =
      ask_demo(2, commands::HttpRequest{.key = "1", .method = Method::Put, .path = reaction.path},
               commands::HttpRequest{.key = "2", .method = Method::Delete, .path = "/channels/12/messages/5"});
  REQUIRE(names(told) == "MESSAGE_REACTION_ADD MESSAGE_DELETE ");
  // The id comes back as text, as the service sends ids, though it was given as a number.
  CHECK(to_text(told[0].data["emoji"]) == R"({"id":"77","name":"whisk"})");
}

TEST_CASE("requests are answered by their path, all others refused") {
  CHECK(answer_sticker_request("/sticker-packs")->members().size() == 1);
  // One final slash is enough to make a path unknown.
  CHECK(answer_sticker_request("/stickers/823974530686648440/").error().text == "Unknown Sticker");
  // SERVICE is a known user without a biography and 5000 is nobody at all; both still have to give
  // a profile that the client can read.
  for (const Snowflake user : {ME, PEBBLE, SERVICE, Snowflake{5000}}) {
    const auto profile = build_profile(user, CORNER).as<discord::model::UserProfile>();
    REQUIRE(profile);
    CHECK(profile->mutual_guilds.size() == 2);
  }
  CHECK(build_guild_profile(CORNER).as<discord::model::GuildProfile>()->traits.size() == 5);
}
