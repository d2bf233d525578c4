#include "backend/dispatches.h"

#include <algorithm>

namespace backend {
namespace {

struct Known {
  std::string_view name;
  Redraw redraw;  // Soon: they come in crowds, and nobody waits for the single one
  bool changes_server = false;
};

using enum Redraw;
constexpr bool CHANGES_SERVER = true;

constexpr Known DISPATCHES[] = {
    {"AUTO_MODERATION_RULE_CREATE", Paced, CHANGES_SERVER},
    {"AUTO_MODERATION_RULE_DELETE", Paced, CHANGES_SERVER},
    {"AUTO_MODERATION_RULE_UPDATE", Paced, CHANGES_SERVER},
    {"CALL_CREATE", Paced},
    {"CALL_DELETE", Paced},
    {"CALL_UPDATE", Paced},
    {"CHANNEL_CREATE", Paced, CHANGES_SERVER},
    {"CHANNEL_DELETE", Paced, CHANGES_SERVER},
    {"CHANNEL_PINS_UPDATE", Paced},
    {"CHANNEL_RECIPIENT_ADD", Paced},
    {"CHANNEL_RECIPIENT_REMOVE", Paced},
    {"CHANNEL_UPDATE", Paced, CHANGES_SERVER},
    {"GUILD_BAN_ADD", Paced, CHANGES_SERVER},
    {"GUILD_BAN_REMOVE", Paced, CHANGES_SERVER},
    {"GUILD_CREATE", Paced},
    {"GUILD_DELETE", Paced},
    {"GUILD_EMOJIS_UPDATE", Paced, CHANGES_SERVER},
    {"GUILD_INTEGRATIONS_UPDATE", Paced, CHANGES_SERVER},
    {"GUILD_MEMBERS_CHUNK", Soon},
    {"GUILD_MEMBER_ADD", Soon, CHANGES_SERVER},
    {"GUILD_MEMBER_LIST_UPDATE", Soon},
    {"GUILD_MEMBER_REMOVE", Soon, CHANGES_SERVER},
    {"GUILD_MEMBER_UPDATE", Soon, CHANGES_SERVER},
    {"GUILD_ROLE_CREATE", Paced, CHANGES_SERVER},
    {"GUILD_ROLE_DELETE", Paced, CHANGES_SERVER},
    {"GUILD_ROLE_UPDATE", Paced, CHANGES_SERVER},
    {"GUILD_SCHEDULED_EVENT_CREATE", Paced},
    {"GUILD_SCHEDULED_EVENT_DELETE", Paced},
    {"GUILD_SCHEDULED_EVENT_UPDATE", Paced},
    {"GUILD_SOUNDBOARD_SOUNDS_UPDATE", Paced},
    {"GUILD_SOUNDBOARD_SOUND_CREATE", Paced, CHANGES_SERVER},
    {"GUILD_SOUNDBOARD_SOUND_DELETE", Paced, CHANGES_SERVER},
    {"GUILD_SOUNDBOARD_SOUND_UPDATE", Paced, CHANGES_SERVER},
    {"GUILD_STICKERS_UPDATE", Paced, CHANGES_SERVER},
    {"GUILD_UPDATE", Paced, CHANGES_SERVER},
    {"INTEGRATION_CREATE", Paced, CHANGES_SERVER},
    {"INTEGRATION_DELETE", Paced, CHANGES_SERVER},
    {"INTEGRATION_UPDATE", Paced, CHANGES_SERVER},
    {"INTERACTION_CREATE", Paced},
    {"INTERACTION_FAILURE", Paced},
    {"INTERACTION_MODAL_CREATE", Paced},
    {"INTERACTION_SUCCESS", Paced},
    {"INVITE_CREATE", Paced, CHANGES_SERVER},
    {"INVITE_DELETE", Paced, CHANGES_SERVER},
    {"MESSAGE_ACK", Paced},
    {"MESSAGE_CREATE", Paced},
    {"MESSAGE_DELETE", Paced},
    {"MESSAGE_DELETE_BULK", Paced},
    {"MESSAGE_POLL_VOTE_ADD", Paced},
    {"MESSAGE_POLL_VOTE_ADD_MANY", Soon},
    {"MESSAGE_POLL_VOTE_REMOVE", Paced},
    {"MESSAGE_REACTION_ADD", Paced},
    {"MESSAGE_REACTION_ADD_MANY", Soon},
    {"MESSAGE_REACTION_REMOVE", Paced},
    {"MESSAGE_REACTION_REMOVE_ALL", Paced},
    {"MESSAGE_REACTION_REMOVE_EMOJI", Paced},
    {"MESSAGE_UPDATE", Paced},
    {"PASSIVE_UPDATE_V2", Soon},
    {"PRESENCE_UPDATE", Soon},
    {"READY", Paced},
    {"READY_SUPPLEMENTAL", Paced},
    {"RELATIONSHIP_ADD", Paced},
    {"RELATIONSHIP_REMOVE", Paced},
    {"RELATIONSHIP_UPDATE", Paced},
    {"SESSIONS_REPLACE", Soon},
    {"SOUNDBOARD_SOUNDS", Paced},
    {"STREAM_CREATE", Paced},
    {"STREAM_DELETE", Paced},
    {"STREAM_SERVER_UPDATE", Paced},
    {"STREAM_UPDATE", Paced},
    {"THREAD_CREATE", Paced},
    {"THREAD_DELETE", Paced},
    {"THREAD_LIST_SYNC", Paced},
    {"THREAD_MEMBERS_UPDATE", Paced},
    {"THREAD_MEMBER_UPDATE", Paced},
    {"THREAD_UPDATE", Paced},
    {"TYPING_START", Soon},
    {"USER_CONNECTIONS_CALLBACK", Paced},
    {"USER_CONNECTIONS_UPDATE", Paced},
    {"USER_GUILD_SETTINGS_UPDATE", Soon},
    {"USER_NOTE_UPDATE", Paced},
    {"USER_SETTINGS_PROTO_UPDATE", Paced},
    {"USER_UPDATE", Paced},
    {"VOICE_CHANNEL_EFFECT_SEND", Paced},
    {"VOICE_SERVER_UPDATE", Paced},
    {"VOICE_STATE_UPDATE", Soon},
    {"VOICE_STATE_UPDATE_BATCH", Paced},
    {"WEBHOOKS_UPDATE", Paced, CHANGES_SERVER},
};

static_assert(std::ranges::is_sorted(DISPATCHES, {}, &Known::name), "find() searches by name");

const Known* find(std::string_view name) {
  const auto found = std::ranges::lower_bound(DISPATCHES, name, {}, &Known::name);
  return found != std::end(DISPATCHES) && found->name == name ? found : nullptr;
}

}

Redraw redraw_for(std::string_view dispatch) {
  const Known* const known = find(dispatch);
  return known ? known->redraw : Redraw::None;
}

bool changes_server(std::string_view dispatch) {
  const Known* const known = find(dispatch);
  return known && known->changes_server;
}

}
