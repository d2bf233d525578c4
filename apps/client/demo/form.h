#pragma once

#include "base/json/value.h"
#include "demo/data/people.h"

namespace demo {

json::Value build_confession_form(Snowflake channel);  // what the bot answers to "form"

}
