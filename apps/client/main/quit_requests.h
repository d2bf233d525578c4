#pragma once

#include <cstdint>
#include <functional>

#include "platform/instance.h"

// Who ends the client from outside: the next client, since the newest one wins, and a signal, as at a desktop's
// log-out.
namespace quit_requests {

// Closes the client that runs already, which may take a few seconds. Test windows close none and are closed by none.
// False: its user was asked, and keeps it. An error: it can't be reached.
Result<bool> take_over();
void listen_to_signals();

enum class By : uint8_t { Signal, NewClient };

// How this one closes when it is asked; called on another thread. Before that the process just ends.
void on_quit(std::function<void(By)>);

// To clients that were just started and want this one's place.
using Answer = instance::Running::Answer;
void answer(Answer);

}
