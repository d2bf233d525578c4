#include "ui/sidebar/channel_sidebar.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <set>
#include <string>

#include <fmt/format.h>

#include "app/navigation.h"
#include "app/remembered_place.h"
#include "discord/addresses.h"
#include "store/guilds.h"
#include "store/scheduled_events.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/containers.h"
#include "toolkit/rows.h"
#include "ui/guild_pages/guild_pages.h"
#include "ui/server_events/event_wizard.h"
#include "ui/sidebar/channel_rows.h"
#include "ui/sidebar/dm_list.h"
#include "ui/sidebar/favourites.h"
#include "ui/sidebar/guild_channel_list.h"
#include "ui/sidebar/sidebar_header.h"
#include "ui/sidebar/user_panel.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/painted_shapes.h"
#include "ui/widgets/theme_gradient.h"

namespace ui::sidebar {
namespace {

// Empty: the server has no banner, or may not show it.
std::string banner_address(const Guild* guild) {
  if (!guild || guild->banner.empty()) return {};
  const bool may_show =
      has_feature(*guild, "BANNER") || has_feature(*guild, "ANIMATED_BANNER") || guild->premium_tier.value_or(0) >= 2;
  if (!may_show) return {};
  return fmt::format("{}/banners/{}/{}.png?size=480", discord::addresses::MEDIA, guild->id.value, guild->banner);
}

// How far the list has moved over the server's banner.
struct Banner {
  std::string address;
  float opacity = 0;
  float shade = 1;  // of the header's own ground

