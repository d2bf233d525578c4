#pragma once

#include <cstdint>

// The kinds of messages that the client tells apart, by the service's numbers.
namespace discord::model::message_type {

inline constexpr uint8_t PLAIN = 0, RECIPIENT_ADDED = 1, RECIPIENT_REMOVED = 2, CALL = 3, NAME_CHANGED = 4,
                         ICON_CHANGED = 5, PIN = 6, JOINED = 7, BOOSTED = 8, BOOSTED_TO_LEVEL_1 = 9,
                         BOOSTED_TO_LEVEL_2 = 10, BOOSTED_TO_LEVEL_3 = 11, CHANNEL_FOLLOWED = 12, THREAD_STARTED = 18,
                         REPLY = 19, SLASH_COMMAND = 20, THREAD_STARTER = 21, CONTEXT_MENU_COMMAND = 23,
                         AUTOMOD_ACTION = 24, STAGE_STARTED = 27, STAGE_ENDED = 28, STAGE_TOPIC = 31,
                         PREMIUM_REFERRAL = 35, SECURITY_ACTIONS = 36, POLL_RESULT = 46, JOIN_APPROVED = 52,
                         JOIN_REJECTED = 53, JOIN_WITHDRAWN = 54, PREMIUM_GROUP_INVITE = 64, FRIEND_ACCEPTED = 67;

// The others report an event, and nobody can reply to them.
constexpr bool is_written_by_people(uint8_t type) {
  return type == PLAIN || type == REPLY || type == SLASH_COMMAND || type == CONTEXT_MENU_COMMAND;
}

constexpr bool can_be_deleted(uint8_t type) {
  return !(RECIPIENT_ADDED <= type && type <= ICON_CHANGED) && type != THREAD_STARTER && type != PREMIUM_REFERRAL &&
         type != PREMIUM_GROUP_INVITE;
}

}
