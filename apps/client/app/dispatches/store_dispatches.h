#pragma once

#include "app/app.h"
#include "store/as_of.h"

namespace json {
class Reader;
}

// Dispatches that need more than one change of the store.
namespace app {

void guild_created(App&, json::Reader&);
void guild_deleted(App&, json::Reader&);
void channel_deleted(App&, json::Reader&);  // threads too
void channel_changed(App&, json::Reader&, store::AsOf);
void member_changed(App&, json::Reader&, store::AsOf);
void member_banned(App&, json::Reader&);
void members_arrived(App&, json::Reader&);
void presence_changed(App&, json::Reader&);
void threads_listed(App&, json::Reader&);

}
