/*
 * Keeps the guilds' sound lists up to date and plays sounds into and from the call.
 * request_guild_sounds asks for lists, sounds_listed stores them, and sound_changed and
 * sound_deleted then edit single entries. send_sound plays the user's own sound at once and notes
 * it in LastSent, by which effect_sent recognises the echo and doesn't play it twice.
 */
#include "ui/soundboard/sound_lists.h"

#include <algorithm>

#include "app/requests.h"
#include "app/toasts.h"
#include "backend/commands/soundboard.h"
#include "backend/link.h"
#include "base/json/reader.h"
#include "calls/preferences.h"
#include "calls/voice_call.h"
#include "discord/model/lenient.h"
#include "discord/routes/soundboard.h"
#include "store/members.h"
#include "store/store.h"
#include "store/users.h"
#include "toolkit/context.h"
#include "ui/soundboard/sounds.h"

namespace ui::soundboard {
namespace {

using discord::model::id_from;

// The guilds whose sounds were requested. They are requested again after a new gateway session or a new joining, as
// nobody reports what changed before that.
struct Requested {
  std::string session;
  std::map<Snowflake, Snowflake> guilds{};  // and when I joined them
};

// The service also sends a sound back to the user who played it and has heard it already.
struct LastSent {
  Snowflake sound{};
  double at = 0;
};

// Only the last sound is remembered. Sending it again at second 10 makes echoes count until just
// before second 14.
bool is_own_echo(App& app, Snowflake user, Snowflake sound) {
  constexpr double ECHO_SECONDS = 4;
  const auto& last = app.state<LastSent>();
  return store::is_me(app.store(), user) && last.sound == sound && app.ctx().input().time - last.at < ECHO_SECONDS;
}

}

void request_guild_sounds(App& app) {
  auto& requested = app.state<Requested>();
  // A new session empties the record, so every guild counts as new below. The lists already stored
  // stay until replies replace them.
  if (requested.session != app.store()->gateway_session_id) requested = {app.store()->gateway_session_id};
  commands::RequestSoundboardSounds request;
  for (const auto& [id, guild] : app.store()->guilds) {
    const store::Member* me = app.store()->me ? store::member(app.store(), id, app.store()->me->id) : nullptr;
    const Snowflake joined = me ? me->joined : Snowflake();
    const auto [known, is_new] = requested.guilds.try_emplace(id, joined);
    // The exchange stores the new joining and yields the old one to compare with. Somebody who
    // left a guild and came back has a different value, so its sounds are requested again.
    if (is_new || std::exchange(known->second, joined) != joined) request.guilds.push_back(id);
  }
  // Opening the picker again in the same session usually finds nothing to ask for and sends no
  // command.
  if (!request.guilds.empty()) send_command(app.link(), std::move(request));
}

void send_sound(App& app, const SoundboardSound& sound) {
  // Both refusals come before anything is sent or counted. The first also ensures there is a call
  // to take the channel from.
  if (!voice_call::is_connected(app)) return app::toast_error(app, "Join a voice channel to use the soundboard.");
  if (voice_call::is_deafened(app)) return app::toast_error(app, "You can't use the soundboard while deafened.");
  app::request(app, routes::send_sound(voice_call::current(app)->channel, sound), "Couldn't play the sound: {e}");
  app.state<LastSent>() = {sound.id, app.ctx().input().time};
  // Counted without waiting for the request's outcome. An open picker keeps its order, as it works
  // with its own copy of the counts.
  ++app.state<prefs::VoicePrefs>().sound_uses[to_string(sound.id)];
  prefs::save_voice(app);
  play_sound(app, sound.id, sound.volume, app.store()->me->id);
}

void sounds_listed(App& app, json::Reader& reader) {
  const json::Value list = reader.value();
  const auto guild = id_from(list["guild_id"]);
  if (!guild) return;
  // Replaces the guild's whole list, so sounds missing from the new one disappear.
  auto& sounds = app.state<GuildSounds>().lists[*guild] = discord::model::read_sound_list(list["soundboard_sounds"]);
  // The tiles judge by the sound's guild whether it can be used; one without a guild would pass as
  // a default sound.
  for (SoundboardSound& sound : sounds) sound.guild = guild;
}

void sound_changed(App& app, json::Reader& reader) {
  SoundboardSound sound;
  if (!read(reader, sound) || !sound.guild) return;
  auto& sounds = app.state<GuildSounds>().lists[*sound.guild];
  // Serves new and changed sounds alike: a known one is replaced where it stands, an unknown one
  // goes to the end.
  if (const auto known = std::ranges::find(sounds, sound.id, &SoundboardSound::id); known != sounds.end())
    *known = std::move(sound);
  else
    sounds.push_back(std::move(sound));
}

void sound_deleted(App& app, json::Reader& reader) {
  SoundboardSound gone;
  if (!read(reader, gone) || !gone.guild) return;
  auto& lists = app.state<GuildSounds>().lists;
  // Uses find, as lists[...] would add an empty list for a guild that has none.
  if (const auto list = lists.find(*gone.guild); list != lists.end())
    std::erase_if(list->second, [&](const SoundboardSound& sound) { return sound.id == gone.id; });
}

void effect_sent(App& app, json::Reader& reader) {
  const json::Value effect = reader.value();
  const auto sound = id_from(effect["sound_id"]), channel = id_from(effect["channel_id"]);
  // Effects from channels the user isn't in are ignored.
  if (!sound || !channel || !voice_call::is_in(app, *channel)) return;
  const auto user = id_from(effect["user_id"]);
  if (user && is_own_echo(app, *user, *sound)) return;
  // A missing volume counts as 1, and without a user the channel's id is passed in its place.
  play_sound(app, *sound, float(discord::model::taken<double>(effect["sound_volume"]).value_or(1)),
             user.value_or(*channel));
}

}
