/*
 * Checks how JSON becomes the model's records and how these become JSON again: strict parsing with
 * exact fault texts, lenient parsing that gives up single parts, updates of existing records, and
 * the bounds on a message's size. The strict tests go through json::parse_as, the others hand a
 * json::Reader to read_leniently, apply_partial or apply_update. Several tests share the sample
 * MESSAGE, and written() and fault() reduce a record or an error to a text that can be compared.
 */
#include <doctest/doctest.h>

#include "base/json/parse.h"
#include "base/json/reader.h"
#include "base/json/writer.h"
#include "discord/model/activity.h"
#include "discord/model/guild.h"
#include "discord/model/message.h"
#include "discord/model/profile.h"
#include "discord/model/relationship.h"

namespace discord::model {
namespace {

// A reply in a forum post, with one of everything that a message can have.
constexpr std::string_view MESSAGE = R"({
  "id": "1300000000000000000", "channel_id": "77", "guild_id": "10", "type": 19, "tts": false, "nonce": 1299999999999999999,
  "content": "So \"this\" is it 🐙", "timestamp": "2026-02-18T12:34:56.789000+00:00", "edited_timestamp": null,
  "author": {"id": "1001", "username": "ana", "global_name": "Ana", "discriminator": "0", "avatar": "a_f00", "bot": false,
    "public_flags": 65536, "primary_guild": {"identity_guild_id": "10", "identity_enabled": true, "tag": "HIVE", "badge": "b"},
    "avatar_decoration_data": {"asset": "a_deco", "sku_id": "5", "expires_at": null}, "banner": null, "accent_color": 255,
    "collectibles": {"nameplate": {"asset": "nameplates/sea/", "palette": "cobalt", "label": "SEA", "sku_id": "6"}},
    "display_name_styles": {"font_id": 3, "effect_id": 1, "colors": [255, 65280]}},
  "member": {"nick": "Annie", "roles": ["17", 18], "joined_at": "2025-01-01T00:00:00+00:00", "deaf": false},
  "attachments": [{"id": "9", "filename": "cat.png", "size": 5000000000, "url": "u", "proxy_url": "p", "width": 64,
                   "height": 48, "content_type": "image/png", "placeholder": "th", "flags": 0}],
  "embeds": [{"type": "rich", "title": "T", "color": 4294967295, "author": {"name": "A"}, "image": {"url": "i", "width": 1},
              "fields": [{"name": "n", "value": "v", "inline": true}], "footer": {"text": "f"}, "content_scan_version": 1}],
  "mentions": [{"id": "1002", "username": "ben"}], "mention_roles": ["19"], "mention_everyone": false, "pinned": true,
  "referenced_message": {"id": "12", "content": "first", "referenced_message": {"id": "11"}},
  "sticker_items": [{"id": "600", "name": "hi", "format_type": 3}],
  "reactions": [{"count": 2, "me": true, "burst_count": 0, "emoji": {"id": null, "name": "🐙"}}],
  "message_reference": {"type": 0, "message_id": "12", "channel_id": "77", "guild_id": "10"},
  "message_snapshots": [{"message": {"content": "forwarded", "attachments": []}}],
  "components": [{"type": 1, "id": 1, "components": [{"type": 2, "style": 5, "label": "Open", "url": "https://x", "emoji": {"name": "🔗"}}]},
                 {"type": 9, "accessory": {"type": 11, "media": {"url": "m"}}, "components": [{"type": 10, "content": "text"}]}],
  "flags": 32, "interaction_metadata": {"type": 2, "name": "ping", "user": {"id": "1003", "username": "cleo"}},
  "poll": {"question": {"text": "Tea?"}, "answers": [{"answer_id": 1, "poll_media": {"text": "Yes", "emoji": {"name": "🍵"}}}],
           "expiry": "2026-02-19T00:00:00+00:00", "allow_multiselect": false, "layout_type": 1,
           "results": {"is_finalized": false, "answer_counts": [{"id": 1, "count": 4, "me_voted": true}]}},
  "thread": {"id": "1300000000000000000", "type": 11, "name": "talk", "parent_id": "77", "position": -1, "user_limit": null,
    "thread_metadata": [false, true, "2026-02-19T00:00:00+00:00"], "applied_tags": null,
    "permission_overwrites": [{"id": "10", "type": "member", "allow": "1024", "deny": "no number"}]},
  "call": {"participants": ["1001"], "ended_timestamp": null}, "application_id": null, "webhook_id": null, "new_thing": {"a": [1]}
})";

