// clang-format off: this file merges by union, so it holds its table, one line an entry, and nothing else
#include "main/event_handlers.h"

#include "app/account/account_switch.h"
#include "app/dispatches/ready.h"
#include "app/events/media_events.h"
#include "app/events/message_events.h"
#include "app/events/session_events.h"
#include "app/events/toast_events.h"
#include "app/people/applications.h"
#include "app/people/friend_changes.h"
#include "app/people/invites.h"
#include "app/people/registry.h"
#include "app/people/shared_activities.h"
#include "app/requests.h"
#include "app/settings/user_settings.h"
#include "calls/camera.h"
#include "calls/connection.h"
#include "calls/golive/streams.h"
#include "main/dispatch_handlers.h"
#include "main/event_lines.h"
#include "ui/friends/add_friend.h"
#include "ui/friends/stranger_dialog.h"
#include "app/settings/css_theme.h"
#include "app/sounds.h"
#include "ui/login/captcha_prompt.h"
#include "ui/soundboard/sounds.h"
#include "ui/spotify_player/player.h"
#include "ui/spotify_player/popouts.h"

namespace client {
namespace {

// The functions that handle what the network thread sends.
constexpr EventHandler EVENT_HANDLERS[] = {
    on<handle_gateway>,
    on<app::login_refused>,
    on<app::saved_login_read>,
    on<app::login_replaced>,
    on<app::login_found>,
    on<app::login_kept>,
    on<app::snapshot_read>,
    on<app::ready_read>,
    on<app::user_settings>,
    on<app::custom_status_expired>,
    on<app::request_done>,
    on<app::error_toast>,
    on<app::long_wait>,
    on<app::messages_loaded>,
    on<app::gateway_caught_up>,
    on<app::message_sent>,
    on<app::send_failed>,
    on<app::edit_done>,
    on<app::theme_imported>,
    on<app::friend_request_sent>,
    on<app::friend_change_done>,
    on<ui::friends::request_by_name_sent>,
    on<ui::friends::ask_about_stranger>,
    on<ui::login::captcha_wanted>,
    on<app::invite_sent>,
    on<app::bytes_served>,
    on<app::cue_fetched>,
    on<ui::soundboard::sound_fetched>,
    on<voice_call::handle_voice_event>,
    on<camera::call_media_changed>,
    on<camera::camera_changed>,
    on<golive::session_started>,
    on<golive::session_reported>,
    on<app::games_loaded>,
    on<app::registry_answered>,
    on<app::local_activity_changed>,
    on<ui::spotify_player::state_arrived>,
    on<ui::spotify_player::action_failed>,
    on<ui::spotify_player::playlists_arrived>,
};

}

std::span<const EventHandler> event_handlers() {
  return EVENT_HANDLERS;
}

}
