#pragma once

#include <initializer_list>
#include <optional>
#include <vector>

#include "store/store.h"
#include "ui/widgets/choices.h"

namespace ui::server_settings {

// A guild's channels or threads of those types, category by category.
std::vector<const Channel*> sorted_channels(const store::Store&, Snowflake guild, std::initializer_list<ChannelType>);

// The same for a select_box, each with its icon and its category. `none`, if given, is the first choice.
using ChannelChoice = Choice<std::optional<Snowflake>>;
std::vector<ChannelChoice> channel_choices(const store::Store&, Snowflake guild, std::initializer_list<ChannelType>,
                                           const Caption& none = {});

}
