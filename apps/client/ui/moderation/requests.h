#pragma once

#include <functional>
#include <string>

#include "app/app.h"
#include "app/requests.h"
#include "discord/model/user.h"

// Steps against or for a server's member.
namespace ui::moderation {

struct Member {
  discord::model::Snowflake guild;
  discord::model::User user;
};

std::string member_path(const Member&);  // below the API's address

// `what` ends the sentence "Couldn't …" when the service refuses.
void run(App&, app::Request, const char* what, std::function<void(App&, const json::Value&)> done = {});

void tell_failure(App&, const char* what, const base::Error&);

// What the service tells of a member now.
void apply_member(App&, discord::model::Snowflake guild, const json::Value&);

}
