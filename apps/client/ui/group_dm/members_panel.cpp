#include "ui/group_dm/members_panel.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "app/account/own_status.h"
#include "app/people/profiles.h"
#include "base/text/characters.h"
#include "store/custom_status.h"
#include "store/names.h"
#include "store/presences.h"
#include "store/users.h"
#include "style/palette.h"
#include "toolkit/rows.h"
#include "ui/group_dm/invite_dialog.h"
#include "ui/members/member_row.h"
#include "ui/profile/popout_host.h"
#include "ui/profile/user_menu.h"
#include "ui/widgets/activity_summary.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/remote_image.h"

namespace ui::group_dm {
namespace {

// The recipients and me, by username.
std::vector<const User*> members_of(const store::Store& store, const Channel& group) {
  std::vector<const User*> members;
  for (const User& recipient : group.recipients) members.push_back(&recipient);
  const bool lists_me = !store->me || std::ranges::count(group.recipients, store->me->id, &User::id) > 0;
  if (!lists_me) members.push_back(&*store->me);
  std::ranges::sort(members, {}, [](const User* user) { return std::pair(text::lower(user->username), user->id); });
  return members;
}

// The user's own row shows only the custom status.
ActivitySummary activity_of(const store::Store& store, Snowflake user) {
  if (!store::is_me(store, user)) return activity_summary(store::activities(store, user));
  const auto status = store::custom_status(store, user);
  if (!status) return {};
  const ReactionEmoji& emoji = status->emoji;
  return {.custom = {{emoji_image_url(emoji.id, emoji.name, emoji.animated), status->text}}};
}

void draw_invite_button(App& app, Ui& ui, Snowflake group) {
  ui.space(16);
  const Rect row = ui.allocate({ui.available_width(), 40}).rect;
  const ButtonLook look{.kind = ButtonKind::Neutral,
                        .icon = icons::ADD_PEOPLE,
                        .icon_room = 28,
                        .text_size = 16,
                        .bold = false,
                        .line = {1, palette::faint(41)}};
  const Rect rect{row.min + Vec2{16, 0}, row.max - Vec2{8, 0}};
  if (button_at(ui, rect, Id::of("group_invite_button", group), "Invite to Group DM", look).clicked())
    app.later([=](App& app) { open_add_people(app, group); });
}

void draw_row(App& app, Ui& ui, const Channel& group, const User& user) {
  constexpr float PLAIN = 36, WITH_ACTIVITY = 38;
  const std::string_view status = app::shown_status(app, user.id);
  const members::Person person{.user = user,
                               .name = store::name_in(app.store(), {}, group.id, user),
                               .colour = members::name_colour(user, {}),
                               .status = status,
                               .activity = activity_of(app.store(), user.id),
                               .faded = status == "offline",
                               .crown = group.owner_id == user.id ? "Group Owner" : nullptr};
  const float compact = person.activity.empty() ? PLAIN : WITH_ACTIVITY;
  const Response row = members::draw_member_row(ui, members::row_height(compact), person);
  row.describe(WidgetNode::Button, person.name);
  if (row.hovered()) app::prefetch_profile(app, user.id);
  if (row.hand().clicked()) {
    constexpr float POPOUT = 352;
    app.later(
        [user, at = row.rect.min - Vec2{POPOUT, 0}](App& app) { profile::toggle_user_popout(app, user, {}, at); });
  }
  if (row.secondary_clicked()) {
    const Vec2 at = row.pointer_pos().value_or(row.rect.center());
    app.later([user, at](App& app) { profile::user_menu::toggle(app, user, {}, {at, at}); });
  }
}

}

void draw_members_panel(App& app, Ui& ui, const Channel& group) {
  members::paint_panel(ui);
  const ScrollArea area{.id = Id::of("group_members", group.id), .shrink_y = false};
  area.show(ui, [&](Ui& ui) {
    ui.spacing().y = 0;
    const auto members = members_of(app.store(), group);
    members::draw_group_label(ui, i18n::translate_format("Members—{n}", {{"n", members.size()}}));
    const Rows rows(ui, {.id = Id::of("members_of", group.id), .name = i18n::translate("Members")});
    for (const User* user : members) draw_row(app, ui, group, *user);
    if (group.recipients.size() < MOST_OTHERS) draw_invite_button(app, ui, group.id);
    ui.space(36);
  });
}

}
