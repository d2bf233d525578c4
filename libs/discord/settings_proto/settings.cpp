/*
 * Reads Discord's account settings out of their protobuf bytes and writes single changes back
 * without losing fields it has no use for. Decoding splits the record into a map from top-level
 * field number to raw bytes; the readers copy what they know into UserSettings, which keeps the
 * map too. A change works on that map: it rebuilds one top-level field, carries over the subfields
 * it doesn't touch and hands back that field alone, for merging or sending. Folder moves also
 * store the rebuilt field in the map they were given.
 */
#include "discord/settings_proto/settings.h"

#include <algorithm>
#include <bit>

#include "base/text/encodings.h"
#include "discord/settings_proto/fields.h"
#include "discord/settings_proto/folder_moves.h"

namespace discord::settings_proto {
namespace {

// Fields of the whole record, then of its parts.
constexpr uint32_t VERSIONS = 1, VOICE_AND_VIDEO = 5, TEXT_AND_IMAGES = 6, STATUS = 11, LOCALISATION = 12,
                   APPEARANCE = 13, FOLDERS = 14, FAVOURITES = 15;
constexpr uint32_t DATA_VERSION = 3;
constexpr uint32_t STATUS_NAME = 1, CUSTOM_STATUS = 2, STATUS_EXPIRY = 4;
constexpr uint32_t TEXT = 1, EMOJI_ID = 2, EMOJI_NAME = 3, EXPIRY = 4, LABEL = 6;
constexpr uint32_t AFK_TIMEOUT = 6;
constexpr uint32_t SPOILER_MODE = 4;
constexpr uint32_t LOCALE = 1;
constexpr uint32_t CLIENT_THEME = 3, PRESET = 2, ANGLE = 3;
constexpr uint32_t FOLDER = 1, GUILD_IDS = 1, FOLDER_ID = 2, FOLDER_NAME = 3, FOLDER_COLOUR = 4;
constexpr uint32_t FAVOURITE = 1, FAVOURITES_SHOWN = 3, KEY = 1, VALUE = 2;
constexpr uint32_t NICKNAME = 1, KIND = 2, POSITION = 3, PARENT = 4;
constexpr uint32_t WRAPPED = 1;
constexpr uint64_t IS_CATEGORY = 2;

std::string_view records(const Fields& fields, uint32_t number) {
  const auto found = fields.find(number);
  return found == fields.end() ? std::string_view() : found->second;
}

// The bytes of a part; empty when it isn't there.
std::string_view part(const Fields& fields, uint32_t number) {
  const auto value = value_at_path(records(fields, number), {number});
  return value ? value->bytes : std::string_view();
}

model::CustomStatus read_custom_status(std::string_view message) {
  model::CustomStatus status;
  for (WireFields field(message); field.next();) {
    const auto& [type, number, bytes] = field.value;
    if (field.number == TEXT) status.text = bytes;
    if (field.number == EMOJI_ID && number) status.emoji_id = Snowflake{number};
    if (field.number == EMOJI_NAME && !bytes.empty()) status.emoji_name = bytes;
    if (field.number == EXPIRY && number) status.expires_at_ms = number;
    if (field.number == LABEL) status.label = string_value(bytes);
  }
  return status;
}

// The expiry in field 4 isn't copied into UserSettings; status_end() fetches it from the raw
// fields.
void read_status(std::string_view message, UserSettings& settings) {
  for (WireFields field(message); field.next();) {
    if (field.number == STATUS_NAME) settings.status = string_value(field.value.bytes).value_or("");
    if (field.number == CUSTOM_STATUS) settings.custom_status = read_custom_status(field.value.bytes);
  }
}

// Whatever isn't recognised goes into unread as whole records, so that write_folder() can put it
// back byte for byte.
GuildFolder read_folder(std::string_view message) {
  GuildFolder folder;
  for (WireFields field(message); field.next();) {
    const std::string_view bytes = field.value.bytes;
    if (field.number == GUILD_IDS) {
      for (const uint64_t id : numbers(field.value, WireType::Fixed64)) folder.guild_ids.push_back({id});
    } else if (field.number == FOLDER_ID) {
      // Ids are signed here but travel as 64 unsigned bits. This cast and the one in
      // write_folder() undo each other, so negative ids survive.
      folder.id = int64_t(number_value(bytes));
    } else if (field.number == FOLDER_NAME) {
      folder.name = string_value(bytes);
    } else if (field.number == FOLDER_COLOUR) {
      folder.color = uint32_t(number_value(bytes));
    } else {
      folder.unread += field.record;
    }
  }
  return folder;
}

std::string write_folder(const GuildFolder& folder) {
  std::string ids, message;
  // Ids are packed as eight bytes each, lowest first: 5 becomes 05 followed by seven zero bytes.
  for (const Snowflake id : folder.guild_ids)
    for (int i = 0; i < 8; ++i) ids += char(id.value >> (8 * i));
  if (!ids.empty()) append_bytes(message, GUILD_IDS, ids);
  // Only optionals that are set get written, so a folder with id 0 stays distinct from one without
  // an id.
  if (folder.id) append_wrapped(message, FOLDER_ID, uint64_t(*folder.id));
  if (folder.name) append_wrapped(message, FOLDER_NAME, *folder.name);
  if (folder.color) append_wrapped(message, FOLDER_COLOUR, uint64_t(*folder.color));
  return message + folder.unread;
}

// Field 14 with these folders. Everything else in it stays.
std::string write_folders(const std::vector<GuildFolder>& folders, std::string_view old) {
  std::string message, record;
  for (const GuildFolder& folder : folders) append_bytes(message, FOLDER, write_folder(folder));
  for (WireFields field(old); field.next();)
    if (field.number != FOLDER) message += field.record;
  append_bytes(record, FOLDERS, message);
  return record;
}

Favourite read_favourite(std::string_view entry) {
  Favourite favourite;
  for (WireFields pair(entry); pair.next();) {
    if (pair.number == KEY) favourite.channel = {pair.value.number};
    if (pair.number != VALUE) continue;
    for (WireFields field(pair.value.bytes); field.next();) {
      const auto& [type, number, bytes] = field.value;
      if (field.number == NICKNAME && !bytes.empty()) favourite.nickname = bytes;
      if (field.number == KIND) favourite.is_category = number == IS_CATEGORY;
      if (field.number == POSITION) favourite.position = uint32_t(number);
      if (field.number == PARENT && number) favourite.parent = Snowflake{number};
    }
  }
  return favourite;
}

void read_favourites(std::string_view message, UserSettings& settings) {
  for (WireFields field(message); field.next();) {
    if (field.number == FAVOURITE) settings.favourites.push_back(read_favourite(field.value.bytes));
    if (field.number == FAVOURITES_SHOWN) settings.favourites_shown = number_value(field.value.bytes) != 0;
  }
  std::ranges::sort(settings.favourites, {}, [](const Favourite& f) { return std::pair(f.position, f.channel); });
}

AccountTheme read_theme(std::string_view appearance) {
  AccountTheme theme;
  if (const auto preset = value_at_path(appearance, {CLIENT_THEME, PRESET}))
    theme.preset = uint32_t(number_value(preset->bytes));
  // This path goes on into the wrapper, unlike the preset's, because the angle's wire type decides
  // how to read it. As Fixed32 the bits are a float, so 0x42B40000 gives 90; with another type the
  // number 90 itself is converted.
  if (const auto angle = value_at_path(appearance, {CLIENT_THEME, ANGLE, WRAPPED})) {
    const bool is_real = WireType(angle->wire_type) == WireType::Fixed32;
    theme.angle = is_real ? std::bit_cast<float>(uint32_t(angle->number)) : float(angle->number);
  }
  return theme;
}

// Gives a map with just the changed top-level field. The part's other subfields are copied in
// order, old copies of this number are dropped, and the new value goes last.
Fields with_wrapped(const Fields& old, uint32_t top, uint32_t number, const auto& value) {
  std::string inside, record;
  for (WireFields field(part(old, top)); field.next();)
    if (field.number != number) inside += field.record;
  append_wrapped(inside, number, value);
  append_bytes(record, top, inside);
  return {{top, record}};
}

// The place callback edits a fresh copy of the folders and tells whether it did anything. An empty
// Moved means unchanged, both when the callback says no and when the rebuilt bytes equal the
// stored ones.
template <class Place> Moved move(Fields& fields, const Place& place) {
  const std::string_view old = part(fields, FOLDERS);
  // Checked before rebuilding, since write_folders() would copy only as far as broken bytes can be
  // read, and the rest would be lost.
  if (!parse_fields(old)) return {Move::Unreadable, {}};
  auto folders = guild_folders(fields);
  if (!place(folders)) return {};
  std::string record = write_folders(folders, old);
  if (record == records(fields, FOLDERS)) return {};
  // old is a view into this entry, so the overwrite has to wait until write_folders() is done with
  // it.
  fields[FOLDERS] = record;
  return {Move::Done, {{FOLDERS, std::move(record)}}};
}

}

std::optional<UserSettings> decode_user_settings(std::string_view bytes) {
  auto fields = parse_fields(bytes);
  if (!fields) return {};
  UserSettings settings;
  settings.data_version = field_at_path(*fields, {VERSIONS, DATA_VERSION}).value_or(0);
  if (const auto locale = value_at_path(part(*fields, LOCALISATION), {LOCALE}))
    settings.locale = string_value(locale->bytes);
  settings.guild_folders = guild_folders(*fields);
  read_status(part(*fields, STATUS), settings);
  read_favourites(part(*fields, FAVOURITES), settings);
  settings.theme = read_theme(part(*fields, APPEARANCE));
  // Moved last because the readers above still look into the map.
  settings.fields = std::move(*fields);
  return settings;
}

std::optional<UserSettings> decode_user_settings_base64(std::string_view text) {
  const auto bytes = text::from_base64(text);
  if (!bytes) return {};
  return decode_user_settings(*bytes);
}

// Only the folders get into the raw fields, which lets move_guild() and move_folder() work on
// settings built this way.
UserSettings UserSettings::from_parts(std::vector<GuildFolder> folders, std::string status,
                                      model::CustomStatus custom_status) {
  UserSettings settings{
      .guild_folders = std::move(folders), .status = std::move(status), .custom_status = std::move(custom_status)};
  settings.fields[FOLDERS] = write_folders(settings.guild_folders, {});
  return settings;
}

// Gives base64 of a record that holds field 11 alone. Name, custom status and expiry are taken out
// and set anew, so a missing custom, or one with neither text nor emoji name, clears the old one.
// A status_end of 0 writes no expiry.
Result<std::string> status_update(const Fields& old, std::string_view status,
                                  const std::optional<model::CustomStatus>& custom, uint64_t status_end) {
  constexpr size_t LONGEST = 65536;
  const base::Error unreadable{"couldn't decode Discord settings"};
  std::string message, record;
  WireFields field(part(old, STATUS));
  while (field.next())
    if (field.number != STATUS_NAME && field.number != CUSTOM_STATUS && field.number != STATUS_EXPIRY)
      message += field.record;
  // next() also returns false on broken bytes, so only this check tells a cut-off field from the
  // end. Going on would drop whatever followed.
  if (field.is_broken()) return std::unexpected(unreadable);
  append_wrapped(message, STATUS_NAME, status);
  if (status_end) append_fixed64(message, STATUS_EXPIRY, status_end);
  if (custom && (!custom->text.empty() || custom->emoji_name)) {
    std::string shown;
    if (!custom->text.empty()) append_bytes(shown, TEXT, custom->text);
    if (custom->emoji_id) append_fixed64(shown, EMOJI_ID, custom->emoji_id->value);
    if (custom->emoji_name) append_bytes(shown, EMOJI_NAME, *custom->emoji_name);
    if (custom->expires_at_ms) append_fixed64(shown, EXPIRY, *custom->expires_at_ms);
    append_bytes(message, CUSTOM_STATUS, shown);
  }
  // Measured before base64 makes it longer; exactly 65536 bytes still pass.
  if (message.size() > LONGEST) return std::unexpected(unreadable);
  append_bytes(record, STATUS, message);
  return text::base64(record);
}

Fields with_favourites_shown(const Fields& old, bool shown) {
  return with_wrapped(old, FAVOURITES, FAVOURITES_SHOWN, uint64_t(shown));
}

Fields with_spoiler_mode(const Fields& old, std::string_view mode) {
  return with_wrapped(old, TEXT_AND_IMAGES, SPOILER_MODE, mode);
}

Fields with_afk_timeout(const Fields& old, uint32_t seconds) {
  return with_wrapped(old, VOICE_AND_VIDEO, AFK_TIMEOUT, uint64_t(seconds));
}

// The status and the custom status end independently. With an end of 1000 and now_ms at 1000, the
// name and expiry go, while a custom status that expires at 2000 stays. One without an expiry
// counts as UINT64_MAX and stays too.
Fields without_ended_status(const Fields& old, uint64_t now_ms) {
  std::string message, record;
  const uint64_t end = status_end(old);
  const bool is_over = end && end <= now_ms;
  for (WireFields field(part(old, STATUS)); field.next();) {
    const bool has_ended = field.number == CUSTOM_STATUS
                               ? read_custom_status(field.value.bytes).expires_at_ms.value_or(UINT64_MAX) <= now_ms
                               : is_over && (field.number == STATUS_NAME || field.number == STATUS_EXPIRY);
    if (!has_ended) message += field.record;
  }
  append_bytes(record, STATUS, message);
  return {{STATUS, record}};
}

uint32_t afk_timeout(const Fields& fields) {
  constexpr uint64_t USUAL = 60;
  // Clamped before narrowing: 2^32 + 60 would otherwise wrap round to 60.
  return uint32_t(
      std::min<uint64_t>(field_at_path(fields, {VOICE_AND_VIDEO, AFK_TIMEOUT}).value_or(USUAL), UINT32_MAX));
}

// Gives 0 for no end, the same value for which status_update() writes none.
uint64_t status_end(const Fields& fields) {
  return field_at_path(fields, {STATUS, STATUS_EXPIRY}).value_or(0);
}

std::string spoiler_mode(const Fields& fields) {
  const auto mode = value_at_path(part(fields, TEXT_AND_IMAGES), {SPOILER_MODE});
  return mode ? string_value(mode->bytes).value_or("") : "";
}

std::vector<GuildFolder> guild_folders(const Fields& fields) {
  std::vector<GuildFolder> folders;
  for (WireFields field(part(fields, FOLDERS)); field.next();)
    if (field.number == FOLDER) folders.push_back(read_folder(field.value.bytes));
  return folders;
}

// The cast doesn't check the range, so placement must already be a valid Placement value.
Moved move_guild(Fields& fields, Snowflake guild, int placement, uint64_t target) {
  return move(fields, [&](auto& folders) { return place_guild(folders, guild, Placement(placement), target); });
}

Moved move_folder(Fields& fields, int64_t folder, int placement, uint64_t target) {
  return move(fields, [&](auto& folders) { return place_folder(folders, folder, Placement(placement), target); });
}

}