  Banner(std::string from, float scrolled) : address(std::move(from)) {
    if (address.empty()) return;
    opacity = std::clamp(1 - scrolled / 88, 0.f, 1.f);
    shade = std::clamp(scrolled / 14.67f, 0.f, 1.f);
  }
};

Colour ground(const Ui& ui, const Rect& bar) {
  return theme_surface_colour(ui.ctx(), bar.center(), Pane::Base, palette::current().bg_secondary);
}

void draw_header(App& app, Ui& ui, const Rect& bar, const Guild* guild, const Banner& banner) {
  const auto& colours = palette::current();
  if (banner.opacity > 0) paint_soft_shadow(ui.painter(), bar.min, bar.max.x, banner.opacity);
  if (!banner.address.empty()) ui.painter().rect(bar, {}, ground(ui, bar).scaled(banner.shade * 0.92f));
  const float bottom = bar.max.y - 0.5f;
  ui.painter().segment({bar.min.x, bottom}, {bar.max.x, bottom}, {1, colours.border.scaled(banner.shade)});

  const auto view = app::place(app).guild;
  if (guild)
    draw_server_header(app, ui, bar, *guild, banner.opacity);
  else if (!view)
    draw_finder(app, ui, bar);
  else if (view == app::FAVOURITES)
    draw_list_title(ui, bar, "Favourites");
}

// Scrolls a list to where it was when the program last ended, as soon as the list is long enough.
struct Returning {
  std::set<std::optional<Snowflake>> seen;
  std::optional<Snowflake> view;
  std::optional<float> to;
  double since = 0;
};

std::optional<float> where_to_return(App& app, std::optional<Snowflake> view) {
  auto& returning = app.state<Returning>();
  if (returning.seen.insert(view).second) {
    const auto& scrolled = app.state<app::ListMemory>().scrolled;
    const auto saved = scrolled.find(view);
    returning.view = view;
    returning.to = saved != scrolled.end() && saved->second > 0.5f ? std::optional(saved->second) : std::nullopt;
    returning.since = app.ctx().input().time;
  }
  return returning.view == view ? returning.to : std::nullopt;
}

void remember_scrolling(App& app, Ui& ui, std::optional<Snowflake> view, float offset, bool by_hand) {
  constexpr double PATIENCE = 5, NEXT_TRY = 0.1;
  auto& returning = app.state<Returning>();
  if (where_to_return(app, view)) {
    const bool arrived = std::abs(offset - *returning.to) <= 0.5f;
    if (!arrived && !by_hand && ui.input().time - returning.since < PATIENCE)
      return ui.ctx().request_redraw_after(NEXT_TRY);
    returning.to.reset();
  }
  float& saved = app.state<app::ListMemory>().scrolled[view];
  if (std::abs(offset - saved) > 0.5f) saved = offset;
}

Id page_row_id(guild_pages::GuildPageKind kind) {
  return Id::of("guild_page", kind);
}

void draw_page_row(App& app, Ui& ui, Snowflake guild, guild_pages::GuildPageKind kind, const char* name,
                   const char* icon) {
  const Rect rect = ui.allocate({ui.available_width(), channel_row_height()}).rect;
  const RowState state{.name = i18n::translate(name), .selected = guild_pages::is_shown(app, kind)};
  if (channel_row(ui, rect, page_row_id(kind), state, icon).hand().clicked())
    app.later([=](App& app) { guild_pages::open_guild_page(app, guild, kind); });
}

void draw_page_rows(App& app, Ui& ui, Snowflake guild) {
  using enum guild_pages::GuildPageKind;
  constexpr float BELOW_BANNER = 78;
  const bool has_members = guild_pages::may_see_members(app.store(), guild),
             has_shop = guild_pages::has_shop(app.store(), guild);
  if (!has_members && !has_shop) return;
  if (!banner_address(store::guild(app.store(), guild)).empty()) ui.space(BELOW_BANNER);
  if (has_members) draw_page_row(app, ui, guild, Members, "Members", icons::PEOPLE);
  if (has_shop) draw_page_row(app, ui, guild, Shop, "Server Shop", icons::SHOP);
  const Rect gap = ui.allocate({ui.available_width(), 12}).rect;
  ui.painter().segment({gap.min.x + 16, gap.max.y - 0.5f}, {gap.max.x - 16, gap.max.y - 0.5f}, {1, palette::faint(31)});
}

// Above the channels while the guild has upcoming events; it opens their list.
void draw_events_row(App& app, Ui& ui, Snowflake guild) {
  const size_t count = store::upcoming_events(app.store(), guild).size();
  if (count == 0) return;
  const Rect rect = ui.allocate({ui.available_width(), channel_row_height()}).rect;
  const Response row =
      channel_row(ui, rect, Id::of("events_row"), {.name = i18n::translate("Events")}, icons::CALENDAR);
  ui.painter().text({rect.max.x - 18, rect.center().y}, RIGHT_CENTER, std::to_string(count), fonts::bold(12),
                    palette::current().text_muted);
  if (row.hand().clicked()) app.later([=](App& app) { server_events::open_list(app, guild); });
}

Id current_row(App& app) {
  using enum guild_pages::GuildPageKind;
  const app::Place& place = app::place(app);
  for (const auto kind : {Members, Boosts, Shop})
    if (guild_pages::is_shown(app, kind)) return page_row_id(kind);
  return place.home || !place.channel ? Id{} : channel_row_id(*place.channel);
}

void draw_list(App& app, Ui& ui, std::optional<Snowflake> view, std::string_view name) {
  constexpr float HOME_TOP = 8, SERVER_TOP = 12, BOTTOM = 16;
  Rows rows(ui, {.id = Id::of("channels_of", view), .name = name, .current = current_row(app)});
  ui.spacing() = {};
  ui.space(view && view != app::FAVOURITES ? SERVER_TOP : HOME_TOP);
  if (view) draw_page_rows(app, ui, *view);
  if (view) draw_events_row(app, ui, *view);
  if (!view)
    draw_dm_list(app, ui, rows);
  else if (view == app::FAVOURITES)
    draw_favourites(app, ui);
  else
    draw_guild_channel_list(app, ui, *view, rows);
  ui.space(BOTTOM);
}

}

void draw_channel_sidebar(App& app, Ui& ui) {
  const Rect all = ui.max_rect();
  paint_theme_gradient(ui.ctx(), ui.painter(), all, 0, Pane::Base);
  const auto view = app::place(app).guild;
  const Guild* guild = view ? store::guild(app.store(), *view) : nullptr;
  const std::string_view name = guild  ? std::string_view(guild->name)
                                : view ? i18n::translate("Favourites")
                                       : i18n::translate("Direct Messages");
  const Landmark landmark(ui, name);
  const Id list = Id::of("channel_list", view);  // each view scrolls by itself
  const Banner banner(banner_address(guild), ui.data().get_or(list, ScrollState{}).offset.y);
  if (banner.opacity > 0) paint_scrolling_banner(ui, all, banner.address, (1 - banner.opacity) * 88);

  const Rect header{all.min, {all.max.x, all.min.y + HEADER_HEIGHT}};
  draw_header(app, ui, header, guild, banner);
  const Rect room{{all.min.x, header.max.y}, {all.max.x, all.max.y - (user_panel_height(app) - 4)}};
  ui.child({.rect = room, .layout = Layout::column()}, [&](Ui& ui) {
    ui.spacing() = {};
    const bool by_hand = ui.pointer_over(room) && ui.input().scroll_delta.y != 0;
    ScrollArea area{.id = list, .max_size = {1e9f, std::max(room.height(), 0.f)}, .shrink_y = false};
    if (const auto to = where_to_return(app, view); to && !by_hand) area.offset = Vec2{0, *to};
    const ScrollOutput shown = area.show(ui, [&](Ui& ui) { draw_list(app, ui, view, name); });
    remember_scrolling(app, ui, view, shown.offset.y, by_hand);
  });
  ui.allocate_rect(all);
}

}
