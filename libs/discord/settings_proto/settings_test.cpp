/*
 * Checks the settings code from bytes to values and back. One case changes a decoded record and
 * then looks for the fields that the change shouldn't touch, the next feeds in cut and malformed
 * bytes, and the last covers usage ranking and favourite GIFs.
 */
#include <doctest/doctest.h>

#include "base/text/encodings.h"
#include "discord/settings_proto/fields.h"
#include "discord/settings_proto/folder_moves.h"
#include "discord/settings_proto/frecency.h"
#include "discord/settings_proto/settings.h"

using namespace discord::settings_proto;
using discord::model::CustomStatus;

namespace {

// Each use carries a different value, so a check can tell which level a surviving field came from.
constexpr uint32_t UNKNOWN = 99;

// A record with a field that this client doesn't know at every level.
std::string record() {
  std::string versions, status, folder, folders, all;
  append_number(versions, 3, 7);
  append_bytes(all, 1, versions);
  append_wrapped(status, 1, std::string_view("idle"));
  append_number(status, UNKNOWN, 1);
  append_bytes(all, 11, status);
  // Two packed 64-bit ids, 5 and 6, lowest byte first. The length is given because the literal
  // holds zero bytes, where it would otherwise end.
  append_bytes(folder, 1, std::string("\x05\0\0\0\0\0\0\0\x06\0\0\0\0\0\0\0", 16));
  append_wrapped(folder, 2, uint64_t(1));
  append_wrapped(folder, 3, std::string_view("Friends"));
  append_number(folder, UNKNOWN, 2);
  append_bytes(folders, 1, folder);
  append_number(folders, UNKNOWN, 3);
  append_bytes(all, 14, folders);
  append_number(all, UNKNOWN, 4);
  return all;
}

}

TEST_CASE("settings are read, changed and written back with all they held") {
  auto settings = decode_user_settings(record());
  REQUIRE(settings);
  CHECK(settings->data_version == 7);
  CHECK(settings->status == "idle");
  REQUIRE(settings->guild_folders.size() == 1);
  CHECK(settings->guild_folders[0].name == "Friends");
  CHECK(settings->guild_folders[0].guild_ids == std::vector<Snowflake>{{5}, {6}});
  CHECK(encode_fields(settings->fields) == record());

  // Guild 6 leaves the folder for an entry of its own at the top; the old folder follows with its
  // unknown field.
  const auto moved = move_guild(settings->fields, {6}, int(Placement::Top), 0);
  REQUIRE(moved.what == Move::Done);
  CHECK(moved.changed.size() == 1);
  const auto folders = guild_folders(moved.changed);
  REQUIRE(folders.size() == 2);
  CHECK(folders[0].guild_ids == std::vector<Snowflake>{{6}});
  CHECK_FALSE(folders[1].unread.empty());
  CHECK(field_at_path(moved.changed, {14, UNKNOWN}) == 3);
  // The first move is already stored in settings->fields, so the same move again finds nothing to
  // do.
  CHECK(move_guild(settings->fields, {6}, int(Placement::Top), 0).what == Move::Unchanged);

  const CustomStatus custom{.text = "cooking", .emoji_name = "🍰", .expires_at_ms = 1000};
  const auto update = status_update(settings->fields, "dnd", custom);
  REQUIRE(update);
  const auto merged = decode_user_settings(encode_fields(merge_fields(settings->fields, *parse_base64(*update))));
  REQUIRE(merged);
  CHECK(merged->status == "dnd");
  REQUIRE(merged->custom_status);
  CHECK(merged->custom_status->text == "cooking");
  CHECK(merged->custom_status->expires_at_ms == 1000);
  CHECK(field_at_path(merged->fields, {11, UNKNOWN}) == 1);
  CHECK(field_at_path(merged->fields, {UNKNOWN}) == 4);
}

TEST_CASE("a settings record that is cut anywhere is refused or read in part, never misread") {
  const std::string whole = record();
  for (size_t size = 0; size < whole.size(); ++size) {
    const auto settings = decode_user_settings(std::string_view(whole).substr(0, size));
    // Cuts between top-level fields can decode: 4 bytes leave field 1 whole, while 3 leave its
    // length promising a byte that's gone. Whatever does decode must encode to the same bytes.
    if (settings) CHECK(encode_fields(settings->fields) == whole.substr(0, size));
  }
  // Field 1 claims a length of 2^63 - 1, the most that nine varint bytes hold, with nothing after
  // it.
  CHECK_FALSE(decode_user_settings("\x0A\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF\x7F"));
  CHECK_FALSE(decode_user_settings_base64("%"));
}

TEST_CASE("what is used most and lately comes first, and a favourite GIF is added and taken away") {
  constexpr uint64_t DAY = 24ull * 3600 * 1000, NOW = 20000 * DAY;
  FrecencyMap map;
  for (int i = 0; i < 12; ++i) map["often, long ago"].record_use(NOW - 100 * DAY + i);
  for (int i = 0; i < 2; ++i) map["lately"].record_use(NOW);
  CHECK(map["often, long ago"].recent_uses.size() == 10);
  CHECK(frecent_keys_at(map, NOW, 5) == std::vector<std::string>{"lately", "often, long ago"});
  CHECK(frecent_keys_at(map, NOW, 1).size() == 1);

  auto settings = decode_frecency_settings(encode_frecency_maps(&map, nullptr));
  REQUIRE(settings);
  CHECK(settings->emoji["often, long ago"].total_uses == 12);
  CHECK(settings->emoji["lately"].recent_uses == std::vector<uint64_t>{NOW, NOW});

  // Adding the first URL again makes no second entry but gives it order 3.
  for (const char* url : {"https://a", "https://b", "https://a"})
    apply_favourite_gif(*settings, {.url = url, .src = "s", .width = 3}, true);
  const auto sent = encode_favourite_gifs(*settings, {.url = "https://b"}, false);
  REQUIRE(sent);
  const auto read = decode_frecency_settings(*sent);
  REQUIRE(read);
  REQUIRE(read->favourite_gifs.size() == 1);
  CHECK(read->favourite_gifs[0].url == "https://a");
  CHECK(read->favourite_gifs[0].order == 3);
  // Encoding the removal leaves settings itself as it was.
  CHECK(contains_favourite_gif(*settings, "https://b"));
}
