#pragma once

#include <cstdint>

// The kinds of messages that the client tells apart, by the service's numbers.
namespace discord::model::message_type {

inline constexpr uint8_t PLAIN = 0, CALL = 3, PIN = 6, JOINED = 7, BOOSTED = 8, THREAD_STARTED = 18, REPLY = 19,
                         AUTOMOD_ACTION = 24, POLL_RESULT = 46, FRIEND_ACCEPTED = 67;

}
