#include <doctest/doctest.h>

#include "base/json/reader.h"
#include "store/apply_ready.h"
#include "store/channels.h"
#include "store/members.h"
#include "store/messages.h"
#include "store/notification_settings.h"
#include "store/read_states.h"
#include "store/relationships.h"
#include "store/users.h"
#include "store/writer.h"

namespace store {
namespace {

constexpr Snowflake DM{30}, TALK{20};

void sign_in(Store& store) {
  json::Reader ready(R"({"user": {"id": "1", "username": "me"},
    "merged_members": [[{"user_id": "1", "roles": ["11"], "joined_at": "2020-01-01T00:00:00+00:00"}]],
    "guilds": [{"id": "10", "roles": [{"id": "10", "permissions": "3072"}], "channels": [{"id": "20", "type": 0, "name": "talk"}]}],
    "private_channels": [{"id": "30", "type": 1, "recipients": [{"id": "2", "username": "ana"}]}]})");
  apply_ready(store, ready);
}

Store signed_in() {
  Store store;
  sign_in(store);
  return store;
}

Message from(uint64_t author, uint64_t id, Snowflake channel = DM) {
  return {.id = {id}, .channel_id = channel, .author = {.id = {author}, .username = "someone"}};
}

PageQuestion ask_around(Store& store, uint64_t id) {
  set_reading_place(store, DM, {id});
  return ask_for_place(store, DM);
}

std::vector<Message> page(uint64_t newest, size_t count) {
  std::vector<Message> messages;
  for (size_t i = 0; i < count; ++i) messages.push_back(from(2, newest - i));
  return messages;
}

std::string ids(const Store& store, Snowflake channel = DM) {
  std::string text;
  for (const Message& message : history(store, channel)->messages)
    (text += text.empty() ? "" : " ") += to_string(message.id);
  return text;
}

}

TEST_CASE("my message takes the place of its pending copy, however that fared") {
  Store store = signed_in();
  apply_message_page(store, DM, {}, page(100, 2));
  Message copy = from(1, 105);
  copy.nonce = "77";
  copy.pending = true;
  apply_message_create(store, copy);
  copy.pending = !(copy.failed = true);
  apply_message_create(store, copy);
  CHECK(message(store, DM, {105})->failed);

  Message others = from(2, 103);
  others.nonce = "77";
  apply_message_create(store, others);
  CHECK(ids(store) == "99 100 103 105");
  Message sent = from(1, 104);
  sent.nonce = "77";
  apply_message_create(store, sent);
  CHECK(ids(store) == "99 100 103 104");
}

TEST_CASE("a reaction of mine stands until the gateway has caught up with my last click") {
  Store store = signed_in();
  apply_message_page(store, DM, {}, {from(2, 5)});
  const ReactionEmoji emoji{.name = "A"};
  const auto told = [&](std::string event, int user) {
    const std::string text = R"({"channel_id": "30", "message_id": "5", "emoji": {"name": "A"}, "user_id": )";
    hear(store, [&store, event, text = text + std::to_string(user) + "}"](AsOf as_of) {
      json::Reader reader(text);
      apply_reaction_event(store, event, reader, as_of);
    });
  };
  const auto shown = [&] {
    const auto& reactions = message(store, DM, {5})->reactions;
    return reactions.empty() ? "" : std::to_string(reactions[0].count) + (reactions[0].me ? "me" : "");
  };
  const uint32_t on = begin_change(store);
  CHECK_FALSE(set_my_reaction(store, DM, {5}, emoji, true, AsOf::mine()));
  CHECK(shown() == "1me");
  const uint32_t off = begin_change(store);
  CHECK(set_my_reaction(store, DM, {5}, emoji, false, AsOf::mine()));
  told("MESSAGE_REACTION_ADD", 1);  // the first click's
  CHECK(shown() == "");
  told("MESSAGE_REACTION_ADD", 2);
  CHECK(shown() == "1");

  SUBCASE("which may have been refused") {
    end_change(store, off);
    end_change(store, on);
    CHECK(shown() == "2me");
  }
  SUBCASE("unless a moderator has taken it away meanwhile") {
    told("MESSAGE_REACTION_REMOVE_EMOJI", 3);
    end_change(store, off);
    end_change(store, on);
    CHECK(shown() == "");
  }
}

