#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "base/json/table.h"
#include "discord/model/application.h"
#include "discord/model/user.h"

// What posts to a guild from outside: webhooks, followed channels and apps.
namespace discord::model {

namespace webhook_type {
inline constexpr uint8_t INCOMING = 1, FOLLOWER = 2;
}

struct Webhook {
  // The guild or channel whose messages a follower repeats.
  struct Source {
    Snowflake id;
    std::string name, icon;
    static const json::Table table;
  };

  Snowflake id;
  uint8_t type = 0;  // webhook_type
  std::string name, avatar;
  std::optional<Snowflake> channel_id;
  std::optional<User> creator;
  std::string token;  // anybody who has it can post; empty: unknown
  Source source_guild, source_channel;
  static const json::Table table;
};

struct Integration {
  struct Application {
    AppInfo info;
    std::optional<User> bot;
  };

  Snowflake id;
  std::optional<User> added_by;
  std::optional<Application> application;  // none: a streaming account
  static const json::Table table;
};

std::string avatar_url(const Webhook&);  // of a follower: the icon of its source
std::string avatar_url(const Integration::Application&);
std::string posting_url(const Webhook&);  // empty without a token

bool read(json::Reader&, Integration::Application&);

}
