// Runs the whole client on the demo account, visits every page and scrolls through every channel: tour_bench ROUNDS...
// After each number of rounds, it rests for a minute where it began and prints a line. Then tools/start_bench measures
// its memory.

#include <cstdio>
#include <cstdlib>
#include <deque>
#include <span>
#include <vector>

#include "app/app.h"
#include "app/desktop/window.h"
#include "app/navigation.h"
#include "app/wishes/channel_settings.h"
#include "app/wishes/settings.h"
#include "appshell/shell.h"
#include "local/data_folders.h"
#include "main/build_app.h"
#include "main/run_log.h"
#include "store/channels.h"
#include "toolkit/context.h"
#include "ui/chat/list/message_list.h"
#include "ui/guild_pages/guild_pages.h"
#include "ui/settings/pages.h"
#include "ui/settings_frame/window.h"

namespace {

using app::App, app::HomePage, discord::model::Snowflake, ui::guild_pages::GuildPageKind;

constexpr double START = 3, LOAD = 0.7, LOOK = 0.15, REST = 60;  // seconds; an animation loads after 0.1 in sight
constexpr int SCREENS_OF_HISTORY = 6;
constexpr float SCREEN_HEIGHT = 600;

struct Stop {
  app::Action go;
  double seconds = LOOK;
};
using Stops = std::deque<Stop>;

void add_channel(Stops& stops, const store::Store& store, Snowflake channel) {
  if (store::channel(store, channel)->type == discord::model::ChannelType::Category) return;
  stops.push_back(
      {[=, guild = store::guild_of(store, channel)](App& app) { app::open_view(app, guild, channel); }, LOAD});
  for (int i = 0; i < SCREENS_OF_HISTORY; ++i)
    stops.push_back({[](App& app) { ui::chat::scroll_list(app, -SCREEN_HEIGHT); }});
  stops.push_back({[](App& app) { ui::chat::scroll_list(app, 1e9f); }, 0});
}

void add_guild(Stops& stops, App& app, Snowflake guild) {
  const auto& channels = app.store()->guild_channels.at(guild);
  for (const Snowflake channel : channels) add_channel(stops, app.store(), channel);
  for (const auto kind : {GuildPageKind::Members, GuildPageKind::Boosts, GuildPageKind::Shop})
    stops.push_back({[=](App& app) { ui::guild_pages::open_guild_page(app, guild, kind); }});
  for (const auto& tab : app::wishes::server_settings_tabs(app, guild))
    stops.push_back({app::wishes::OpenServerSettings{guild, tab.key}});
  for (const char* tab : {"OVERVIEW", "PERMISSIONS", "INVITES"})
    stops.push_back({app::wishes::OpenChannelSettings{channels.back(), tab}});
  stops.push_back({ui::settings_frame::close});
}

void add_round(Stops& stops, App& app) {
  for (const Snowflake guild : app.store()->guild_order) add_guild(stops, app, guild);
  for (const Snowflake channel : store::conversations(app.store())) add_channel(stops, app.store(), channel);
  for (const auto page :
       {HomePage::Friends, HomePage::MessageRequests, HomePage::Nitro, HomePage::Shop, HomePage::Quests})
    stops.push_back({[=](App& app) { app::open_home_page(app, page); }});
  for (const auto& entry : ui::settings::pages())
    if (entry.page && !entry.page->run) stops.push_back({app::wishes::OpenUserSettings{entry.page->key}});
  stops.push_back({ui::settings_frame::close});
}

Stops plan(App& app, std::span<char*> rounds) {
  Stops stops;
  for (const char* count : rounds) {
    for (int i = 0; i < std::atoi(count); ++i) add_round(stops, app);
    stops.push_back({[home = app::place(app)](App& app) { app::open_view(app, home.guild, home.channel); }, REST});
    stops.push_back({[](App&) { std::puts("rested"), std::fflush(stdout); }, 1});
  }
  stops.push_back({app::quit});
  return stops;
}

struct Tour {
  std::span<char*> rounds;
  std::optional<Stops> stops;
  double next = START;

  void operator()(App& app) {
    const double now = app.ctx().input().time;
    if (now < next) return app.ctx().request_redraw_after(next - now);
    if (!stops) stops = plan(app, rounds);
    if (stops->empty()) return;
    next = now + stops->front().seconds;
    app.later(std::move(stops->front().go));
    stops->pop_front();
    app.ctx().request_redraw();
  }
};

}

int main(int count, char** arguments) {
  if (count < 2) return std::fputs("tour_bench ROUNDS...\n", stderr), 2;
  run_log::start();
  client::StartUp start = client::start_up(true);
  start.after_frame = Tour{.rounds = {arguments + 1, arguments + count}};
  const auto error = appshell::run_application(
      {.title = "tour_bench", .decorations = false, .program_folder = data_folders::programs()},
      [&](appshell::CreationInfo info) { return client::build_app(info, std::move(start), [] {}); });
  if (!error) return 0;
  return std::fprintf(stderr, "%s\n", error->c_str()), 1;
}