TEST_CASE("a list is read anew when nobody can tell whether it is right") {
  Store store = signed_in();
  Message copy = from(1, 105);
  copy.nonce = "77";
  copy.pending = true;
  apply_message_create(store, copy);
  apply_message_page(store, DM, ask_for_newest(store, DM), page(100, 2));
  Message sent = from(1, 104);  // it may have been deleted before the page
  sent.nonce = "77";
  apply_message_sent(store, DM, "77", sent);
  CHECK(ids(store) == "99 100 104");
  CHECK(message(store, DM, copy_id("77"))->id.value == 104);  // the copy's id now finds the message
  CHECK_FALSE(history(store, DM)->is_live());

  const auto react = [&](const char* who) {
    json::Reader reaction(who);
    apply_reaction_event(store, "MESSAGE_REACTION_ADD", reaction, AsOf::now());
  };
  constexpr const char* ANAS = R"({"channel_id": "30", "message_id": "100", "user_id": "2", "emoji": {"name": "x"}})";
  const PageQuestion question = ask_for_newest(store, DM);
  apply_message_page(store, DM, question, page(100, 2));
  react(ANAS);  // the page may have counted it
  gateway_caught_up(store, DM, question);
  CHECK_FALSE(history(store, DM)->is_live());

  const PageQuestion next = ask_for_newest(store, DM);
  apply_message_page(store, DM, next, page(100, 2));
  gateway_caught_up(store, DM, next);
  react(ANAS);
  CHECK(history(store, DM)->is_live());
}

TEST_CASE("only loaded lists take messages, each once and in order") {
  Store store = signed_in();
  apply_message_create(store, from(2, 5));
  CHECK_FALSE(history(store, DM));
  apply_message_page(store, DM, {}, {});
  for (const uint64_t id : {5, 3, 9, 3}) apply_message_create(store, from(2, id));
  CHECK(ids(store) == "3 5 9");
  remove_message(store, DM, {5}, AsOf::now());
  remove_message(store, DM, {5}, AsOf::now());
  CHECK(ids(store) == "3 9");
}

TEST_CASE("older pages join the list, and the newest one begins it anew") {
  Store store = signed_in();
  const PageQuestion first = ask_for_newest(store, DM);
  CHECK(history(store, DM)->loading());
  apply_message_page(store, DM, first, page(200, 50));
  CHECK(history(store, DM)->has_more);
  CHECK_FALSE(history(store, DM)->loading());

  Message copy = from(1, 120);  // its id is from a slow clock
  copy.pending = true;
  copy.nonce = "5";
  apply_message_create(store, copy);
  const PageQuestion older = ask_for_older(store, DM);
  CHECK(older.before == Snowflake{151});
  apply_message_page(store, DM, older, page(150, 49));
  CHECK_FALSE(history(store, DM)->has_more);
  CHECK(history(store, DM)->messages.size() == 100);

  sign_in(store);
  CHECK_FALSE(history(store, DM)->is_live());
  const PageQuestion newest = ask_for_newest(store, DM);
  apply_message_create(store, from(2, 901));
  apply_message_page(store, DM, newest, page(900, 50));
  CHECK(history(store, DM)->messages.size() == 52);
  CHECK(history(store, DM)->has_more);
}

