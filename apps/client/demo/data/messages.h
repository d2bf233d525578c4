#pragma once

#include <string_view>

#include "base/json/value.h"
#include "demo/data/people.h"

namespace demo {

// A message as the service sends it, of the time that its id holds. A text may begin with a word in double brackets
// that adds something to it: "[[img]]", "[[embed:rich]]", "[[sticker:823974530686648440:3:Screaming]]".
json::Value build_message(Snowflake id, Snowflake channel, Snowflake author, std::string_view text);

}
