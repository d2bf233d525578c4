#include "ui/guild_pages/guild_pages.h"

#include "app/navigation.h"
#include "app/pages.h"
#include "discord/routes/server_shop.h"
#include "store/guilds.h"
#include "store/permissions.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/service_labels.h"
#include "ui/boosts/boosts_page.h"
#include "ui/guild_pages/members_page.h"
#include "ui/guild_pages/members_state.h"
#include "ui/guild_pages/shop_page.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"

namespace ui::guild_pages {
namespace {

struct GuildPage {
  std::optional<Snowflake> guild, channel_at_open;
  uint32_t channels_opened = 0;
  GuildPageKind kind{};
};

// Returns the room that is left beside the title.
Rect draw_page_header(Ui& ui, const char* icon, const Caption& title) {
  const auto& colours = palette::current();
  const Rect bar = ui.allocate({ui.available_width(), 48}).rect;
  paint_icon(ui.painter(), {bar.min.x + 27, bar.center().y}, icon, 19, colours.text_muted);
  const Rect text =
      paint_line(ui, {bar.min.x + 46, bar.center().y}, title.shown(), fonts::bold(16), colours.header_primary);
  ui.painter().segment({bar.min.x, bar.max.y - 0.5f}, {bar.max.x, bar.max.y - 0.5f}, {1, colours.border});
  return {{text.max.x + 16, bar.min.y}, {bar.max.x - 16, bar.max.y}};
}

void draw_scrolled(Ui& ui, const char* id, Body body) {
  ScrollArea{.id = Id::of(id), .shrink_y = false}.show(ui, body);
}

}

bool may_see_members(const store::Store& store, Snowflake id) {
  const Guild* guild = store::guild(store, id);
  return guild && has_feature(*guild, "COMMUNITY") &&
         store::guild_permissions(store, id).has_any({KICK_MEMBERS, BAN_MEMBERS, MANAGE_GUILD, MODERATE_MEMBERS});
}

bool has_shop(const store::Store& store, Snowflake id) {
  const Guild* guild = store::guild(store, id);
  return guild && format::shows_shop(*guild, store::guild_permissions(store, id).has(MANAGE_GUILD));
}

void open_guild_page(App& app, Snowflake guild, GuildPageKind kind) {
  if (app::place(app).guild != guild) app::open_guild(app, guild);
  app.state<GuildPage>() = {guild, app::place(app).channel, app::place(app).opened, kind};
  switch (kind) {
  case GuildPageKind::Members:
    return start_member_search(app, guild);
  case GuildPageKind::Boosts:
    return boosts::start_afresh(app, guild);
  case GuildPageKind::Shop:
    return app::reload(app, routes::server_shop(guild));
  }
}

bool is_shown(App& app) {
  const GuildPage& page = app.state<GuildPage>();
  const app::Place& place = app::place(app);
  return page.guild && place.guild == page.guild && place.channel == page.channel_at_open &&
         place.opened == page.channels_opened;
}

bool is_shown(App& app, GuildPageKind kind) {
  return is_shown(app) && app.state<GuildPage>().kind == kind;
}

void draw_page(App& app, Ui& ui) {
  const GuildPage& page = app.state<GuildPage>();
  ui.spacing() = {};
  switch (page.kind) {
  case GuildPageKind::Members:
    draw_page_header(ui, icons::PEOPLE, "Members");
    follow_member_search(app);
    return draw_scrolled(ui, "gp_members", [&](Ui& ui) { draw_members_page(app, ui, app.state<MemberSearch>()); });
  case GuildPageKind::Boosts:
    return boosts::draw_boosts_page(app, ui, draw_page_header(ui, icons::BOOST, "Server Boosts"), *page.guild);
  case GuildPageKind::Shop:
    draw_unpublished_notice(app, ui, draw_page_header(ui, icons::SHOP, "Server Shop"), *page.guild);
    return draw_scrolled(ui, "gp_shop", [&](Ui& ui) { draw_shop_page(app, ui, *page.guild); });
  }
}

}
