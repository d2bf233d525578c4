// clang-format off: this file merges by union, so it holds its table, one line an entry, and nothing else
#include "backend/command_handlers.h"

#include "backend/command_lines.h"
#include "backend/gateway_payloads.h"
#include "backend/presence_commands.h"
#include "backend/queued_commands.h"
#include "backend/sessions.h"
#include "backend/tasks/friend_changes.h"
#include "backend/tasks/games.h"
#include "backend/tasks/invites.h"
#include "backend/tasks/keyed_requests.h"
#include "backend/tasks/messages.h"
#include "backend/tasks/people.h"
#include "backend/tasks/read_marks.h"
#include "backend/tasks/servers.h"
#include "backend/tasks/spotify_player.h"
#include "backend/tasks/voice_calls.h"
#include "backend/tasks/theme_stylesheet.h"

namespace backend {
namespace {

// The functions that carry out the interface's commands.
constexpr CommandHandler COMMAND_HANDLERS[] = {
    on<start_session>,
    on<keep_login>,
    on<find_login>,
    on<set_token>,
    on<connect_now>,
    on<log_out>,
    on<go_offline>,
    on<log_out_saved_account>,
    on<fetch_messages_task>,
    on<queue_message<commands::SendMessage>>,
    on<queue_message<commands::CorrectMessage>>,
    on<queue_message<commands::MessageArrived>>,
    on<queue_message<commands::WithdrawMessage>>,
    on<edit_message_task>,
    on<slow_mode_changed_task>,
    on<send_typing_task>,
    on<ack_task>,
    on<ack_many_task>,
    on<mark_unread_task>,
    on<change_friend_task<commands::UpdateFriend>>,
    on<change_friend_task<commands::AcceptFriendRequest>>,
    on<send_invite_task>,
    on<send_friend_request_task>,
    on<member_list_subscription>,
    on<guild_subscription>,
    on<member_request>,
    on<member_search>,
    on<sounds_request>,
    on<add_server_task>,
    on<update_presence>,
    on<update_voice_state>,
    on<check_gateway>,
    on<follow_voice_state>,
    on<start_voice_call>,
    on<stop_voice_call>,
    on<set_mute_deaf>,
    on<set_user_volume>,
    on<set_voice_bitrate>,
    on<set_camera>,
    on<connect_own_stream>,
    on<connect_watched_stream>,
    on<create_stream>,
    on<watch_stream>,
    on<delete_stream>,
    on<set_stream_paused>,
    on<http_request_task>,
    on<raw_request_task>,
    on<catch_up_task>,
    on<mfa_request_task>,
    on<multipart_request_task>,
    on<upload_attachments_task>,
    on<fetch_sound_task>,
    on<load_theme_source>,
    on<load_game_info_task>,
    on<announce_to_registry>,
    on<ask_registry>,
    on<set_rpc_user>,
    on<set_activities>,
    on<watch_spotify>,
    on<spotify_listen_along_task>,
    on<spotify_playlists_task>,
    on<spotify_player_task>,
};

}

std::span<const CommandHandler> command_handlers() {
  return COMMAND_HANDLERS;
}

}
