// clang-format off: one line each, or branches that add some side by side won't merge
#include "app/wishes/badges.h"
#include "app/wishes/calls.h"
#include "app/wishes/channel_settings.h"
#include "app/wishes/composer.h"
#include "app/wishes/members.h"
#include "app/wishes/people.h"
#include "app/wishes/servers.h"
#include "app/wishes/settings.h"
#include "calls/connection.h"
#include "ui/accounts/custom_status.h"
#include "ui/accounts/own_popout.h"
#include "ui/add_server/add_server.h"
#include "ui/badges/badge_page.h"
#include "ui/channel_settings/window.h"
#include "ui/chat/actions/share_dialog.h"
#include "ui/chat/new_thread_panel.h"
#include "ui/composer/composer.h"
#include "ui/composer/uploads.h"
#include "ui/friends/friend_menu.h"
#include "ui/moderation/member_menu.h"
#include "ui/profile/full_profile_host.h"
#include "ui/profile/popout_host.h"
#include "ui/server_settings/window.h"
#include "ui/settings/window.h"
#include "ui/settings_frame/window.h"

namespace app::wishes {

// A lower room's wish -> the higher room that fulfils it.
void ToggleUserPopout::operator()(App& app) const { ui::profile::toggle_user_popout(app, user, guild, at); }
// Without only_in, the call is left through leave_with_account. Otherwise the one id is tried both
// as a channel and as a server: with 12, the call is left if it is in channel 12 or in server 12,
// and nothing happens if it is anywhere else.
void LeaveCall::operator()(App& app) const {
  if (!only_in) return voice_call::leave_with_account(app);
  if (voice_call::is_in(app, *only_in) || voice_call::is_in_guild(app, *only_in)) voice_call::leave_voice(app);
}
void CarryCallOverReady::operator()(App& app) const { voice_call::check_session_renewed(app); }
void OpenMemberMenu::operator()(App& app) const { ui::moderation::member_menu::open(app, {guild, user}, at); }
// Only the user is passed on, with an empty last argument; unlike ToggleUserPopout, this wish
// hands over no server.
void OpenFullProfile::operator()(App& app) const { ui::profile::open_full_profile(app, user, {}); }
void ShareProfile::operator()(App& app) const { ui::chat::share_dialog::share_profile(app, user); }
void AskToRemoveFriend::operator()(App& app) const { ui::friends::friend_menu::ask_to_remove(app, user, where); }
void JoinServer::operator()(App& app) const { ui::add_server::join_by(app, invite); }
void CreateThread::operator()(App& app) const { ui::chat::new_thread::open(app, channel); }
void StartCommand::operator()(App& app) const { ui::composer::start_command(app, channel, name); }
void DropUploads::operator()(App& app) const { ui::composer::take_uploads(app, channel); }
void EditCustomStatus::operator()(App& app) const { ui::accounts::edit_custom_status(app); }
// Hands on the wish itself and not its fields, so a field added to it reaches the window without a
// change here.
void OpenChannelSettings::operator()(App& app) const { ui::channel_settings::open(app, *this); }
// The order matters: the popout and the profiles are closed first, so that closing them can't
// touch the badge page that opens last.
void OpenBadgePage::operator()(App& app) const { ui::accounts::own_popout::close(app); ui::profile::close_profiles(app); ui::badges::open_badge_page(app, badge); }
void OpenUserSettings::operator()(App& app) const { ui::settings::open(app, page); }
// Goes through ask_to_close, not through the plain close with which the whole client's test clears
// the settings away.
void CloseSettings::operator()(App& app) const { ui::settings_frame::ask_to_close(app); }
void SetSettingsAside::operator()(App& app) const { ui::settings_frame::set_aside(app); }
void OpenServerSettings::operator()(App& app) const { ui::server_settings::open_server_settings(app, guild, tab); }
// Not a wish but a question, answered at once. The key of each tab returned is what
// OpenServerSettings takes as its tab.
std::vector<SettingsTab> server_settings_tabs(App& app, Snowflake guild) { return ui::server_settings::available_tabs(app, guild); }

}
