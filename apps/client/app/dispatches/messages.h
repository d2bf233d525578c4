#pragma once

#include "app/app.h"

namespace json {
class Reader;
}

namespace app {

void message_created(App&, json::Reader&);
void message_updated(App&, json::Reader&);
void message_deleted(App&, json::Reader&);
void messages_deleted(App&, json::Reader&);

}
