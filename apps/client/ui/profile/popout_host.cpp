#include "ui/profile/popout_host.h"

namespace ui::profile {

void toggle_user_popout(App& app, const discord::model::User& user, std::optional<discord::model::Snowflake> guild,
                        toolkit::Vec2 at) {
  auto& popout = app.state<UserPopout>();
  const bool was_open = popout.user && popout.user->id == user.id;
  popout = was_open ? UserPopout{} : UserPopout{user, guild, at};
}

}
