#pragma once

#include "ui/forum/feed.h"
#include "ui/widgets/names.h"

namespace ui::forum {

// The cards as a list or a gallery, and below them what is loading or failed: follow_forum's answer. Stands inside a
// scroll area.
void draw_post_list(App&, Ui&, const Channel& forum, const app::Loaded<PostPage>& last);

// Whoever opened a post by keyboard finds the focus on its card when they come back. False: nobody did.
bool return_focus_to_post(App&, const Channel& forum);

}
