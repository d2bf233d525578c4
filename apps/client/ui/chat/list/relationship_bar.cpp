#include "ui/chat/list/relationship_bar.h"

#include <algorithm>
#include <vector>

#include "app/messages/chat_orders.h"
#include "app/people/friend_changes.h"
#include "app/people/profiles.h"
#include "media/image_addresses.h"
#include "store/guilds.h"
#include "store/relationships.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/profile/popout_host.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/buttons.h"

namespace ui::chat {
namespace {

constexpr float HEIGHT = 32;
constexpr const char* PLACE = "DM Channel";

struct FriendButton {
  RelationshipType relationship;
  const char* label;
  ButtonKind kind;
  std::optional<bool> adds;  // none: the button does nothing
};
constexpr FriendButton ADD_FRIEND{RelationshipType::None, "Add Friend", ButtonKind::Primary, true};
constexpr FriendButton FRIEND_BUTTONS[] = {
    {RelationshipType::Friend, "Remove Friend", ButtonKind::Neutral, false},
    {RelationshipType::Blocked, "Unblock", ButtonKind::Neutral, false},
    {RelationshipType::Incoming, "Accept", ButtonKind::Primary, true},
    {RelationshipType::Outgoing, "Friend Request Sent", ButtonKind::Primary, {}},
};

// The user has clicked "Block" once. A second click within CONFIRM_WITHIN seconds blocks.
struct BlockAsked {
  std::optional<Snowflake> user;
  double since = 0;
  static constexpr auto lives = app::Lives::Channel;
};
constexpr double CONFIRM_WITHIN = 4;

std::string summary_text(size_t count) {
  if (count == 0) return std::string(i18n::translate("No servers in common"));
  if (count == 1) return std::string(i18n::translate("1 Mutual Server"));
  return i18n::translate_format("{n} Mutual Servers", {{"n", count}});
}

void draw_common_servers(App& app, Ui& ui, const User& user) {
  constexpr float ICON = 24, APART = 18;
  constexpr size_t MOST_ICONS = 3;
  const auto profile = app::load_profile(app, user.id);
  if (!profile) return;
  std::vector<const store::Guild*> icons;
  for (const auto& mutual : profile->mutual_guilds)
    if (const store::Guild* guild = store::guild(app.store(), mutual.id); guild && icons.size() < MOST_ICONS)
      icons.push_back(guild);

  const size_t count = profile->mutual_guilds.size();
  const Colour colour = count == 0 ? palette::current().text_normal : palette::current().header_secondary;
  const GalleyRef text = ui.painter().layout(summary_text(count), fonts::plain(14), colour);
  const float room = icons.empty() ? 0 : float(icons.size() - 1) * APART + ICON + 6;
  const Response item = ui.allocate({room + text->rect.width(), HEIGHT}, count ? Sense::clicks() : Sense::hover());
  const float middle = item.rect.center().y;
  for (size_t i = 0; i < icons.size(); ++i)
    paint_server_icon(ui, Rect::around({item.rect.min.x + float(i) * APART + ICON / 2, middle}, {ICON, ICON}),
                      media::guild_icon_url(*icons[i], 64), icons[i]->name, IconShape::Round);
  const Vec2 at{item.rect.min.x + room, middle - text->rect.height() / 2};
  ui.painter().galley(at, text, colour);
  if (count > 0) {
    item.hand().describe(WidgetNode::Link, summary_text(count));
    const float line = at.y + text->rect.height();
    if (is_lit(item)) ui.painter().segment({at.x, line}, {item.rect.max.x, line}, {1, colour});
    if (item.clicked())
      app.later([user, at = item.rect.min](App& app) { profile::toggle_user_popout(app, user, {}, at); });
  }
  ui.painter().circle(ui.allocate({12, HEIGHT}).rect.center(), 2, palette::faint(112));
}

void draw_friend_button(App& app, Ui& ui, const User& user, RelationshipType relationship) {
  const auto found = std::ranges::find(FRIEND_BUTTONS, relationship, &FriendButton::relationship);
  const FriendButton& look = found == std::end(FRIEND_BUTTONS) ? ADD_FRIEND : *found;
  const ButtonLook shape{.kind = look.kind,
                         .enabled = look.adds.has_value(),
                         .busy = app::is_changing_friendship(app, user.id),
                         .min_size = {button_width(ui, look.label), HEIGHT}};
  const Response response = button(ui, look.label, shape);
  if (relationship == RelationshipType::Friend) response.must_be_seen();
  if (response.clicked())
    app.later([id = user.id, adds = *look.adds, relationship](App& app) {
      app::change_friendship(app, id, adds, PLACE);
      // Otherwise a second Enter would press "Remove Friend", which replaces "Accept".
      if (relationship == RelationshipType::Incoming) app.state<app::ComposerOrders>().focus = true;
    });
}

void draw_block_button(App& app, Ui& ui, const User& user) {
  auto& asked = app.state<BlockAsked>();
  const double now = ui.input().time;
  const bool armed = asked.user == user.id && now - asked.since < CONFIRM_WITHIN;
  const ButtonLook look{.kind = armed ? ButtonKind::Danger : ButtonKind::Neutral, .min_size = {0, HEIGHT}};
  const Response block = button(ui, armed ? "Click again to block" : "Block", look);
  if (armed) ui.ctx().request_redraw_after(asked.since + CONFIRM_WITHIN - now);
  if (armed || block.clicked()) block.must_be_seen();
  if (!block.clicked()) return;
  if (!armed) return void(asked = {user.id, now});
  asked = {};
  app.later([id = user.id](App& app) { app::block_user(app, id); });
}

}

void draw_relationship_bar(App& app, Ui& ui, const User& user) {
  const RelationshipType relationship = store::relationship_type(app.store(), user.id);
  ui.wrapping_row([&](Ui& ui) {
    ui.spacing() = {8, 4};
    draw_common_servers(app, ui, user);
    draw_friend_button(app, ui, user, relationship);
    if (relationship != RelationshipType::Blocked) draw_block_button(app, ui, user);
  });
}

}
