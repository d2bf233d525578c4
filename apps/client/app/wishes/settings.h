#pragma once

#include <vector>

#include "app/wishes/wish.h"

// Pages and tabs are named by the `key` of their settings_frame::Page.
namespace app::wishes {

struct OpenUserSettings {
  const char* page = "";  // none: the one that was shown last
  void operator()(App&) const;
};

// Closes the open settings window, unless it has unsaved changes.
struct CloseSettings {
  void operator()(App&) const;
};

// Closes the settings as the account is left, and keeps what was typed there.
struct SetSettingsAside {
  void operator()(App&) const;
};

struct OpenServerSettings {
  Snowflake guild;
  const char* tab = "";  // none, or one that the user may not open: the first
  void operator()(App&) const;
};

struct SettingsTab {
  const char *key, *title;
};
std::vector<SettingsTab> server_settings_tabs(App&, Snowflake guild);  // those that the user may open

}
