/*
 * Maps a guild's settings, counts, widget and vanity address to JSON, and looks up features. The
 * widget and the vanity address need nothing but their field lists and expose these as tables.
 * Settings and counts have read functions instead, because each corrects a value after its fields
 * are read.
 */
#include "discord/model/guild_settings.h"

#include <algorithm>

#include "base/json/record.h"

namespace discord::model {
namespace {

using json::field, json::nullable;

// The strings here are plain, not optional, and are bound with nullable. The channel ids are
// optionals and are bound with field, so "no channel" stays apart from any id.
constexpr json::Fields settings_fields{
    nullable<&GuildSettings::name>("name"),
    nullable<&GuildSettings::description>("description"),
    nullable<&GuildSettings::icon>("icon"),
    nullable<&GuildSettings::banner>("banner"),
    nullable<&GuildSettings::splash>("splash"),
    field<&GuildSettings::features>("features"),
    nullable<&GuildSettings::preferred_locale>("preferred_locale"),
    field<&GuildSettings::system_channel_id>("system_channel_id"),
    field<&GuildSettings::afk_channel_id>("afk_channel_id"),
    field<&GuildSettings::rules_channel_id>("rules_channel_id"),
    field<&GuildSettings::public_updates_channel_id>("public_updates_channel_id"),
    field<&GuildSettings::safety_alerts_channel_id>("safety_alerts_channel_id"),
    field<&GuildSettings::system_channel_flags>("system_channel_flags"),
    field<&GuildSettings::afk_timeout>("afk_timeout"),
    field<&GuildSettings::default_message_notifications>("default_message_notifications"),
    field<&GuildSettings::verification_level>("verification_level"),
    field<&GuildSettings::explicit_content_filter>("explicit_content_filter"),
    field<&GuildSettings::mfa_level>("mfa_level"),
    field<&GuildSettings::premium_progress_bar_enabled>("premium_progress_bar_enabled"),
};

constexpr json::Fields counts_fields{
    field<&GuildCounts::members>("approximate_member_count"),
    field<&GuildCounts::online>("approximate_presence_count"),
    field<&GuildCounts::boosts>("premium_subscription_count"),
    field<&GuildCounts::premium_tier>("premium_tier"),
    field<&GuildCounts::is_partnered>("partnered"),
};

constexpr json::Fields widget_fields{field<&WidgetSettings::enabled>("enabled"),
                                     field<&WidgetSettings::channel_id>("channel_id")};

constexpr json::Fields vanity_fields{nullable<&VanityUrl::code>("code"), field<&VanityUrl::uses>("uses")};

}

// Compares whole names and is case-sensitive: "COMMUNITY" isn't found in a list that holds just
// "NON_COMMUNITY_RAID_ALERTS".
bool has_feature(const GuildSettings& settings, std::string_view exact) {
  return std::ranges::count(settings.features, exact) > 0;
}

bool read(json::Reader& reader, GuildSettings& settings) {
  const bool is_read = settings_fields.read(reader, settings, "GuildSettings");
  // A timeout of 0 becomes the default of 300 seconds, also after a failed read, so later code
  // needn't handle 0.
  if (settings.afk_timeout == 0) settings.afk_timeout = GuildSettings{}.afk_timeout;
  return is_read;
}

bool read(json::Reader& reader, GuildCounts& counts) {
  // Fetched before the main read, while the reader still stands at the start of the record.
  const auto features = reader.get<std::vector<std::string>>("features");
  const bool is_read = counts_fields.read(reader, counts, "GuildCounts");
  // Either sign is enough: a true "partnered" survives a list without "PARTNERED", and the feature
  // counts when the key is absent.
  counts.is_partnered |= std::ranges::count(features, "PARTNERED") > 0;
  return is_read;
}

const json::Table WidgetSettings::table = json::table<widget_fields>;
const json::Table VanityUrl::table = json::table<vanity_fields>;

}
