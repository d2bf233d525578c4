#pragma once

#include <string>
#include <string_view>

#include "app/pages.h"
#include "base/json/value.h"
#include "discord/model/snowflake.h"

// The account's settings that the service keeps as one JSON document: "render_embeds", "gif_auto_play". Those in its
// protobuf record are in user_settings.h.
namespace app {

// Like app::load. It is loaded after READY, and kept up to date from then on.
Loaded<json::Value> load_account_document(App&);
void recall_account_document(App&);                     // from the last run, until it is loaded
void renew_account_document(App&);                      // loads it anew, since it may have changed elsewhere
void follow_account_document(App&, toolkit::Context&);  // in every frame

bool read_bool_setting(App&, std::string_view key, bool by_default);  // the default also if it was never loaded
// The change shows at once; a refusal takes it back.
void write_setting(App&, const std::string& key, const json::Value&,
                   const char* failure = "Couldn't save that setting: {e}");

// For the settings that list servers: "restricted_guilds". A list is saved whole, so the document has to be there.
bool is_in_list_setting(App&, std::string_view key, discord::model::Snowflake);
void set_in_list_setting(App&, const std::string& key, discord::model::Snowflake, bool listed);

}
