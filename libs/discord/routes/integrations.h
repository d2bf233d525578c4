/*
 * Declares the requests for webhooks and integrations, with the fields of a webhook that can be
 * changed.
 */
#pragma once

#include <vector>

#include "discord/model/integration.h"
#include "discord/routes/route.h"

namespace discord::routes {

// Only what is given changes.
struct WebhookChange {
  std::optional<std::string> name{};
  // Another channel here moves the webhook.
  std::optional<Snowflake> channel{};
  std::optional<std::string> avatar{};  // a data address
};

Route<std::vector<Webhook>> webhooks(Snowflake guild);  // followed channels too
Route<Webhook> create_webhook(Snowflake channel, std::string_view name);
Route<Webhook> change_webhook(Snowflake webhook, const WebhookChange&);
Route<> delete_webhook(Snowflake webhook);

Route<std::vector<Integration>> integrations(Snowflake guild);
// Needs both ids, since the integration is addressed within its guild.
Route<> remove_integration(Snowflake guild, Snowflake integration);

}
