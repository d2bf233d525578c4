#pragma once

#include <optional>

#include "app/app.h"
#include "discord/model/guild.h"
#include "discord/model/user.h"
#include "ui/widgets/names.h"

// Putting a server's tag beside the user's own name.
namespace ui::server_tag {

std::optional<WornTag> offered_tag(const Guild&);
bool wears_tag_of(const store::Store&, Snowflake guild);

void adopt_tag(App&, Snowflake guild, const GuildTag&);
bool is_adopting(App&);

void open_adopt_dialog(App&, Snowflake guild);
void draw_adopt_dialog(App&, Context&);  // a frame piece

}
