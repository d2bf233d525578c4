#pragma once

#include "app/app.h"
#include "toolkit/types.h"

// Whose tag one wears beside one's name.
namespace ui::server_tag::tag_picker {

void toggle(App&, const toolkit::Rect& button);
bool is_open(App&);
void draw(App&, toolkit::Context&);

}
