/*
 * Plays soundboard sounds in voice channels, answers gateway requests for the sounds of guilds,
 * and serves the audio files. A sound is looked up either among the built-in ones or in the
 * collection of a guild that the person belongs to. Playing one sends an effect to the people in
 * the channel, which names the sound but carries no audio; that is downloaded by id. Where no file
 * is stored, a tone is computed on the spot.
 */
#include <cmath>
#include <numbers>
#include <numeric>

#include "discord/gateway/protocol.h"
#include "discord/testing/cues.h"
#include "discord/testing/routes.h"
#include "discord/testing/voice_states.h"

namespace discord::testing {
namespace {

using json::Value;

struct DefaultSound {
  Snowflake id;
  const char *name, *emoji;
};
constexpr DefaultSound DEFAULT_SOUNDS[] = {
    {{1}, "doorbell", "🔔"}, {{2}, "whistle", "🚂"}, {{3}, "gong", "🥁"}, {{4}, "egg timer", "⏲️"}};

// Half a second of a fading tone, as a WAV file.
std::string tone_file(double hertz) {
  // Half of RATE is half a second: 4000 samples of 2 bytes, so 8000 bytes of sound after a header
  // of 44.
  constexpr uint32_t RATE = 8000, SAMPLES = RATE / 2;
  std::string file;
  // Writes the lowest byte first, as WAV requires, whatever the machine's own order: 8000 in two
  // bytes becomes 0x40, 0x1F.
  const auto append = [&](uint32_t number, int bytes) {
    for (int place = 0; place < bytes; ++place) file += char(number >> 8 * place);
  };
  file += "RIFF";
  // The size doesn't count the tag and the size field themselves: 36 bytes of header are still to
  // come, then the samples.
  append(36 + 2 * SAMPLES, 4);
  file += "WAVEfmt ";
  // Two of these numbers hold a pair of 16-bit fields each, the first field in the low half: PCM
  // format 1 with 1 channel, and 2 bytes per frame with 16 bits per sample. The leading 16 is the
  // length of this block, and 2 * RATE is the bytes per second.
  for (const uint32_t field : {16u, 0x0001'0001u, RATE, 2 * RATE, 0x0010'0002u}) append(field, 4);  // mono, 16 bits
  file += "data";
  append(2 * SAMPLES, 4);
  // The product is computed as a double from left to right, so the fade falls evenly from 1
  // towards 0; dividing the two integers first would silence all but the start. The step through
  // int16_t is needed because a negative double can't be converted to an unsigned type.
  for (uint32_t n = 0; n < SAMPLES; ++n)
    append(uint16_t(int16_t(8000 * std::sin(2 * std::numbers::pi * hertz * n / RATE) * (SAMPLES - n) / SAMPLES)), 2);
  return file;
}

std::vector<Value> default_sounds() {
  std::vector<Value> records;
  for (const DefaultSound& sound : DEFAULT_SOUNDS)
    records.push_back(json::object({{"sound_id", sound.id},
                                    {"name", sound.name},
                                    {"volume", 1},
                                    {"emoji_id", Value()},
                                    {"emoji_name", sound.emoji},
                                    {"available", true}}));
  return records;
}

// Empty for a guild that the person isn't in.
std::vector<Value> guild_sounds(World& world, Snowflake guild, Snowflake person) {
  const auto found = world.guilds.find(guild);
  if (found == world.guilds.end() || !found->second.members.contains(person)) return {};
  return found->second.collections["soundboard_sounds"];
}

Answer list_default_sounds(Call&) {
  return ok(default_sounds());
}

Answer send_sound(Call& call) {
  const Channel& channel = call.channel(model::USE_SOUNDBOARD);
  const VoiceState* const state = voice_state_of(call.world, call.me->id);
  // Being in some other voice channel isn't enough.
  if (!state || state->channel != channel.id)
    refuse(400, "User must be in voice channel to send voice channel effect", 50168);

  const Value& source = call.body["source_guild_id"];
  // With a source guild, only that guild's sounds are searched, not the default ones. A guild that
  // the caller isn't in gives an empty list, and so ends in "Unknown Sound".
  const auto sounds = source.is_null() ? default_sounds() : guild_sounds(call.world, id_of(source), call.me->id);
  const auto sound = std::ranges::find(sounds, id_of(call.body["sound_id"]),
                                       [](const Value& sound) { return id_of(sound["sound_id"]); });
  if (sound == sounds.end()) refuse(404, "Unknown Sound", 10097);

  const Value effect = json::object({{"channel_id", channel.id},
                                     {"guild_id", channel.guild},
                                     {"user_id", call.me->id},
                                     {"sound_id", (*sound)["sound_id"]},
                                     {"sound_volume", (*sound)["volume"]}});
  for (const Snowflake person : people_in_voice(call.world, channel.id))
    call.world.tell(person, "VOICE_CHANNEL_EFFECT_SEND", effect);
  return done();
}

void hear(World& world, Person& person, std::string_view, int op, const Value& d) {
  // Each guild that is asked for gets a dispatch of its own, with an empty list if the person
  // isn't a member.
  if (op != gateway::OP_SOUNDS) return;
  for (const Value& guild : d["guild_ids"].items())
    world.tell(
        person.id, "SOUNDBOARD_SOUNDS",
        json::object({{"guild_id", guild}, {"soundboard_sounds", guild_sounds(world, id_of(guild), person.id)}}));
}

// A sound that nobody has uploaded is a tone. Its pitch depends on the id.
Answer download_sound(Call& call) {
  const auto file = call.world.files.find("soundboard-sounds/" + std::string(call.parts[0]));
  // The remainder keeps the pitch between 330 and 990 hertz: id 3 gives 660, and so does id 10.
  return {200, file != call.world.files.end() ? file->second : tone_file(double(330 + 110 * (call.id(0).value % 7))),
          "application/octet-stream"};
}

// A cue's pitch depends on its file name.
Answer download_cue(Call& call) {
  if (!call.world.state<Cues>().are_served) refuse(404, "404: Not Found", 0);
  const std::string_view name = call.parts[0];
  // The sum of the characters picks one of 23 pitches from 400 to 950 hertz. "ab" is 97 + 98 =
  // 195, which leaves 11 and gives 675.
  return {200, tone_file(400 + 25 * (std::accumulate(name.begin(), name.end(), 0u) % 23)), "application/octet-stream"};
}

// clang-format off
constexpr Route ROUTES[] = {
    {"GET", "/soundboard-default-sounds", list_default_sounds},
    {"POST", "/channels/:/send-soundboard-sound", send_sound},
    {"GET", "/cdn/soundboard-sounds/:", download_sound, true},
    {"GET", "/assets/:", download_cue, true},
};
// clang-format on

}

extern const Subject SOUNDBOARD_PLAYING{.routes = ROUTES, .hear = hear};

}
