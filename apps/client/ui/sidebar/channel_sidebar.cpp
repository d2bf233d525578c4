#include "ui/sidebar/channel_sidebar.h"

#include <algorithm>
#include <string>

#include <fmt/format.h>

#include "app/navigation.h"
#include "discord/addresses.h"
#include "store/guilds.h"
#include "style/palette.h"
#include "toolkit/containers.h"
#include "ui/sidebar/dm_list.h"
#include "ui/sidebar/favourites.h"
#include "ui/sidebar/guild_channel_list.h"
#include "ui/sidebar/sidebar_header.h"
#include "ui/sidebar/user_panel.h"
#include "ui/widgets/painted_shapes.h"
#include "ui/widgets/theme_gradient.h"

namespace ui::sidebar {
namespace {

// Empty: it has none, or may not show it.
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

void draw_list(App& app, Ui& ui, std::optional<Snowflake> view) {
  constexpr float HOME_TOP = 8, SERVER_TOP = 12, BOTTOM = 16;
  ui.spacing() = {};
  ui.space(view && view != app::FAVOURITES ? SERVER_TOP : HOME_TOP);
  if (!view)
    draw_dm_list(app, ui);
  else if (view == app::FAVOURITES)
    draw_favourites(app, ui);
  else
    draw_guild_channel_list(app, ui, *view);
  ui.space(BOTTOM);
}

}

void draw_channel_sidebar(App& app, Ui& ui) {
  const Rect all = ui.max_rect();
  paint_theme_gradient(ui.ctx(), ui.painter(), all, 0, Pane::Base);
  const auto view = app::place(app).guild;
  const Guild* guild = view ? store::guild(app.store(), *view) : nullptr;
  const Id list = app::channel_list_id(view);  // each view scrolls by itself
  const Banner banner(banner_address(guild), ui.data().get_or(list, ScrollState{}).offset.y);
  if (banner.opacity > 0) paint_scrolling_banner(ui, all, banner.address, (1 - banner.opacity) * 88);

  const Rect header{all.min, {all.max.x, all.min.y + HEADER_HEIGHT}};
  draw_header(app, ui, header, guild, banner);
  const Rect room{{all.min.x, header.max.y}, {all.max.x, all.max.y - (user_panel_height(app) - 4)}};
  ui.child({.rect = room, .layout = Layout::column()}, [&](Ui& ui) {
    ui.spacing() = {};
    const ScrollArea area{
        .id = list, .max_size = {1e9f, std::max(room.height(), 0.f)}, .shrink_x = false, .shrink_y = false};
    area.show(ui, [&](Ui& ui) { draw_list(app, ui, view); });
  });
  ui.allocate_rect(all);
}

}
