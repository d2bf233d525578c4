#pragma once

#include <cstdint>

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "toolkit/ui.h"

// The pages of a server that show in place of a channel. A page stays until a channel or another server is opened.
namespace ui::guild_pages {

enum class GuildPageKind : uint8_t { Members, Boosts, Shop };

bool may_see_members(const store::Store&, discord::model::Snowflake guild);
bool has_shop(const store::Store&, discord::model::Snowflake guild);

void open_guild_page(App&, discord::model::Snowflake guild, GuildPageKind);
bool is_shown(App&);
bool is_shown(App&, GuildPageKind);
void draw_page(App&, toolkit::Ui&);

}
