#pragma once

#include "app/app.h"
#include "base/text/url.h"

// Links to messages, channels, servers and profiles of the service, as its users send them to each other.
namespace ui::warnings {

// Goes there within the client. False: the address leads elsewhere, or to what this user doesn't see.
bool follow_own_link(App&, const text::Url&);

}
