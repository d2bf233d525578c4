#pragma once

#include <optional>

#include "discord/model/integration.h"
#include "ui/settings_frame/page.h"

// The form below an unfolded webhook or followed channel. One is open at a time.
namespace ui::server_settings::webhook_editor {

void open(App&, const Webhook&);
void close(App&);
std::optional<Snowflake> edited(App&);
bool is_unsaved(App&);
void draw(App&, Ui&, const Webhook& saved);

}
