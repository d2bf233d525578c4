#pragma once

#include "app/app.h"
#include "app/settings/spoiler_mode.h"
#include "backend/events/session.h"
#include "discord/routes/account.h"
#include "store/as_of.h"

namespace json {
class Reader;
}

// The account's own settings, as the service keeps them: language, server folders, favourites, status.
namespace app {

void use_language(App&, const std::string& locale);
void apply_user_settings(App&, discord::settings_proto::UserSettings, bool take_status, store::AsOf);
void reload_user_settings(App&);  // all but the status

void change_user_settings(App&, const discord::routes::SettingsChange&, const char* failure);  // shows it at once

void show_favourites(App&, bool shown);
void set_spoiler_mode(App&, SpoilerMode);
void choose_language(App&, const std::string& locale);  // at once, and for the account

uint32_t afk_timeout(App&);  // seconds without input until the user counts as away
void set_afk_timeout(App&, uint32_t seconds);

void user_settings(App&, events::UserSettings&&);
void user_settings_changed(App&, json::Reader&, store::AsOf);  // USER_SETTINGS_PROTO_UPDATE
void connections_changed(App&, json::Reader&);                 // linked accounts, such as Spotify's

}
