/*
 * Shows one popout at a time above the button that opened it: playlists, devices or volume. toggle
 * picks it, the card reports its button's place through keep_above while drawing, and draw_popouts
 * then uses that place, so the card has to be drawn first in each pass. What the user chooses goes
 * through act to control, after the drawing. Playlists are requested on each opening and arrive
 * separately.
 */
#include "ui/spotify_player/popouts.h"

#include <algorithm>

#include "backend/commands/music.h"
#include "backend/link.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/spotify_player/cover.h"
#include "ui/spotify_player/player.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/error_line.h"
#include "ui/widgets/input_queries.h"
#include "ui/widgets/label.h"
#include "ui/widgets/list_rows.h"
#include "ui/widgets/menu.h"
#include "ui/widgets/sliders.h"

namespace ui::spotify_player {
namespace {

using discord::spotify::Playlist;

// Replaced as a whole by toggle, so a new popout starts without the old one's place or held
// volume.
struct Opened {
  Popout popout = Popout::None;
  std::optional<Rect> button{};   // where the card drew it in this pass
  std::optional<float> volume{};  // while the knob is held
};

struct Playlists {
  std::optional<Result<std::vector<Playlist>>> answer;
};

void act(App& app, Action action) {
  app.later([action = std::move(action)](App& app) { control(app, action); });
}

void draw_playlist_row(App& app, Ui& ui, const Playlist& playlist, float height) {
  const Response row = list_row(ui, {.name = playlist.name, .id = Id::of("playlist", playlist.uri), .height = height});
  const Rect cover = Rect::from_size(row.rect.min + Vec2{4, 4}, {32, 32});
  paint_cover(ui, cover, playlist.picture);
  // The 18 is the gap of 10 before the name and 8 left free after it.
  paint_line(ui, {cover.max.x + 10, cover.center().y}, playlist.name, fonts::medium(14),
             palette::current().header_primary, row.rect.max.x - cover.max.x - 18);
  if (!row.clicked()) return;
  act(app, {.kind = Action::PlayContext, .text = playlist.uri});
  popout::close(ui);
}

void draw_playlists_panel(App& app, Ui& ui, float list_height) {
  constexpr float ROW = 40;
  const auto& colours = palette::current();
  const auto& answer = app.state<Playlists>().answer;
  label(ui, "Your playlists", fonts::bold(14), colours.header_primary);
  ui.space(6);
  // No answer yet, an error, an empty list and a list are four different cases. The order matters:
  // `answer` has to be there before its Result is looked at, and the Result has to hold a list
  // before it is asked if it is empty.
  if (!answer) {
    ui.spinner();
  } else if (!*answer) {
    error_line(ui, answer->error().text, 13);
  } else if ((*answer)->empty()) {
    label(ui, "No playlists on your Spotify.", fonts::plain(13), colours.text_muted);
  } else {
    const ScrollArea list{
        .id = Id::of("spotify_playlist_rows"), .max_size = {1e9f, list_height}, .min_scrolled = {0, list_height}};
    // Only the rows in view are drawn, from `first` up to but not including `end`.
    list.show_rows(ui, ROW, (*answer)->size(), [&](Ui& ui, size_t first, size_t end) {
      for (size_t place = first; place < end; ++place) draw_playlist_row(app, ui, (**answer)[place], ROW);
    });
    walk_with_arrows(ui.ctx(), ui.layer());
  }
}

bool show_playlists(App& app, Context& ctx, const Rect& button) {
  constexpr float WIDTH = 260, MARGIN = 10, ABOVE_LIST = 90;
  Frame frame = frames::popout(MARGIN);
  frame.corners = CornerRadii::same(10);
  // Fits the list between the window's top and the button: with the button at 300 it gets 210. It
  // keeps at least 80 and at most 320.
  const float list_height = std::clamp(button.min.y - ABOVE_LIST, 80.f, 320.f);
  return popout::show(ctx,
                      {.id = "spotify_playlists",
                       .side = popout::Side::Above,
                       .opener = button,
                       .width = WIDTH + 2 * MARGIN,
                       .frame = frame},
                      [&](Ui& ui) { draw_playlists_panel(app, ui, list_height); });
}

bool show_devices(App& app, Context& ctx, const Rect& button) {
  std::vector<menu::Item<std::string>> items;
  for (const auto& device : app.state<Heard>().devices)
    items.push_back({.label = device.name, .action = device.id, .description = device.type});
  const auto outcome = menu::show(ctx, {.id = "spotify_devices", .side = popout::Side::Above, .opener = button}, items);
  if (outcome.chosen) act(app, {.kind = Action::Transfer, .text = *outcome.chosen});
  return outcome.open;
}

bool show_volume(App& app, Context& ctx, const Rect& button) {
  const auto& playback = app.state<Heard>().playback;
  auto& held = app.state<Opened>().volume;
  const popout::Popout place{
      .id = "spotify_volume", .side = popout::Side::Above, .opener = button, .width = 180, .frame = frames::menu()};
  return playback && popout::show(ctx, place, [&](Ui& ui) {
           // While the knob is held its own value is shown, so a state that arrives meanwhile
           // can't pull it away.
           float volume = held.value_or(playback->volume);
           const Slid slid = slider_row(ui, Id::of("spotify_volume_slider"), "Volume", volume);
           if (slid.changed) held = volume;
           // Only the release sends an action, not every step of the drag. The fraction is cut
           // off: 62.8 is sent as 62.
           if (!slid.released) return;
           held.reset();
           act(app, {Action::Volume, uint64_t(volume)});
         });
}

}

void toggle(App& app, Popout popout) {
  auto& opened = app.state<Opened>();
  // The same popout again closes it; another one takes its place.
  opened = {opened.popout == popout ? Popout::None : popout};
  if (opened.popout != Popout::Playlists) return;
  // With the error gone the panel shows the spinner. A known list stays visible until the new one
  // arrives.
  if (auto& known = app.state<Playlists>().answer; known && !*known) known.reset();  // drops an error, but no list
  // Sent directly and not through control, so it isn't counted among the unanswered actions and
  // doesn't hold up the polls.
  send_command(app.link(), commands::SpotifyControl{{Action::Playlists}});
}

bool is_open(App& app, Popout popout) {
  return app.state<Opened>().popout == popout;
}

void keep_above(App& app, Popout popout, const Rect& button) {
  if (is_open(app, popout)) app.state<Opened>().button = button;
}

void draw_popouts(App& app, Context& ctx) {
  auto& opened = app.state<Opened>();
  if (opened.popout == Popout::None) return;
  const auto show = opened.popout == Popout::Playlists ? show_playlists
                    : opened.popout == Popout::Devices ? show_devices
                                                       : show_volume;
  // Takes the place out, so that the card has to give it again for the next pass. If it doesn't,
  // because the card or the button is gone, the popout closes.
  const auto button = std::exchange(opened.button, {});
  if (!button || !show(app, ctx, *button)) opened = {};
}

void playlists_arrived(App& app, events::SpotifyPlaylists&& event) {
  // A failure is stored too, and takes the place of a list that was known.
  app.state<Playlists>().answer = std::move(event.playlists);
}

}
