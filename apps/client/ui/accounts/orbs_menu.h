#pragma once

#include <cstdint>
#include <optional>

#include "app/app.h"
#include "ui/widgets/names.h"

// The orb balance in the user's own popout, with links to the Quests and the Shop.
namespace ui::accounts {

// Called in every frame that shows the balance.
std::optional<uint64_t> load_orb_balance(App&);  // none: the service hasn't sent it
bool is_orb_balance_awaited(App&);
void draw_orbs_menu(App&, Ui&);

}
