#pragma once

#include "app/app.h"
#include "app/settings/spoiler_mode.h"
#include "backend/events/session.h"

namespace json {
class Reader;
}

// The account's own settings, as the service keeps them: language, server folders, favourites, status.
namespace app {

void speak(App&, const std::string& locale);  // the language of the interface
void apply_user_settings(App&, discord::settings_proto::UserSettings, bool take_status);
void reload_user_settings(App&);  // all but the status

void show_favourites(App&, bool shown);
void set_spoiler_mode(App&, SpoilerMode);

void user_settings(App&, events::UserSettings&&);
void user_settings_changed(App&, json::Reader&);  // USER_SETTINGS_PROTO_UPDATE
void connections_changed(App&, json::Reader&);    // accounts elsewhere, and what was loaded through them

}
