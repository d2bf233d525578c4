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
// deletes it, so that a refusal finds the text whatever account is on.
namespace app {

using discord::model::OutgoingMessage, discord::model::Snowflake;

// Shows the message at once, as a copy that gives way to the service's own. `once_arrived` is told when the
// service has it.
void post(App&, OutgoingMessage, std::string once_arrived = {});

void post_edit(App&, Snowflake channel, Snowflake message);  // also of one that hasn't left yet

void message_arrived(App&, Snowflake channel, std::string_view nonce, const discord::model::Message&);
void find_arrived(App&, Snowflake channel);          // by its list, as answers may have been lost with the last run
bool message_refused(App&, std::string_view nonce);  // false: nobody waits for it any more

// The user has deleted the copy. What has left nevertheless is deleted when it arrives.
void withdraw(App&, std::string_view nonce);

// One that won't leave comes back to the message box, with its files and its reply.
void take_back(App&, Snowflake channel, std::string nonce);

// Sends what was written in a channel that had yet to be made or found (app/awaited_channels.h).
void post_waiting(App&, Snowflake channel);

void show_sent(App&, Snowflake channel);  // the copies of what hasn't arrived there, as it is by now

// Tells of slow mode that has changed for the user, since messages may be waiting by it: in every frame, so it doesn't
// matter what changed it.
void follow_slow_mode(App&, toolkit::Context&);

// In every frame. One notice names the places where a message has failed, until they are opened.
void tell_unsent(App&, toolkit::Context&);

bool is_sending(App&);  // anything, for any account
bool is_sending(const drafts::Draft&);

}
