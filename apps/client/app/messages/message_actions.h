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

// What a click on a message does. From a drawing function through app.later.
namespace app {

using discord::model::Message, discord::model::ReactionEmoji, discord::model::Snowflake;

void toggle_reaction(App&, Snowflake channel, Snowflake message, const ReactionEmoji&);
void add_reaction(App&, Snowflake channel, Snowflake message, const ReactionEmoji&);   // one that is mine stays
void vote(App&, Snowflake channel, Snowflake message, std::vector<uint32_t> answers);  // all of mine; empty: none

void start_reply(App&, Snowflake channel, Snowflake message);
void start_edit(App&, Snowflake channel, Snowflake message);  // one that couldn't be sent comes back to the message box

// Gives the message when nothing was left of its text: then ask whether to delete it.
std::optional<Snowflake> save_edit(App&, Snowflake channel, Snowflake message);

void delete_message(App&, Snowflake channel, Snowflake message);  // a copy that couldn't be sent just goes

void send_deletions(App&, toolkit::Context&);  // in every frame: new ones, and what an earlier session has left

// What I delete has gone for me at once, until the service refuses. A plug-in may keep it in sight.
const drafts::Deletion* own_deletion(App&, const Message&);  // null: it stands, or the gateway has told of it

// The message as it shows while my deletion of it or its new text is on its way. None: as the service has it.
std::optional<Message> with_own_changes(App&, const Message&);

void pin_message(App&, Snowflake channel, Snowflake message, bool pinned);
bool next_click_suppresses(App&, Snowflake message);
void suppress_embeds(App&, Snowflake channel, Snowflake message, bool at_once);  // else at the second click
void copy_message_link(App&, Snowflake channel, Snowflake message);

void reload_channel(App&, Snowflake channel);  // after its messages couldn't be loaded
// Opens the channel in its own server's view, and there jumps to the message. A thread that nobody knows yet is fetched
// first.
void go_to_channel(App&, Snowflake channel, std::optional<Snowflake> message = {});
void wave(App&, Snowflake channel);  // says hello with a sticker

}
