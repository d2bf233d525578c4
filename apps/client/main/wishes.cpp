// clang-format off: sorted by hand, since this file merges by union
#include "app/wishes/people.h"
#include "ui/accounts/custom_status.h"
#include "ui/chat/actions/share_dialog.h"
#include "ui/friends/friend_menu.h"
#include "ui/profile/popout_host.h"

namespace app::wishes {

// What a lower room wishes -> the higher room that does it.
void ToggleUserPopout::operator()(App& app) const { ui::profile::toggle_user_popout(app, user, guild, at); }
void ShareProfile::operator()(App& app) const { ui::share_dialog::share_profile(app, user); }
void AskToRemoveFriend::operator()(App& app) const { ui::friend_menu::ask_to_remove(app, user, where); }
void EditCustomStatus::operator()(App& app) const { ui::accounts::edit_custom_status(app); }
// clang-format on

}
