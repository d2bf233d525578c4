#pragma once

#include "app/people/registry.h"
#include "ui/badges/user_badges.h"
#include "ui/widgets/names.h"

// Above a badge while the pointer rests on it.
namespace ui::badges {

void show_badge_card(Ui&, const Rect& icon, const Badge&);
void show_client_card(Ui&, const Rect& icon, const app::ClientUser&);  // the badge of who uses this client

const char* client_tier(int64_t since, int64_t now);  // Unix seconds

}