// The overload of write is chosen by the record's type, so this serves any record that has one.
template <class T> std::string written(const T& record) {
  json::Writer writer;
  write(writer, record);
  return writer.take();
}

// Gives an empty text when parsing succeeds, so a check for empty() means that the input was
// accepted. The fault is cut before " at line" to leave out the position; where that is absent,
// find() gives npos and substr() keeps the whole text.
template <class T> std::string fault(std::string_view text) {
  const auto read = json::parse_as<T>(text);
  return read ? "" : read.error().text.substr(0, read.error().text.find(" at line"));
}

}

TEST_CASE("a whole message is read, and what is written reads back the same") {
  const auto read = json::parse_as<Message>(MESSAGE);
  // The checks below dereference the result, so the test has to stop here on a fault, and it shows
  // the parser's words.
  REQUIRE_MESSAGE(read, read.error().text);
  const Message& message = *read;
  // The sample has the nonce as a bare number, and it is kept as text with every digit. A double
  // would round it, as it is above 2^53.
  CHECK(message.nonce == "1299999999999999999");
  CHECK(message.author.display_name_styles->colors[1] == 65280);
  // One role comes as a text and the other as a number; both must become ids.
  CHECK(message.member->roles == std::vector<Snowflake>{{17}, {18}});
  // 5000000000 is above 4294967295, so a size of 32 bits would fail here.
  CHECK(message.attachments[0].size == 5'000'000'000);
  // The sample answers message 12, which itself answers 11, so the record has to nest more than
  // one level.
  CHECK(message.referenced_message->referenced_message->id == Snowflake{11});
  CHECK(message.message_snapshots[0].message.content == "forwarded");
  CHECK(message.components[1].accessory->media->url == "m");
  CHECK(message.poll->answers[0].poll_media.emoji->name == "🍵");
  CHECK(message.thread->position == -1);
  const PermissionOverwrite& overwrite = message.thread->permission_overwrites[0];
  // The overwrite's type comes as the word "member". Its allow "1024" is bit 10, the one for
  // viewing a channel, and the deny that is no number gives no bits instead of failing the
  // message.
  CHECK(overwrite.for_member);
  CHECK(overwrite.allow.has(VIEW_CHANNEL));
  CHECK(overwrite.deny.bits == 0);

  // Keys are written in the table's order, not in that of the input: the sample has the author
  // after the timestamps, here it follows the guild's id at once.
  const std::string text = written(message);
  CHECK(text.starts_with(R"({"id":"1300000000000000000","channel_id":"77","guild_id":"10","author":{"id":"1001",)"));
  CHECK(text.contains(R"("edited_timestamp":null)"));
  // Compares the second writing with the first, not with MESSAGE, whose keys stand in another
  // order.
  CHECK(written(*json::parse_as<Message>(text)) == text);
}

// A list has no keys, so each value belongs to the field at the same place in the record's table:
// "5" is the id, "wave" the name, true the animation flag. Moving a line in such a table therefore
// changes how lists are read.
TEST_CASE("records come as lists too, their fields in order") {
  CHECK(written(*json::parse_as<ReactionEmoji>(R"(["5", "wave", true])")) ==
        R"({"id":"5","name":"wave","animated":true})");
  // The list is shorter than User's table, and the fields that it doesn't reach are no fault. The
  // inner list fills primary_guild by place in the same way.
  const auto user = json::parse_as<User>(R"(["7", "ana", null, "0", null, true, [null, true, "TAG"]])");
  CHECK(user->bot);
  CHECK(user->primary_guild->tag == "TAG");
  // The fifth value, "8", sets bit 3 of the permissions. The eleventh stands for the tags, where
  // premium_subscriber counts because the key is there, although its value is null.
  const auto role =
      json::parse_as<Role>(R"([1, "Mods", 255, 3, "8", null, null, true, false, false, {"premium_subscriber": null}])");
  CHECK(role->permissions.has(ADMINISTRATOR));
  CHECK(role->premium_subscriber);
  // A time with a fraction is cut, not rounded: 10.9 becomes 10.
  CHECK(json::parse_as<Activity>(R"([2, "Radio", null, null, ["wave"], null, ["5", 10.9]])")->timestamps->end == 10);
}

// The faults are compared word for word, so a change to the parser's wording has to be made here
// too.
TEST_CASE("a value of the wrong kind is named") {
  CHECK(fault<User>(R"({"discriminator": 1234})") == "invalid type: integer `1234`, expected a string");
  CHECK(fault<User>(R"({"id": null})") == "invalid type: null, expected a snowflake id");
  CHECK(fault<User>(R"({"id": "12x"})") == "invalid digit found in string");
  // The number is above 18446744073709551615, the largest that 64 bits hold, and must be refused
  // instead of wrapping round. In the same way 300 below is more than the 255 of a u8.
  CHECK(fault<User>(R"({"id": "99999999999999999999"})") == "number too large to fit in target type");
  CHECK(fault<User>(R"({"premium_type": 300})") == "invalid value: integer `300`, expected u8");
  // Null is a fault for the recipients, while the four keys in the next check accept it. Which
  // keys may be null is decided field by field, not for the record as a whole.
  CHECK(fault<Channel>(R"({"recipients": null})") == "invalid type: null, expected a sequence");
  CHECK(fault<Channel>(R"({"user_limit": null, "flags": null, "applied_tags": null, "available_tags": null})").empty());
  CHECK(fault<Guild>(R"({"stickers": 5})") == "invalid type: integer `5`, expected a list, or its JSON text");
  // The same key has different rules in two records: a profile can't do without its user, but a
  // relationship accepts null there.
  CHECK(fault<UserProfile>(R"({"user": null})") == "invalid type: null, expected struct User");
  CHECK(fault<Relationship>(R"({"user": null, "nickname": null})").empty());
}

TEST_CASE("ids are texts of digits or whole numbers") {
  CHECK(json::parse_as<Snowflake>("\"+123\"")->value == 123);
  CHECK(json::parse_as<Snowflake>("18446744073709551615")->value == UINT64_MAX);
  // A bare -1 wraps to the largest 64-bit value, whereas the text "-5" below is refused.
  CHECK(json::parse_as<Snowflake>("-1")->value == UINT64_MAX);
  CHECK(fault<Snowflake>("1.5") == "invalid type: floating point `1.5`, expected a snowflake id");
  // Nothing at all, a sign without digits, a minus, a blank at the end and an overflow each give
  // no id.
  for (const char* text : {"", "+", "-5", "12 ", "99999999999999999999"}) CHECK_FALSE(id_from(text));
  json::Reader list(R"([{"id": 1}, "7", null])");
  std::vector<std::optional<Snowflake>> ids;
  // The record and the null each leave an empty place, and the "7" between them is still found, so
  // an item that is no id doesn't disturb the next one.
  for (json::Items item(list); item.next();) ids.push_back(id_from(list));
  CHECK(ids == std::vector<std::optional<Snowflake>>{{}, Snowflake{7}, {}});
  // Making an id from a time and asking for its time must give the same milliseconds back.
  CHECK(created_ms(snowflake_at(1'700'000'000'000)) == 1'700'000'000'000);
}

TEST_CASE("a guild's lists may come as text, and an update changes only what it names") {
  // The roles are a text that itself holds JSON, ending in a line break. That break is accepted,
  // while the comma after the list in the check on "trailing characters" is not.
  auto guild = *json::parse_as<Guild>(R"({"id": "10", "name": "Hive", "icon": "abc", "features": null,
    "roles": "[{\"id\":\"10\",\"name\":\"@everyone\"}]\n", "emojis": null, "premium_tier": 2})");
  CHECK(guild.roles[0].name == "@everyone");
  // Without a "premium_features" key this stays unset. The update below sends an empty list, which
  // is a value, so the two cases must stay distinct.
  CHECK_FALSE(guild.boost_features);
  CHECK(fault<Guild>(R"({"emojis": "[],"})") == "trailing characters");

  // Each key tries one rule. The id isn't changed, null clears the icon, a tier in an unknown form
  // leaves the old 2, and the emoji whose id is true is dropped while its two neighbours stay. The
  // name isn't mentioned and so remains.
  json::Reader update(R"({"id": "11", "icon": null, "premium_features": [], "premium_tier": "new form", "unknown": 1,
    "emojis": [{"id": "1", "name": "a"}, {"id": true}, {"id": "2", "name": "b"}], "features": ["A"]})");
  apply_partial(guild, update);
  CHECK(guild.id == Snowflake{10});
  CHECK(guild.name == "Hive");
  CHECK(guild.icon.empty());
  CHECK(guild.premium_tier == 2);
  CHECK(guild.emojis.size() == 2);
  CHECK(guild.boost_features->empty());
  CHECK(has_feature(guild, "A"));
}

