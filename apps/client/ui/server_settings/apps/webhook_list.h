#pragma once

#include <cstdint>

#include "ui/settings_frame/page.h"

// The Integrations tab's lists of webhooks and of followed channels.
namespace ui::server_settings {

void draw_webhook_list(App&, Ui&, uint8_t type);  // a webhook_type

// Creates one in the first text channel, under a default name, and opens its editor. False: there is no such channel,
// and a toast says so.
bool create_webhook(App&);
bool is_creating_webhook(App&);

}
