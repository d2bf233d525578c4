#include "ui/chat/relationship_bar.h"

#include <algorithm>
#include <vector>

#include "app/friend_changes.h"
#include "app/message_actions.h"
#include "app/profiles.h"
#include "media/image_addresses.h"
#include "store/guilds.h"
#include "store/relationships.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/friends/friend_menu.h"
#include "ui/profile/mutual_lists.h"
#include "ui/profile/popout_host.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"

namespace ui::chat {
namespace {

constexpr float ROW = 32;
constexpr const char* WHERE = "DM Channel";  // as the service names this place

// Those I am in, three at most.
std::vector<const Guild*> known_servers(const store::Store& store, const UserProfile& profile) {
  std::vector<const Guild*> servers;
  for (const MutualGuild& mutual : profile.mutual_guilds)
    if (const Guild* guild = store::guild(store, mutual.id); guild && servers.size() < 3) servers.push_back(guild);
  return servers;
}

void draw_mutual_servers(App& app, Ui& ui, const User& user, const UserProfile& profile) {
  constexpr float ICON = 24, STEP = 18, GAP = 6;
  const Colour colour = palette::current().header_secondary;
  const auto servers = known_servers(app.store(), profile);
  const std::string caption = profile::count_label(profile.mutual_guilds.size(), "No servers in common",
                                                   "1 Mutual Server", "{n} Mutual Servers");
  const float icons = servers.empty() ? 0 : float(servers.size() - 1) * STEP + ICON + GAP;
  const float width = icons + caption_size(ui.painter(), caption, fonts::plain(14)).x;
  const Response item = ui.allocate({width, ROW}, profile.mutual_guilds.empty() ? Sense::hover() : Sense::clicks());
  const Vec2 left{item.rect.min.x, item.rect.center().y};
  for (size_t i = 0; i < servers.size(); ++i)
    paint_server_icon(ui, Rect::from_size(left + Vec2{STEP * float(i), -ICON / 2}, {ICON, ICON}),
                      media::guild_icon_url(*servers[i], 64), servers[i]->name, IconShape::Round);
  const Rect text = ui.painter().text(left + Vec2{icons, 0}, LEFT_CENTER, caption, fonts::plain(14), colour);
  if (profile.mutual_guilds.empty()) return;
  if (item.hovered() || item.has_focus()) ui.painter().segment({text.min.x, text.max.y}, text.max, {1, colour});
  if (item.hand().describe(WidgetNode::Button, caption).clicked())
    app.later([user, at = item.rect.min](App& app) { profile::toggle_user_popout(app, user, {}, at); });
}

struct Offer {
  const char* caption;
  ButtonKind kind;
  void (*act)(App&, Snowflake user);  // null: nothing to do but to wait
};

Offer offer_for(RelationshipType type) {
  const auto befriend = [](App& app, Snowflake user) { app::change_friendship(app, user, true, WHERE); };
  const auto unblock = [](App& app, Snowflake user) { app::change_friendship(app, user, false, WHERE); };
  const auto part = [](App& app, Snowflake user) { friend_menu::ask_to_remove(app, user, WHERE); };
  switch (type) {
  case RelationshipType::Friend:
    return {"Remove Friend", ButtonKind::Neutral, part};
  case RelationshipType::Blocked:
    return {"Unblock", ButtonKind::Neutral, unblock};
  case RelationshipType::Incoming:
    return {"Accept", ButtonKind::Primary, befriend};
  case RelationshipType::Outgoing:
    return {"Friend Request Sent", ButtonKind::Primary, nullptr};
  case RelationshipType::None:
    break;
  }
  return {"Add Friend", ButtonKind::Primary, befriend};
}

// Blocks at the second click within a few seconds.
void draw_block_button(App& app, Ui& ui, Snowflake user) {
  constexpr double SURE_WITHIN = 4;
  const Id id = Id::of("dm_block_sure", user);
  const double now = ui.input().time;
  const auto asked = ui.data().get<double>(id);
  const bool is_armed = asked && now - *asked < SURE_WITHIN;
  if (is_armed) ui.ctx().request_redraw_after(SURE_WITHIN - (now - *asked));
  const ButtonLook look{.kind = is_armed ? ButtonKind::Danger : ButtonKind::Neutral, .min_size = {0, ROW}};
  if (!button(ui, is_armed ? "Click again to block" : "Block", look).clicked()) return;
  if (!is_armed) return ui.data().set(id, now);
  ui.data().remove<double>(id);
  app.later([user](App& app) { app::block_user(app, user); });
}

}

void draw_relationship_bar(App& app, Ui& ui, const User& user) {
  const RelationshipType type = store::relationship_type(app.store(), user.id);
  const Offer offer = offer_for(type);
  ui.row([&](Ui& ui) {
    ui.spacing().x = 8;
    if (const auto profile = app::load_profile(app, user.id)) {
      draw_mutual_servers(app, ui, user, *profile);
      ui.painter().circle(ui.allocate({12, ROW}).rect.center(), 2, palette::faint(112));
    }
    const ButtonLook look{.kind = offer.kind, .enabled = offer.act != nullptr, .min_size = {0, ROW}};
    if (button(ui, offer.caption, look).clicked() && offer.act)
      app.later([user = user.id, act = offer.act](App& app) { act(app, user); });
    if (type != RelationshipType::Blocked) draw_block_button(app, ui, user.id);
  });
}

}