TEST_CASE("whoever reads further up has the end read anew, then that place, and what comes after it as they go on") {
  Store store = signed_in();
  apply_message_page(store, DM, {}, page(200, 50));
  apply_message_page(store, DM, {.before = Snowflake{151}}, page(150, 50));
  set_reading_place(store, DM, {130});
  sign_in(store);
  const HistoryState& list = *history(store, DM);
  apply_message_page(store, DM, ask_for_newest(store, DM), page(400, 50));
  CHECK(list.is_live());
  CHECK(list.lacks_place());
  CHECK(message(store, DM, {130}));  // as it was before
  apply_message_page(store, DM, ask_around(store, 130), page(179, 100));
  CHECK_FALSE(list.lacks_place());
  CHECK(list.place_end == Snowflake{179});
  CHECK(list.messages.size() == 150);
  for (uint64_t last = 229; list.place_end.value; last += 50)
    apply_message_page(store, DM, ask_to_fill_gap(store, DM), page(last, 50));
  CHECK(list.messages.size() == 321);
}

TEST_CASE("messages are missing behind a reader's place until they are loaded, whatever is deleted meanwhile") {
  Store store = signed_in();
  apply_message_page(store, DM, {}, page(900, 50));
  apply_message_page(store, DM, ask_around(store, 700), page(749, 100));
  const HistoryState& list = *history(store, DM);
  const auto purge = [&](uint64_t first, uint64_t last) {
    for (uint64_t id = first; id <= last; ++id) remove_message(store, DM, {id}, AsOf::now());
  };
  SUBCASE("the newest ones") {
    purge(851, 900);
    CHECK_FALSE(list.is_live());
    apply_message_page(store, DM, ask_for_newest(store, DM), page(850, 50));
    apply_message_page(store, DM, ask_around(store, 700), page(749, 100));
    CHECK(list.has_gap());
    apply_message_page(store, DM, ask_to_fill_gap(store, DM), page(799, 50));
    apply_message_page(store, DM, ask_to_fill_gap(store, DM), page(849, 50));
    CHECK(list.messages.size() == 201);
  }
  SUBCASE("a whole page on its way") {
    const PageQuestion question = ask_to_fill_gap(store, DM);
    purge(750, 799);
    apply_message_page(store, DM, question, page(799, 50));
    CHECK(list.has_gap());
    apply_message_page(store, DM, ask_to_fill_gap(store, DM), page(849, 50));
    apply_message_page(store, DM, ask_to_fill_gap(store, DM), page(899, 50));
    CHECK(list.messages.size() == 201);
  }
  CHECK_FALSE(list.has_gap());
}

TEST_CASE("a jump to the newest message removes it if it was deleted without a connection") {
  Store store = signed_in();
  apply_message_page(store, DM, {}, page(200, 50));
  sign_in(store);
  apply_message_page(store, DM, ask_around(store, 200), page(199, 50));
  CHECK_FALSE(message(store, DM, {200}));
}

TEST_CASE("earlier versions of a message, kept by the logger, outlast two jumps further back") {
  Store store = signed_in();
  apply_message_page(store, DM, {}, page(1200, 50));
  apply_message_page(store, DM, ask_around(store, 700), page(749, 100));
  edit_message(store, DM, {700}, AsOf::now())->edit_history = {{.content = "before"}};
  apply_message_page(store, DM, ask_around(store, 300), page(349, 100));
  apply_message_page(store, DM, ask_around(store, 700), page(749, 100));
  CHECK(message(store, DM, {700})->edit_history.size() == 1);
}

TEST_CASE("older messages that are on their way arrive in spite of a jump within the list") {
  Store store = signed_in();
  apply_message_page(store, DM, {}, page(200, 50));
  const PageQuestion older = ask_for_older(store, DM);
  set_reading_place(store, DM, {160});
  apply_message_page(store, DM, older, page(150, 50));
  CHECK(message(store, DM, {150}));
}

TEST_CASE("a page that was asked for before the list broke off changes nothing") {
  Store store = signed_in();
  const PageQuestion old = ask_for_newest(store, DM);
  sign_in(store);
  const PageQuestion now = ask_for_newest(store, DM);
  apply_message_page(store, DM, old, page(100, 3));
  history_failed(store, DM, old, "too late");
  CHECK(history(store, DM)->loading());
  apply_message_page(store, DM, now, page(200, 2));
  CHECK(ids(store) == "199 200");
}

