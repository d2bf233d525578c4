#pragma once

#include "ui/guild_pages/members_state.h"

namespace ui::guild_pages {

void draw_members_page(App&, Ui&, MemberSearch&);

// The strips above and below the table of members. True: the search has to be sent again.
float members_strip_height(float width);  // of the header and the footer
bool draw_members_header(Ui&, const Rect&, MemberSearch&);
void draw_members_footer(Ui&, const Rect&, MemberSearch&);

}
