#include "ui/friends/friend_menu.h"

#include <optional>
#include <string>

#include "app/messages/send_message.h"
#include "app/people/friend_changes.h"
#include "store/relationships.h"
#include "store/users.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/context_menu/context_menu.h"
#include "ui/friends/names.h"
#include "ui/friends/nickname_dialog.h"
#include "ui/profile/popout_host.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/modal.h"
#include "ui/widgets/named_sentence.h"

namespace ui::friends::friend_menu {
namespace {

// The question that replaces the menu when the user removes a friend.
struct Removal {
  std::optional<Snowflake> user;  // none: closed
  Vec2 at;
};

// The same question as a dialog, for other places.
struct Question {
  std::optional<Snowflake> user;  // none: closed
  const char* where = "";
};

bool is_friend(App& app, Snowflake user) {
  return store::relationship_type(app.store(), user) == RelationshipType::Friend;
}

void show_profile(App& app, Snowflake id, Vec2 menu) {
  constexpr Vec2 BESIDE_MENU{-320, -40};
  if (const User* user = store::user(app.store(), id)) profile::toggle_user_popout(app, *user, {}, menu + BESIDE_MENU);
}

context_menu::MenuItems items(App& app, Snowflake user, Vec2 at) {
  context_menu::MenuItems first, ending;
  first.push_back(
      {.label = "Profile", .action = [=](App& app) { show_profile(app, user, at); }, .icon = icons::PERSON});
  first.push_back(
      {.label = "Message", .action = [=](App& app) { app::message_user(app, user); }, .icon = icons::BUBBLE});
  if (const char* nickname = friends::nickname_label(app, user))
    first.push_back(
        {.label = nickname, .action = [=](App& app) { friends::edit_nickname(app, user); }, .icon = icons::EDIT});
  first.push_back(context_menu::copy_item("Copy User ID", to_string(user), icons::COPY_ID));
  if (is_friend(app, user))
    ending.push_back({.label = "Remove Friend",
                      .action = [=](App& app) { app.state<Removal>() = {user, at}; },
                      .icon = icons::CLOSE,
                      .danger = true});
  return menu::grouped<app::Action>({std::move(first), std::move(ending)});
}

void draw_card(App& app, Ui& ui, Snowflake user) {
  const auto& colours = palette::current();
  const std::string name = friends::display_name(app.store(), user);
  ui.spacing() = {4, 0};
  label(ui, i18n::translate_format("Remove '{name}'", {{"name", name}}), fonts::bold(18), colours.header_primary);
  ui.space(8);
  label(ui, i18n::translate_format("Are you sure you want to remove {name} from your friends?", {{"name", name}}),
        fonts::plain(14), colours.text_normal);
  ui.space(16);
  ui.sized({ui.available_width(), 36}, Layout::row_from_right(), [&](Ui& ui) {
    const bool removes = button(ui, "Remove Friend", {.kind = ButtonKind::Danger}).clicked();
    if (removes) app.later([=](App& app) { app::change_friendship(app, user, false, "Context Menu"); });
    if (button(ui, "Cancel", {.kind = ButtonKind::Neutral}).clicked() || removes) popout::close(ui);
  });
}

void draw_removal(App& app, Context& ctx) {
  constexpr float WIDTH = 300, MARGIN = 16;
  auto& removal = app.state<Removal>();
  if (!removal.user) return;
  const popout::Popout card{
      .id = "friend_removal", .at = removal.at, .width = WIDTH + 2 * MARGIN, .frame = frames::popout(MARGIN)};
  if (!is_friend(app, *removal.user) || !popout::show(ctx, card, [&](Ui& ui) { draw_card(app, ui, *removal.user); }))
    removal = {};
}

void draw_question(App& app, Context& ctx) {
  auto& question = app.state<Question>();
  if (!question.user || !is_friend(app, *question.user)) return question.user.reset();
  const std::string name = friends::display_name(app.store(), *question.user);
  const modal::Dialog dialog{.id = "remove_friend",
                             .title = i18n::translate_format("Remove '{name}'", {{"name", name}}),
                             .confirm = "Remove Friend",
                             .kind = ButtonKind::Danger,
                             .width = 398,
                             .foot = modal::Foot::Halves};
  const auto answer = modal::show(ctx, dialog, [&](Ui& ui) {
    ui.label(named_sentence(i18n::pieces_of("Are you sure you want to remove {name} from your friends?"), name));
  });
  if (answer == modal::Confirmed)
    app.later([question](App& app) { app::change_friendship(app, *question.user, false, question.where); });
  if (answer != modal::Open) question = {};
}

}

void open(App& app, Snowflake user, Vec2 at) {
  context_menu::open(app, {.id = "friend_menu", .at = at, .width = 200},
                     [=](App& app) { return items(app, user, at); });
}

void ask_to_remove(App& app, Snowflake user, const char* where) {
  app.state<Question>() = {user, where};
}

void draw(App& app, Context& ctx) {
  draw_question(app, ctx);
  draw_removal(app, ctx);
}

}