TEST_CASE("what the message logger has marked outlives every reload") {
  Store store = signed_in();
  apply_message_page(store, DM, {}, page(200, 50));
  apply_message_page(store, DM, {.before = Snowflake{151}}, page(150, 50));
  for (const uint64_t id : {120, 180}) edit_message(store, DM, {id}, AsOf::now())->deleted = true;
  edit_message(store, DM, {190}, AsOf::now())->edit_history = {{"before", ""}};
  sign_in(store);
  auto without_deleted = page(200, 50);
  std::erase_if(without_deleted, [](const Message& message) { return message.id == Snowflake{180}; });
  without_deleted.push_back(from(2, 150));
  apply_message_page(store, DM, ask_for_newest(store, DM), without_deleted);
  CHECK(message(store, DM, {180})->deleted);
  CHECK(message(store, DM, {190})->edit_history.size() == 1);
  CHECK_FALSE(message(store, DM, {120}));
  apply_message_page(store, DM, ask_for_older(store, DM), page(149, 49));
  CHECK(message(store, DM, {120})->deleted);
}

TEST_CASE("a thread is known from the message that started it, also after connecting anew") {
  Store store = signed_in();
  Message starter = from(2, 100, TALK);
  starter.flags = 32;
  starter.thread = std::make_shared<Channel>(Channel{.id = starter.id, .type = ChannelType::PublicThread});
  apply_message_page(store, TALK, {}, {starter});
  CHECK(guild_of(store, starter.id) == Snowflake{10});
  sign_in(store);
  CHECK(threads_of(store, TALK).size() == 1);
}

TEST_CASE("messages from disk show until the service answers") {
  Store store = signed_in();
  show_cached_messages(store, TALK, {from(2, 8, TALK), from(2, 7, TALK)});
  CHECK(history(store, TALK)->from_cache());
  CHECK(message(store, TALK, {7})->guild_id == Snowflake{10});
  history_failed(store, TALK, ask_for_newest(store, TALK), "offline");
  CHECK(ids(store, TALK) == "7 8");
  CHECK(history(store, TALK)->load_error == "offline");
  apply_message_page(store, TALK, ask_for_newest(store, TALK), {from(2, 7, TALK)});
  CHECK(ids(store, TALK) == "7");
  show_cached_messages(store, TALK, {from(2, 1, TALK)});  // too late
  CHECK(ids(store, TALK) == "7");
}

TEST_CASE("a user who reads further up in the messages from disk keeps their place") {
  Store store = signed_in();
  show_cached_messages(store, DM, page(200, 50));
  set_reading_place(store, DM, {160});
  apply_message_page(store, DM, ask_for_newest(store, DM), page(210, 50));
  CHECK(ids(store).starts_with("151 152 "));
  CHECK(history(store, DM)->lacks_place());
  CHECK_FALSE(history(store, DM)->has_gap());
  apply_message_page(store, DM, ask_around(store, 160), page(209, 100));
  CHECK(history(store, DM)->messages.size() == 101);
  CHECK(history(store, DM)->place_end == Snowflake{});
}

TEST_CASE("long lists lose their oldest messages, but none of today's and none while one reads further up") {
  Store store = signed_in();
  constexpr Snowflake LEFT{100};
  for (const Snowflake channel : {DM, TALK, LEFT}) apply_message_page(store, channel, {}, {});
  const uint64_t today = local_midnight_snowflake().value;
  touch_channel_messages(store, DM);
  set_reading_place(store, DM, {1});
  set_reading_place(store, LEFT, {1});
  for (const Snowflake channel : {DM, LEFT})
    for (uint64_t i = 1; i <= 364; ++i) apply_message_create(store, from(2, i, channel));
  CHECK(history(store, DM)->messages.size() == 364);
  CHECK(history(store, LEFT)->messages.size() == 300);
  set_reading_place(store, DM, {});
  for (uint64_t i = 365; i <= 428; ++i) apply_message_create(store, from(2, i));
  CHECK(history(store, DM)->messages.size() == 300);
  CHECK(history(store, DM)->has_more);
  for (uint64_t i = 1; i <= 1000; ++i) apply_message_create(store, from(2, today + i, TALK));
  CHECK(history(store, TALK)->messages.size() == 1000);
}

