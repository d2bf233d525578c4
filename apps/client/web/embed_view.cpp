#include "web/embed_view.h"

#include <utility>

#include "app/account/session.h"
#include "app/navigation.h"
#include "app/toasts.h"
#include "base/log.h"
#include "local/data_folders.h"
#include "text/i18n.h"
#include "toolkit/context.h"
#include "web/addresses.h"
#include "web/player_addresses.h"
#include "web/player_page.h"

namespace web {
namespace {

using toolkit::Context;

constexpr char LOG[] = "talverno::embed_view";
constexpr double PARKED_SECONDS = 120, REQUEST_SECONDS = 3, DWELL_SECONDS = 0.1;
const std::string LOCAL_ORIGIN = std::string("https://") + PLAYER_HOST;

struct Playing {
  EmbedKey embed;
  std::optional<discord::model::Snowflake> channel;  // that was open
  double requested_at = 0;
  std::optional<platform::WebPage> page;  // until it is loaded, which waits for the embed's slot
  bool is_full_screen = false;
};

struct Hover {
  double since = 0;
  bool has_warmed_up = false;  // or failed to: one attempt
};

struct Player {
  std::optional<View> view;
  std::optional<Playing> playing;  // none: the view is parked
  double parked_at = 0;
  uint32_t pages = 0;
  std::optional<Hover> hover;

  // Of this pass.
  std::optional<Slot> slot;
  bool is_pointed_at = false;
};

std::optional<discord::model::Snowflake> shown_channel(App& app) {
  const app::Place& place = app::place(app);
  return place.home ? std::nullopt : place.channel;
}

// Each has an address of its own, or the engine might keep the last.
platform::WebPage local_page(Player& player, std::string html, uint32_t background) {
  return {fmt::format("{}/?n={}", LOCAL_ORIGIN, ++player.pages), std::move(html), background};
}

Result<void> show_page(App& app, Player& player, platform::WebPage page) {
  if (player.view) {
    player.view->load(page);
    return {};
  }
  const auto& folder = data_folders::config();
  auto view = View::open(app, {.page = std::move(page),
                               .origins = {LOCAL_ORIGIN},
                               .data_folder = folder.empty() ? folder : folder / "embed-player"});
  if (!view) return std::unexpected(view.error());
  player.view = std::move(*view);
  return {};
}

// The user hears of it only if they wait for a player.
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
  player.parked_at = now;
  if (const auto shown = show_page(app, player, local_page(player, BLANK_PLAYER_PAGE, 0)); !shown)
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
  if (const auto shown = show_page(app, player, *std::exchange(playing.page, {})); !shown)
    fail(app, player, shown.error().text);
}

void handle_events(App& app, Player& player) {
  for (const WebEvent& event : player.view->take_events()) {
    if (event.kind == WebEvent::Ended) return fail(app, player, event.text);
    if (event.kind == WebEvent::NewWindow && event.by_click && is_web_address(event.address))
      app.ctx().open_url(event.address);
    const bool is_ours = event.kind == WebEvent::Message && platform::has_origin(event.address, {&LOCAL_ORIGIN, 1});
    if (is_ours && player.playing && (event.text == "fs1" || event.text == "fs0"))
      player.playing->is_full_screen = event.text == "fs1";
  }
}

std::optional<Slot> wanted_slot(const Player& player, const Context& ctx) {
  if (!player.playing || player.playing->page) return {};
  if (!player.playing->is_full_screen) return player.slot;
  // Else a dialog, such as the question about the player's link, would wait unseen behind it.
  return Slot{.rect = ctx.screen_rect(), .is_covered = player.slot && player.slot->is_covered};
}

void drop_when_long_parked(Player& player, Context& ctx) {
  const double left = player.parked_at + PARKED_SECONDS - ctx.input().time;
  left > 0 ? ctx.request_redraw_after(left) : player.view.reset();
}

}

void play_embed(App& app, EmbedKey embed, std::string address, uint32_t background) {
  if (!address.starts_with("https://")) return app::toast_error(app, "This player's address isn't secure (https).");
  park_player(app);
  auto& player = app.state<Player>();
  player.playing = {embed, shown_channel(app), app.ctx().input().time,
                    local_page(player, player_page_html(address, background), background)};
}

void park_player(App& app) {
  auto& player = app.state<Player>();
  const auto playing = std::exchange(player.playing, {});
  if (!playing || playing->page) return;
  player.view->load(local_page(player, BLANK_PLAYER_PAGE, 0));
  player.parked_at = app.ctx().input().time;
}

void point_at_play_button(App& app) {
  app.state<Player>().is_pointed_at = !app.state<app::Session>().demo;  // the demo goes online only on a click
}

bool has_player(App& app, EmbedKey embed) {
  const auto& playing = app.state<Player>().playing;
  return playing && playing->embed == embed;
}

// A message can be shown twice, as in the pins above its channel.
void place_player(App& app, const Slot& slot) {
  auto& placed = app.state<Player>().slot;
  if (!placed || compute_placement(slot, 1)) placed = slot;
}

void run_player(App& app, Context& ctx) {
  auto& player = app.state<Player>();
  if (player.playing && player.playing->channel != shown_channel(app)) park_player(app);
  warm_up(app, player, ctx.input().time);
  if (player.playing && player.playing->page) load_requested(app, player, ctx.input().time);
  if (player.view) handle_events(app, player);
  if (player.view) player.view->place(ctx, wanted_slot(player, ctx));
  if (player.view && !player.playing) drop_when_long_parked(player, ctx);
  player.slot.reset();
}

}
