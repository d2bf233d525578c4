#pragma once

#include "ui/forum/feed.h"
#include "ui/widgets/names.h"

namespace ui::forum {

// The cards as a list or a gallery, and below them the `last` page that follow_forum returned, if it is loading or has
// failed. Call it inside a scroll area.
void draw_post_list(App&, Ui&, const Channel& forum, const app::Loaded<PostPage>& last);

// After a post was opened by keyboard, its card has the focus when the user comes back. False: none was.
bool return_focus_to_post(App&, const Channel& forum);

}
