#pragma once

#include "app/app.h"

namespace json {
class Reader;
}

namespace app {

void ready(App&, json::Reader&);

}
