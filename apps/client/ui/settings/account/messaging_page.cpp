#include <algorithm>

#include "app/people/friend_changes.h"
#include "store/users.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/groups.h"
#include "ui/settings/pages.h"
#include "ui/settings/rows.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"

namespace ui::settings {
namespace {

constexpr float ROW = 48, AVATAR = 32, BUTTON = 96;

bool is_blocked(const Relationship& relationship) {
  return relationship.type == RelationshipType::Blocked;
}

bool is_ignored(const Relationship& relationship) {
  return relationship.user_ignored && !is_blocked(relationship);
}

std::vector<const User*> accounts(const store::Store& store, bool (*belongs)(const Relationship&)) {
  std::vector<const User*> found;
  for (const auto& [id, relationship] : store->relationships)
    if (const User* user = belongs(relationship) ? store::user(store, id) : nullptr) found.push_back(user);
  std::ranges::sort(found, {}, &User::username);
  return found;
}

void draw_account(App& app, Ui& ui, const User& user, bool can_unblock) {
  const auto& colours = palette::current();
  const Rect row = ui.allocate({ui.available_width(), ROW}).rect;
  if (!ui.is_visible(row)) return;
  const float middle = row.center().y, left = row.min.x + AVATAR + 12, width = row.max.x - left - BUTTON;
  paint_avatar(ui, Rect::around({row.min.x + AVATAR / 2, middle}, {AVATAR, AVATAR}), user);
  paint_line(ui, {left, middle - 8}, display_name(user), fonts::medium(16), colours.header_primary, width);
  paint_line(ui, {left, middle + 10}, user.username, fonts::plain(13), colours.text_muted, width);
  const Rect place{{row.max.x - BUTTON, middle - 18}, {row.max.x, middle + 18}};
  if (!can_unblock) return;
  name_next(ui, display_name(user));
  if (button_at(ui, place, Id::of("unblock", user.id), "Unblock", {.kind = ButtonKind::Neutral}).clicked())
    app.later([id = user.id](App& app) { app::unblock_user(app, id); });
}

void draw_group(App& app, Ui& ui, const char* title, bool (*belongs)(const Relationship&)) {
  const std::vector<const User*> users = accounts(app.store(), belongs);
  label(ui, title, fonts::medium(16), palette::current().header_primary);
  note(ui, i18n::translate_format(users.size() == 1 ? "{n} account" : "{n} accounts", {{"n", users.size()}}));
  if (!users.empty()) ui.space(8);
  for (const User* user : users) draw_account(app, ui, *user, belongs == is_blocked);
}

void draw_ignore_and_block(App& app, Ui& ui) {
  card(ui, [&](Ui& ui) { draw_group(app, ui, "Blocked accounts", is_blocked); });
  card(ui, [&](Ui& ui) {
    draw_group(app, ui, "Ignored accounts", is_ignored);
    note(ui, "To stop ignoring someone, open their profile.");
  });
}

constexpr settings_frame::Section SECTIONS[] = {
    {"Ignore & Block", draw_ignore_and_block, {"Blocked accounts", "Ignored accounts"}},
};

}

constexpr settings_frame::Page MESSAGING_PAGE{
    .key = "MESSAGING", .title = "Messaging Permissions", .icon = icons::BUBBLE, .sections = SECTIONS};

}
