/*
 * Loads, changes and merges the settings record of the window's guild. Changes go out through
 * send_change, whose answer is the guild itself: it updates the store, then the loaded record, and
 * then calls the caller back. change_guild_settings edits the loaded record before it sends and
 * merges the edit out again on a refusal. save_guild_settings leaves the record alone until the
 * answer is in.
 */
#include "ui/server_settings/guild_record.h"

#include "app/pages.h"
#include "app/toasts.h"
#include "base/json/reader.h"
#include "base/merged.h"
#include "discord/model/lenient.h"
#include "discord/routes/guild_settings.h"
#include "store/guilds.h"
#include "ui/server_settings/text_limits.h"
#include "ui/settings_frame/requests.h"

namespace ui::server_settings {

namespace {

using settings_frame::target;

template <class Failure>
void send_change(App& app, const routes::Route<json::Value>& route, Failure failure, app::Callback<> then) {
  const auto saved = [then](App& app, const json::Value& guild, AsOf as_of) {
    json::Reader reader = json::lenient(guild);
    store::apply_guild_update(app.store(), reader, as_of);
    // Looked up when the answer comes, as the record may have been unloaded since. The store is
    // updated in either case, and an answer that can't be read as settings leaves the old record
    // standing.
    GuildSettings* loaded = app::find_loaded(app, routes::guild_settings(target(app)));
    if (auto answered = taken<GuildSettings>(guild); loaded && answered) *loaded = std::move(*answered);
    if (then) then(app, as_of);
  };
  settings_frame::send(app, route, failure, app::FormAnswer{saved, then.afterwards});
}

}

app::Loaded<GuildSettings> load_guild_settings(App& app) {
  return settings_frame::load(app, routes::guild_settings(target(app)));
}

void change_guild_settings(App& app, FunctionRef<void(GuildSettings&)> edit, const char* failure,
                           app::Callback<> then) {
  GuildSettings* loaded = app::find_loaded(app, routes::guild_settings(target(app)));
  // With nothing loaded, neither `edit` nor `then` is called.
  if (!loaded) return;
  // Copied before `edit` works on the record in place: the request needs both states, and a
  // refusal needs this one to go back to.
  const GuildSettings before = *loaded;
  edit(*loaded);
  const auto refused = [=, edited = *loaded](App& app, const app::ApiError& error) {
    app::toast_failure(app, failure, error);
    GuildSettings* loaded = app::find_loaded(app, routes::guild_settings(target(app)));
    // The merge runs backwards, from `edited` to `before`, on top of the present record. A name
    // changed from A to B returns to A, while a field that something else changed meanwhile keeps
    // its new value.
    if (loaded) *loaded = merge_guild_settings(edited, before, *loaded);
  };
  send_change(app, routes::change_guild(target(app), before, *loaded), refused, std::move(then));
}

void send_guild_change(App& app, const routes::Route<json::Value>& route, const char* failure, app::Callback<> then) {
  send_change(app, route, failure, std::move(then));
}

void save_guild_settings(App& app, const GuildSettings& before, const GuildSettings& edited) {
  // Checked before sending; spaces at the ends don't count, so a single letter among spaces is
  // refused here.
  if (!trimmed_length_within(edited.name, 2, 100))
    return app::toast_error(app, "Server names must be between 2 and 100 characters long.");
  send_guild_change(app, routes::change_guild(target(app), before, edited));
}

GuildSettings merge_guild_settings(const GuildSettings& before, const GuildSettings& edited, const GuildSettings& now) {
  using S = GuildSettings;
  S merged = base::merged_fields(before, edited, now, &S::name, &S::description, &S::icon, &S::banner, &S::splash,
                                 &S::preferred_locale, &S::system_channel_id, &S::afk_channel_id, &S::rules_channel_id,
                                 &S::public_updates_channel_id, &S::safety_alerts_channel_id, &S::afk_timeout,
                                 &S::default_message_notifications, &S::verification_level, &S::explicit_content_filter,
                                 &S::mfa_level, &S::premium_progress_bar_enabled);
  merged.features = base::merged_list(before.features, edited.features, now.features);
  // Merged bit by bit and not as one number, so changes to different bits both last: before 1,
  // edited 3 and now 5 give 7.
  merged.system_channel_flags =
      base::merged_bits(before.system_channel_flags, edited.system_channel_flags, now.system_channel_flags);
  return merged;
}

bool is_changing_guild(App& app) {
  // Asked with two empty records, as a running change counts whatever fields it carries.
  return settings_frame::is_sending(app, routes::change_guild(target(app), {}, {}));
}

}
