#pragma once

#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "base/lives.h"
#include "plindor/config_file.h"
#include "plindor/plugin.h"

// The built-in plug-ins with the user's settings, and the functions that call their hooks. For the interface thread.
namespace plindor {

struct PluginEntry {
  const Plugin* plugin = nullptr;
  PluginSettings settings;
  bool enabled = false;
  bool has_crashed = false;  // a hook threw, which switched the plug-in off
};

struct PluginHost {
  std::optional<Snowflake> user_id;
  std::vector<PluginEntry> entries;  // in the registry's order; a plug-in's index is its place here
  ThemeConfig theme;
  std::filesystem::path config_path;  // empty: nothing is saved
  static constexpr auto lives = base::Lives::Program;
};

PluginHost load_plugins(std::filesystem::path config_path, std::span<const Plugin* const> registry);
void save_plugin_config(const PluginHost&);
void set_plugin_enabled(PluginHost&, size_t index, bool enabled);  // saves

// For the rooms that draw a plug-in's effect. Null: the plug-in is off.
const PluginSettings* settings_if_enabled(const PluginHost&, const Plugin&);

// Each plug-in gets what those before it have changed. After the first one that refuses, the others aren't called.
bool run_before_send_hooks(PluginHost&, OutgoingMessage&);
bool run_before_edit_hooks(PluginHost&, Snowflake channel, std::string& text);
bool allow_typing(PluginHost&, Snowflake channel);
bool reply_mention_default(PluginHost&, Snowflake channel, Snowflake author);

void run_message_create_hooks(PluginHost&, Message&);
void run_message_update_hooks(PluginHost&, const Message& old, Message& updated);
bool run_message_delete_hooks(PluginHost&, Message&);  // true: one of them keeps the message

struct MenuEntry {
  size_t plugin = 0;
  MessageMenuItem item;
};
std::vector<MenuEntry> collect_message_menu_items(const PluginHost&, const Message&);
MenuActionResult run_message_menu_action(PluginHost&, size_t plugin, std::string_view action, Message&);

}
