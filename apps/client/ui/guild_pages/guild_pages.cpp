#include "ui/guild_pages/guild_pages.h"

#include "app/navigation.h"
#include "store/guilds.h"
#include "store/permissions.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/guild_pages/members_page.h"
#include "ui/guild_pages/members_state.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"

namespace ui::guild_pages {
namespace {

struct GuildPage {
  std::optional<Snowflake> guild, channel_at_open;
  uint32_t channels_opened = 0;
};

void draw_page_header(Ui& ui, const char* icon, const Caption& title) {
  const auto& colours = palette::current();
  const Rect bar = ui.allocate({ui.available_width(), 48}).rect;
  paint_icon(ui.painter(), {bar.min.x + 27, bar.center().y}, icon, 19, colours.text_muted);
  paint_line(ui, {bar.min.x + 46, bar.center().y}, title.shown(), fonts::bold(16), colours.header_primary);
  ui.painter().segment({bar.min.x, bar.max.y - 0.5f}, {bar.max.x, bar.max.y - 0.5f}, {1, colours.border});
}

}

bool may_see_members(const store::Store& store, Snowflake id) {
  const Guild* guild = store::guild(store, id);
  return guild && has_feature(*guild, "COMMUNITY") &&
         store::guild_permissions(store, id).has_any({KICK_MEMBERS, BAN_MEMBERS, MANAGE_GUILD, MODERATE_MEMBERS});
}

void open_members_page(App& app, Snowflake guild) {
  if (app::place(app).guild != guild) app::open_guild(app, guild);
  app.state<GuildPage>() = {guild, app::place(app).channel, app::place(app).opened};
  start_member_search(app, guild);
}

bool is_shown(App& app) {
  const GuildPage& page = app.state<GuildPage>();
  const app::Place& place = app::place(app);
  return page.guild && place.guild == page.guild && place.channel == page.channel_at_open &&
         place.opened == page.channels_opened;
}

void draw_page(App& app, Ui& ui) {
  ui.spacing() = {};
  draw_page_header(ui, icons::PEOPLE, "Members");
  const ScrollArea area{.id = Id::of("gp_members"), .shrink_x = false, .shrink_y = false};
  area.show(ui, [&](Ui& ui) { draw_members_page(app, ui, app.state<MemberSearch>()); });
  follow_member_search(app);
}

}