TEST_CASE("the list unused for longest goes, never one that is being sent to or loaded") {
  Store store = signed_in();
  const auto open = [&](uint64_t channel) {
    touch_channel_messages(store, {channel});
    apply_message_page(store, {channel}, {}, {});
  };
  for (uint64_t channel = 100; channel < 140; ++channel) open(channel);
  Message copy = from(1, 5, {100});
  copy.pending = true;
  apply_message_create(store, copy);
  ask_for_newest(store, {101});
  open(140);
  CHECK(history(store, {100}));
  CHECK(history(store, {101}));
  CHECK_FALSE(history(store, {102}));
  CHECK(Writer::index_of(store).histories.size() == 40);
}

TEST_CASE("members are forgotten with the last list of their server, all but mine") {
  constexpr Snowflake SERVER{10}, ME{1}, OTHER{2};
  Store store = signed_in();
  touch_channel_messages(store, TALK);
  update_member(store, SERVER, OTHER, {.nick = "ana"}, AsOf::now());
  note_members_requested(store, SERVER, std::vector{OTHER});
  for (uint64_t channel = 100; channel < 139; ++channel) touch_channel_messages(store, {channel});
  CHECK(member(store, SERVER, OTHER));
  touch_channel_messages(store, {139});
  CHECK_FALSE(member(store, SERVER, OTHER));
  CHECK(member(store, SERVER, ME));
  CHECK(store->requested_members.empty());
}

TEST_CASE("who wrote what shows keeps name and roles over a new session, and is asked for again") {
  constexpr Snowflake SERVER{10}, AUTHOR{2}, OTHER{3};
  Store store = signed_in();
  const std::vector messages{from(2, 100, TALK)};
  apply_message_page(store, TALK, {}, messages);
  for (const Snowflake user : {AUTHOR, OTHER}) update_member(store, SERVER, user, {.nick = "ana"}, AsOf::now());
  json::Reader list(R"({"guild_id": "10", "id": "everyone", "member_count": 2, "ops": [
    {"op": "SYNC", "range": [0, 99], "items": [{"member": {"user": {"id": "2"}, "nick": "ana"}}]}]})");
  apply_member_list_update(store, list, AsOf::now());
  CHECK(missing_members_in(store, SERVER, messages).empty());

  sign_in(store);
  REQUIRE(member(store, SERVER, AUTHOR));
  CHECK(member(store, SERVER, AUTHOR)->nick == "ana");
  CHECK(member_list(store, TALK)->items.size() == 1);
  CHECK_FALSE(member(store, SERVER, OTHER));
  CHECK(missing_members_in(store, SERVER, messages) == std::vector{AUTHOR});
  update_member(store, SERVER, AUTHOR, {.nick = "anna"}, AsOf::now());
  CHECK(missing_members_in(store, SERVER, messages).empty());
}

