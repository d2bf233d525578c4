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
  std::string_view id;  // its key in plindor.json, and the name that the user sees
  const char* description = "";
  bool is_ported = true;  // other clients have a plug-in of this name
  bool enabled_by_default = false;
};

inline constexpr std::string_view AUTHOR = "TalVerno";  // of all plug-ins

// Valid during one call of a hook.
struct PluginContext {
  std::optional<Snowflake> user_id;  // none until an account is ready
  const PluginSettings& settings;
};

struct MessageMenuItem {
  const char* label = "";
  std::string_view action;  // passed to `message_menu_action` when the item is chosen
  bool danger = false;
};

struct MenuActionResult {
  bool removes_message = false;
  std::string link;  // to be opened in the browser; empty: none
};

// A plug-in consists of its description, its settings and its hooks; it keeps no state between calls. The effect of a
// plug-in without hooks is drawn by the room that it concerns, which calls `settings_if_enabled`.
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
