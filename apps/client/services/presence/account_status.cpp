/*
 * Translates the account's settings into the update that Presence applies, with the emoji already
 * in the JSON form that the custom status activity carries.
 */
#include "services/presence/account_status.h"

#include <algorithm>

#include "discord/settings_proto/settings.h"
#include "text/emoji/emoji.h"

namespace presence {

using discord::model::CustomStatus, discord::model::GuildEmoji;

json::Value status_emoji(const std::optional<CustomStatus>& status, const GuildEmoji* custom) {
  if (!status) return {};
  // An emoji that doesn't say whether it is available counts as available. An unavailable one
  // falls through to the emoji name in the status; if that yields no text, the result is null.
  if (custom && custom->available.value_or(true))
    return json::object({{"id", custom->id},
                         {"name", custom->name.empty() ? json::Value() : json::Value(custom->name)},
                         {"animated", custom->animated}});
  const auto text = status->emoji_name ? emoji::unicode_emoji_text(*status->emoji_name) : std::nullopt;
  return text ? json::object({{"id", nullptr}, {"name", *text}, {"animated", false}}) : json::Value();
}

backend::commands::PresenceUpdate from_settings(const discord::settings_proto::UserSettings& settings,
                                                const GuildEmoji* custom) {
  return {settings.status, settings.custom_status, discord::settings_proto::afk_timeout(settings.fields),
          status_emoji(settings.custom_status, custom)};
}

}
