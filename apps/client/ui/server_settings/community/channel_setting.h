#pragma once

#include "ui/server_settings/channel_choices.h"
#include "ui/server_settings/option_cards.h"

namespace ui::server_settings {

// One of the channels that a community needs: caption, explanation and select box. True: another one was chosen.
bool channel_setting(Ui&, const Option&, std::optional<Snowflake>& channel, std::span<const ChannelChoice>);

}
