#pragma once

#include <string>
#include <vector>

#include "discord/model/snowflake.h"

// What only its owner sees of an account.
namespace discord::model {

struct AccountDetails {
  std::string email, phone;
  bool mfa_enabled = false;
};

struct DeviceInfo {
  std::string os, platform, location;
};

struct DeviceSession {
  std::string id_hash;
  std::string approx_last_used_time;
  DeviceInfo client_info;
};

struct DeviceSessions {
  std::vector<DeviceSession> user_sessions;
};

struct AuthorisedApplication {
  std::string name, description;
};

// An OAuth2 token that an application holds.
struct Authorisation {
  Snowflake id;
  AuthorisedApplication application;
  std::vector<std::string> scopes;
};

bool read(json::Reader&, AccountDetails&);
bool read(json::Reader&, DeviceInfo&);
bool read(json::Reader&, DeviceSession&);
bool read(json::Reader&, DeviceSessions&);
bool read(json::Reader&, AuthorisedApplication&);
bool read(json::Reader&, Authorisation&);

}
