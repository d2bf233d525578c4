#pragma once

#include <string>
#include <vector>

#include "discord/model/application.h"

// The App Directory: the service's catalogue of bots and activities.
namespace discord::model {

struct DirectoryApp {
  AppInfo info;
  std::string description;
  bool is_verified = false;
  std::string terms_of_service_url, privacy_policy_url;
  std::string custom_install_url;  // if set, the page on which the app is added
  std::string scopes;              // separated by spaces
  std::string permissions;         // decimal
};

struct DirectoryCollection {
  std::string title;
  std::vector<DirectoryApp> apps;
};

struct DirectoryCollections {
  std::vector<DirectoryCollection> list;  // by position; none is empty
};

struct DirectorySearch {
  std::vector<DirectoryApp> apps;
};

// The service's own page that adds the app to the guild.
std::string web_authorize_url(const DirectoryApp&, Snowflake guild);

// Entries of another shape are left out.
bool read(json::Reader&, DirectoryCollections&);
bool read(json::Reader&, DirectorySearch&);

}
