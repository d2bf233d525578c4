#pragma once

#include <string_view>

#include "app/app.h"
#include "discord/model/snowflake.h"

// Effects of plug-ins that several rooms draw.
namespace app {

using discord::model::Snowflake;

// NoBlockedMessages: the author's messages take no room and don't count as new.
bool hides_messages_of(App&, Snowflake author);

// PlatformIndicators, where that setting ("list", "messages") is on.
enum class DeviceIcons : uint8_t { None, Plain, Coloured };
DeviceIcons device_icons(App&, std::string_view setting);

void run_plugin_message_action(App&, Snowflake channel, Snowflake message, size_t plugin, std::string_view action);

}
