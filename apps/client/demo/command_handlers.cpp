#include "demo/command_handlers.h"

#include <algorithm>

#include "backend/commands/media.h"
#include "backend/commands/messages.h"
#include "backend/commands/music.h"
#include "backend/commands/presence.h"
#include "backend/commands/registry.h"
#include "backend/commands/relationships.h"
#include "backend/commands/requests.h"
#include "backend/commands/servers.h"
#include "backend/commands/session.h"
#include "backend/commands/shop.h"
#include "backend/commands/streams.h"
#include "backend/commands/voice.h"
#include "demo/message_answers.h"

namespace demo {
namespace {

// The command's type is read from the answer's signature.
template <auto answer> struct Line;

template <class Command, void (*answer)(const WorldRef&, Command&&)> struct Line<answer> {
  static void run(const WorldRef& world, const base::Parcel& command) {
    answer(world, std::move(command.look<Command>()));
  }
  static constexpr CommandHandler value{&base::type_key<Command>, run};
};

template <auto answer> constexpr CommandHandler on = Line<answer>::value;
template <class Command> constexpr CommandHandler ignored{&base::type_key<Command>, nullptr};

// What the interface asks -> what the demo answers. A session's start stands in run.cpp, since the loop waits for it.
constexpr CommandHandler COMMAND_HANDLERS[] = {
    on<fetch_messages>,
    on<send_message>,
    on<edit_message>,
    on<delete_message>,
    on<update_reaction>,
    on<pin_message>,
    on<fetch_pins>,
    on<open_dm>,
    on<fetch_sound>,
    on<set_status>,
    ignored<commands::SetToken>,
    ignored<commands::LogOut>,
    ignored<commands::LogOutSavedAccount>,
    ignored<commands::SendTyping>,
    ignored<commands::UpdatePresence>,
    ignored<commands::AckMessage>,
    ignored<commands::MarkUnread>,
    ignored<commands::FriendCaptchaAnswer>,
    ignored<commands::SubscribeToGuild>,
    ignored<commands::FetchMessageRequestData>,
    ignored<commands::FetchGameCovers>,
    ignored<commands::RequestGuildMembers>,
    ignored<commands::StartVoiceCall>,
    ignored<commands::StopVoiceCall>,
    ignored<commands::SetMuteDeaf>,
    ignored<commands::WatchSpotify>,
    ignored<commands::SetCamera>,
    ignored<commands::SendGatewayPayload>,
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

void handle_command(const WorldRef& world, const base::Parcel& command) {
  const auto handler = std::ranges::find(COMMAND_HANDLERS, command.key(), &CommandHandler::command);
  if (handler != std::end(COMMAND_HANDLERS) && handler->answer) handler->answer(world, command);
}

}
