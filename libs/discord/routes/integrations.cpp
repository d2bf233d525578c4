/*
 * Builds the requests for a server's webhooks and integrations. Webhooks are listed by guild and
 * made in a channel, but changed and deleted by their own id alone.
 */
#include "discord/routes/integrations.h"

#include "discord/routes/building.h"

namespace discord::routes {

Route<std::vector<Webhook>> webhooks(Snowflake guild) {
  return {Get, path("/guilds/{}/webhooks", guild)};
}

Route<Webhook> create_webhook(Snowflake channel, std::string_view name) {
  return {Post, path("/channels/{}/webhooks", channel), object({{"name", name}})};
}

// A field without a value isn't sent, so a rename alone carries neither channel nor avatar.
Route<Webhook> change_webhook(Snowflake webhook, const WebhookChange& change) {
  return {Patch, path("/webhooks/{}", webhook),
          given_fields({{"name", change.name}, {"channel_id", change.channel}, {"avatar", change.avatar}})};
}

Route<> delete_webhook(Snowflake webhook) {
  return {Delete, path("/webhooks/{}", webhook)};
}

Route<std::vector<Integration>> integrations(Snowflake guild) {
  return {Get, path("/guilds/{}/integrations?include_applications=true", guild)};
}

Route<> remove_integration(Snowflake guild, Snowflake integration) {
  return {Delete, path("/guilds/{}/integrations/{}", guild, integration)};
}

}
