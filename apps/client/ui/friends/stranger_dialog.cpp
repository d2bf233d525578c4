/*
 * Asks the user to confirm friend requests from strangers, one dialog at a time. Events put users
 * into a queue in the app's state, and the drawing shows the one in front until it is answered.
 * Accepting sends a command to the backend; dismissing sends nothing.
 */
#include "ui/friends/stranger_dialog.h"

#include <algorithm>
#include <deque>

#include <fmt/format.h>

#include "backend/commands/relationships.h"
#include "backend/link.h"
#include "base/log.h"
#include "store/names.h"
#include "ui/widgets/modal.h"

namespace ui::friends {
namespace {

struct StrangerDialog {
  std::deque<Snowflake> users;  // asked about one after the other
};

}

void ask_about_stranger(App& app, const events::FriendNeedsConfirming& event) {
  auto& users = app.state<StrangerDialog>().users;
  // A repeated event for somebody who is still waiting doesn't ask twice.
  if (!std::ranges::count(users, event.user)) users.push_back(event.user);
}

void draw_stranger_dialog(App& app, Context& ctx) {
  auto& users = app.state<StrangerDialog>().users;
  // An empty queue has no front to read.
  if (users.empty()) return;
  const Snowflake user = users.front();
  const auto answer =
      modal::show(ctx,
                  {.id = fmt::format("stranger_{}", user.value),  // so that a double press answers only one
                   .title = "Accept friend request?",
                   .confirm = "Accept",
                   .width = 398,
                   .foot = modal::Foot::Halves,
                   .subtitle = store::user_display_name(app.store(), user),
                   .enter_confirms = true},
                  [](Ui& ui) {
                    ui.label(i18n::translate("This may be someone you don’t know. You don’t share any mutual friends "
                                             "or small mutual servers with them."));
                  });
  if (answer == modal::Confirmed) {
    log::info("talverno::ui::friends", "friends: accepting {}'s request (confirmed as a stranger's)", user);
    send_command(app.link(), commands::AcceptFriendRequest{user});
  }
  // Either answer removes the user, without waiting for the outcome of the command, and the next
  // one in the queue gets their turn.
  if (answer != modal::Open) users.pop_front();
}

}
