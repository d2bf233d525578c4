#pragma once

#include <cstdint>
#include <functional>

#include "platform/instance.h"

// Requests from outside to close the client. They come from a client that was started later, since the newest one wins,
// or as a signal, such as when the desktop logs out.
namespace quit_requests {

// Closes the client that is already running, which may take a few seconds. Test windows close no other client, and none
// closes them. False: the user was asked, and keeps the running client. An error: it can't be reached.
Result<bool> take_over();
void listen_to_signals();

enum class By : uint8_t { Signal, NewClient };

// Sets how this client closes when asked. The function is called on another thread. Until it is set, the process just
// ends.
void on_quit(std::function<void(By)>);

// Answers clients that were just started and want to take this one's place.
using Answer = instance::Running::Answer;
void answer(Answer);

}
