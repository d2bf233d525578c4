#include "app/remembered_place.h"

#include <chrono>
#include <utility>

#include "app/account/session.h"
#include "app/awaited_channels.h"
#include "app/keyboard.h"
#include "app/messages/chat_orders.h"
#include "app/messages/drafts.h"
#include "app/navigation.h"
#include "local/accounts.h"
#include "local/nav_state.h"
#include "store/channels.h"
#include "store/guilds.h"
#include "store/permissions.h"
#include "toolkit/context.h"
#include "toolkit/covering.h"

namespace app {
namespace {

using nav_state::NavState;
using std::chrono::steady_clock;
using namespace std::chrono_literals;

constexpr auto SAVE_AFTER = 2s;

struct SavedPlace {
  std::optional<NavState> state;  // none: before the first place
  std::optional<steady_clock::time_point> changed_at;
};

struct PlaceBeforeReload {
  std::optional<AccountId> account;  // none: the demo
  std::optional<Place> place;
  std::optional<Snowflake> edited;  // the message whose editor has the keyboard
  static constexpr auto lives = Lives::Program;
};

// The last place, if it wasn't known yet when the client started.
struct Unreached {
  std::optional<NavState> last;
  uint64_t actions = 0;  // of the user until then
};

std::optional<AccountId> account(App& app) {
  // Places are only remembered where accounts are.
  const bool forgets = app.state<Session>().demo || app.state<accounts::Saved>().file.empty();
  return forgets || !app.store()->me ? std::nullopt : app.state<Session>().account;
}

NavState current_state(App& app) {
  const Place& place = app::place(app);
  const ListMemory& lists = app.state<ListMemory>();
  return {.guild = place.guild,
          .channel = place.home ? std::nullopt : place.channel,
          .last_channel = last_channels(app),
          .collapsed = lists.collapsed,
          .channel_scroll = {lists.scrolled.begin(), lists.scrolled.end()}};
}

bool is_known(App& app, const NavState& last) {
  const bool has_guild = !last.guild || last.guild == FAVOURITES || store::guild(app.store(), *last.guild);
  return has_guild && (!last.channel || store::can_view_channel(app.store(), *last.channel));
}

// False: nothing is remembered.
bool return_to_last_place(App& app) {
  const auto owner = account(app);
  const auto state = owner ? nav_state::load(*owner) : std::nullopt;
  if (!state) return false;
  if (!is_known(app, *state)) app.state<Unreached>().last = state;
  set_last_channels(app, state->last_channel);
  app.state<ListMemory>() = {.scrolled = {state->channel_scroll.begin(), state->channel_scroll.end()},
                             .collapsed = state->collapsed};
  if (state->guild && state->guild != FAVOURITES && !store::guild(app.store(), *state->guild)) return false;
  open_guild(app, state->guild);  // and in it the channel that was open last
  return true;
}

bool return_from_reload(App& app) {
  const auto [account, before, edited] = std::exchange(app.state<PlaceBeforeReload>(), {});
  if (!before || !app.store()->me || account != app.state<Session>().account) return false;
  const Place& place = *before;
  if (place.guild && place.guild != FAVOURITES && !store::guild(app.store(), *place.guild)) return false;
  if (place.home) {
    open_home_page(app, place.page);
  } else if (!place.channel || store::can_view_channel(app.store(), *place.channel)) {
    open_view(app, place.guild, place.channel);
    app.state<EditorInUse>().message = edited;
    if (edited) app.state<ComposerOrders>().focus = false;
  } else {
    open_guild(app, place.guild);
    const bool is_closed_conversation = !place.guild;
    if (!is_closed_conversation && !store::channel(app.store(), *place.channel))
      open_unknown_thread(app, *place.channel);
  }
  return true;
}

}

void open_first_place(App& app) {
  const bool has_returned = return_to_last_place(app);
  if (!return_from_reload(app) && !has_returned) {
    const auto& guilds = app.store()->guild_order;
    open_guild(app, guilds.empty() ? std::nullopt : std::optional(guilds.front()));
  }
  toolkit::want_panels(app.ctx(), {});  // settings that the user has opened meanwhile stay open
  app.state<ComposerOrders>().focus = false;
  app.state<Unreached>().actions = now(app).actions;
}

void go_on_to_last_place(App& app) {
  const auto [last, actions] = std::exchange(app.state<Unreached>(), {});
  if (!last || actions != now(app).actions || !is_known(app, *last)) return;
  last->channel ? open_view(app, last->guild, last->channel) : open_guild(app, last->guild);
  toolkit::want_panels(app.ctx(), {});
}

void keep_place_for_reload(App& app) {
  if (app.store()->me)
    app.state<PlaceBeforeReload>() = {app.state<Session>().account, place(app), app.state<EditorInUse>().message};
}

void save_place(App& app) {
  const auto owner = account(app);
  if (owner && app.state<SavedPlace>().changed_at) nav_state::save(*owner, current_state(app));
}

void remember_place(App& app, toolkit::Context& ctx) {
  const auto owner = account(app);
  if (!owner) return;
  auto& saved = app.state<SavedPlace>();
  NavState now = current_state(app);
  if (!saved.state) saved.state = now;
  if (*saved.state == now) return saved.changed_at.reset();

  if (!saved.changed_at) saved.changed_at = steady_clock::now();
  const std::chrono::duration<double> left = *saved.changed_at + SAVE_AFTER - steady_clock::now();
  if (left > 0s) return ctx.request_redraw_after(left.count());
  nav_state::save(*owner, now);
  saved = {.state = std::move(now)};
}

}
