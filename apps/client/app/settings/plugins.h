#pragma once

#include "app/app.h"
#include "plindor/host.h"
#include "plindor/plugins/catalogue.h"

namespace app {

namespace plugins = plindor::plugins;

// The host has no plug-ins until the program's start has loaded them. A test that wants some loads them itself.
inline plindor::PluginHost& plugin_host(App& app) {
  return app.state<plindor::PluginHost>();
}

// For a room that draws a plug-in's effect: plugin_settings(app, plugins::CALL_TIMER). Null: it is off.
inline const plindor::PluginSettings* plugin_settings(App& app, const plindor::Plugin& plugin) {
  return settings_if_enabled(plugin_host(app), plugin);
}

}
