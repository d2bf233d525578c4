#pragma once

#include <string>

#include "app/app.h"

namespace json {
class Reader;
class Value;
}

// Linking by OAuth: the user signs in to the platform in the browser, and the gateway reports when that is done.
namespace ui::settings::connections {

void start_authorize(App&, std::string type);

void open_handle_dialog(App&);  // Bluesky's, which needs the handle first
void draw_handle_dialog(App&, toolkit::Context&);

// Tells users who don't see the account in this list after signing in that they can connect it on the service's own
// site.
void draw_unfinished(App&, toolkit::Ui&, const json::Value& linked);

void handle_connection_callback(App&, json::Reader&);  // USER_CONNECTIONS_CALLBACK

}
