#include "app/settings/plugin_effects.h"

#include "app/settings/plugins.h"
#include "store/messages.h"
#include "store/relationships.h"
#include "toolkit/context.h"

namespace app {

bool hides_messages_of(App& app, Snowflake author) {
  const auto* settings = plugin_settings(app, plugins::NO_BLOCKED_MESSAGES);
  const auto* relationship = settings ? store::relationship(app.store(), author) : nullptr;
  if (!relationship) return false;
  return relationship->type == store::RelationshipType::Blocked ||
         (relationship->user_ignored && settings->is_on("alsoHideIgnored"));
}

DeviceIcons device_icons(App& app, std::string_view setting) {
  const auto* settings = plugin_settings(app, plugins::PLATFORM_INDICATORS);
  if (!settings || !settings->is_on(setting)) return DeviceIcons::None;
  return settings->is_on("colorMobileIndicator") ? DeviceIcons::Coloured : DeviceIcons::Plain;
}

void run_plugin_message_action(App& app, Snowflake channel, Snowflake id, size_t plugin, std::string_view action) {
  store::Message* message = store::edit_message(app.store(), channel, id, store::AsOf::mine());
  if (!message) return;
  const plindor::MenuActionResult result = run_message_menu_action(plugin_host(app), plugin, action, *message);
  if (result.removes_message) store::remove_message(app.store(), channel, id, store::AsOf::mine());
  if (result.link.starts_with("https://")) app.ctx().open_url(result.link);
}

}
