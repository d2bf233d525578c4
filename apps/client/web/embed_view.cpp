#include "web/embed_view.h"

#include <utility>

#include "app/account/session.h"
#include "app/navigation.h"
#include "app/toasts.h"
#include "base/log.h"
#include "local/data_folders.h"
#include "text/i18n.h"
#include "toolkit/context.h"
#include "toolkit/covering.h"
#include "web/addresses.h"
#include "web/player_addresses.h"
#include "web/player_page.h"

namespace web {
namespace {

using toolkit::Context, toolkit::Key, toolkit::Rect;

constexpr char LOG[] = "talverno::embed_view";
constexpr double UNUSED_SECONDS = 120, REQUEST_SECONDS = 3, DWELL_SECONDS = 0.1, LEAVE_NOTE_SECONDS = 5;
const std::string LOCAL_ORIGIN = std::string("https://") + PLAYER_HOST;

struct Playing {
  EmbedKey embed;
  std::string address;
  uint32_t background = 0;
  std::optional<discord::model::Snowflake> channel;  // the one that was open
  double requested_at = 0;
  bool is_loaded = false;  // it is loaded once the embed has a slot
  std::string failure{};
  std::optional<double> full_screen_since{};
};

struct Hover {
  double since = 0;
  bool has_warmed_up = false;  // or has failed; there is one attempt
};

struct Player {
  std::optional<View> view;
  std::optional<Playing> playing;
  double warmed_up_at = 0;
  std::optional<Hover> hover;
  bool fills_window = false;

