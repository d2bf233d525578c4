#pragma once

#include "app/app.h"
#include "backend/events/messages.h"

namespace app {

void messages_loaded(App&, events::MessagesLoaded&&);
void gateway_caught_up(App&, const events::GatewayCaughtUp&);
void message_sent(App&, events::MessageSent&&);
void send_failed(App&, const events::SendFailed&);
void edit_done(App&, const events::EditDone&);  // refused: the editor opens again with what was typed

}
