#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

#include "app/app.h"
#include "discord/model/file_upload.h"
#include "discord/model/snowflake.h"
#include "local/drafts.h"

// Sending. A message first joins the queue of its channel, `held` in the draft. There it waits for the messages before
// it, and for whatever is still to be pasted into it. Then it leaves through the outbox.
namespace app {

using discord::model::FileUpload, discord::model::Snowflake, drafts::HeldMessage;

// Shows the message as soon as it leaves, as a local copy that the service's own message replaces later. What can't be
// sent goes back to the message box, and the user is told why. White space without files isn't sent.
void send_message(App&, Snowflake channel, HeldMessage);

// For a text that wasn't typed in a message box, such as a GIF's address. In the open channel it uses the reply that
// the user has begun. False: the account isn't loaded yet, and nothing was sent.
bool send_message(App&, Snowflake channel, std::string text, std::vector<FileUpload> files = {});

// Opens the direct messages with somebody, and sends the text there, if any.
void message_user(App&, Snowflake user, toolkit::TextGaps text = {});

// Sends it there without leaving the open channel. A toast shows `once_arrived` when the service has it.
void message_user_in_passing(App&, Snowflake user, std::string text, std::string once_arrived = {});

void send_held_messages(App&, toolkit::Context&);             // in every frame: what has waited and is complete by now
void take_back(App&, Snowflake channel, const HeldMessage&);  // out of the queue, into the message box
void stop_waiting(App&, Snowflake channel);                   // for whatever is still to be pasted there

size_t utf16_length(std::string_view);  // as the service counts
size_t length_limit(App&);              // of a message: 2000, or 4000 with Nitro

// What is sent for a text that was typed there: ":octopus:" becomes the emoji, and "@pebble" a mention.
std::string as_sent(App&, Snowflake channel, std::string_view typed);

// The last step before a message leaves. False: a plug-in has blocked it, and the user has been told.
bool let_plugins_change(App&, discord::model::OutgoingMessage&);

// A number in the format of an id made now. As text it is a message's nonce, from which the local copy gets its id.
Snowflake make_nonce();

// Scrolls the open message list to its end, where something that the user has just sent will show.
void go_to_newest(App&);

// Until that moment the message list stays at its newest message, unless the user scrolls or jumps elsewhere.
struct StickToNewest {
  double until = 0;  // InputState::time
  static constexpr auto lives = Lives::Channel;
};

}
