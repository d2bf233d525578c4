#pragma once

#include "app/app.h"
#include "toolkit/fwd.h"
#include "ui/moderation/requests.h"

// The dialogs for a member's nickname, timeout, kick and ban.
namespace ui::moderation {

void ask_for_nickname(App&, const Member&);
void ask_to_time_out(App&, const Member&);
void ask_to_kick(App&, const Member&);
void ask_to_ban(App&, const Member&);
void draw_dialogs(App&, toolkit::Context&);

}
