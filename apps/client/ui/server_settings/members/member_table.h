#pragma once

#include <span>

#include "app/app.h"
#include "discord/model/guild.h"
#include "ui/guild_pages/member_search.h"
#include "ui/widgets/names.h"

namespace ui::server_settings {

// Nicknames, roles and timeouts come from the store, so that the table shows changes made in its member menu.
void draw_member_table(App&, Ui&, const Guild&, std::span<const guild_pages::FoundMember>);

}
