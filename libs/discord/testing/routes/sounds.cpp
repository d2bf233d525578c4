/*
 * Describes a guild's own soundboard sounds as a collection, lists them and puts two in the
 * kitchen guild. The complete hook checks each new or edited sound, and for a new one it also
 * makes the server's fields and stores the audio. The record and the audio are kept apart and meet
 * only through the sound's id.
 */
#include "base/json/parse.h"
#include "discord/testing/collection.h"
#include "discord/testing/furniture.h"
#include "discord/testing/records.h"

namespace discord::testing {
namespace {

using json::object, json::Value;

constexpr std::string_view NEW_SOUND = R"({"name": "", "volume": 1.0, "emoji_id": null, "emoji_name": null})";

// Draws a new id at each call, so it is for new sounds only; an edited one would lose its
// identity.
Value uploaded(const Value& sound, const Guild& guild, const Person& user) {
  return merged(
      sound,
      object({{"sound_id", new_id()}, {"guild_id", guild.id}, {"available", true}, {"user", user_record(user)}}));
}

void complete(Call& call, Guild& guild, Value& sound, bool is_new) {
  require_text(sound, "name", 2, 32);
  // Both ends are allowed, and a volume that is null counts as 1.
  if (const double volume = sound["volume"].number().value_or(1); volume < 0 || volume > 1)
    refuse_field("volume", "Must be between 0 and 1.");
  // An edit ends here and leaves the id, the uploader and the audio alone.
  if (!is_new) return;
  std::string file = bytes_in_data_address(call.body, "sound");
  sound = uploaded(sound, guild, *call.me);
  // The path needs the id that uploaded has just drawn. Downloads look for the file under this
  // same path, so the two must change together.
  call.world.files["soundboard-sounds/" + std::string(sound["sound_id"].text())] = std::move(file);
}

// These records carry their id as "sound_id", hence the key.
constexpr Collection SOUND_LIST{
    .name = "soundboard_sounds",
    .path = "/guilds/:/soundboard-sounds",
    .record_path = "/guilds/:/soundboard-sounds/:",
    .key = "sound_id",
    .needs = model::MANAGE_GUILD_EXPRESSIONS,
    .own_needs = model::CREATE_GUILD_EXPRESSIONS,
    .every_member_reads = true,
    .defaults = NEW_SOUND,
    .complete = complete,
    .created_status = 201,
    .dispatch = {"GUILD_SOUNDBOARD_SOUND_CREATE", "GUILD_SOUNDBOARD_SOUND_UPDATE", "GUILD_SOUNDBOARD_SOUND_DELETE"},
    .audit = {130, 131, 132},
    .unknown = "Unknown Sound",
    .unknown_code = 10097,
};

Answer list(Call& call) {
  return ok(object({{"items", call.guild().collections[SOUND_LIST.name]}}));
}

void furnish_sounds(World& world) {
  Guild& kitchen = world.guilds.at(KITCHEN);
  // What is left out comes from NEW_SOUND: the kettle has volume 1.0 and the bell no emoji. No
  // audio is stored for either, so a download gives a tone.
  for (const Value& fields :
       {object({{"name", "Kettle"}, {"emoji_name", "🍵"}}), object({{"name", "Dinner Bell"}, {"volume", 0.5}})}) {
    kitchen.collections[SOUND_LIST.name].push_back(
        uploaded(merged(*json::parse(NEW_SOUND), fields), kitchen, *world.person_by_name("ana")));
  }
}

constexpr Route ROUTES[] = {{"GET", "/guilds/:/soundboard-sounds", list}};

}

extern const Subject SOUNDS{.routes = ROUTES, .collections = {&SOUND_LIST}, .furnish = furnish_sounds};

}
