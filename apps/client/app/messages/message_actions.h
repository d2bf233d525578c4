#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "app/app.h"
#include "discord/model/emoji.h"
#include "discord/model/message.h"
#include "discord/model/snowflake.h"

namespace drafts {
struct Deletion;
}

// Actions for clicks on a message. A drawing function must call them by app.later.
namespace app {

using discord::model::Message, discord::model::ReactionEmoji, discord::model::Snowflake;

void toggle_reaction(App&, Snowflake channel, Snowflake message, const ReactionEmoji&);
void add_reaction(App&, Snowflake channel, Snowflake message, const ReactionEmoji&);   // does nothing if I have already
void vote(App&, Snowflake channel, Snowflake message, std::vector<uint32_t> answers);  // all of mine; empty: none

void start_reply(App&, Snowflake channel, Snowflake message);
void start_edit(App&, Snowflake channel, Snowflake message);  // one that couldn't be sent goes back to the message box

// Returns the message if nothing is left of its text: then ask whether to delete it.
std::optional<Snowflake> save_edit(App&, Snowflake channel, Snowflake message);

void delete_message(App&, Snowflake channel, Snowflake message);  // one that couldn't be sent is just removed

void send_deletions(App&, toolkit::Context&);  // in every frame: new ones, and those of an earlier session

// A message that I delete disappears for me at once, unless the service refuses. A plug-in may keep it in sight.
const drafts::Deletion* own_deletion(App&, const Message&);  // null: none, or the gateway has reported it

// The message as it shows while my deletion of it or its new text is being sent. None: it shows as the service has it.
std::optional<Message> with_own_changes(App&, const Message&);

void pin_message(App&, Snowflake channel, Snowflake message, bool pinned);
bool next_click_suppresses(App&, Snowflake message);
void suppress_embeds(App&, Snowflake channel, Snowflake message, bool at_once);  // false: at the second click
void copy_message_link(App&, Snowflake channel, Snowflake message);

void reload_channel(App&, Snowflake channel);  // after its messages couldn't be loaded
// Opens the channel in its own server's view, and jumps to the message there. A thread that isn't known yet is fetched
// first.
void go_to_channel(App&, Snowflake channel, std::optional<Snowflake> message = {});
void wave(App&, Snowflake channel);  // says hello with a sticker

}