TEST_CASE("a guild's list is read whole, however long the text is in which it comes") {
  constexpr size_t MANY = 2000;
  // In a raw literal the backslashes stay, so the quotes are escaped for JSON: the list is decoded
  // once as a text and then parsed as a list.
  std::string roles = R"([{\"id\":\"10\",\"name\":\"@everyone\"})";
  // Counting starts at 1 because the first role is already there. The ids run from 10 to 2009,
  // which makes MANY roles.
  for (size_t i = 1; i < MANY; ++i) roles += R"(,{\"id\":\")" + std::to_string(10 + i) + R"(\",\"name\":\"role\"})";
  const std::string text = R"({"id": "10", "roles": ")" + roles + R"(]"})";
  json::Reader reader = json::lenient(text);
  Guild guild;
  REQUIRE(read(reader, guild));
  CHECK(guild.roles.size() == MANY);
}

TEST_CASE("a part of a message in a form we don't know costs only itself") {
  // Joins the content with the number of embeds, so "hi1" means that the text and one embed were
  // kept, and "none" that the whole message was refused.
  const auto text_of = [](std::string_view text) {
    json::Reader reader(text);
    Message message;
    return read_leniently(reader, message) ? message.content + std::to_string(message.embeds.size()) : "none";
  };
  // The bad color is given up but its embed stays, hence the 1.
  CHECK(
      text_of(
          R"({"id": "1", "author": {"id": "2"}, "content": "hi", "embeds": [{"color": "red"}], "components": null})") ==
      "hi1");
  CHECK(text_of(R"({"id": "1", "author": {"id": "2", "public_flags": "0", "clan": 7}, "content": "hi"})") == "hi0");
  CHECK(text_of(R"({"id": "1", "author": {"id": "2"}, "embeds": [{}], "flags": -1, "content": "hi"})") == "hi1");
  // A message can't do without an author: null there refuses all of it, as does a value that is no
  // record.
  CHECK(text_of(R"({"id": "1", "author": null, "content": "hi"})") == "none");
  CHECK(text_of("7") == "none");
}

