// clang-format off: this file merges by union, so it holds its table, one line an entry, and nothing else
#include "main/frame_steps.h"

#include "app/account/network_returns.h"
#include "app/desktop/leaving.h"
#include "app/desktop/notifications.h"
#include "app/desktop/tray.h"
#include "app/desktop/window.h"
#include "app/forms.h"
#include "app/frame.h"
#include "app/keyboard.h"
#include "app/lost_places.h"
#include "app/mailbox.h"
#include "app/member_requests.h"
#include "app/messages/drafts.h"
#include "app/messages/new_threads.h"
#include "app/messages/message_actions.h"
#include "app/messages/outbox.h"
#include "app/messages/picture_copy.h"
#include "app/messages/send_message.h"
#include "app/people/registry.h"
#include "app/people/shared_activities.h"
#include "app/remembered_place.h"
#include "app/settings/account_document.h"
#include "app/settings/expression_settings.h"
#include "app/settings/notification_settings.h"
#include "app/settings/preferences.h"
#include "app/settings/theme.h"
#include "calls/camera.h"
#include "calls/connection.h"
#include "calls/golive/golive.h"
#include "calls/last_call.h"
#include "calls/preferences.h"
#include "calls/ringing.h"
#include "main/diagnostics/performance.h"
#include "main/event_handlers.h"
#include "main/frame_upkeep.h"
#include "ui/composer/paste.h"
#include "ui/interactions/interactions.h"
#include "ui/main_frame/autoscroll.h"
#include "ui/main_frame/frame_pieces.h"
#include "ui/main_frame/main_frame.h"
#include "ui/main_frame/title_bar.h"
#include "ui/main_frame/window_edges.h"
#include "ui/message_requests/message_requests.h"
#include "ui/profile/sections/listen_along.h"
#include "ui/profile/sections/note.h"
#include "ui/settings_frame/window.h"
#include "ui/shortcuts/global_shortcuts.h"
#include "ui/soundboard/sounds.h"
#include "ui/spotify_player/player.h"
#include "ui/warnings/link_gate.h"
#include "web/embed_view.h"
#include "web/login_view.h"

namespace client {
namespace {

// What one frame does, in this order. A new step goes into the group that fits it. Within a group the order hardly
// matters.
constexpr FrameStep FRAME_STEPS[] = {
    // Keys: a shortcut is taken out of the input before any field can see it.
    diagnostics::note_frame_start,
    app::hide_instead_of_closing,
    app::go_on_leaving,
    web::leave_full_screen,
    ui::shortcuts::run_global_shortcuts,
    note_activity,
    app::follow_user,

    // News, and at once their consequences, so that no later step meets a record that isn't there. If a place has gone,
    // the view leaves it, then the user is told, then its forms close.
    handle_events,
    app::announce_messages,
    app::leave_gone_place,
    app::tell_lost_places,
    app::close_gone_forms,
    diagnostics::note_events_taken,

    // Upkeep of everything that runs beside the screens. These steps change the store, which drawing may not. The "NEW"
    // line comes before the acknowledgement that would end it.
    app::connect_when_network_returns,
    app::show_unread_in_background,
    app::acknowledge_open_channel,
    app::record_step,
    prefs::write_changes,
    prefs::tell_unsaved,
    app::remember_place,
    app::save_collapsed,
    app::end_mutes,
    app::follow_account_document,
    app::keep_drafts,
    app::load_open_channel,
    app::look_up_members,
    app::follow_slow_mode,
    app::tell_unsent,
    app::find_made_threads,
    app::send_held_messages,
    app::send_deletions,
    ui::message_requests::load_open_request,
    app::finish_picture_copies,
    app::open_mail,
    prefs::follow_server,
    voice_call::update_call,
    voice_call::keep_last_call,
    voice_call::update_ringing,
    camera::update_camera,
    golive::update_streams,
    ui::soundboard::update_volumes,
    app::drop_old_toasts,
    app::send_emoji_uses,
    ui::profile::follow_listening,
    app::share_activities,
    ui::spotify_player::poll,
    app::tell_registry,
    ui::interactions::give_up_waiting,
    app::update_tray,
    follow_language,
    app::follow_system_theme,
    move_pictures_while_watched,
    ui::main_frame::autoscroll::step,

    // Drawing, from back to front. Before that, presses are held back from a form that waits for something pasted, since
    // it must not be sent yet.
    ui::composer::hold_presses,
    ui::main_frame::draw_title_bar,
    ui::main_frame::draw_main_frame,
    ui::main_frame::watch_window_edges,
    ui::main_frame::draw_frame_pieces,

    // Questions to the finished picture: which fields can take a paste, where a web page lies, whether the chat was in
    // sight.
    ui::settings_frame::note_unsaved,
    ui::composer::take_arrivals,
    web::run_login_page,
    web::run_player,
    app::note_chat_in_sight,
    ui::profile::save_abandoned_note,
    ui::main_frame::autoscroll::finish_frame,
    move_layers,

    // Actions, on the picture that was clicked. They open links, too, so links are checked last.
    app::schedule_next_frame,
    app::finish_pass,
    ui::warnings::check_link,
};

}

std::span<const FrameStep> frame_steps() {
  return FRAME_STEPS;
}

}
