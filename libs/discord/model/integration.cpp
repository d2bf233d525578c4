/*
 * Reads webhooks and integrations, and builds the addresses of their pictures and the address for
 * posting. The field lists are used by the tables at the end, while an integration's application
 * has a read function, because its two members come from one record. The picture functions go from
 * the most specific image to a default one.
 */
#include "discord/model/integration.h"

#include <fmt/format.h>

#include "discord/addresses.h"
#include "discord/api/server.h"
#include "discord/model/lenient.h"

namespace discord::model {
namespace {

constexpr int AVATAR_PIXELS = 80;

constexpr json::Fields source_fields{
    json::field<&Webhook::Source::id>("id"),
    json::nullable<&Webhook::Source::name>("name"),
    json::nullable<&Webhook::Source::icon>("icon"),
};

constexpr json::Fields webhook_fields{
    json::field<&Webhook::id>("id"),
    json::field<&Webhook::type>("type"),
    json::nullable<&Webhook::name>("name"),
    json::nullable<&Webhook::avatar>("avatar"),
    json::field<&Webhook::channel_id>("channel_id"),
    json::field<&Webhook::creator>("user"),
    json::nullable<&Webhook::token>("token"),
    json::field<&Webhook::source_guild>("source_guild"),
    json::field<&Webhook::source_channel>("source_channel"),
};

constexpr json::Fields integration_fields{
    json::field<&Integration::id>("id"),
    json::field<&Integration::added_by>("user"),
    json::field<&Integration::application>("application"),
};

}

std::string avatar_url(const Webhook& webhook) {
  const auto picture = [](std::string_view folder, Snowflake id, std::string_view hash) {
    // For example, folder "icons", id 5 and hash "ab" give "/icons/5/ab.png?size=80" after the
    // media address.
    return fmt::format("{}/{}/{}/{}.png?size={}", addresses::MEDIA, folder, id.value, hash, AVATAR_PIXELS);
  };
  // The source's icon wins even if the webhook has an avatar. Without a source guild this icon is
  // empty and the next case applies.
  if (!webhook.source_guild.icon.empty()) return picture("icons", webhook.source_guild.id, webhook.source_guild.icon);
  if (!webhook.avatar.empty()) return picture("avatars", webhook.id, webhook.avatar);
  // A user without an avatar hash stands in, so the choice of a default picture stays in one
  // place.
  return avatar_url(User{.id = webhook.id, .discriminator = "0"}, AVATAR_PIXELS);
}

std::string avatar_url(const Integration::Application& application) {
  // The bot's picture is used just when the application has no icon of its own.
  if (application.info.icon.empty() && application.bot) return avatar_url(*application.bot, AVATAR_PIXELS);
  return application_icon_url(application.info);
}

std::string posting_url(const Webhook& webhook) {
  // An address without the token would be useless, so callers must check for an empty result.
  if (webhook.token.empty()) return {};
  return fmt::format("{}/api/webhooks/{}/{}", server::base_url(), webhook.id.value, webhook.token);
}

const json::Table Webhook::Source::table = json::table<source_fields>;
const json::Table Webhook::table = json::table<webhook_fields>;

bool read(json::Reader& reader, Integration::Application& application) {
  const json::Value record = reader.value();
  // The record itself is read as the AppInfo and its "bot" part as a User. If either can't be
  // read, the other is still kept.
  application = {taken<AppInfo>(record).value_or(AppInfo{}), taken<User>(record["bot"])};
  return !reader.failed();
}

const json::Table Integration::table = json::table<integration_fields>;

}