TEST_CASE("who is told of a message") {
  Store store = signed_in();
  Message plain = from(2, 5, TALK), mine = from(1, 5, TALK), named = plain, to_all = plain, to_role = plain;
  named.mentions = {{.id = {1}}};
  to_all.mention_everyone = true;
  to_role.mention_roles = {{11}};
  struct Case {
    GuildNotifications settings;
    bool plain, named, to_all, to_role;
  };
  const Case cases[] = {
      {{}, true, true, true, true},
      {{.level = 1}, false, true, true, true},
      {{.level = 1, .suppress_everyone = true, .suppress_roles = true}, false, true, false, false},
      {{.level = 2}, false, false, false, false},
      {{.muted = true}, false, false, false, false},
      {{.muted = true, .muted_until = "2020-01-01T00:00:00+00:00"}, true, true, true, true},
  };
  for (const Case& c : cases) {
    CAPTURE(int(&c - cases));
    change_guild_notifications(store, {10}, c.settings, AsOf::now());
    CHECK(should_notify(store, plain) == c.plain);
    CHECK(should_notify(store, named) == c.named);
    CHECK(should_notify(store, to_all) == c.to_all);
    CHECK(should_notify(store, to_role) == c.to_role);
    CHECK_FALSE(should_notify(store, mine));
  }
  CHECK(mentions_me(store, from(2, 5)));
  CHECK_FALSE(mentions_me(store, plain));
  set_relationship_type(store, {2}, RelationshipType::Blocked, AsOf::now());
  CHECK_FALSE(mentions_me(store, from(2, 5)));
  CHECK_FALSE(mentions_me(store, named));
  set_relationship_type(store, {2}, RelationshipType::None, AsOf::now());
  Message starter = from(2, 5);
  starter.type = 21;  // the message with which a thread began
  CHECK_FALSE(mentions_me(store, starter));
  CHECK_FALSE(should_notify(store, starter));
  json::Reader spam(R"({"id": "31", "type": 1, "is_message_request": true, "is_spam": true})");
  apply_channel_update(store, spam, AsOf::now());
  CHECK_FALSE(should_notify(store, from(2, 5, {31})));
  change_channel_notifications(store, {}, DM, {.muted = true}, AsOf::now());
  CHECK_FALSE(should_notify(store, from(2, 5)));
}

TEST_CASE("reactions and votes are counted, mine once") {
  Store store = signed_in();
  Message polled = from(2, 5);
  polled.poll = Poll{};
  apply_message_page(store, DM, {}, {polled});
  const auto react = [&](std::string_view event, std::string_view text) {
    json::Reader reader(text);
    apply_reaction_event(store, event, reader, AsOf::now());
  };
  const auto reactions = [&] {
    std::string text;
    for (const Reaction& r : message(store, DM, {5})->reactions)
      text += r.emoji.name + std::to_string(r.count) + (r.me ? "me " : " ");
    return text;
  };
  react("MESSAGE_REACTION_ADD",
        R"({"channel_id": "30", "message_id": "5", "user_id": "2", "emoji": {"id": null, "name": "A"}})");
  react("MESSAGE_REACTION_ADD", R"({"channel_id": "30", "message_id": "5", "user_id": "1", "emoji": {"name": "A"}})");
  react("MESSAGE_REACTION_ADD",
        R"({"channel_id": "30", "message_id": "5", "user_id": "2", "emoji": {"id": "9", "name": "B"}})");
  CHECK(reactions() == "A2me B1 ");
  react("MESSAGE_REACTION_REMOVE",
        R"({"channel_id": "30", "message_id": "5", "user_id": "1", "emoji": {"name": "A"}})");
  react("MESSAGE_REACTION_REMOVE",
        R"({"channel_id": "30", "message_id": "5", "user_id": "2", "emoji": {"id": "9", "name": "renamed"}})");
  CHECK(reactions() == "A1 ");
  json::Reader many(
      R"({"channel_id": "30", "message_id": "5", "reactions": [{"users": ["3", "1"], "emoji": {"name": "A"}}]})");
  apply_many_event(store, "MESSAGE_REACTION_ADD_MANY", many, AsOf::now());
  CHECK(reactions() == "A3me ");
  react("MESSAGE_REACTION_REMOVE_EMOJI", R"({"channel_id": "30", "message_id": "5", "emoji": {"name": "A"}})");
  CHECK(reactions().empty());

  set_my_votes(store, DM, {5}, std::vector<uint32_t>{1, 2}, AsOf::now());
  json::Reader vote(R"({"channel_id": "30", "message_id": "5", "user_id": "1", "answer_id": 1})");
  apply_poll_vote(store, "MESSAGE_POLL_VOTE_ADD", vote, AsOf::now());
  CHECK(message(store, DM, {5})->poll->results->answer_counts[0].count == 1);
  set_my_votes(store, DM, {5}, std::vector<uint32_t>{2}, AsOf::now());
  CHECK(message(store, DM, {5})->poll->results->answer_counts[0].count == 0);
  CHECK(message(store, DM, {5})->poll->results->answer_counts[1].count == 1);
}

