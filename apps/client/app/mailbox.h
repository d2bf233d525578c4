#pragma once

#include <functional>

#include "app/app.h"

// How another thread hands its result to the interface.
namespace app {

// Any thread may call it; the action runs in the next frame, or never if the account has changed by then.
using Mailbox = std::function<void(Action)>;
Mailbox mailbox(App&);

void run_in_thread(App&, const char* name, std::function<void(const Mailbox&)> work);  // nobody waits for it

// For drafts, and pictures that are copied or saved: its action runs whatever account is signed in by then.
void run_for_anybody(App&, const char* name, std::function<void(const Mailbox&)> work);

void open_mail(App&, toolkit::Context&);  // each frame

}
