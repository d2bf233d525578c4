#pragma once

#include "app/wishes/channel_settings.h"
#include "discord/model/channel.h"
#include "store/as_of.h"
#include "ui/settings_frame/page.h"

namespace json {
class Value;
}

// The settings of a server's channel, category or thread.
namespace ui::channel_settings {

void open(App&, const wishes::OpenChannelSettings&);

const Channel* shown_channel(App&);                        // null: it is gone
void take_channel(App&, const json::Value&, store::AsOf);  // the answer to a change, for the store

}
