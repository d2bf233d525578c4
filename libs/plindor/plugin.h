#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "plindor/settings.h"

namespace discord::model {
struct Message;
struct OutgoingMessage;
}

namespace plindor {

using discord::model::Message;
using discord::model::OutgoingMessage;

struct PluginInfo {
  std::string_view id;  // its key in the file, and the name that the user sees
  const char* description = "";
  bool is_ported = true;  // other clients have a plug-in of this name
  bool enabled_by_default = false;
};

inline constexpr std::string_view AUTHOR = "TalVerno";  // of them all

// Good for one call of a hook.
struct PluginContext {
  std::optional<Snowflake> user_id;  // none until an account is ready
  const PluginSettings& settings;
};

struct MessageMenuItem {
  const char* label = "";
  std::string_view action;  // comes back to `message_menu_action`
  bool danger = false;
};

struct MenuActionResult {
  bool removes_message = false;
  std::string link;  // to be opened in the browser; empty: none
};

// A plug-in keeps nothing between calls: it is its description, its settings and the hooks that it has.
// Those without hooks are drawn by the rooms that they concern, which ask `settings_if_enabled`.
struct Plugin {
  using Context = const PluginContext&;

  PluginInfo info;
  std::span<const SettingDef> settings;

  void (*on_enable)(Context) = nullptr;
  void (*on_disable)(Context) = nullptr;
  bool (*before_send)(Context, OutgoingMessage&) = nullptr;                 // false: it isn't sent
  bool (*before_edit)(Context, Snowflake channel, std::string&) = nullptr;  // false: it isn't sent
  void (*on_message_create)(Context, Message&) = nullptr;
  void (*on_message_update)(Context, const Message& old, Message& updated) = nullptr;
  bool (*on_message_delete)(Context, Message&) = nullptr;  // true: the message stays
  bool (*allow_typing)(Context, Snowflake channel) = nullptr;
  bool (*reply_mention_default)(Context, Snowflake channel, Snowflake author) = nullptr;
  std::vector<MessageMenuItem> (*message_menu_items)(Context, const Message&) = nullptr;
  MenuActionResult (*message_menu_action)(Context, std::string_view action, Message&) = nullptr;
};

}
