#include <doctest/doctest.h>

#include "app/settings/plugins.h"
#include "discord/testing/edits.h"
#include "testing/signed_in.h"
#include "toolkit/containers.h"
#include "ui/chat/channel_view.h"

namespace {

using namespace discord::testing;

TEST_CASE("selected messages are copied in the order of the list") {
  testing::Server server;
  for (const char* text : {"Flour", "Water", "Salt"})
    post_message(server.world, server.channel(GENERAL), server.person("ben"), json::object({{"content", text}}));
  testing::SignedIn ana{server, "ana"};
  app::plugin_host(ana.app) = plindor::load_plugins({}, plindor::registry());
  const auto plugins = plindor::registry();
  set_plugin_enabled(app::plugin_host(ana.app),
                     size_t(std::ranges::find(plugins, &app::plugins::MESSAGE_SELECT) - plugins.begin()), true);
  std::string copied;
  ana.draw_only = [&](toolkit::Context& ctx) {
    ctx.input().modifiers = {.ctrl = true, .shift = true, .command = true};
    toolkit::CentralPanel{}.show(ctx, [&](toolkit::Ui& ui) { ui::chat::draw_channel_view(ana.app, ui); });
    copied += ctx.output().copied_text;
  };

  for (const char* text : {"Salt", "Water", "Flour", "Water"}) ana.click(text);
  ana.screen.event(toolkit::event::Copy{});
  server.settle();

  CHECK(copied == "Flour\nSalt");
}

}
