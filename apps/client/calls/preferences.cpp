#include "calls/preferences.h"

#include <cmath>
#include <map>

#include "app/account/session.h"
#include "backend/commands/voice.h"
#include "backend/link.h"
#include "calls/golive/streams.h"
#include "calls/hotkey.h"
#include "calls/voice_call.h"
#include "voice/call/controls.h"

namespace prefs {
namespace {

using app::App, discord::model::Snowflake;
using Gains = std::map<Snowflake, float>;  // 1 for users who aren't in it

struct VoiceFile {
  std::filesystem::path path;
  static constexpr auto lives = base::Lives::Program;
};

struct SentGains {
  Gains gains;
  static constexpr auto lives = base::Lives::Program;
};

voice::AudioSettings audio_settings(const VoicePrefs& prefs) {
  return {.input_device = prefs.input_device,
          .output_device = prefs.output_device,
          .input_gain = prefs.input_volume / 100,
          .output_gain = prefs.output_volume / 100,
          .gate_threshold_db = prefs.input_sensitivity,
          .voice_isolation = prefs.voice_isolation,
          .echo_cancellation = prefs.custom_profile ? prefs.echo_cancellation : prefs.voice_isolation,
          .automatic_gain_control = prefs.custom_profile ? prefs.automatic_gain_control : prefs.voice_isolation,
          .listen_to_mic = prefs.listen_to_mic};
}

Gains user_gains(const VoicePrefs& prefs) {
  Gains gains;
  for (const auto& entry : prefs.user_volumes)
    if (const auto user = discord::model::id_from(entry.first)) gains[*user] = user_percent(prefs, *user) / 100;
  for (const uint64_t user : prefs.local_mutes) gains[Snowflake{user}] = 0;
  return gains;
}

void send_changed_gains(App& app, const Gains& wanted) {
  const Gains before = std::exchange(app.state<SentGains>().gains, wanted);
  for (const auto& [user, gain] : before)
    if (!wanted.contains(user)) send_command(app.link(), app::commands::SetUserVolume{user, 1});
  for (const auto& [user, gain] : wanted)
    if (!before.contains(user) || before.at(user) != gain)
      send_command(app.link(), app::commands::SetUserVolume{user, gain});
}

void set_percent(std::map<std::string, float>& volumes, Snowflake user, float percent) {
  if (std::lround(percent) == 100)
    volumes.erase(to_string(user));
  else
    volumes[to_string(user)] = percent;
}

}

void load_voice(App& app, const std::filesystem::path& file) {
  app.state<VoiceFile>().path = file;
  app.state<VoicePrefs>() = read_voice_prefs(file);
  apply_voice(app);
}

void apply_voice(App& app) {
  const auto& prefs = app.state<VoicePrefs>();
  voice::controls().apply(audio_settings(prefs));
  voice::controls().hardware_video = prefs.video_hardware_acceleration;
  hotkey::set_push_to_talk(prefs.push_to_talk ? prefs.ptt_key : 0, voice_call::current(app));
  send_changed_gains(app, user_gains(prefs));
  golive::apply_volumes(app);
}

void save_voice(App& app) {
  apply_voice(app);
  const std::filesystem::path& file = app.state<VoiceFile>().path;
  if (!file.empty()) write_voice_prefs(file, app.state<VoicePrefs>());
}

void follow_server(App& app, toolkit::Context&) {
  const auto& session = app.state<app::Session>();
  if (!session.demo && !session.server.empty() && turn_to_server(app.state<VoicePrefs>(), session.server))
    save_voice(app);
}

void set_device(App& app, Direction direction, std::optional<voice::AudioDevice> device) {
  auto& prefs = app.state<VoicePrefs>();
  const bool is_input = direction == Direction::Input;
  (is_input ? prefs.input_device : prefs.output_device) = device.transform([](auto& chosen) { return chosen.id; });
  (is_input ? prefs.input_name : prefs.output_name) = device.transform([](auto& chosen) { return chosen.name; });
  save_voice(app);
}

void set_user_percent(App& app, Snowflake user, float percent) {
  set_percent(app.state<VoicePrefs>().user_volumes, user, percent);
  apply_voice(app);
}

void set_stream_percent(App& app, Snowflake streamer, float percent) {
  set_percent(app.state<VoicePrefs>().stream_volumes, streamer, percent);
  apply_voice(app);
}

void set_locally_muted(App& app, Snowflake user, bool muted) {
  auto& mutes = app.state<VoicePrefs>().local_mutes;
  std::erase(mutes, user.value);
  if (muted) mutes.push_back(user.value);
  apply_voice(app);
}

}
