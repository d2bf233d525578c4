#pragma once

#include <cstdint>

// The kinds of messages that the client tells apart, by the service's numbers.
namespace discord::model::message_type {

inline constexpr uint8_t PLAIN = 0, RECIPIENT_ADDED = 1, RECIPIENT_REMOVED = 2, CALL = 3, NAME_CHANGED = 4,
                         ICON_CHANGED = 5, PIN = 6, JOINED = 7, BOOSTED = 8, BOOSTED_TO_LEVEL_1 = 9,
                         BOOSTED_TO_LEVEL_2 = 10, BOOSTED_TO_LEVEL_3 = 11, THREAD_STARTED = 18, REPLY = 19,
                         SLASH_COMMAND = 20, THREAD_STARTER = 21, CONTEXT_MENU_COMMAND = 23, AUTOMOD_ACTION = 24,
                         POLL_RESULT = 46, FRIEND_ACCEPTED = 67;

}
