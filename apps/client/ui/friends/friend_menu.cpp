#include "ui/friends/friend_menu.h"

#include <optional>
#include <string>

#include "app/messages/send_message.h"
#include "app/people/friend_changes.h"
#include "store/relationships.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/friends/names.h"
#include "ui/guild_menu/menu_items.h"
#include "ui/widgets/label.h"
#include "ui/widgets/modal.h"

namespace ui::friend_menu {
namespace {

struct State {
  std::optional<Snowflake> user;  // whose menu is open
  Vec2 at;
  std::optional<Snowflake> leaving;  // whom the question is about
  const char* where = "";            // it was asked
};

std::vector<guild_menu::MenuItem> items(App& app, Snowflake user) {
  const bool is_friend = store::relationship_type(app.store(), user) == RelationshipType::Friend;
  std::vector<guild_menu::MenuItem> ending;
  if (is_friend)
    ending.push_back({.label = "Remove Friend",
                      .action = [=](App& app) { ask_to_remove(app, user, "Context Menu"); },
                      .danger = true});
  return menu::grouped<app::Action>({
      {{.label = "Message", .action = [=](App& app) { app::message_user(app, user); }}},
      {guild_menu::copy_id_item("Copy User ID", "User ID copied.", user)},
      std::move(ending),
  });
}

void draw_question(App& app, Context& ctx) {
  auto& leaving = app.state<State>().leaving;
  if (!leaving) return;
  if (store::relationship_type(app.store(), *leaving) != RelationshipType::Friend) return leaving.reset();
  const std::string name = friends::display_name(app.store(), *leaving);
  const auto answer = modal::show(
      ctx,
      {.id = "remove_friend",
       .title = i18n::translate_format("Remove '{name}'", {{"name", name}}),
       .confirm = "Remove Friend",
       .kind = ButtonKind::Danger,
       .foot = modal::Foot::Halves},
      [&](Ui& ui) {
        label(ui, i18n::translate_format("Are you sure you want to remove {name} from your friends?", {{"name", name}}),
              fonts::plain(16), palette::current().header_secondary);
      });
  if (answer == modal::Confirmed)
    app.later([user = *leaving, where = app.state<State>().where](App& app) {
      app::change_friendship(app, user, false, where);
    });
  if (answer != modal::Open) leaving.reset();
}

}

void open(App& app, Snowflake user, Vec2 at) {
  auto& menu = app.state<State>();
  menu.user = user;
  menu.at = at;
}

void ask_to_remove(App& app, Snowflake user, const char* where) {
  auto& menu = app.state<State>();
  menu.leaving = user;
  menu.where = where;
}

void draw(App& app, Context& ctx) {
  auto& menu = app.state<State>();
  draw_question(app, ctx);
  if (!menu.user) return;
  const auto outcome = menu::show(ctx, {.id = "friend_menu", .at = menu.at}, items(app, *menu.user));
  if (outcome.chosen) app.later(*outcome.chosen);
  if (!outcome.open) menu.user.reset();
}

}
