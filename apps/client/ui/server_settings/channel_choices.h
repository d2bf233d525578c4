#pragma once

#include <initializer_list>
#include <optional>
#include <vector>

#include "store/store.h"
#include "ui/widgets/choices.h"

namespace ui::server_settings {

// A guild's channels or threads of those types that the user may see, category by category. `chosen` is among them even
// if it was chosen by somebody who sees more.
std::vector<const Channel*> sorted_channels(const store::Store&, Snowflake guild, std::initializer_list<ChannelType>,
                                            std::optional<Snowflake> chosen = {});

// `sorted_channels` for a select_box, each with its icon and its category. `none`, if given, is the first choice.
using ChannelChoice = Choice<std::optional<Snowflake>>;
std::vector<ChannelChoice> channel_choices(const store::Store&, Snowflake guild, std::initializer_list<ChannelType>,
                                           std::optional<Snowflake> chosen, const Caption& none = {});

}
