#pragma once

#include <vector>

#include "app/app.h"
#include "discord/model/message.h"

namespace json {
class Reader;
}

// Messages that are shown outside their channel's list: pinned ones, mentions and search results. They are updated when
// the gateway reports a change.
namespace app {

using MessageCopies = std::vector<discord::model::Message>;
using FindCopies = MessageCopies* (*)(App&);  // null: nothing shows

void keep_up_to_date(App&, FindCopies);  // from now on; calling it again changes nothing

void update_copies(App&, discord::model::Snowflake message, const json::Reader& update);
void remove_copies(App&, discord::model::Snowflake message);

}
