#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "app/app.h"
#include "discord/model/file_upload.h"
#include "discord/model/snowflake.h"
#include "local/drafts.h"

namespace app {

using discord::model::FileUpload, discord::model::Snowflake;

// What leaves for a text that was typed there: ":octopus:" is the emoji, and "@pebble" mentions her.
std::string as_sent(App&, Snowflake channel, std::string_view typed);

// Shows the message at once, as a copy that gives way to the service's own. Takes the reply that is being written.
// White space without files sends nothing. False, and the text is still the caller's: the account isn't there yet, or a
// plug-in blocked it, and the user has been told.
bool send_message(App&, Snowflake channel, std::string text, std::vector<FileUpload> files = {});

// The same with a text that wasn't typed into the message box, and so answers nothing.
bool send_without_reply(App&, Snowflake channel, std::string text);

// The same with one whose text and reply were taken from the draft before. Waits for no other.
bool send_written(App&, Snowflake channel, drafts::HeldMessage, std::string once_arrived = {});

// Opens the direct messages with them; sends the text there, if any, once all that is pasted into it is there.
void message_user(App&, Snowflake user, toolkit::TextGaps text = {});

// The same, but the user stays where they are, and is told once it has arrived.
void message_user_in_passing(App&, Snowflake user, std::string text, std::string once_arrived = {});

// A number shaped like an id of now. As text it is the nonce of a message, from which its copy has its id.
Snowflake make_nonce();

// What the composer's keys and the message menus start; nothing when the message has gone.
void start_reply(App&, Snowflake channel, Snowflake message);
void start_edit(App&, Snowflake channel, Snowflake message);

// The open message list goes to its end, where something that the user has just sent will show.
void go_to_newest(App&);

// Until that moment the message list stays at its newest message.
struct StickToNewest {
  double until = 0;  // InputState::time
  static constexpr auto lives = Lives::Channel;
};

}
