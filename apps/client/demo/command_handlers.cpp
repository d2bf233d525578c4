// clang-format off: this file merges by union, so it holds its table, one line an entry, and nothing else
#include "demo/command_handlers.h"

#include "backend/commands/games.h"
#include "backend/commands/presence.h"
#include "backend/commands/session.h"
#include "backend/commands/soundboard.h"
#include "backend/commands/streams.h"
#include "demo/client_users.h"
#include "demo/command_lines.h"
#include "demo/message_answers.h"
#include "demo/music_player.h"
#include "demo/refusals.h"
#include "demo/request_answers.h"
#include "demo/server_answers.h"

namespace demo {
namespace {

// Each command of the interface and the demo's answer to it. StartSession is in run.cpp, since the loop waits for it.
constexpr CommandHandler COMMAND_HANDLERS[] = {
    on<fetch_messages>,
    on<send_message>,
    on<edit_message>,
    on<fetch_sound>,
    on<update_friend>,
    on<accept_friend_request>,
    on<send_friend_request>,
    on<subscribe_member_list>,
    on<send_invite>,
    on<add_server>,
    on<answer_request>,
    on<catch_up>,
    on<control_player>,
    on<fetch_playlists>,
    on<announce_user>,
    on<look_up_users>,
    on<refuse_raw_request>,
    on<refuse_request_with_mfa>,
    on<refuse_upload>,
    on<refuse_attachments>,
    on<refuse_voice>,
    on<refuse_listening_along>,
    ignored<commands::ConnectNow>,
    ignored<commands::CorrectMessage>,
    ignored<commands::MessageArrived>,
    ignored<commands::WithdrawMessage>,
    ignored<commands::SlowModeChanged>,
    ignored<commands::LogOut>,
    ignored<commands::LogOutSavedAccount>,
    ignored<commands::GoOffline>,
    ignored<commands::KeepLogin>,
    on<load_theme_source>,
    ignored<commands::FindLogin>,
    ignored<commands::SetToken>,
    ignored<commands::SendTyping>,
    ignored<commands::UpdatePresence>,
    ignored<commands::AckMessage>,
    ignored<commands::AckMessages>,
    ignored<commands::MarkUnread>,
    ignored<commands::SubscribeToGuild>,
    ignored<commands::FetchGameCovers>,
    ignored<commands::RequestGuildMembers>,
    ignored<commands::RequestSoundboardSounds>,
    ignored<commands::CheckGateway>,
    ignored<commands::FollowVoiceState>,
    ignored<commands::StartVoiceCall>,
    ignored<commands::StopVoiceCall>,
    ignored<commands::SetMuteDeaf>,
    ignored<commands::WatchSpotify>,
    ignored<commands::SetCamera>,
    ignored<commands::SetRpcUser>,
    ignored<commands::SetActivities>,
    ignored<commands::SetUserVolume>,
    ignored<commands::SetVoiceBitrate>,
    ignored<commands::SearchGuildMembers>,
    ignored<commands::CreateStream>,
    ignored<commands::WatchStream>,
    ignored<commands::DeleteStream>,
    ignored<commands::SetStreamPaused>,
    ignored<commands::ConnectOwnStream>,
    ignored<commands::ConnectWatchedStream>,
};

}

std::span<const CommandHandler> command_handlers() {
  return COMMAND_HANDLERS;
}

}
