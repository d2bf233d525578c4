#include "backend/link.h"

#include <algorithm>

#include "backend/thread_pipe.h"

namespace backend {
namespace {

using std::chrono::milliseconds;

// They come in crowds, and nobody waits for the single one.
constexpr std::string_view CROWDS[] = {
    "GUILD_MEMBERS_CHUNK",       "GUILD_MEMBER_ADD",    "GUILD_MEMBER_LIST_UPDATE",
    "GUILD_MEMBER_REMOVE",       "GUILD_MEMBER_UPDATE", "MESSAGE_POLL_VOTE_ADD_MANY",
    "MESSAGE_REACTION_ADD_MANY", "PASSIVE_UPDATE_V2",   "PRESENCE_UPDATE",
    "SESSIONS_REPLACE",          "TYPING_START",        "USER_GUILD_SETTINGS_UPDATE",
    "VOICE_STATE_UPDATE",
};

// The others that the interface knows.
constexpr std::string_view SINGLE[] = {
    "AUTO_MODERATION_RULE_CREATE",
    "AUTO_MODERATION_RULE_DELETE",
    "AUTO_MODERATION_RULE_UPDATE",
    "CALL_CREATE",
    "CALL_DELETE",
    "CALL_UPDATE",
    "CHANNEL_CREATE",
    "CHANNEL_DELETE",
    "CHANNEL_PINS_UPDATE",
    "CHANNEL_RECIPIENT_ADD",
    "CHANNEL_RECIPIENT_REMOVE",
    "CHANNEL_UPDATE",
    "GUILD_BAN_ADD",
    "GUILD_BAN_REMOVE",
    "GUILD_CREATE",
    "GUILD_DELETE",
    "GUILD_EMOJIS_UPDATE",
    "GUILD_INTEGRATIONS_UPDATE",
    "GUILD_ROLE_CREATE",
    "GUILD_ROLE_DELETE",
    "GUILD_ROLE_UPDATE",
    "GUILD_SCHEDULED_EVENT_CREATE",
    "GUILD_SCHEDULED_EVENT_DELETE",
    "GUILD_SCHEDULED_EVENT_UPDATE",
    "GUILD_SOUNDBOARD_SOUNDS_UPDATE",
    "GUILD_SOUNDBOARD_SOUND_CREATE",
    "GUILD_SOUNDBOARD_SOUND_DELETE",
    "GUILD_SOUNDBOARD_SOUND_UPDATE",
    "GUILD_STICKERS_UPDATE",
    "GUILD_UPDATE",
    "INTEGRATION_CREATE",
    "INTEGRATION_DELETE",
    "INTEGRATION_UPDATE",
    "INTERACTION_CREATE",
    "INTERACTION_FAILURE",
    "INTERACTION_MODAL_CREATE",
    "INTERACTION_SUCCESS",
    "INVITE_CREATE",
    "INVITE_DELETE",
    "MESSAGE_ACK",
    "MESSAGE_CREATE",
    "MESSAGE_DELETE",
    "MESSAGE_DELETE_BULK",
    "MESSAGE_POLL_VOTE_ADD",
    "MESSAGE_POLL_VOTE_REMOVE",
    "MESSAGE_REACTION_ADD",
    "MESSAGE_REACTION_REMOVE",
    "MESSAGE_REACTION_REMOVE_ALL",
    "MESSAGE_REACTION_REMOVE_EMOJI",
    "MESSAGE_UPDATE",
    "READY",
    "READY_SUPPLEMENTAL",
    "RELATIONSHIP_ADD",
    "RELATIONSHIP_REMOVE",
    "RELATIONSHIP_UPDATE",
    "SOUNDBOARD_SOUNDS",
    "STREAM_CREATE",
    "STREAM_DELETE",
    "STREAM_SERVER_UPDATE",
    "STREAM_UPDATE",
    "THREAD_CREATE",
    "THREAD_DELETE",
    "THREAD_LIST_SYNC",
    "THREAD_MEMBERS_UPDATE",
    "THREAD_MEMBER_UPDATE",
    "THREAD_UPDATE",
    "USER_CONNECTIONS_CALLBACK",
    "USER_CONNECTIONS_UPDATE",
    "USER_NOTE_UPDATE",
    "USER_SETTINGS_PROTO_UPDATE",
    "USER_UPDATE",
    "VOICE_CHANNEL_EFFECT_SEND",
    "VOICE_SERVER_UPDATE",
    "VOICE_STATE_UPDATE_BATCH",
    "WEBHOOKS_UPDATE",
};

static_assert(std::ranges::is_sorted(CROWDS) && std::ranges::is_sorted(SINGLE), "redraw_for() searches by name");

}

Link::Link(std::shared_ptr<ThreadPipe> pipe) : pipe_(std::move(pipe)) {}

Link::~Link() {
  pipe_->send_command({});
}

void Link::post(base::Parcel command) {
  pipe_->send_command(std::move(command));
}

std::optional<base::Parcel> Link::take(uint64_t session) {
  return pipe_->next_event(session);
}

Errand Link::errand() {
  return pipe_->errand();
}

bool Link::has_errands() const {
  return pipe_->has_errands();
}

void Link::on_redraw(std::function<void(std::chrono::milliseconds)> ask) {
  pipe_->on_redraw(std::move(ask));
}

EventSender::EventSender(std::shared_ptr<ThreadPipe> pipe, uint64_t session)
    : pipe_(std::move(pipe)), session_(session) {}

EventSender EventSender::for_session(uint64_t session) const {
  return EventSender(pipe_, session);
}

Errand EventSender::errand() const {
  return pipe_->errand();
}

void EventSender::post(base::Parcel event, Redraw redraw) const {
  pipe_->send_event(session_, std::move(event));
  if (redraw == Redraw::None) return;
  pipe_->ask_for_redraw(redraw == Redraw::Soon ? SOON : redraw == Redraw::Paced ? pipe_->pace() : milliseconds(0));
}

Redraw redraw_for(std::string_view dispatch) {
  if (std::ranges::binary_search(CROWDS, dispatch)) return Redraw::Soon;
  return std::ranges::binary_search(SINGLE, dispatch) ? Redraw::Paced : Redraw::None;
}

}
