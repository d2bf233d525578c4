#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>

#include "plindor/settings.h"

// plindor.json: which plug-ins are on, their settings, and the theme.
namespace plindor {

struct PluginConfig {
  std::optional<bool> enabled;  // none: the plug-in's default
  SettingValues settings;
  bool operator==(const PluginConfig&) const = default;
};

struct ThemeConfig {
  std::optional<std::string> source;  // a file's path or an https address
  std::string quick_css;
  std::string base;  // "light", "ash", "dark" or "onyx"; empty: none chosen
  bool operator==(const ThemeConfig&) const = default;
};

struct ConfigFile {
  std::map<std::string, PluginConfig, std::less<>> plugins;
  ThemeConfig theme;
  bool operator==(const ConfigFile&) const = default;
};

ConfigFile read_config(std::string_view text);  // wrong values are left out; defaults if it isn't JSON
std::string config_text(const ConfigFile&);

}
