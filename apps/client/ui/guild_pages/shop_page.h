#pragma once

#include "app/app.h"
#include "ui/widgets/names.h"

// What a server sells. Nothing is bought here: every product leads to the service's web site.
namespace ui::guild_pages {

void draw_shop_page(App&, Ui&, Snowflake guild);
void draw_unpublished_notice(App&, Ui&, const Rect& room, Snowflake guild);  // beside the title, for its managers

}
