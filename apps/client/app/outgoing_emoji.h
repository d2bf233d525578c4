#pragma once

#include <string>

#include "store/store.h"

namespace app {

// ":octopus:" as typed becomes the emoji, a server's own one first; not inside code. `skin_tone`: 1 to 5, 0 none.
std::string replace_shortcodes(const store::Store&, discord::model::Snowflake channel, std::string_view text,
                               uint8_t skin_tone);

}