TEST_CASE("a channel is unread from its last read message on, a new one from my joining") {
  Store store = signed_in();
  const uint64_t joined = snowflake_at(1'577'836'800'000).value;
  set_last_message(store, TALK, {joined - 1}, AsOf::now());
  CHECK_FALSE(channel_unread(store, TALK));
  set_last_message(store, TALK, {joined + 5}, AsOf::now());
  CHECK(channel_unread(store, TALK));
  CHECK(guild_has_unread(store, {10}));
  for (const uint64_t id : {joined + 4, joined + 5}) add_mention(store, TALK, {id}, AsOf::now());
  CHECK(guild_mention_count(store, {10}) == 2);
  for (int i = 0; i < 2; ++i) drop_mention(store, TALK, {joined + 4}, AsOf::now());
  CHECK(guild_mention_count(store, {10}) == 1);
  CHECK(mark_channel_read(store, TALK) == Snowflake{joined + 5});
  CHECK_FALSE(mark_channel_read(store, TALK));
  CHECK_FALSE(guild_has_unread(store, {10}));
  CHECK(unread_mention_count(store) == 0);
  set_last_read(store, TALK, {joined});
  CHECK(guild_has_unread(store, {10}));
  json::Reader ack(R"({"channel_id": "20", "message_id": "99999999999999999", "mention_count": 3})");
  apply_message_ack(store, ack, AsOf::now());
  CHECK(mention_count(store, TALK) == 3);
}

TEST_CASE("the number of mentions that the service tells stands until all of them are read, and later ones are added") {
  Store store = signed_in();
  const auto told = [&](std::string_view fields) {
    json::Reader ack(fields);
    apply_message_ack(store, ack, AsOf::now());
    return mention_count(store, TALK);
  };
  add_mention(store, TALK, {4}, AsOf::now());
  set_last_message(store, TALK, {6}, AsOf::now());
  CHECK(told(R"({"channel_id": "20", "message_id": "3", "mention_count": 2, "manual": true})") == 2);
  for (const uint64_t id : {7, 8}) add_mention(store, TALK, {id}, AsOf::now());
  CHECK(told(R"({"channel_id": "20", "message_id": "5"})") == 4);
  mark_read_to(store, TALK, {6}, AsOf::now());  // by writing a message there
  CHECK(mention_count(store, TALK) == 2);
  CHECK(told(R"({"channel_id": "20", "message_id": "7"})") == 1);
  CHECK(told(R"({"channel_id": "20", "message_id": "7", "mention_count": 0})") == 0);
  for (const uint64_t id : {9, 10, 11}) add_mention(store, TALK, {id}, AsOf::now());
  CHECK(told(R"({"channel_id": "20", "message_id": "9", "mention_count": 2})") == 2);  // as they are known here
  mark_read_to(store, TALK, {10}, AsOf::now());
  CHECK(mention_count(store, TALK) == 1);
}

TEST_CASE("a channel that comes back counts its mentions anew") {
  Store store = signed_in();
  for (const uint64_t id : {5, 6}) add_mention(store, TALK, {id}, AsOf::now());
  drop_mention(store, TALK, {5}, AsOf::now());
  remove_channel(store, TALK, AsOf::now());
  json::Reader talk(R"({"id": "20", "type": 0, "guild_id": "10", "name": "talk"})");
  REQUIRE(apply_channel_update(store, talk, AsOf::now()));
  add_mention(store, TALK, {7}, AsOf::now());
  CHECK(mention_count(store, TALK) == 1);
}

}
