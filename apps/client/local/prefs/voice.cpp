/*
 * Loads and saves the voice settings and answers how loud a person should be. Volumes and mutes in
 * VoicePrefs belong to the server named there, while those of other servers wait in elsewhere.
 * turn_to_server exchanges the two, so it must run before anyone asks for volumes on a newly
 * joined server. The questions leave the settings unchanged.
 */
#include "local/prefs/voice.h"

#include <algorithm>

#include "base/files.h"
#include "base/json/record.h"
#include "voice/call/engine.h"

namespace prefs {

// Declared ahead of voice_fields, whose elsewhere map holds PeopleVolumes. They stand outside the
// unnamed namespace so that a lookup by argument type finds them in prefs.
static bool read(json::Reader&, PeopleVolumes&);
static void write(json::Writer&, const PeopleVolumes&);

namespace {

using discord::model::Snowflake, json::field;

constexpr json::Fields people_fields{
    field<&PeopleVolumes::user_volumes>("user_volumes"),
    field<&PeopleVolumes::stream_volumes>("stream_volumes"),
    field<&PeopleVolumes::local_mutes>("local_mutes"),
};

constexpr json::Fields voice_fields{
    field<&VoicePrefs::input_device>("input_device"),
    field<&VoicePrefs::input_name>("input_name"),
    field<&VoicePrefs::output_device>("output_device"),
    field<&VoicePrefs::output_name>("output_name"),
    field<&VoicePrefs::input_volume>("input_volume"),
    field<&VoicePrefs::output_volume>("output_volume"),
    field<&VoicePrefs::voice_isolation>("voice_isolation"),
    field<&VoicePrefs::automatic_gain_control>("automatic_gain_control"),
    field<&VoicePrefs::echo_cancellation>("echo_cancellation"),
    field<&VoicePrefs::listen_to_mic>("listen_to_mic"),
    field<&VoicePrefs::input_sensitivity>("input_sensitivity"),
    field<&VoicePrefs::sounds>("sounds"),
    field<&VoicePrefs::user_volumes>("user_volumes"),
    field<&VoicePrefs::stream_volumes>("stream_volumes"),
    field<&VoicePrefs::local_mutes>("local_mutes"),
    field<&VoicePrefs::show_non_video>("show_non_video"),
    field<&VoicePrefs::soundboard_volume>("soundboard_volume"),
    field<&VoicePrefs::sound_uses>("sound_uses"),
    field<&VoicePrefs::push_to_talk>("push_to_talk"),
    field<&VoicePrefs::ptt_key>("ptt_key"),
    field<&VoicePrefs::custom_profile>("custom_profile"),
    field<&VoicePrefs::camera_device>("camera_device"),
    field<&VoicePrefs::camera_device_name>("camera_device_name"),
    field<&VoicePrefs::always_preview_video>("always_preview_video"),
    field<&VoicePrefs::video_hardware_acceleration>("video_hardware_acceleration"),
    field<&VoicePrefs::server>("server"),
    field<&VoicePrefs::elsewhere>("elsewhere"),
};

// A file edited by hand may contain any number.
float percent_in(const std::map<std::string, float>& volumes, Snowflake user) {
  // The maps are keyed by the id as decimal text, because JSON object keys are strings.
  const auto found = volumes.find(to_string(user));
  // Somebody without an entry is at 100 percent; a stored -20 counts as 0.
  return found == volumes.end() ? 100 : std::clamp(found->second, 0.f, float(voice::LOUDEST_PERCENT));
}

}

static bool read(json::Reader& reader, PeopleVolumes& people) {
  return people_fields.read(reader, people, "PeopleVolumes");
}
static void write(json::Writer& writer, const PeopleVolumes& people) {
  people_fields.write(writer, people);
}

bool is_locally_muted(const VoicePrefs& prefs, Snowflake user) {
  return std::ranges::find(prefs.local_mutes, user.value) != prefs.local_mutes.end();
}

float user_percent(const VoicePrefs& prefs, Snowflake user) {
  return percent_in(prefs.user_volumes, user);
}

float stream_percent(const VoicePrefs& prefs, Snowflake streamer) {
  return percent_in(prefs.stream_volumes, streamer);
}

// Makes the given server the current one and changes whose volumes are active. For example, going
// from A to B takes B's people out of elsewhere and files A's there. Returns false without
// touching anything if the server is already current.
bool turn_to_server(VoicePrefs& prefs, const std::string& server) {
  if (prefs.server == server) return false;
  const std::string before = std::exchange(prefs.server, server);
  // No server was named so far, so nobody knows whose people these are; they stay and now belong
  // to the new server.
  if (before.empty()) return true;
  const auto swap = [&](PeopleVolumes& people) {
    prefs.user_volumes.swap(people.user_volumes);
    prefs.stream_volumes.swap(people.stream_volumes);
    prefs.local_mutes.swap(people.local_mutes);
  };
  PeopleVolumes people;
  // extract removes the entry, so a server's people are never both active and in elsewhere. For a
  // server not met before, people stays empty and everybody starts at the default.
  if (auto known = prefs.elsewhere.extract(server)) people = std::move(known.mapped());
  // After this, people holds the previous server's entries, which the next line files under its
  // name.
  swap(people);
  prefs.elsewhere[before] = std::move(people);
  return true;
}

// Takes the file whole or not at all, unlike read_each: one malformed value or text after the
// object gives the defaults. A missing file is read as empty text and ends the same way.
VoicePrefs read_voice_prefs(const std::filesystem::path& file) {
  const std::string text = files::read(file).value_or("");
  json::Reader reader(text);
  VoicePrefs prefs;
  if (!voice_fields.read(reader, prefs, "VoicePrefs") || !reader.finish()) return {};
  // unique drops only equal neighbours, hence the sort: 7, 3, 7 becomes 3, 7. A single entry per
  // person lets one removal unmute them.
  std::ranges::sort(prefs.local_mutes);
  prefs.local_mutes.erase(std::ranges::unique(prefs.local_mutes).begin(), prefs.local_mutes.end());
  return prefs;
}

void write_voice_prefs(const std::filesystem::path& file, const VoicePrefs& prefs) {
  json::Writer writer(json::Layout::Pretty);
  voice_fields.write(writer, prefs);
  files::keep(file, writer.take());
}

}
