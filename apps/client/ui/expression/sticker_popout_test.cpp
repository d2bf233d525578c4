/*
 * Runs whole client frames and plays the service's part: a test toggles the popout, answers the
 * requests it sends and checks what is painted or where a click leads. Frames have to be drawn
 * between the steps, because the popout asks for data only while it is drawn.
 */
#include <doctest/doctest.h>

#include "app/navigation.h"
#include "backend/commands/requests.h"
#include "backend/events/requests.h"
#include "base/json/parse.h"
#include "main/frame_steps.h"
#include "testing/client.h"
#include "ui/expression/picker.h"
#include "ui/expression/sticker_popout.h"

namespace ui::expression {

TEST_CASE("a pack's sticker leads to more of them") {
  testing::Client client;
  const auto draw = [&](toolkit::Context& ctx) { client::run_frame(client.app, ctx); };
  // The two frames come first so that the request that is to be answered has been sent; its key
  // ties the answer to it.
  const auto answer = [&](json::Value value) {
    client.screen.frames(2, draw);
    client.receive(events::RequestDone{client.sent<commands::HttpRequest>().key, std::move(value)});
  };
  client.screen.frames(2, draw);
  toggle_sticker_popout(client.app, {.id = {71}, .name = "Scream", .format_type = 1}, {{400, 300}, {560, 460}});
  answer(json::object({{"id", "71"}, {"pack_id", "5"}}));
  // Three of the six entries remain: one is the sticker itself, one has no id, and the last
  // exceeds the limit of three. An id given as a number and a format given as a word must not cost
  // an entry its place.
  answer(*json::parse(R"({"sticker_packs": [{"id": "5", "name": "Chaos", "stickers": [
      {"id": "71", "name": "itself"}, {"name": "no id"}, {"id": 72, "name": "first"}, {"id": "73", "name": "second"},
      {"id": "74", "name": "third", "format_type": "odd"}, {"id": "75", "name": "fourth"}]}]})"));
  client.screen.frames(2, draw);
  CHECK(client.screen.painted("This is a Chaos sticker."));
  for (const char* shown : {"first", "second", "third"}) CHECK(client.screen.find(shown));
  for (const char* left_out : {"itself", "no id", "fourth"}) CHECK_FALSE(client.screen.find(left_out));
  client.screen.click("View More Stickers", draw);
  CHECK(is_picker_open(client.app, Tab::Stickers));
}

TEST_CASE("a server's sticker offers Nitro, and leads to its page") {
  testing::Client client;
  const auto draw = [&](toolkit::Context& ctx) { client::run_frame(client.app, ctx); };
  client.screen.frames(2, draw);
  toggle_sticker_popout(client.app, {.id = {71}, .name = "Scream", .format_type = 1}, {{400, 300}, {560, 460}});
  client.screen.frames(2, draw);
  // The sticker's server is the one that is open, so the last check shows that the click has left
  // it.
  client.receive(events::RequestDone{client.sent<commands::HttpRequest>().key,
                                     json::object({{"id", "71"}, {"guild_id", *app::place(client.app).guild}})});
  client.screen.frames(3, draw);
  client.screen.click("Get Nitro", draw);
  CHECK(app::place(client.app).page == app::HomePage::Nitro);
  CHECK_FALSE(app::place(client.app).guild);
}

}
