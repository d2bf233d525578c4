#pragma once

#include <optional>
#include <string>

#include "app/people/invites.h"
#include "ui/widgets/names.h"

// Whom the invite can be sent to: friends and the people one has written with, unless they are in the server.
namespace ui::invite {

struct FriendList {
  std::string search;
  bool expanded = true;
};

void draw_friend_list(App&, Ui&, FriendList&, const app::OfferedInvite&, std::optional<Snowflake> guild);

}
