#pragma once

#include "app/app.h"
#include "ui/widgets/names.h"
#include "web/embed_view.h"

namespace ui::embeds {

// Leaves room for the page in which the embed plays, or says why its provider can't be reached. False: it doesn't play.
bool draw_web_player(App&, Ui&, const Response& box, web::EmbedKey);

void draw_leave_note(App&, Context&);  // how to leave a page that has just filled the window

}
