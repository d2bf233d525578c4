#pragma once

#include "app/app.h"
#include "toolkit/types.h"

// The choice of the server whose tag the user wears beside their name.
namespace ui::server_tag::tag_picker {

void toggle(App&, const toolkit::Rect& button);
bool is_open(App&);
void draw(App&, toolkit::Context&);

}
