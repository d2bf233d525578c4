/*
 * Drives the message box of one channel in a simulated client, so that a test can click, press
 * keys and type, then look at the draft or at what was painted. Each input helper gives its event
 * to the screen and then runs frames through `draw`, so the result can be read as soon as the call
 * returns.
 */
#pragma once

#include "app/messages/drafts.h"
#include "store/channels.h"
#include "testing/client.h"
#include "ui/composer/composer.h"
#include "ui/composer/paste.h"
#include "ui/main_frame/frame_pieces.h"
#include "ui/widgets/names.h"

namespace ui::composer {

// The message box of a demo channel at the bottom of an empty window, with all that opens above it.
struct Fixture {
  testing::Client client;
  Snowflake channel{12};

  Fixture() { open(channel); }

  void open(Snowflake id) {
    channel = id;
    client.open_channel(id);
    client.screen.event(event::WindowFocus{true});
    frames(3);
  }
  void draw(Context& ctx) {
    const Panel bottom{.side = Panel::Bottom, .id = Id::of("box"), .line = false, .fit = true};
    // The channel is looked up anew in each frame and dereferenced at once, so it has to be in the
    // store before `open` runs its frames.
    bottom.show(ctx, [&](Ui& ui) { composer::draw(client.app, ui, *store::channel(client.app.store(), channel)); });
    main_frame::draw_frame_pieces(client.app, ctx);
    take_arrivals(client.app, ctx);
  }
  void frames(int n = 1) {
    client.screen.frames(n, [&](Context& ctx) { draw(ctx); });
  }
  void click(std::string_view label) {
    client.screen.click(label, [&](Context& ctx) { draw(ctx); });
    frames();
  }
  void key(Key key, Modifiers modifiers = {}) {
    client.screen.key(key, modifiers);
    frames(2);
  }
  void type(std::string_view text) {
    client.screen.type(text);
    frames(2);
  }
  std::string& text() { return app::draft(client.app, channel).text; }
  bool shows(std::string_view text) { return client.screen.painted(text); }
};

}
