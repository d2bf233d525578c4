/*
 * Draws the section where accounts are linked and listed: a grid of platforms, then a card for
 * each linked account, then the handle and domain dialogs. A click on a tile defers start_linking,
 * which opens a dialog, a page named by the platform's public application record, or the usual
 * authorisation. Those records are loaded while the section is drawn and looked up when a tile is
 * clicked, so both sides build their route with applications().
 */
#include "ui/settings/connections/section.h"

#include <algorithm>

#include "app/account/session.h"
#include "app/pages.h"
#include "discord/routes/account.h"
#include "discord/routes/applications.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/connections/platforms.h"
#include "ui/settings/connections/authorise.h"
#include "ui/settings/connections/card.h"
#include "ui/settings/connections/domain.h"
#include "ui/settings/rows.h"
#include "ui/settings_frame/requests.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/load_placeholder.h"

namespace ui::settings::connections {
namespace {

// Decides how start_linking begins; only Application entries have their records requested.
enum class PlatformKind : uint8_t { OAuth, Handle, Domain, Application };

struct Platform {
  std::string_view type;
  PlatformKind kind = PlatformKind::OAuth;
  Snowflake application{};  // whose public record may name the page where linking starts
};

// The order here is the order of the tiles, row by row.
constexpr Platform PLATFORMS[] = {
    {"riotgames", PlatformKind::Application, {1443033465766281327}},
    {"battlenet", PlatformKind::Application, {1356665549089800303}},
    {"bluesky", PlatformKind::Handle},
    {"letterboxd"},
    {"paypal"},
    {"reddit"},
    {"ebay"},
    {"crunchyroll"},
    {"playstation"},
    {"xbox"},
    {"amazon-music"},
    {"bungie"},
    {"domain", PlatformKind::Domain},
    {"epicgames"},
    {"facebook"},
    {"github"},
    {"steam"},
    {"twitter"},
    {"spotify"},
    {"roblox"},
    {"twitch"},
    {"youtube"},
};

routes::Route<json::Value> applications() {
  std::vector<Snowflake> ids;
  for (const Platform& platform : PLATFORMS)
    if (platform.kind == PlatformKind::Application) ids.push_back(platform.application);
  return routes::public_applications(ids);
}

// The result points into the loaded record, so the caller copies it before use. It is empty while
// the records aren't loaded or when none matches.
std::string_view entry_address(App& app, Snowflake application) {
  const json::Value* records = app::find_loaded(app, applications());
  for (const json::Value& record : records ? records->items() : std::span<const json::Value>())
    if (id_from(record["id"]) == application) return record["connection_entrypoint_url"].text();
  return {};
}

void start_linking(App& app, const Platform& platform) {
  if (platform.kind == PlatformKind::Handle) return open_handle_dialog(app);
  if (platform.kind == PlatformKind::Domain) return open_domain_dialog(app);
  // An empty address or one without https falls through to the usual authorisation, so a missing
  // record doesn't block linking.
  if (const std::string_view entry = entry_address(app, platform.application); entry.starts_with("https://"))
    return app.ctx().open_url(std::string(entry));
  start_authorize(app, std::string(platform.type));
}

void draw_platform_grid(App& app, Ui& ui) {
  constexpr Vec2 TILE{44, 44}, STEP{52, 53};
  // The last column needs no gap after it, hence the added 8: a width of 408 gives 416 / 52 = 8
  // columns, where 408 / 52 would give 7. At least one column also keeps the divisions below from
  // dividing by zero.
  const size_t columns = size_t(std::max(1.f, (ui.available_width() + 8) / STEP.x));
  // Rounds up: 22 platforms in 8 columns need (22 + 7) / 8 = 3 rows.
  const size_t rows = (std::size(PLATFORMS) + columns - 1) / columns;
  // The last row drops its gap of 9, so 3 rows take 3 * 53 - 9 = 150.
  const Vec2 origin = ui.allocate({ui.available_width(), float(rows) * STEP.y - 9}).rect.min;
  for (size_t i = 0; i < std::size(PLATFORMS); ++i) {
    const Platform& platform = PLATFORMS[i];
    // With 8 columns, index 10 lands in column 2 of row 1, at an offset of 104, 53.
    const Rect tile = Rect::from_size(origin + Vec2{float(i % columns) * STEP.x, float(i / columns) * STEP.y}, TILE);
    const IconLook look{.tooltip = ui::connections::platform_name(platform.type),
                        .fill = Shades{palette::faint(31), palette::faint(51)},
                        .radius = 8};
    // The reference outlives this pass because it points into the constant table.
    if (icon_button_at(ui, tile, Id::of("conn_add", platform.type), "", look).clicked())
      app.later([&platform](App& app) { start_linking(app, platform); });
    // The button has no icon of its own; the platform's is painted over it, 8 in from each edge.
    paint_platform_icon(ui, Rect::around(tile.center(), {28, 28}), platform.type);
  }
}

void draw_list(App& app, Ui& ui) {
  const auto linked = settings_frame::load(app, routes::connections());
  // Drawn before the empty list returns, so an unfinished link shows even when nothing is linked
  // yet.
  if (linked) draw_unfinished(app, ui, *linked);
  if (linked && linked->items().empty()) return;
  ui.space(32);
  // Has to come before the list is read, which may still be loading or have failed.
  if (not_loaded(ui, linked, {.failure = "Couldn't load your connections: {e}"})) return;
  const size_t count = linked->items().size();
  label(ui, i18n::translate_format(count == 1 ? "{n} connection" : "{n} connections", {{"n", count}}), fonts::bold(16),
        palette::current().header_primary);
  ui.space(24);
  // The count stays visible in Streamer Mode; the cards with the accounts don't.
  if (hides_personal_data(app)) return void(description(ui, "Hidden while Streamer Mode is on."));
  for (const json::Value& connection : linked->items())
    card(ui, [&](Ui& ui) { draw_connection_card(app, ui, connection); });
}

}

void draw_section(App& app, Ui& ui) {
  description(ui,
              "These are accounts from other platforms. Connecting them here can unlock new features on Discord, like "
              "the ability to share what you're currently listening to, get paid safely and securely, and more.");
  ui.space(29);
  label(ui, "Add a new connection", fonts::medium(16), palette::current().header_primary);
  ui.space(16);
  draw_platform_grid(app, ui);
  // Requested ahead of any click, so that entry_address can find the records. Demo mode skips the
  // request.
  if (!app.state<app::Session>().demo) app::load(app, applications());
  draw_list(app, ui);
  draw_handle_dialog(app, ui.ctx());
  draw_domain_dialog(app, ui.ctx());
}

}
