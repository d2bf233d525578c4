#pragma once

#include <string>
#include <string_view>

#include "app/app.h"
#include "base/json/value.h"
#include "base/result.h"
#include "discord/model/snowflake.h"

// The account's settings that the service keeps as one JSON document: "render_embeds", "gif_auto_play". Those in its
// protobuf record are in user_settings.h.
namespace app {

void load_account_document(App&);
void account_document_changed(App&);                   // by another client, or this one
void renew_account_document(App&, toolkit::Context&);  // in every frame: once this client's own changes are answered
bool awaits_account_document(App&);                    // the first answer, be it a refusal

bool read_bool_setting(App&, std::string_view key, bool by_default);  // the default also until it is loaded
// Shows at once; a refusal takes it back.
void write_setting(App&, const std::string& key, const json::Value&,
                   const char* failure = "Couldn't save that setting: {e}");

// For the settings that list servers: "restricted_guilds".
bool has_account_document(App&);
const base::Error* account_document_error(App&);  // null unless the last try to load it failed
bool is_in_list_setting(App&, std::string_view key, discord::model::Snowflake);
void set_in_list_setting(App&, const std::string& key, discord::model::Snowflake, bool listed);

}
