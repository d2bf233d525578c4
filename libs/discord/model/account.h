#pragma once

#include <string>
#include <vector>

#include "base/json/table.h"
#include "discord/model/snowflake.h"

// The parts of an account that only its owner sees.
namespace discord::model {

struct AccountDetails {
  std::string email, phone;
  bool mfa_enabled = false;
  static const json::Table table;
};

struct DeviceInfo {
  std::string os, platform, location;
  static const json::Table table;
};

struct DeviceSession {
  std::string id_hash;
  std::string approx_last_used_time;
  DeviceInfo client_info;
  static const json::Table table;
};

struct DeviceSessions {
  std::vector<DeviceSession> user_sessions;
  static const json::Table table;
};

struct AuthorisedApplication {
  std::string name, description;
  static const json::Table table;
};

// An OAuth2 token that an application holds.
struct Authorisation {
  Snowflake id;
  AuthorisedApplication application;
  std::vector<std::string> scopes;
  static const json::Table table;
};

}
