// This plug-in stores old versions in the store's messages, so they last as long as those.
#include <algorithm>

#include "discord/model/flags.h"
#include "discord/model/message.h"
#include "plindor/plugins/catalogue.h"

namespace plindor::plugins {
namespace {

using Bool = SettingDef::Bool;
using Text = SettingDef::Text;

// keep_deleted compares with "overlay"; any other value means red text.
constexpr SettingDef::Option DELETE_STYLES[] = {{"text", "Red text"}, {"overlay", "Red overlay"}};
constexpr SettingDef SETTINGS[] = {
    {"deleteStyle", "Deleted message style", "How deleted messages are shown.", SettingDef::Select{DELETE_STYLES}},
    {"logDeletes", "Log deleted messages", "Keep messages after they're deleted.", Bool{true}},
    {"logEdits", "Log edits", "Remember the previous versions of edited messages.", Bool{true}},
    {"inlineEdits", "Show edits inline",
     "Show old versions above the message. When off, hover \"(edited)\" to see them.", Bool{true}},
    {"ignoreBots", "Ignore bots", "Don't log messages from bots.", Bool{false}},
    {"ignoreSelf", "Ignore yourself", "Don't log your own messages.", Bool{false}},
    {"ignoreUsers", "Ignored users", "User IDs to ignore, comma separated.", Text{"123456789012345678, …"}},
    {"ignoreChannels", "Ignored channels", "Channel IDs to ignore, comma separated.", Text{}},
    {"ignoreGuilds", "Ignored servers", "Server IDs to ignore, comma separated.", Text{}},
};

// menu_items offers these two and forget compares with their actions, so an action's text is
// written just once.
constexpr MessageMenuItem REMOVE{"Remove deleted message", "remove", true};
constexpr MessageMenuItem CLEAR_HISTORY{"Clear edit history", "clear-history"};

// Until an account is ready user_id is empty and equals no author, so "ignoreSelf" has no effect.
// A message without a guild_id skips the list of servers.
bool is_ignored(const PluginContext& context, const Message& message) {
  const PluginSettings& settings = context.settings;
  return (settings.is_on("ignoreBots") && message.author.bot) ||
         (settings.is_on("ignoreSelf") && context.user_id == message.author.id) ||
         settings.lists_id("ignoreUsers", message.author.id) ||
         settings.lists_id("ignoreChannels", message.channel_id) ||
         (message.guild_id && settings.lists_id("ignoreGuilds", *message.guild_id));
}

// Keeps only the newest versions, since all of them are laid out with their message, and some bots edit a message the
// whole day.
void keep_history_short(std::vector<discord::model::MessageEdit>& history) {
  constexpr size_t MOST_VERSIONS = 100, MOST_BYTES = 128 << 10;
  size_t bytes = 0, kept = 0;
  // Counts back from the end, where remember_old_text puts the newest version. The version that
  // exceeds the limit isn't counted, as the break comes before the increment: of texts of 4003
  // bytes 32 fit into 131072 bytes. If the newest alone is too large, none stays.
  for (; kept < std::min(history.size(), MOST_VERSIONS); ++kept) {
    bytes += history[history.size() - 1 - kept].content.size();
    if (bytes > MOST_BYTES) break;
  }
  history.erase(history.begin(), history.end() - ptrdiff_t(kept));
}

void remember_old_text(const PluginContext& context, const Message& old, Message& updated) {
  // Set before the checks, so that older versions follow the present setting even if this update
  // adds none.
  updated.show_edits_inline = context.settings.is_on("inlineEdits");
  // While the flag is set, the old message is a placeholder whose application is still "thinking",
  // so there is no earlier text to remember.
  const bool had_words = !(old.flags & discord::model::message_flag::LOADING);
  if (!context.settings.is_on("logEdits") || !had_words || old.content == updated.content || is_ignored(context, old))
    return;
  // Appends to the history that the updated message already carries, so the caller must have
  // brought it over from the old one. The time is when the old text came to be: its last edit, or
  // else its sending.
  updated.edit_history.push_back({old.content, old.edited_timestamp.empty() ? old.timestamp : old.edited_timestamp});
  keep_history_short(updated.edit_history);
}

bool keep_deleted(const PluginContext& context, Message& message) {
  // False lets the deletion go ahead. Otherwise the message stays and is marked, and that mark
  // makes menu_items offer its removal.
  if (!context.settings.is_on("logDeletes") || message.pending || is_ignored(context, message)) return false;
  message.deleted = true;
  message.deleted_overlay = context.settings.get_text("deleteStyle") == "overlay";
  return true;
}

std::vector<MessageMenuItem> menu_items(const PluginContext&, const Message& message) {
  std::vector<MessageMenuItem> items;
  if (message.deleted) items.push_back(REMOVE);
  if (!message.edit_history.empty()) items.push_back(CLEAR_HISTORY);
  return items;
}

MenuActionResult forget(const PluginContext&, std::string_view action, Message& message) {
  if (action == CLEAR_HISTORY.action) message.edit_history.clear();
  // The message itself isn't touched on removal; the caller has to act on the result.
  return {.removes_message = action == REMOVE.action};
}

}

constinit const Plugin MESSAGE_LOGGER{
    .info = {.id = "MessageLogger",
             .description = "Keeps deleted messages visible (in red) and logs the edit history of messages.",
             .enabled_by_default = true},
    .settings = SETTINGS,
    .on_message_update = remember_old_text,
    .on_message_delete = keep_deleted,
    .message_menu_items = menu_items,
    .message_menu_action = forget,
};

}
