#pragma once

#include <vector>

#include "app/app.h"
#include "discord/model/message.h"

namespace json {
class Reader;
}

// Messages that show apart from their channel's list: pinned ones, mentions, what a search has found. They follow what
// the gateway tells of them.
namespace app {

using MessageCopies = std::vector<discord::model::Message>;
using FindCopies = MessageCopies* (*)(App&);  // null: nothing shows

void keep_up_to_date(App&, FindCopies);  // for good, however often it is said

void update_copies(App&, discord::model::Snowflake message, const json::Reader& update);
void remove_copies(App&, discord::model::Snowflake message);

}
