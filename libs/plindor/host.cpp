#include "plindor/host.h"

#include <algorithm>

#include "base/files.h"
#include "base/log.h"

namespace plindor {
namespace {

constexpr std::string_view LOG = "plindor";

// Calls a hook. Returns `neutral` if the plug-in has no such hook, or if the hook throws, which switches the plug-in
// off.
template <class Answer>
Answer call(const PluginHost& host, PluginEntry& entry, auto Plugin::* hook, Answer neutral, auto&... arguments) {
  const auto function = entry.plugin->*hook;
  if (!function) return neutral;
  try {
    const PluginContext context{host.user_id, entry.settings};
    if constexpr (std::is_void_v<decltype(function(context, arguments...))>)
      function(context, arguments...);
    else
      return function(context, arguments...);
  } catch (...) {
    log::error(LOG, "Plindor plugin {} panicked and was disabled", entry.plugin->info.id);
    entry.enabled = false;
    entry.has_crashed = true;
  }
  return neutral;
}

void tell(const PluginHost& host, PluginEntry& entry, auto Plugin::* hook, auto&... arguments) {
  call(host, entry, hook, nullptr, arguments...);
}

void tell_all(PluginHost& host, auto Plugin::* hook, auto&... arguments) {
  for (PluginEntry& entry : host.entries)
    if (entry.enabled) tell(host, entry, hook, arguments...);
}

bool all_agree(PluginHost& host, auto Plugin::* hook, auto&... arguments) {
  return std::ranges::all_of(
      host.entries, [&](PluginEntry& entry) { return !entry.enabled || call(host, entry, hook, true, arguments...); });
}

}

PluginHost load_plugins(std::filesystem::path config_path, std::span<const Plugin* const> registry) {
  ConfigFile config = read_config(files::read(config_path).value_or(""));
  PluginHost host{.theme = std::move(config.theme), .config_path = std::move(config_path)};
  for (const Plugin* plugin : registry) {
    PluginConfig& stored = config.plugins[std::string(plugin->info.id)];
    host.entries.push_back({.plugin = plugin,
                            .settings = {plugin->settings, std::move(stored.settings)},
                            .enabled = stored.enabled.value_or(plugin->info.enabled_by_default)});
  }
  tell_all(host, &Plugin::on_enable);
  return host;
}

void save_plugin_config(const PluginHost& host) {
  if (host.config_path.empty()) return;
  ConfigFile config{.theme = host.theme};
  for (const PluginEntry& entry : host.entries)
    config.plugins.emplace(entry.plugin->info.id, PluginConfig{entry.enabled, entry.settings.values});
  files::keep(host.config_path, config_text(config));
}

void set_plugin_enabled(PluginHost& host, size_t index, bool enabled) {
  if (index >= host.entries.size() || host.entries[index].enabled == enabled) return;
  PluginEntry& entry = host.entries[index];
  entry.enabled = enabled;
  if (enabled) entry.has_crashed = false;
  tell(host, entry, enabled ? &Plugin::on_enable : &Plugin::on_disable);
  save_plugin_config(host);
}

const PluginSettings* settings_if_enabled(const PluginHost& host, const Plugin& plugin) {
  const auto entry = std::ranges::find(host.entries, &plugin, &PluginEntry::plugin);
  return entry != host.entries.end() && entry->enabled ? &entry->settings : nullptr;
}

bool run_before_send_hooks(PluginHost& host, OutgoingMessage& message) {
  return all_agree(host, &Plugin::before_send, message);
}

bool run_before_edit_hooks(PluginHost& host, Snowflake channel, std::string& text) {
  return all_agree(host, &Plugin::before_edit, channel, text);
}

bool allow_typing(PluginHost& host, Snowflake channel) {
  return all_agree(host, &Plugin::allow_typing, channel);
}

bool reply_mention_default(PluginHost& host, Snowflake channel, Snowflake author) {
  return all_agree(host, &Plugin::reply_mention_default, channel, author);
}

void run_message_create_hooks(PluginHost& host, Message& message) {
  tell_all(host, &Plugin::on_message_create, message);
}

void run_message_update_hooks(PluginHost& host, const Message& old, Message& updated) {
  tell_all(host, &Plugin::on_message_update, old, updated);
}

bool run_message_delete_hooks(PluginHost& host, Message& message) {
  bool is_kept = false;
  for (PluginEntry& entry : host.entries)
    if (entry.enabled) is_kept |= call(host, entry, &Plugin::on_message_delete, false, message);
  return is_kept;
}

std::vector<MenuEntry> collect_message_menu_items(const PluginHost& host, const Message& message) {
  std::vector<MenuEntry> menu;
  for (size_t index = 0; index < host.entries.size(); ++index) {
    const PluginEntry& entry = host.entries[index];
    if (!entry.enabled || !entry.plugin->message_menu_items) continue;
    try {
      for (const auto& item : entry.plugin->message_menu_items({host.user_id, entry.settings}, message))
        menu.push_back({index, item});
    } catch (...) {
      // Menus are listed while drawing, when the host must not change. So the plug-in stays on and only loses its rows.
    }
  }
  return menu;
}

MenuActionResult run_message_menu_action(PluginHost& host, size_t plugin, std::string_view action, Message& message) {
  if (plugin >= host.entries.size() || !host.entries[plugin].enabled) return {};
  return call(host, host.entries[plugin], &Plugin::message_menu_action, MenuActionResult{}, action, message);
}

}
