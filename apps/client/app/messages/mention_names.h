#pragma once

#include <string>
#include <string_view>

#include "discord/model/message.h"

namespace store {
class Store;
}

namespace app {

using discord::model::Message;
using discord::model::Snowflake;
using discord::model::User;

// Looks among all known people, then among those that the message names.
const User* mentioned_user(const store::Store&, const Message&, Snowflake);

std::string mention_display_name(const store::Store&, const Message&, Snowflake user);
std::string role_mention(const store::Store&, const Message&, Snowflake role);  // "@Moderators"

// Returns "@Ben" for "@123", which is between angle brackets in the text. Empty: it is no mention.
std::string mention_to_plain_text(const store::Store&, const Message&, std::string_view token);

// While the user streams, invite links show without their codes.
std::string shown_text(std::string_view);
std::string_view shown_invite_code(std::string_view code);  // the same for a code without its link

// Names and times in place of the service's codes.
std::string with_names(const store::Store&, const Message&, std::string_view text);

// The same for texts that only the user sees, such as previews and notifications, after shown_text.
std::string mentions_to_plain_text(const store::Store&, const Message&, std::string_view text);

}
