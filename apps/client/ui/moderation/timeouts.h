#pragma once

#include "ui/widgets/choices.h"

namespace ui::moderation {

// For how many seconds a moderator or an AutoMod rule can time somebody out.
inline constexpr Choice<uint32_t> TIMEOUTS[] = {{60, "60 secs"},  {300, "5 mins"},   {600, "10 mins"},
                                                {3600, "1 hour"}, {86'400, "1 day"}, {604'800, "1 week"}};

}
