#include "ui/friends/stranger_dialog.h"

#include "backend/commands/relationships.h"
#include "backend/link.h"
#include "base/log.h"
#include "ui/widgets/modal.h"

namespace ui::friends {
namespace {

struct StrangerDialog {
  std::optional<Snowflake> user;
};

}

void ask_about_stranger(App& app, const events::FriendNeedsConfirming& event) {
  app.state<StrangerDialog>().user = event.user;
}

void draw_stranger_dialog(App& app, Context& ctx) {
  auto& dialog = app.state<StrangerDialog>();
  if (!dialog.user) return;
  const auto answer =
      modal::show(ctx,
                  {.id = "stranger_confirm",
                   .title = "Accept friend request?",
                   .confirm = "Accept",
                   .width = 398,
                   .foot = modal::Foot::Halves,
                   .enter_confirms = true},
                  [](Ui& ui) {
                    ui.label(i18n::translate("This may be someone you don’t know. You don’t share any mutual friends "
                                             "or small mutual servers with them."));
                  });
  if (answer == modal::Confirmed) {
    log::info("talverno::ui::friends", "friends: accepting {}'s request (confirmed as a stranger's)", *dialog.user);
    send_command(app.link(), commands::AcceptFriendRequest{*dialog.user});
  }
  if (answer != modal::Open) dialog.user.reset();
}

}
