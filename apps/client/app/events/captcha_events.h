#pragma once

#include "app/app.h"
#include "backend/events/messages.h"
#include "backend/events/relationships.h"

// Where nobody can solve a captcha, what asked for one has failed, and the user is told.
namespace app {

void message_wants_captcha(App&, const events::MessageCaptcha&);
void friend_wants_captcha(App&, const events::FriendRequestCaptcha&);
void named_friend_wants_captcha(App&, const events::FriendRequestByNameCaptcha&);

}
