#pragma once

#include <string>
#include <utility>

#include "app/app.h"
#include "app/requests.h"
#include "discord/model/user.h"

// Requests that moderate a server's member.
namespace ui::moderation {

struct Member {
  discord::model::Snowflake guild;
  discord::model::User user;
};

// Sends the request, and tells the user how it ended. `failure` has a gap for the reason: "Couldn't kick them: {e}".
// With an empty `success`, there is no toast for it.
void run(App&, const routes::Route<>&, const char* failure, std::string success = {});

// For a dialog that waits for the answer. True: it was done, or the member has left meanwhile.
using Answered = app::Callback<bool>;

// Like `run`, for a request that answers with the changed member, which goes into the store.
void edit_member(App&, discord::model::Snowflake guild, const routes::Route<json::Value>&, const char* failure,
                 std::string success, Answered = {});

// Like `run`, for a kick or a ban.
void remove_member(App&, const Member&, const routes::Route<>&, const char* failure, std::string success, Answered);

// Puts into the store what the service says about a member.
void apply_member(App&, discord::model::Snowflake guild, const json::Value&, AsOf);

// Like `apply_member`, for what a member search has found: the member menu then needn't look them up.
void take_found_member(App&, discord::model::Snowflake guild, const json::Value&, AsOf);
bool note_looked_up(App&, discord::model::Snowflake guild, discord::model::Snowflake user);  // false: they were already

}