TEST_CASE("a message keeps no more than people can write, and tells when its text was cut") {
  // The id and the author are always included, since a message with a null author is refused and
  // would never reach the limits.
  const auto message_with = [](std::string_view key, const json::Value& part) {
    return to_text(json::object({{"id", "1"}, {"author", json::object({{"id", "2"}})}, {key, part}}));
  };
  const auto many = [](size_t count, const json::Value& part) { return std::vector<json::Value>(count, part); };
  const std::string word(9000, 'x');
  // Thirty embeds with thirty such fields come to over 16 million letters: 30 × 30 × 18000.
  const json::Value field = json::object({{"name", word}, {"value", word}});
  const json::Value button = json::object({{"type", 2}, {"label", word}});
  // Each text overgrows in its own way: a content of 1048576 letters, long lists, long words
  // within nested lists, and a great many empty records, which are short as text but each become a
  // whole record in memory.
  const std::string endless[] = {
      message_with("content", std::string(1 << 20, 'x')),
      message_with("reactions", many(30'000, json::object({{"emoji", json::object({{"name", "a"}})}}))),
      message_with("embeds", many(30, json::object({{"title", word}, {"fields", many(30, field)}}))),
      message_with("components",
                   many(9, json::object({{"type", 9}, {"accessory", button}, {"components", many(90, button)}}))),
      message_with("embeds", many(100'000, json::object({}))),
      message_with("mentions", many(100'000, json::object({}))),
  };
  for (const std::string& text : endless) {
    json::Reader reader(text);
    Message message;
    REQUIRE(read_leniently(reader, message));
    const std::string kept = written(message);
    // Shows only the start on a failure, as the text may be hundreds of thousands of letters long.
    CAPTURE(kept.substr(0, 200));
    CHECK(kept.size() < 700'000);
    // No input fills both lists, so the sum bounds whichever one is filled.
    CHECK(message.embeds.size() + message.mentions.size() < 1000);
    // Only the first text has a content, and that is the one which gets cut. For the others the
    // flag must stay false, although their lists or words were shortened.
    CHECK(message.is_cut == !message.content.empty());
    // The flag and the cut content must survive writing and reading, so that a stored message
    // still tells that it was cut, and isn't cut further.
    CHECK(json::parse_as<Message>(kept)->is_cut == message.is_cut);
    CHECK(json::parse_as<Message>(kept)->content == message.content);
  }
}

TEST_CASE("the largest message that people can post is kept whole, with the one that it answers") {
  const auto many = [](size_t count, const json::Value& part) { return std::vector<json::Value>(count, part); };
  const std::string address = "https://media.discordapp.net/" + std::string(300, 'a'), name(32, 'n');
  const json::Value picture = json::object({{"url", address}, {"proxy_url", address}});
  // With 25 fields of 1 + 21 letters, a title and an author's name of one letter each, an embed
  // has 552 letters of text, and ten of them have 5520.
  const json::Value field = json::object({{"name", "n"}, {"value", std::string(21, 'v')}});
  const json::Value embed = json::object({{"title", "t"},
                                          {"url", address},
                                          {"image", picture},
                                          {"author", json::object({{"name", "a"}, {"icon_url", address}})},
                                          {"fields", many(25, field)}});
  const json::Value user = json::object({{"id", "2"}, {"username", name}, {"global_name", name}, {"avatar", name}});
  const json::Value button = json::object({{"type", 2}, {"label", "b"}, {"custom_id", std::string(100, 'i')}});
  // Eight rows with four buttons each make 40 components, counting the rows.
  json::Value message = json::object({
      {"id", "1"},
      {"author", user},
      {"content", std::string(4000, 'x')},
      {"embeds", many(10, embed)},
      {"attachments", many(10, json::object({{"id", "3"}, {"url", address}, {"proxy_url", address}}))},
      {"components", many(8, json::object({{"type", 1}, {"components", many(4, button)}}))},
      {"mentions", many(90, user)},
      {"reactions", many(20, json::object({{"emoji", json::object({{"id", "4"}, {"name", name}})}}))},
  });
  // The answered message is a copy of this one, so the limits have to leave room for everything
  // twice, once on each level.
  message.set("referenced_message", message);
  const std::string text = to_text(message);
  json::Reader reader(text);
  Message read;
  REQUIRE(read_leniently(reader, read));
  // Both levels must pass the same checks. REQUIRE stops at a missing answered message before it
  // is dereferenced.
  for (const Message* each : std::initializer_list<const Message*>{&read, read.referenced_message.get()}) {
    REQUIRE(each);
    CHECK(each->embeds.size() == 10);
    // Looks into the last items as well, because the right number of embeds or components doesn't
    // show that their own contents came whole.
    CHECK(each->embeds.back().fields.size() == 25);
    CHECK(each->components.back().components.back().custom_id.size() == 100);
    CHECK(each->mentions.size() == 90);
    CHECK(each->reactions.back().emoji.name == name);
    CHECK(each->content.size() == 4000);
  }
}

TEST_CASE("a thread begins with the message that it is about") {
  const json::Value first = *json::parse(MESSAGE);
  // The outer message has its own id, channel and type but an empty content. The author, text and
  // attachments that are checked below come from the message it refers to.
  const json::Value starter = json::object({{"id", "5"},
                                            {"channel_id", "6"},
                                            {"type", 21},
                                            {"author", json::object({{"id", "1009"}})},
                                            {"content", ""},
                                            {"referenced_message", first}});
  const auto message = json::parse_as<Message>(to_text(starter));
  REQUIRE(message);
  CHECK(message->id == Snowflake{5});
  CHECK(message->channel_id == Snowflake{6});
  CHECK(message->type == 21);
  CHECK(message->author.username == "ana");
  CHECK(message->content == first["content"].text());
  CHECK(message->attachments.size() == 1);
  // The sample has a reaction, but it isn't carried over with the rest.
  CHECK(message->reactions.empty());
  CHECK_FALSE(message->components[0].components[0].disabled);  // a link
  // What was taken over has to be written as the message's own content, or it would be lost on the
  // next reading.
  CHECK(json::parse_as<Message>(written(*message))->content == message->content);
}

TEST_CASE("an edited message keeps what the edit doesn't name") {
  auto message = *json::parse_as<Message>(MESSAGE);
  // Mixes good values with ones that can't be read: "?" is no answer to pinned, and a list is no
  // attachment id. Both must leave what the message had.
  json::Reader update(
      R"({"content": "new", "edited_timestamp": "2026-03-01T00:00:00+00:00", "embeds": [], "pinned": "?",
                          "reactions": [], "attachments": [{"id": []}],
          "call": {"participants": ["7"], "ended_timestamp": "2026-03-01T00:00:00+00:00"}})");
  apply_update(message, update);
  CHECK(message.content == "new");
  // An empty list of embeds removes them, whereas the empty list of reactions in the same update
  // leaves the old reaction in place.
  CHECK(message.embeds.empty());
  CHECK(message.pinned);
  CHECK(message.attachments.size() == 1);
  CHECK(message.reactions.size() == 1);
  CHECK(message.call->ended_timestamp == "2026-03-01T00:00:00+00:00");
}

TEST_CASE("the end of a poll brings its last counts, and leaves my votes") {
  Poll poll{.expiry = "2099"};
  // The poll has no results yet, so the vote creates them, with one entry for answer 1.
  apply_vote(poll, 1, true, true);
  // Has the same expiry and counts for answer 2 alone. If it were taken, the first entry would no
  // longer come from the vote.
  apply_update(poll, {.expiry = "2099", .results = PollResults{.answer_counts = {{.id = 2, .count = 5}}}});
  CHECK(poll.results->answer_counts.size() == 1);  // the votes that came since are newer
  // This update carries a leading true in its results and an earlier expiry, and its counts are
  // taken: 4 for the first answer and 5 for the second. It sets no vote of mine, so the one on
  // answer 1 can only have been kept from before.
  apply_update(poll, {.expiry = "2026", .results = PollResults{true, {{.id = 1, .count = 4}, {.id = 2, .count = 5}}}});
  CHECK(poll.expiry == "2026");
  CHECK(poll.results->answer_counts[0].count == 4);
  CHECK(poll.results->answer_counts[0].me_voted);
  CHECK_FALSE(poll.results->answer_counts[1].me_voted);
}

}
