/*
 * Checks what a member with limited rights gets to see in the server settings: the tabs that each
 * permission opens, and the channels offered for a choice. Both cases look through eve's client
 * and compare names joined into one string, so a wrong order fails as well as a wrong set.
 */
#include <algorithm>

#include <doctest/doctest.h>

#include "discord/testing/edits.h"
#include "discord/testing/permissions.h"
#include "testing/signed_in.h"
#include "ui/server_settings/channel_choices.h"
#include "ui/server_settings/window.h"

namespace {

using namespace discord::testing;
using enum discord::model::Permission;

std::string tabs_of(testing::SignedIn& client) {
  std::string keys;
  for (const auto& tab : ui::server_settings::available_tabs(client.app, KITCHEN))
    keys += (keys.empty() ? "" : " ") + std::string(tab.key);
  return keys;
}

TEST_CASE("server settings: each permission opens its tabs, in the sidebar's order") {
  // The last case expects an empty string: that permission alone opens no tab.
  const std::pair<discord::model::Permission, std::string> CASES[] = {
      {ADMINISTRATOR, "PROFILE TAG ENGAGEMENT BOOST_PERKS EMOJI STICKERS SOUNDBOARD MEMBERS ROLES INVITES ACCESS "
                      "INTEGRATIONS MODERATION AUDIT_LOG BANS GUILD_AUTOMOD COMMUNITY ANALYTICS GUILD_TEMPLATES"},
      {MANAGE_GUILD, "PROFILE TAG ENGAGEMENT BOOST_PERKS MEMBERS INVITES ACCESS INTEGRATIONS MODERATION GUILD_AUTOMOD "
                     "COMMUNITY GUILD_TEMPLATES"},
      {MANAGE_GUILD_EXPRESSIONS, "EMOJI STICKERS SOUNDBOARD"},
      {CREATE_GUILD_EXPRESSIONS, "EMOJI STICKERS SOUNDBOARD"},
      {KICK_MEMBERS, "MEMBERS"},
      {MODERATE_MEMBERS, "MEMBERS"},
      {BAN_MEMBERS, "MEMBERS BANS"},
      {MANAGE_ROLES, "MEMBERS ROLES"},
      {MANAGE_WEBHOOKS, "INTEGRATIONS"},
      {VIEW_AUDIT_LOG, "AUDIT_LOG"},
      {VIEW_GUILD_INSIGHTS, "ANALYTICS"},
      {MANAGE_CHANNELS, ""},
  };
  testing::Server server;
  // Set on the record before eve signs in, so her client starts out with the feature.
  server.guild(KITCHEN).record.set("features", json::list({"COMMUNITY"}));
  testing::SignedIn eve{server, "eve"};
  for (const auto& [permission, tabs] : CASES) {
    // The role's permissions are replaced, not extended, so nothing from the previous round
    // lingers. settle() then lets the change reach eve's client before her tabs are read.
    change_role(server.world, server.guild(KITCHEN), GUESTS,
                json::object({{"permissions", permission_bits({permission})}}));
    server.settle();
    CHECK(tabs_of(eve) == tabs);
  }
}

TEST_CASE("server settings: a channel is chosen among those that one may see, beside what others chose") {
  testing::Server server;
  testing::SignedIn eve{server, "eve"};
  const auto offered = [&](std::optional<Snowflake> chosen) {
    std::string names;
    for (const auto* channel :
         ui::server_settings::sorted_channels(eve.app.store(), KITCHEN, {discord::model::ChannelType::Text}, chosen))
      names += channel->name + " ";
    return names;
  };
  CHECK(offered({}) == "general recipes ");
  // Without a choice "pantry" is left out. Once it is the chosen channel it must be listed, or the
  // setting would seem empty to someone who can't see that channel.
  CHECK(offered(PANTRY) == "general recipes pantry ");
}

}
