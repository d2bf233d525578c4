#pragma once

#include "base/json/value.h"
#include "demo/data/people.h"

namespace demo {

json::Value build_confession_form(Snowflake channel);  // the bot's answer to "form"

}
