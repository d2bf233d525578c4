// clang-format off: this file merges by union, so it holds its table, one line an entry, and nothing else
#include "ui/main_frame/frame_pieces.h"

#include <initializer_list>

#include "ui/accounts/custom_status.h"
#include "ui/accounts/manage_accounts.h"
#include "ui/accounts/own_popout.h"
#include "ui/call/camera_preview.h"
#include "ui/call/incoming_call.h"
#include "ui/call/share_picker.h"
#include "ui/call/tiles/full_screen.h"
#include "ui/call/tiles/preview_card.h"
#include "ui/chat/actions/confirm_dialog.h"
#include "ui/chat/actions/reactions_list.h"
#include "ui/chat/actions/share_dialog.h"
#include "ui/chat/header/pins.h"
#include "ui/chat/header/threads.h"
#include "ui/app_directory/app_directory.h"
#include "ui/compose_tools/poll_dialog.h"
#include "ui/compose_tools/schedule_dialog.h"
#include "ui/composer/file_drop.h"
#include "ui/composer/keys.h"
#include "ui/composer/paste.h"
#include "ui/context_menu/context_menu.h"
#include "ui/embeds/inline_video.h"
#include "ui/embeds/web_player.h"
#include "ui/expression/emoji_popout.h"
#include "ui/expression/picker.h"
#include "ui/expression/sticker_popout.h"
#include "ui/friends/friend_menu.h"
#include "ui/friends/nickname_dialog.h"
#include "ui/friends/stranger_dialog.h"
#include "ui/group_dm/invite_dialog.h"
#include "ui/group_dm/leave_dialog.h"
#include "ui/guild_menu/dialogs.h"
#include "ui/inbox/inbox.h"
#include "ui/interactions/form_dialog.h"
#include "ui/main_frame/toast_stack.h"
#include "ui/media_viewer/media_viewer.h"
#include "ui/media_viewer/video_window.h"
#include "ui/moderation/dialogs.h"
#include "ui/profile/full_profile_host.h"
#include "ui/profile/popout_host.h"
#include "ui/quick_switcher/quick_switcher.h"
#include "ui/request_log/window.h"
#include "ui/server/server_preview.h"
#include "ui/server_events/event_wizard.h"
#include "ui/server/server_dialogs.h"
#include "ui/add_server/add_server.h"
#include "ui/invite/invite_dialog.h"
#include "ui/login/captcha_prompt.h"
#include "ui/login/recipient_question.h"
#include "ui/server_settings/delete_server.h"
#include "ui/server_tag/adopt_dialog.h"
#include "ui/server_tag/tag_picker.h"
#include "ui/settings_frame/question.h"
#include "ui/settings_frame/window.h"
#include "ui/soundboard/picker.h"
#include "ui/spotify_player/popouts.h"
#include "ui/voice_menu/voice_menu.h"
#include "ui/warnings/link_gate.h"
#include "ui/warnings/quit_question.h"
#include "ui/warnings/spam_warnings.h"
#include "ui/shortcuts/overlay.h"
#include "ui/settings/updates.h"
#include "ui/channel_settings/quick_dialog.h"
#include "ui/badges/badge_page.h"

namespace ui::main_frame {
namespace {

// The popouts, menus and dialogs above the panels, in the order in which they are drawn.
constexpr std::initializer_list<FramePiece> FRAME_PIECES = {
    settings_frame::draw,
    voice_menu::draw,
    soundboard::draw_picker,
    spotify_player::draw_popouts,
    compose_tools::draw_schedule_dialog,
    compose_tools::draw_poll_dialog,
    expression::draw_picker,
    expression::draw_emoji_popout,
    expression::draw_sticker_popout,
    chat::draw_reactions_list,
    chat::draw_confirm_dialog,
    chat::share_dialog::draw,
    chat::threads::draw,
    chat::pins::draw,
    inbox::draw,
    friends::friend_menu::draw,
    friends::draw_nickname_dialog,
    moderation::draw_dialogs,
    group_dm::draw_leave_dialog,
    group_dm::draw_invite_dialog,
    profile::draw_full_profile,
    profile::draw_user_popout,
    call::draw_preview_card,
    call::draw_share_picker,
    call::draw_camera_preview,
    call::draw_full_screen,
    server_tag::tag_picker::draw,
    server_tag::draw_adopt_dialog,
    server::server_preview::draw,
    server_events::draw,
    badges::draw_badge_page,
    add_server::show_dialog,
    guild_menu::draw_notification_settings,
    guild_menu::draw_privacy_settings,
    guild_menu::draw_security_actions,
    guild_menu::draw_raid_report,
    guild_menu::draw_active_threads,
    app_directory::draw,
    invite::draw_dialog,
    channel_settings::draw_quick_dialog,
    server::draw_create_channel_dialog,
    server::draw_server_profile_dialog,
    server::draw_leave_server_dialog,
    server::draw_delete_channel_dialog,
    server_settings::draw_delete_server_dialog,
    media_viewer::draw_video_window,
    accounts::own_popout::draw,
    accounts::draw_custom_status,
    accounts::manage_accounts::draw,
    context_menu::draw,
    interactions::draw_form,
    quick_switcher::draw,
    shortcuts::draw_overlay,
    request_log::draw,
    friends::draw_stranger_dialog,
    composer::draw_too_long_notice,
    settings::draw_update_question,
    settings_frame::draw_question,
    media_viewer::draw,
    embeds::draw_full_screen_video,
    embeds::draw_leave_note,
    warnings::draw_link_warning,
    warnings::draw_quit_question,
    warnings::draw_spam_warnings,
    login::draw_recipient_question,
    login::draw_captcha_prompt,
    call::draw_incoming_call,
    toast_stack::draw,
    composer::draw_waiting_hints,
    composer::draw_file_drop,
};

}

// Hands out the table without copying it. The array behind a constexpr initializer_list at
// namespace scope lives as long as the program, so the span stays valid for whoever keeps it. Its
// length comes from the list, so a new piece needs its include and one entry, with no count to
// update. An entry must match the FramePiece signature, taking App& and Context& and returning
// nothing, or the table doesn't compile.
std::span<const FramePiece> frame_pieces() {
  // The order of the span is the order of drawing: settings_frame::draw runs first,
  // composer::draw_file_drop last, and settings_frame::draw_question long after the settings
  // window it may belong to. Moving an entry therefore changes what is drawn after what.
  // draw_frame_pieces calls the entries without asking whether anything is open or whether the
  // user is signed in, so that decision rests with the functions themselves. Login prompts such as
  // login::draw_captcha_prompt stand in the same table for that reason.
  return FRAME_PIECES;
}

}
