#pragma once

#include "app/app.h"
#include "discord/model/guild_settings.h"
#include "ui/widgets/names.h"

// Sections that more than one tab shows. Each sends its change at once.
namespace ui::server_settings {

void draw_content_filter_section(App&, Ui&, const GuildSettings&);
void draw_activity_alerts_section(App&, Ui&, const GuildSettings&);

}
