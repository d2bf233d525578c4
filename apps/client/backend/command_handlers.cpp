#include "backend/command_handlers.h"

#include <algorithm>

#include "backend/commands/registry.h"
#include "backend/gateway_payloads.h"
#include "backend/sessions.h"
#include "backend/tasks/account_settings.h"
#include "backend/tasks/keyed_requests.h"
#include "backend/tasks/messages.h"
#include "backend/tasks/people.h"
#include "backend/tasks/plain_actions.h"
#include "backend/tasks/send_message.h"
#include "backend/tasks/servers.h"
#include "backend/tasks/shop.h"
#include "base/files.h"
#include "base/log.h"
#include "discord/api/fingerprint.h"
#include "local/browser_locale.h"
#include "local/data_folders.h"
#include "services/registry.h"

namespace backend {
namespace {

void queue_message(NetworkSide& side, commands::SendMessage&& send) {
  if (send.message.attachments.empty()) return side.sends.push({side.session, std::move(send)});
  net::spawn(send_message_task(side.session, std::move(send)));
}

void queue_invite(NetworkSide& side, commands::SendInvite&& invite) {
  side.sends.push({side.session, std::move(invite)});
}

template <class Change> void queue_friend_change(NetworkSide& side, Change&& change) {
  side.friend_changes.push({side.session, std::move(change)});
}

void set_status(NetworkSide& side, commands::SetStatus&& set) {
  side.presence.set_and_send(set.presence);
  net::spawn(save_status_task(side.session, std::move(set.presence)));
}

void update_presence(NetworkSide& side, commands::UpdatePresence&& update) {
  side.presence.set_and_send(std::move(update.presence));
}

void update_voice_state(NetworkSide& side, commands::UpdateVoiceState&& state) {
  side.session->gateway.send(voice_state_payload(state));
  side.voice = state.channel ? std::optional(state) : std::nullopt;
}

void set_mute_deaf(NetworkSide& side, commands::SetMuteDeaf&& set) {
  if (!side.voice)
    return log::info("talverno::backend", "voice: mute/deafen changed but no voice channel is known to the backend");
  side.voice->self_mute = set.self_mute;
  side.voice->self_deaf = set.self_deaf;
  side.session->gateway.send(voice_state_payload(*side.voice));
}

void announce_to_registry(NetworkSide& side, commands::RegistryAnnounce&& me) {
  side.announcement = {};
  const bool is_hidden = me.share && me.invisible;
  if (!is_hidden) side.announcement = net::start(registry::announce(side.events, me.user, me.share));
}

void ask_registry(NetworkSide& side, commands::RegistryQuery&& asked) {
  net::spawn(registry::look_up(side.events, std::move(asked.users)));
}

// Of the service's own client; the file need not be there.
std::optional<uint64_t> known_build() {
  const auto& folder = data_folders::config();
  const auto file = folder.empty() ? std::nullopt : files::read(folder / "client-build.json");
  return file ? json::parse(*file).value_or(json::Value())["build"].whole() : std::nullopt;
}

// A handler's signature tells the command, and how it is carried out.
template <auto handler> struct Line;

template <class Command, void (*step)(NetworkSide&, Command&&)> struct Line<step> {
  using Handled = Command;
  static void run(NetworkSide& side, Command&& command) { step(side, std::move(command)); }
};

template <class Command, net::Task<> (*task)(TaskContext, Command)> struct Line<task> {
  using Handled = Command;
  static void run(NetworkSide& side, Command&& command) { net::spawn(task(side.session, std::move(command))); }
};

template <class Command, PlainAction (*action)(const Command&)> struct Line<action> {
  using Handled = Command;
  static void run(NetworkSide& side, Command&& command) { net::spawn(run_plain_action(side.session, action(command))); }
};

template <class Command, json::Value (*payload)(const Command&)> struct Line<payload> {
  using Handled = Command;
  static void run(NetworkSide& side, Command&& command) { side.session->gateway.send(payload(command)); }
};

template <auto handler>
constexpr CommandHandler on{&base::type_key<typename Line<handler>::Handled>,
                            [](NetworkSide& side, const base::Parcel& command) {
                              Line<handler>::run(side, std::move(command.look<typename Line<handler>::Handled>()));
                            }};

// What the interface asks -> who does it.
// clang-format off: one line each, or branches that add some side by side won't merge
constexpr CommandHandler COMMAND_HANDLERS[] = {
    on<start_session>,
    on<keep_login>,
    on<find_login>,
    on<set_token>,
    on<log_out>,
    on<log_out_saved_account>,
    on<given_payload>,
    on<fetch_messages_task>,
    on<queue_message>,
    on<edit_message>,
    on<delete_message>,
    on<send_typing>,
    on<update_reaction>,
    on<pin_task>,
    on<ack_task>,
    on<mark_unread>,
    on<pinned_messages_task>,
    on<search_task>,
    on<mentions_task>,
    on<fetch_profile_task>,
    on<open_dm_task>,
    on<queue_friend_change<commands::UpdateFriend>>,
    on<queue_friend_change<commands::AcceptFriendRequest>>,
    on<queue_friend_change<commands::FriendCaptchaAnswer>>,
    on<queue_invite>,
    on<leave_group_task>,
    on<answer_message_request>,
    on<load_message_request_previews_task>,
    on<send_friend_request_task>,
    on<set_user_ignored_task>,
    on<member_list_subscription>,
    on<guild_subscription>,
    on<member_request>,
    on<member_search>,
    on<guild_profile_task>,
    on<change_role_task>,
    on<modify_channel>,
    on<delete_channel>,
    on<create_channel>,
    on<add_server_task>,
    on<create_invite_task>,
    on<save_server_settings>,
    on<leave_server>,
    on<set_status>,
    on<update_presence>,
    on<update_voice_state>,
    on<set_mute_deaf>,
    on<http_request_task>,
    on<raw_request_task>,
    on<http_request_with_reason_task>,
    on<mfa_request_task>,
    on<multipart_request_task>,
    on<upload_attachments_task>,
    on<fetch_sound_task>,
    on<gifs_task>,
    on<load_game_info_task>,
    on<load_quests_task>,
    on<enroll_quest_task>,
    on<load_shop_task>,
    on<subscriptions_task>,
    on<announce_to_registry>,
    on<ask_registry>,
};
// clang-format on

}

std::span<const CommandHandler> command_handlers() {
  return COMMAND_HANDLERS;
}

net::Task<> run_command_loop(CommandQueue commands, EventSender events) {
  browser_locale::init();
  discord::fingerprint::set_build_number(known_build());
  NetworkSide side(std::move(events));
  const net::Job work[] = {net::start(run_send_queue(side.sends)),
                           net::start(friend_change_worker(side.friend_changes)),
                           net::start(presence::run_timers(side.presence))};
  while (const std::optional<base::Parcel> command = co_await commands.pop()) {
    const auto handler = std::ranges::find(COMMAND_HANDLERS, command->key(), &CommandHandler::command);
    if (handler != std::end(COMMAND_HANDLERS)) handler->run(side, *command);
  }
}

}
