#include <fmt/format.h>

#include "base/text/strings.h"
#include "discord/testing/collection.h"
#include "discord/testing/furniture.h"
#include "discord/testing/records.h"

namespace discord::testing {
namespace {

using json::Value;

Value issued(const World& world, const Person& user, const Value& webhook) {
  constexpr int INCOMING = 1;
  const std::string token = text::random_hex(32);
  const std::string url = fmt::format("{}/api/webhooks/{}/{}", world.address, webhook["id"].text(), token);
  return merged(webhook, json::object({{"type", INCOMING},
                                       {"application_id", nullptr},
                                       {"user", user_record(user)},
                                       {"token", token},
                                       {"url", url}}));
}

void complete(Call& call, Guild&, Value& webhook, bool is_new) {
  require_text(webhook, "name", 1, 80);
  keep_picture(call.world, webhook, "avatar", "avatars/" + std::string(webhook["id"].text()));
  if (is_new) webhook = issued(call.world, *call.me, webhook);
}

constexpr Collection WEBHOOK_LIST{
    .name = "webhooks",
    .path = "/channels/:/webhooks",
    .record_path = "/webhooks/:",
    .needs = model::MANAGE_WEBHOOKS,
    .defaults = R"({"name": "", "avatar": null, "channel_id": null})",
    .complete = complete,
    .dispatch = {"WEBHOOKS_UPDATE", "WEBHOOKS_UPDATE", "WEBHOOKS_UPDATE"},
    .audit = {50, 51, 52},
    .unknown = "Unknown Webhook",
    .unknown_code = 10015,
};

Value follower(const World& world, const Person& user) {
  constexpr int FOLLOWER = 2;
  return json::object({{"id", new_id()},
                       {"type", FOLLOWER},
                       {"name", "Workshop #news"},
                       {"avatar", nullptr},
                       {"guild_id", KITCHEN},
                       {"channel_id", RECIPES},
                       {"user", user_record(user)},
                       {"source_guild", only(world.guilds.at(WORKSHOP).record, {"id", "name", "icon"})},
                       {"source_channel", json::object({{"id", new_id()}, {"name", "news"}})}});
}

void furnish_webhook(World& world) {
  const Value webhook = json::object(
      {{"id", new_id()}, {"name", "Oven Timer"}, {"avatar", nullptr}, {"guild_id", KITCHEN}, {"channel_id", RECIPES}});
  const Person& ana = *world.person_by_name("ana");
  world.guilds.at(KITCHEN).collections[WEBHOOK_LIST.name] = {issued(world, ana, webhook), follower(world, ana)};
}

}

extern const Subject WEBHOOKS{.collections = {&WEBHOOK_LIST}, .furnish = furnish_webhook};

}
