/*
 * Fills an area with one tile for each participant. draw_video_grid builds the tiles, removes
 * those without video if the user wishes so, and passes the rest to draw_tiles, which takes the
 * sizes from lay_out_grid and either centres the rows or puts them in a scrolled list. If nothing
 * remains, a notice with a button to show everyone may take their place. Clicks on tiles change
 * the state through app.later, not while the tiles are being drawn.
 */
#include "ui/call/tiles/video_grid.h"

#include <algorithm>
#include <span>
#include <vector>

#include "app/people/profiles.h"
#include "app/wishes/people.h"
#include "calls/preferences.h"
#include "calls/voice_call.h"
#include "store/channels.h"
#include "store/users.h"
#include "store/voice_states.h"
#include "style/fonts.h"
#include "ui/call/tiles/call_tile.h"
#include "ui/call/tiles/full_screen.h"
#include "ui/call/tiles/video_focus.h"
#include "ui/invite/invite_dialog.h"
#include "ui/voice_menu/voice_menu.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/icons.h"

namespace ui::call {
namespace {

constexpr float GAP = 12, ASPECT = 16.f / 9;
constexpr float NARROWEST = 200, WIDEST = 880;
constexpr float INVITE_ROOM = 64;
constexpr size_t MOST_PROFILES = 8;  // in a larger call no banners are fetched

size_t rows_of(size_t tiles, size_t columns) {
  // Rounds up: 7 tiles in 3 columns need 3 rows. There must be at least one column, which
  // lay_out_grid ensures.
  return (tiles + columns - 1) / columns;
}

float span_of(size_t count, float side) {
  // The length of tiles in a line with gaps only between them: 3 of 200 take 3 * 212 - 12 = 624.
  return float(count) * (side + GAP) - GAP;
}

// The user first, then the others as they came, then who is being rung.
std::vector<CallTile> build_tiles(App& app, Snowflake channel) {
  const store::Store& store = app.store();
  std::vector<CallTile> tiles;
  const auto add = [&](Snowflake user, bool is_ringing) {
    // The first entry for a user wins, so someone already in the call is not shown a second time
    // as ringing, and the user keeps the first place.
    if (!std::ranges::count(tiles, user, &CallTile::user))
      tiles.push_back(build_call_tile(app, channel, user, is_ringing));
  };
  if (store->me && voice_call::is_in(app, channel)) add(store->me->id, false);
  for (const Snowflake user : store::voice_members(store, channel)) add(user, false);
  for (const Snowflake user : voice_call::users_being_rung(app, channel)) add(user, true);
  return tiles;
}

void click_tile(App& app, const CallTile& tile, Vec2 at) {
  const Snowflake id = tile.user, channel = tile.channel;
  // The order matters. A watched stream is focused and not asked for again, and the user's own
  // live tile passes on to the spotlight, since he cannot watch himself. Only a tile without any
  // of these opens the profile.
  if (tile.watched) return app.later([=](App& app) { golive::focus_stream(app, id); });
  if (tile.live && !tile.is_self) return app.later([=](App& app) { golive::watch_stream(app, id, channel); });
  if (tile.video != TileVideo::None) return app.later([=](App& app) { toggle_spotlight(app, id); });
  if (const User* user = store::user(app.store(), id))
    app.later(wishes::ToggleUserPopout{*user, store::guild_of(app.store(), channel), at + Vec2{12, -60}});
}

void draw_tile(App& app, Ui& ui, const Rect& rect, const CallTile& tile) {
  const Response response = draw_call_tile(app, ui, rect, tile);
  const Vec2 at = response.pointer_pos().value_or(rect.center());
  if (response.secondary_clicked())
    app.later([=](App& app) { voice_menu::open_participant(app, tile.user, tile.channel, at); });
  else if (response.clicked())
    click_tile(app, tile, at);
}

// Each row is centred, the last and shorter one too.
void draw_rows(App& app, Ui& ui, Vec2 center_top, std::span<const CallTile> tiles, const GridLayout& grid) {
  for (size_t i = 0; i < tiles.size(); ++i) {
    const size_t row = i / grid.columns, column = i % grid.columns;
    // The last row may be shorter: 5 tiles in 3 columns leave 5 - 3 = 2. With tiles of 200 this
    // row is 412 wide and starts 206 left of the middle.
    const size_t in_row = std::min(grid.columns, tiles.size() - row * grid.columns);
    const Vec2 offset = Vec2{float(column), float(row)} * (grid.tile + Vec2{GAP, GAP});
    const Vec2 corner = center_top - Vec2{span_of(in_row, grid.tile.x) / 2, 0} + offset;
    draw_tile(app, ui, Rect::from_size(corner, grid.tile), tiles[i]);
  }
}

// Returns where the tiles end.
float draw_tiles(App& app, Ui& ui, const Rect& area, std::span<const CallTile> tiles) {
  const GridLayout grid = lay_out_grid(area.size(), tiles.size());
  const float height = span_of(rows_of(tiles.size(), grid.columns), grid.tile.y);
  if (!grid.scrolls) {
    draw_rows(app, ui, area.center() - Vec2{0, height / 2}, tiles, grid);
    return area.center().y + height / 2;
  }
  const ScrollArea list{.id = Id::of("call_tiles"), .min_scrolled = {}, .shrink_y = false};
  ui.child({.rect = area}, [&](Ui& ui) {
    list.show(ui, [&](Ui& ui) {
      // Claims the height of all rows at once, which tells the list how far it can scroll; the
      // tiles are then placed by hand within it.
      const Rect all = ui.allocate({ui.available_width(), height}).rect;
      draw_rows(app, ui, {all.center().x, all.min.y}, tiles, grid);
    });
  });
  // A scrolled list ends where its area ends, however many rows it has.
  return area.max.y;
}

void draw_invite_button(App& app, Ui& ui, Vec2 center_top, Snowflake channel) {
  const ButtonLook look{.kind = ButtonKind::Neutral, .icon = icons::INVITE, .bold = false};
  const Rect rect = Rect::anchored(center_top, button_size(ui, "Invite to Voice", {168, 40}, 26), CENTER_TOP);
  if (button_at(ui, rect, Id::of("call_grid_invite"), "Invite to Voice", look).clicked())
    app.later([=](App& app) { invite::open_dialog(app, channel); });
}

void draw_no_video_notice(App& app, Ui& ui, const palette::Palette& colours, Vec2 center, size_t hidden) {
  const std::string count = i18n::translate_format(
      hidden == 1 ? "{n} non-video participant hidden" : "{n} non-video participants hidden", {{"n", hidden}});
  ui.painter().text(center - Vec2{0, 22}, CENTER, i18n::translate("No one is sharing video"), fonts::bold(18),
                    colours.header_primary);
  ui.painter().text(center + Vec2{0, 4}, CENTER, count, fonts::plain(14), colours.text_muted);
  const Rect rect = Rect::around(center + Vec2{0, 44}, button_size(ui, "Show Everyone", {150, 36}));
  const ButtonLook look{.kind = ButtonKind::Neutral, .ink = colours.header_primary};
  if (!button_at(ui, rect, Id::of("call_show_everyone"), "Show Everyone", look).clicked()) return;
  // The switch is set at once, so the next frame already has the tiles; only the saving is put
  // off.
  app.state<prefs::VoicePrefs>().show_non_video = true;
  app.later(prefs::save_voice);
}

}

GridLayout lay_out_grid(Vec2 area, size_t tiles) {
  size_t best_columns = 1;
  float widest = 0;
  for (size_t columns = 1; columns <= tiles; ++columns) {
    // Each column and row is counted with one gap, so one is added to the area first and taken off
    // the cell after. In 1000 x 600, 4 tiles in 2 columns get cells of 494 x 294.
    const Vec2 cell = (area + Vec2{GAP, GAP}) / Vec2{float(columns), float(rows_of(tiles, columns))} - Vec2{GAP, GAP};
    // The height limits the width too, by 16:9. In that example 1 column allows about 251, 2 allow
    // 494 and 3 allow about 325, so 2 win. On a tie the fewer columns stay.
    if (const float width = std::min(cell.x, cell.y * ASPECT); width > widest) widest = width, best_columns = columns;
  }
  const auto tile = [](float width) { return Vec2{width, width / ASPECT}; };
  if (widest >= NARROWEST) return {best_columns, tile(std::min(widest, WIDEST))};

  // The strip below a stream can be lower than one small tile, which should still be seen whole.
  const float width = std::clamp(area.y * ASPECT, NARROWEST / 2, NARROWEST);
  // A strip of 700 x 90 gives tiles 160 wide and 712 / 172, so 4 columns. An area narrower than a
  // tile still gets one column.
  return {size_t(std::max((area.x + GAP) / (width + GAP), 1.f)), tile(width), true};
}

void draw_video_grid(App& app, Ui& ui, const palette::Palette& colours, const Rect& area, Snowflake channel,
                     bool offers_invite) {
  if (!area.positive() || is_full_screen(app)) return;
  std::vector<CallTile> tiles = build_tiles(app, channel);
  const bool shows_all = app.state<prefs::VoicePrefs>().show_non_video;
  // A stream's first picture may take some seconds.
  const bool shows_streams = app.state<golive::Streams>().grid_while_watching;
  // A watched stream without a picture keeps its tile only while the grid stands in for the large
  // view. People being rung are hidden and counted like the others.
  const size_t hidden = std::erase_if(tiles, [&](const CallTile& tile) {
    return !shows_all && tile.video == TileVideo::None && !tile.live && !(tile.watched && shows_streams);
  });
  if (tiles.empty()) {
    // Below a large picture the notice would be untrue.
    const bool has_large_picture = focused_stream_in(app, channel);
    if (!has_large_picture) draw_no_video_notice(app, ui, colours, area.center(), hidden);
    return;
  }
  if (tiles.size() <= MOST_PROFILES)
    for (const CallTile& tile : tiles) app::load_profile(app, tile.user, store::guild_of(app.store(), channel));

  // Judged after the hiding, so a lone visible tile is enough. The room for the button is taken
  // off the area first, because the button starts 16 below the tile.
  const bool invites = offers_invite && tiles.size() == 1;
  const float bottom = draw_tiles(app, ui, {area.min, area.max - Vec2{0, invites ? INVITE_ROOM : 0}}, tiles);
  if (invites) draw_invite_button(app, ui, {area.center().x, bottom + 16}, channel);
}

}
