#include "app/deferred_saves.h"

#include <chrono>

#include "app/navigation.h"
#include "app/session.h"
#include "local/accounts.h"
#include "local/data_folders.h"
#include "local/nav_state.h"
#include "toolkit/context.h"

namespace app {
namespace {

using std::chrono::steady_clock;

struct WrittenNavigation {
  std::optional<Snowflake> guild, channel;
  std::optional<steady_clock::time_point> changed;
};

}

void load_navigation(App& app, Snowflake account) {
  if (app.state<accounts::Saved>().file.empty()) return;
  if (auto state = nav_state::load(account)) install_navigation(app, std::move(*state));
}

void save_navigation(App& app) {
  const auto& session = app.state<Session>();
  app.state<WrittenNavigation>().changed.reset();
  // Several clients side by side would write over each other's place.
  if (session.demo || !session.wanted || !session.account || data_folders::is_test_window()) return;
  if (!app.state<accounts::Saved>().file.empty()) nav_state::save(*session.account, navigation_now(app));
}

void save_changed_navigation(App& app, toolkit::Context& ctx) {
  constexpr std::chrono::seconds QUIET{2};
  auto& written = app.state<WrittenNavigation>();
  const Place& now = place(app);
  const auto time = steady_clock::now();
  if (written.guild != now.guild || written.channel != now.channel) written = {now.guild, now.channel, time};
  if (!written.changed) return;
  const std::chrono::duration<double> left = *written.changed + QUIET - time;
  if (left.count() > 0) return ctx.request_redraw_after(left.count());
  save_navigation(app);
}

}
