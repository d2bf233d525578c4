#pragma once

#include "app/pages.h"
#include "discord/model/guild_settings.h"
#include "ui/widgets/names.h"

// The settings of the window's guild, which several tabs share. An accepted change reaches them and the store at once.
namespace ui::server_settings {

inline constexpr char SAVING_GUILD_FAILED[] = "Couldn't save the server settings: {e}";

app::Loaded<GuildSettings> load_guild_settings(App&);

// Sends what `edit` changes in the loaded settings, without the unsaved-changes bar. The change shows at once, and a
// refusal takes it back.
void change_guild_settings(App&, FunctionRef<void(GuildSettings&)> edit, const char* failure = SAVING_GUILD_FAILED,
                           app::Callback<> then = {});

void send_guild_change(App&, const routes::Route<json::Value>&, const char* failure = SAVING_GUILD_FAILED,
                       app::Callback<> then = {});  // any route that answers with the guild

// For a draft.
void save_guild_settings(App&, const GuildSettings& before, const GuildSettings& edited);
GuildSettings merge_guild_settings(const GuildSettings& before, const GuildSettings& edited, const GuildSettings& now);

bool is_changing_guild(App&);

}
