#pragma once

#include <span>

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

// For its tabs.
std::span<const settings_frame::Entry> tabs();  // the table in tabs.cpp
extern const settings_frame::Page DELETE_ENTRY;

const Channel* shown_channel(App&);                        // null: it is gone
void take_channel(App&, const json::Value&, store::AsOf);  // the answer to a change, for the store

}
