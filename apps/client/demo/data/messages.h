#pragma once

#include <string_view>

#include "base/json/value.h"
#include "demo/data/people.h"

namespace demo {

// A message as the service sends it. Its time is the one in its id. A text may begin with a word in double brackets,
// which adds something to the message: "[[img]]", "[[embed:rich]]", "[[sticker:823974530686648440:3:Screaming]]".
json::Value build_message(Snowflake id, Snowflake channel, Snowflake author, std::string_view text);

}
