/*
 * Runs the GIF page of the picker, whose contents are worked out anew in each pass from the view
 * and the search in GifPicker. draw_gifs first starts a search that is due, then draws the header,
 * where typing is recorded, and below it the favourites, the found GIFs or the home page. Clicks
 * change the state through app.later, so the pass that noticed them still finishes with the view
 * it began with. The lists come from app::load, and a pass that has no answer yet draws a spinner
 * or leaves the pictures out.
 */
#include "ui/expression/gif_picker.h"

#include <algorithm>
#include <chrono>
#include <map>
#include <utility>

#include "app/account/session.h"
#include "app/messages/send_message.h"
#include "app/pages.h"
#include "app/settings/account_document.h"
#include "app/settings/expression_settings.h"
#include "base/json/value.h"
#include "base/text/characters.h"
#include "discord/routes/expressions.h"
#include "discord/routes/messages.h"
#include "discord/settings_proto/frecency.h"
#include "media/media_addresses.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/expression/gif_home.h"
#include "ui/expression/gif_tiles.h"
#include "ui/expression/picker.h"
#include "ui/expression/search_field.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/no_match.h"

namespace ui::expression {
namespace {

using std::chrono::steady_clock;

// Owns the strings and the GIF that a GifTile merely points to, so it has to outlive the tiles
// made from it.
struct FoundGif {
  FavoriteGif gif;
  std::string still;  // empty: its first frame
};

enum class View : uint8_t { Home, Favourites, Trending };

// While somebody types, search runs ahead of asked, and the GIFs shown are still those for asked.
// After the first letters on the home page these are the trending ones, until the pause is over.
struct GifPicker {
  std::optional<Snowflake> channel;  // none: closed
  View view{};
  uint64_t turned = 0;  // the pass in which this view was opened
  std::string search, favourites_filter;
  std::optional<std::string> asked;               // the search; none: trending GIFs
  std::optional<steady_clock::time_point> typed;  // when something was typed that isn't searched for yet
  static constexpr auto lives = app::Lives::Channel;
};

bool is_moving_file(std::string_view address, std::string_view ending) {
  return address.substr(0, address.find_first_of("?#")).ends_with(ending);
}

FoundGif found_gif(const Gif& gif) {
  constexpr uint32_t IMAGE = 1, VIDEO = 2;
  // Zero, negative and NaN lengths become 0, which the grid takes as an unknown size. The cap
  // keeps the conversion within uint32_t, beyond which it would be undefined.
  const auto pixels = [](float length) { return length > 0 ? uint32_t(std::min(length, 1e9f)) : 0; };
  const std::string& source = gif.src.empty() ? gif.gif_src : gif.src;
  // A preview that moves can't serve as the still picture. Leaving it empty makes paint_gif take
  // the poster of the source instead.
  const bool has_still = !is_moving_file(gif.preview, ".gif") && !is_moving_file(gif.preview, ".mp4");
  return {.gif = {.url = gif.url,
                  .src = source,
                  .format = is_moving_file(source, ".mp4") ? VIDEO : IMAGE,
                  .width = pixels(gif.width),
                  .height = pixels(gif.height)},
          .still = has_still ? gif.preview : ""};
}

// The addresses of files from messages expire. Favourites of that kind have no address until the service has sent a new
// one.
std::vector<FavoriteGif> with_fresh_addresses(App& app, std::vector<FavoriteGif> gifs) {
  constexpr size_t MOST_AT_ONCE = 50;
  std::vector<std::string> expired;
  std::map<std::string, std::string, std::less<>> fresh;
  // Sends what has been gathered and empties the list for the next batch: 120 expired addresses go
  // out as 50, 50 and 20. Without an answer nothing is added to fresh, and the next pass that
  // draws these GIFs tries again.
  const auto exchange = [&] {
    const auto answer = app::load(app, routes::refresh_attachments(std::exchange(expired, {})));
    if (!answer) return;
    for (const json::Value& one : (*answer)["refreshed_urls"].items())
      fresh.emplace(one["original"].text(), one["refreshed"].text());
  };
  for (const FavoriteGif& gif : gifs) {
    if (media::has_expired(gif.src)) expired.push_back(gif.src);
    if (expired.size() == MOST_AT_ONCE) exchange();
  }
  if (!expired.empty()) exchange();
  // An address that isn't in the answer yields an empty string here. The url stays as it was,
  // since it is what gets sent and what identifies the favourite.
  for (FavoriteGif& gif : gifs)
    if (media::has_expired(gif.src)) gif.src = fresh[gif.src];
  return gifs;
}

app::Loaded<std::vector<Gif>> load_gifs(App& app, const GifPicker& picker) {
  return app::load(app, picker.asked ? routes::search_gifs(*picker.asked) : routes::trending_gifs());
}

// Dropping the typing time matters when a topic or the back button starts the search: otherwise
// text typed just before would set off another one.
void search(App& app, std::optional<std::string> query) {
  auto& picker = app.state<GifPicker>();
  picker.asked = std::move(query);
  picker.typed.reset();
}

// Debounces the GIF search: it starts once nobody has typed for a moment.
void search_when_due(App& app, GifPicker& picker) {
  using namespace std::chrono_literals;
  if (!picker.typed) return;
  // A pass may not come by itself once the typing stops, so this asks for one. With passes about
  // 0.12 s apart, the third after the last letter, at 0.36 s, starts the search.
  if (steady_clock::now() - *picker.typed < 350ms) return app.ctx().request_redraw_after(0.12);
  const std::string_view typed = text::trim(picker.search);
  // Text of nothing but spaces means no search, which load_gifs answers with the trending GIFs.
  // The call also clears picker.typed, since picker is the same state, so this runs once for each
  // pause.
  search(app, typed.empty() ? std::nullopt : std::optional(std::string(typed)));
  // If these words failed before, the error is still what load gives back. Marking it here lets
  // the user retry by typing the same search again.
  if (const auto gifs = load_gifs(app, picker); gifs.error) *gifs.again = true;
}

void open_view(App& app, View view) {
  auto& picker = app.state<GifPicker>();
  picker.view = view;
  // draw_header compares this with the current pass to decide whether the search field of the new
  // view takes the focus.
  picker.turned = app.ctx().frame_nr();
  if (view == View::Favourites) app::refresh_expression_settings(app);
}

void go_back(App& app) {
  auto& picker = app.state<GifPicker>();
  // Both the text and the asked search have to go, since either one alone keeps is_searching true
  // and the results on screen. One press therefore leads from a search within the trending GIFs
  // straight to the home page.
  if (picker.view != View::Favourites && (picker.asked || !picker.search.empty())) {
    picker.search.clear();
    search(app, {});
  }
  picker.favourites_filter.clear();
  open_view(app, View::Home);
}

void send_gif(App& app, const std::string& address) {
  // Copied before closing, because close_picker resets this state through close_gifs and the
  // channel would be gone.
  const auto channel = app.state<GifPicker>().channel;
  close_picker(app);
  if (channel) app::send_message(app, *channel, address);
}

// Typed text counts at once, before its search is due. An asked search counts on after the field
// is emptied, until the pause is over and asked is cleared too.
bool is_searching(const GifPicker& picker) {
  return picker.view != View::Favourites && (picker.asked || !text::trim(picker.search).empty());
}

// An empty string stands for no title; draw_header tests the first character. The texts are keys
// that it translates.
const char* title_of(const GifPicker& picker) {
  if (picker.view == View::Favourites) return "Favourites";
  return picker.view == View::Trending && !is_searching(picker) ? "Trending GIFs" : "";
}

// The back button, the view's title and the search field.
void draw_header(App& app, Ui& ui, const Places& places, GifPicker& picker) {
  const auto& colours = palette::current();
  // The row is used up from the left: the button and then the title move its start, and the search
  // field gets what remains.
  Rect row = places.search;
  if (picker.view != View::Home || is_searching(picker)) {
    constexpr float WIDTH = 30;
    const Rect rect = Rect::from_size(row.min, {WIDTH, row.height()});
    const IconLook look{.glyph = 16,
                        .name = "Back",
                        .fill = NO_FILL,
                        .ink = Shades{colours.interactive_normal, colours.interactive_hover}};
    if (icon_button_at(ui, rect, Id::of("gif_back"), icons::BACK, look).clicked()) app.later(go_back);
    row.min.x += WIDTH + 6;
  }
  if (const char* title = title_of(picker); *title) {
    const Vec2 at{row.min.x, row.center().y};
    row.min.x =
        ui.painter().text(at, LEFT_CENTER, i18n::translate(title), fonts::bold(15), colours.header_primary).max.x + 12;
  }
  // A view opened in pass 100 claims the focus up to pass 102. After that the user can move it
  // elsewhere without it being taken back.
  const bool takes_focus = places.takes_focus || ui.ctx().frame_nr() <= picker.turned + 2;
  // The favourites are filtered from a list that is already here, so their field needs no pause.
  // The other field sets typed anew on each change, which restarts the wait.
  if (picker.view == View::Favourites) {
    draw_search_field(ui, row, {picker.favourites_filter, "gif_favourites", "Search Favourites", takes_focus});
  } else if (draw_search_field(ui, row, {picker.search, "gifs", "Search Tenor", takes_focus}).changed) {
    picker.typed = steady_clock::now();
  }
}

void draw_notice(Ui& ui, const Rect& room, std::string_view text) {
  speak_no_match(ui, text);
  const GalleyRef lines = ui.painter().layout(text, fonts::plain(14), palette::current().text_muted, room.width() - 32);
  const Vec2 at{room.center().x - lines->rect.width() / 2, room.min.y + 60 - lines->rect.height() / 2};
  ui.painter().galley(at, lines, palette::current().text_muted);
}

// Centred 60 below the top like the text of draw_notice, so a notice that follows the spinner
// appears in the same spot.
void draw_waiting(Ui& ui, const Rect& room) {
  paint_spinner(ui, Rect::around({room.center().x, room.min.y + 60}, {28, 28}));
}

void draw_tiles(App& app, Ui& ui, const Rect& room, std::string_view name, std::span<const GifTile> tiles) {
  // The name becomes part of the grid's id, and the grid derives its scroll area from that id.
  // Another search thus doesn't begin at the place the last one was scrolled to.
  const ClickedGif clicked =
      draw_gif_grid(ui, room,
                    {Id::of("gif_grid", name), tiles, app::read_bool_setting(app, "gif_auto_play", true),
                     app::expression_settings(app)});
  if (!clicked.gif) return;
  // The address is copied into the order, because the clicked GIF belongs to a list that is local
  // to the calling function and is gone when the order runs. The same holds for the GIF below.
  if (!clicked.on_star) return app.later([address = clicked.gif->url](App& app) { send_gif(app, address); });
  app.later([gif = *clicked.gif](App& app) {
    const app::FrecencySettings* account = app::expression_settings(app);
    // Whether it is a favourite is looked up when the order runs, and then turned round. Without
    // the account's settings nothing changes.
    if (account) app::change_favourite_gif(app, gif, !contains_favourite_gif(*account, gif.url));
  });
}

void draw_favourites(App& app, Ui& ui, const Rect& room, std::string_view filter) {
  const app::FrecencySettings* account = app::expression_settings(app);
  if (!account && app::expression_settings_loading(app)) return draw_waiting(ui, room);
  if (!account) return draw_notice(ui, room, i18n::translate("Couldn't load your favourite GIFs."));
  const std::string query = text::lower(text::trim(filter));
  // This copy has to live until draw_tiles returns, as the tiles point into it. A GIF whose new
  // address hasn't come has an empty src here, so the filter can find it by its url alone.
  const auto favourites = with_fresh_addresses(app, account->favourite_gifs);
  std::vector<GifTile> tiles;
  for (const FavoriteGif& gif : favourites)
    if (query.empty() || text::lower(gif.url).contains(query) || text::lower(gif.src).contains(query))
      tiles.push_back({&gif});
  if (!tiles.empty()) return draw_tiles(app, ui, room, "favourites", tiles);
  draw_notice(ui, room,
              i18n::translate(query.empty() ? "No favourites yet: hover a GIF and click its star."
                                            : "No favourites match that search."));
}

void draw_found(App& app, Ui& ui, const Rect& room, const GifPicker& picker) {
  const auto gifs = load_gifs(app, picker);
  // The error comes first: a load that failed without a value would otherwise look like one that
  // is still under way.
  if (gifs.error) return draw_notice(ui, room, gifs.error->text);
  if (!gifs) return draw_waiting(ui, room);
  std::vector<FoundGif> found;
  for (const Gif& gif : *gifs) found.push_back(found_gif(gif));
  // The tiles are made only after found is complete, since a push_back that grows the vector would
  // move the GIFs they point to.
  std::vector<GifTile> tiles;
  for (const FoundGif& one : found) tiles.push_back({&one.gif, one.still});
  if (tiles.empty()) return draw_notice(ui, room, i18n::translate("No GIFs found. Try another search."));
  draw_tiles(app, ui, room, picker.asked.value_or(""), tiles);
}

// The first two entries have fixed places, and the code below fills in their pictures by index.
// Both are there from the first pass, while pictures and categories join as their answers arrive.
std::vector<GifTopic> topics(App& app) {
  std::vector<GifTopic> topics{{GifTopic::Favourites, std::string(i18n::translate("Favourites"))},
                               {GifTopic::Trending, std::string(i18n::translate("Trending GIFs"))}};
  const app::FrecencySettings* account = app::expression_settings(app);
  // Only the first favourite is handed on, so the home page doesn't ask for new addresses of the
  // whole list.
  if (account && !account->favourite_gifs.empty())
    topics[0].source = with_fresh_addresses(app, {account->favourite_gifs.front()}).front().src;
  if (const auto trending = app::load(app, routes::trending_gifs()); trending && !trending->empty()) {
    const FoundGif first = found_gif(trending->front());
    topics[1].source = first.gif.src;
    topics[1].still = first.still;
  }
  if (app.state<app::Session>().demo) return topics;
  const auto answer = app::load(app, routes::gif_categories());
  if (!answer) return topics;
  // A category needs a name, which is the text its click searches for, and a picture; one that
  // lacks either is left out.
  for (const json::Value& category : (*answer)["categories"].items())
    if (!category["name"].text().empty() && !category["src"].text().empty())
      topics.push_back({GifTopic::Search, std::string(category["name"].text()), std::string(category["src"].text())});
  return topics;
}

void draw_home(App& app, Ui& ui, const Rect& room) {
  const auto shown = topics(app);
  const auto clicked = draw_gif_topics(ui, room, shown, app::read_bool_setting(app, "gif_auto_play", true));
  if (!clicked) return;
  // The topic is copied, since shown ends with this pass and the list may have grown by the time
  // the order runs.
  app.later([topic = shown[*clicked]](App& app) {
    if (topic.kind == GifTopic::Search) {
      // The name also goes into the search field, as if it had been typed. The view stays Home:
      // is_searching is what makes draw_gifs show the results.
      app.state<GifPicker>().search = topic.name;
      return search(app, topic.name);
    }
    open_view(app, topic.kind == GifTopic::Favourites ? View::Favourites : View::Trending);
  });
}

}

void open_gifs(App& app, Snowflake channel) {
  app.state<GifPicker>() = {.channel = channel};
  // The home page and the trending view share this answer, so one reload on opening renews both.
  app::reload(app, routes::trending_gifs());
}

void close_gifs(App& app) {
  app.state<GifPicker>() = {};
}

void draw_gifs(App& app, Ui& ui, const Places& places) {
  auto& picker = app.state<GifPicker>();
  search_when_due(app, picker);
  draw_header(app, ui, places, picker);
  const Rect room{places.body.min + Vec2{12, 8}, places.body.max - Vec2{6, 6}};
  if (picker.view == View::Favourites) return draw_favourites(app, ui, room, picker.favourites_filter);
  // Text typed on the home page shows results without a change of view, so once the field and the
  // asked search are empty the topics are back.
  if (picker.view == View::Trending || is_searching(picker)) return draw_found(app, ui, room, picker);
  draw_home(app, ui, room);
}

}
