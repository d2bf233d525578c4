/*
 * Turns a click on a person or a call control into either the member menu or a change of the
 * shared slot.
 */
#include "ui/moderation/popout_slot.h"

#include "store/channels.h"
#include "store/users.h"
#include "ui/moderation/member_menu.h"

namespace ui::moderation::popout_slot {

void open_user_popout(App& app, const PopoutTarget& target, const toolkit::Rect& anchor) {
  if (target.kind == PopoutTarget::User) {
    const auto* user = store::user(app.store(), target.user);
    const auto* channel = store::channel(app.store(), target.channel);
    if (user && channel && channel->guild_id)
      return moderation::member_menu::open(app, {*channel->guild_id, *user}, anchor.min);
  }
  auto& slot = app.state<PopoutSlot>();
  // The right side is built before the assignment, so `slot.target` is still the old one here: an
  // equal target gives none.
  slot = {slot.target == target ? std::nullopt : std::optional(target), anchor, app.ctx().frame_nr()};
}

}
