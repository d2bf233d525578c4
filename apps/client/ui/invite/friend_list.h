#pragma once

#include <optional>
#include <string>

#include "app/people/invites.h"
#include "ui/widgets/names.h"
#include "ui/widgets/steady_order.h"

// Whom the invite can be sent to: friends, and people with whom the user has a conversation, unless they are in the
// server.
namespace ui::invite {

struct FriendList {
  std::string search;
  bool expanded = true;
  SteadyOrder<Snowflake> order{};
};

void draw_friend_list(App&, Ui&, FriendList&, const app::OfferedInvite&, std::optional<Snowflake> guild);

}
