// The plug-ins that avoid notifying others: of typing, by a reply's mention, or by a message's sound.
#include "discord/model/flags.h"
#include "discord/model/outgoing_message.h"
#include "plindor/plugins/catalogue.h"

namespace plindor::plugins {
namespace {

// Shared by the two settings below; lists_id reads the text the user writes here.
constexpr SettingDef::Text CHANNEL_IDS{.placeholder = "123456789012345678, …"};

constexpr SettingDef SILENT_TYPING_SETTINGS[] = {
    {"ignoreChannels", "Ignored channels", "Channel IDs to still send typing indicators in, comma separated.",
     CHANNEL_IDS},
};

constexpr SettingDef NO_REPLY_MENTION_SETTINGS[] = {
    {"ignoreChannels", "Ignored channels", "Channel IDs where replies still start with \"@\" on, comma separated.",
     CHANNEL_IDS},
};

// Whole ids are compared, so the list "12, 34" exempts channel 34 but not channel 3. An empty list
// exempts no channel.
bool is_exempt(const PluginContext& context, Snowflake channel) {
  return context.settings.lists_id("ignoreChannels", channel);
}

// True makes a reply start with the mention on. The answer depends on the channel alone, so the
// second id is left unnamed, and with an empty list replies start with it off.
bool mentions_author(const PluginContext& context, Snowflake channel, Snowflake) {
  return is_exempt(context, channel);
}

bool silence(const PluginContext&, OutgoingMessage& message) {
  // Added with |= so that flags already set on the message survive.
  message.flags |= discord::model::message_flag::SILENT;
  return true;
}

}

// is_exempt serves directly as the hook: typing is allowed exactly in the listed channels.
constinit const Plugin SILENT_TYPING{
    .info = {"SilentTyping", "Prevents sending typing indicators so others don't see when you're typing."},
    .settings = SILENT_TYPING_SETTINGS,
    .allow_typing = is_exempt,
};

constinit const Plugin NO_REPLY_MENTION{
    .info = {"NoReplyMention", "Replies start with \"@\" off, so they don't ping the author unless you turn it on."},
    .settings = NO_REPLY_MENTION_SETTINGS,
    .reply_mention_default = mentions_author,
};

constinit const Plugin SILENT_MESSAGE_TOGGLE{
    .info = {"SilentMessageToggle",
             "While on, your messages are sent silently, like \"@silent\": no notification sound or push for anyone."},
    .before_send = silence,
};

}
