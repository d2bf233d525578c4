#pragma once

#include "app/app.h"
#include "plindor/host.h"
#include "plindor/plugins/catalogue.h"

namespace app {

namespace plugins = plindor::plugins;

// Without any plug-in until the start has loaded it, so a test loads it when it wants some.
inline plindor::PluginHost& plugin_host(App& app) {
  return app.state<plindor::PluginHost>();
}

// For a room that draws a plug-in's effect: plugin_settings(app, plugins::CALL_TIMER). Null: it is off.
inline const plindor::PluginSettings* plugin_settings(App& app, const plindor::Plugin& plugin) {
  return settings_if_enabled(plugin_host(app), plugin);
}

}
