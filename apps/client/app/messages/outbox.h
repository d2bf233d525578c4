#pragma once

#include <string>
#include <string_view>

#include "app/app.h"
#include "discord/model/message.h"
#include "discord/model/outgoing_message.h"

namespace drafts {
struct Draft;
}

// Messages between the message box and the service. Each stays in its channel's draft until it has arrived or the user
// deletes it. So a refused text isn't lost, whatever account is in use by then.
namespace app {

using discord::model::OutgoingMessage, discord::model::Snowflake;

// Shows the message at once, as a local copy that the service's own message replaces later. A toast then shows
// `once_arrived`.
void post(App&, OutgoingMessage, std::string once_arrived = {});

void post_edit(App&, Snowflake channel, Snowflake message);  // also of one that hasn't left yet

void message_arrived(App&, Snowflake channel, std::string_view nonce, const discord::model::Message&);
void find_arrived(App&, Snowflake channel);          // looks in the channel's list, since answers may get lost
bool message_refused(App&, std::string_view nonce);  // false: nobody waits for it any more

// The user has deleted the copy. If the message was sent nevertheless, it is deleted when it arrives.
void withdraw(App&, std::string_view nonce);

// Puts a message that can't be sent back into the message box, with its files and its reply.
void take_back(App&, Snowflake channel, std::string nonce);

// Sends what was written in a channel that had yet to be made or found (app/awaited_channels.h).
void post_waiting(App&, Snowflake channel);

void show_sent(App&, Snowflake channel);  // shows the copies of messages that haven't arrived there

// In every frame. Reports a slow mode that has changed for the user, whatever changed it, since messages may be waiting
// for it.
void follow_slow_mode(App&, toolkit::Context&);

// In every frame. One notice names the places where a message has failed, until they are opened.
void tell_unsent(App&, toolkit::Context&);

bool is_sending(App&);  // anything, for any account
bool is_sending(const drafts::Draft&);

}
