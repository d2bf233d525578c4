#include "ui/group_dm/members_panel.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "base/text/characters.h"
#include "store/names.h"
#include "store/presences.h"
#include "ui/members/member_row.h"
#include "ui/profile/popout_host.h"
#include "ui/widgets/activity_summary.h"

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

void draw_row(App& app, Ui& ui, const Channel& group, const User& user) {
  constexpr float PLAIN = 36, WITH_ACTIVITY = 38;
  const auto activities = store::activities(app.store(), user.id);
  const std::string_view status = store::status_with_mobile(app.store(), user.id);
  const members::Person person{.user = user,
                               .name = store::name_in(app.store(), {}, group.id, user),
                               .colour = members::name_colour(user, {}),
                               .status = status,
                               .activities = activities,
                               .faded = status == "offline",
                               .crown = group.owner_id == user.id ? "Group Owner" : nullptr};
  const float compact = activity_summary(activities).empty() ? PLAIN : WITH_ACTIVITY;
  const Response row = members::draw_member_row(ui, members::row_height(compact), person);
  row.describe(WidgetNode::Button, person.name);
  if (row.hand().clicked()) {
    constexpr float POPOUT = 352;
    app.later(
        [user, at = row.rect.min - Vec2{POPOUT, 0}](App& app) { profile::toggle_user_popout(app, user, {}, at); });
  }
}

}

void draw_members_panel(App& app, Ui& ui, const Channel& group) {
  members::paint_panel(ui);
  const ScrollArea area{.id = Id::of("group_members", group.id), .shrink_x = false, .shrink_y = false};
  area.show(ui, [&](Ui& ui) {
    ui.spacing().y = 0;
    const auto members = members_of(app.store(), group);
    members::draw_group_label(ui, i18n::translate_format("Members—{n}", {{"n", members.size()}}));
    for (const User* user : members) draw_row(app, ui, group, *user);
    ui.space(36);
  });
}

}
