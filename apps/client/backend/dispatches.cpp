#include "backend/dispatches.h"

#include <algorithm>

namespace backend {
namespace {

constexpr std::string_view IN_CROWDS[] = {
    "GUILD_MEMBERS_CHUNK",       "GUILD_MEMBER_ADD",    "GUILD_MEMBER_LIST_UPDATE",
    "GUILD_MEMBER_REMOVE",       "GUILD_MEMBER_UPDATE", "MESSAGE_POLL_VOTE_ADD_MANY",
    "MESSAGE_REACTION_ADD_MANY", "PASSIVE_UPDATE_V2",   "PRESENCE_UPDATE",
    "SESSIONS_REPLACE",          "TYPING_START",        "USER_GUILD_SETTINGS_UPDATE",
    "VOICE_STATE_UPDATE",
};

constexpr std::string_view CHANGES_OF_SERVERS[] = {
    "AUTO_MODERATION_RULE_CREATE",
    "AUTO_MODERATION_RULE_DELETE",
    "AUTO_MODERATION_RULE_UPDATE",
    "CHANNEL_CREATE",
    "CHANNEL_DELETE",
    "CHANNEL_UPDATE",
    "GUILD_BAN_ADD",
    "GUILD_BAN_REMOVE",
    "GUILD_EMOJIS_UPDATE",
    "GUILD_INTEGRATIONS_UPDATE",
    "GUILD_MEMBER_ADD",
    "GUILD_MEMBER_REMOVE",
    "GUILD_MEMBER_UPDATE",
    "GUILD_ROLE_CREATE",
    "GUILD_ROLE_DELETE",
    "GUILD_ROLE_UPDATE",
    "GUILD_SOUNDBOARD_SOUND_CREATE",
    "GUILD_SOUNDBOARD_SOUND_DELETE",
    "GUILD_SOUNDBOARD_SOUND_UPDATE",
    "GUILD_STICKERS_UPDATE",
    "GUILD_UPDATE",
    "INTEGRATION_CREATE",
    "INTEGRATION_DELETE",
    "INTEGRATION_UPDATE",
    "INVITE_CREATE",
    "INVITE_DELETE",
    "WEBHOOKS_UPDATE",
};

}

Redraw redraw_for(std::string_view dispatch) {
  return std::ranges::count(IN_CROWDS, dispatch) ? Redraw::Soon : Redraw::Paced;
}

bool changes_server(std::string_view dispatch) {
  return std::ranges::count(CHANGES_OF_SERVERS, dispatch) > 0;
}

}
