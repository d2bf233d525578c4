#pragma once

#include "app/app.h"
#include "discord/model/guild.h"
#include "discord/model/tag_settings.h"
#include "ui/widgets/names.h"

// The lower half of the Server Tag tab.
namespace ui::server_settings {

void draw_badge_chooser(App&, Ui&, const Guild&, TagSettings&);
void draw_colour_chooser(App&, Ui&, TagSettings&);
void close_custom_colours(App&);

void draw_tag_step_title(Ui&, const Caption&);

}