  // Set anew in each pass.
  std::optional<Slot> slot;
  bool is_pointed_at = false;
};

std::optional<discord::model::Snowflake> shown_channel(App& app) {
  const app::Place& place = app::place(app);
  return place.home ? std::nullopt : place.channel;
}

// The different `path`s let the engine tell the pages apart.
platform::WebPage local_page(const char* path, std::string html, uint32_t background) {
  return {LOCAL_ORIGIN + path, std::move(html), background};
}

Result<void> show_page(App& app, Player& player, platform::WebPage page) {
  if (player.view) {
    player.view->load(page);
    return {};
  }
  auto view =
      View::open(app, {.page = std::move(page), .origins = {LOCAL_ORIGIN}, .data_folder = data_folders::players()});
  if (!view) return std::unexpected(view.error());
  player.view = std::move(*view);
  return {};
}

// The user is only told if they are waiting for a player.
void fail(App& app, Player& player, std::string_view why) {
  log::warn(LOG, "embed player{}: {}", player.playing ? "" : " (warm-up)", why);
  if (player.playing) app::toast_error(app, i18n::translate_format("Couldn't open the player: {e}", {{"e", why}}));
  player.view.reset();
  player.playing.reset();
  app.ctx().request_redraw();
}

void warm_up(App& app, Player& player, double now) {
  if (!std::exchange(player.is_pointed_at, false)) return player.hover.reset();
  if (!player.hover) player.hover = Hover{now};
  if (player.view || player.playing || player.hover->has_warmed_up) return;
  if (const double left = player.hover->since + DWELL_SECONDS - now; left > 0)
    return app.ctx().request_redraw_after(left);
  player.hover->has_warmed_up = true;
  player.warmed_up_at = now;
  if (const auto shown = show_page(app, player, local_page("/", BLANK_PLAYER_PAGE, 0)); !shown)
    return fail(app, player, shown.error().text);
  log::info(LOG, "embed player: webview warming up");
}

void load_requested(App& app, Player& player, double now) {
  Playing& playing = *player.playing;
  const double waited = now - playing.requested_at;
  if (waited > REQUEST_SECONDS) return player.playing.reset();
  if (!player.slot) return;
  log::info(LOG, "embed player: loading {:.0f} ms after the click (in a {} webview)", waited * 1000,
            player.view ? "kept" : "new");
  playing.is_loaded = true;
  platform::WebPage page =
      local_page("/player", player_page_html(playing.address, playing.background), playing.background);
  page.frame = playing.address;
  if (const auto shown = show_page(app, player, std::move(page)); !shown) fail(app, player, shown.error().text);
}

void handle_message(Playing& playing, const WebEvent& message, double now) {
  if (!platform::has_origin(message.address, {&LOCAL_ORIGIN, 1})) return;
  if (message.text == "fs1") playing.full_screen_since = now;
  if (message.text == "fs0") playing.full_screen_since.reset();
}

void handle_events(App& app, Player& player, double now) {
  for (const WebEvent& event : player.view->take_events()) {
    if (event.kind == WebEvent::Ended) return fail(app, player, event.text);
    if (event.kind == WebEvent::NewWindow && event.by_click && is_web_address(event.address))
      app.ctx().open_url(event.address);
    if (!player.playing) continue;
    if (event.kind == WebEvent::Message) handle_message(*player.playing, event, now);
    if (event.kind == WebEvent::NotLoaded) {
      log::warn(LOG, "embed player: {} can't be reached: {}", address_for_log(event.address), event.text);
      player.playing->failure = event.text;
      app.ctx().request_redraw();
      return player.view.reset();
    }
  }
}

std::optional<Slot> wanted_slot(App& app, const Player& player) {
  if (!player.playing || !player.playing->is_loaded) return {};
  if (!player.playing->full_screen_since) return player.slot;
  const Rect screen = app.ctx().screen_rect();
  return Slot{screen, screen, {toolkit::Order::Foreground, {}}};
}

void drop_when_long_unused(Player& player, Context& ctx) {
  const double left = player.warmed_up_at + UNUSED_SECONDS - ctx.input().time;
  left > 0 ? ctx.request_redraw_after(left) : player.view.reset();
}

}

void play_embed(App& app, EmbedKey embed, std::string address, uint32_t background) {
  if (!address.starts_with("https://")) return app::toast_error(app, "This player's address isn't secure (https).");
  stop_player(app);
  app.state<Player>().playing = {.embed = embed,
                                 .address = std::move(address),
                                 .background = background,
                                 .channel = shown_channel(app),
                                 .requested_at = app.ctx().input().time};
}

void stop_player(App& app) {
  auto& player = app.state<Player>();
  const auto playing = std::exchange(player.playing, {});
  if (playing && playing->is_loaded) player.view.reset();
}

void play_again(App& app) {
  if (const auto playing = app.state<Player>().playing)
    play_embed(app, playing->embed, playing->address, playing->background);
}

void point_at_play_button(App& app) {
  app.state<Player>().is_pointed_at = !app.state<app::Session>().demo;  // the demo goes online only on a click
}

bool has_player(App& app, EmbedKey embed) {
  const auto& playing = app.state<Player>().playing;
  return playing && playing->embed == embed;
}

const std::string& player_failure(App& app) {
  static const std::string NONE;
  const auto& playing = app.state<Player>().playing;
  return playing ? playing->failure : NONE;
}

// The engine only lets the address's own host fill the window, even if the page goes on to another one.
std::optional<std::string> leave_note(App& app) {
  const auto& playing = app.state<Player>().playing;
  if (!playing || !playing->full_screen_since) return {};
  if (std::string host = unknown_host(playing->address); !host.empty()) return host;
  const double left = *playing->full_screen_since + LEAVE_NOTE_SECONDS - app.ctx().input().time;
  if (left <= 0) return {};
  app.ctx().request_redraw_after(left);
  return "";
}

// A message can be shown twice, for example in the pins above its channel.
void place_player(App& app, const Slot& slot) {
  auto& placed = app.state<Player>().slot;
  if (!placed || compute_placement(slot, 1)) placed = slot;
}

// Takes the keypress, so that Escape doesn't also close what is behind the page, such as an edited message. Works even
// if the page hangs and doesn't report that it has left full screen.
void leave_full_screen(App& app, Context& ctx) {
  auto& player = app.state<Player>();
  if (player.fills_window && player.playing && ctx.input().consume(Key::Escape))
    player.playing->full_screen_since.reset();
}

void run_player(App& app, Context& ctx) {
  auto& player = app.state<Player>();
  const double now = ctx.input().time;
  if (player.playing && player.playing->channel != shown_channel(app)) stop_player(app);
  warm_up(app, player, now);
  if (player.playing && !player.playing->is_loaded) load_requested(app, player, now);
  if (player.view) handle_events(app, player, now);
  if (player.view) player.view->place(ctx, wanted_slot(app, player));
  player.fills_window = player.view && player.view->is_shown() && player.playing->full_screen_since;
  if (player.fills_window) toolkit::cover_panels(ctx);
  if (player.view && !player.playing) drop_when_long_unused(player, ctx);
  player.slot.reset();
}

}
