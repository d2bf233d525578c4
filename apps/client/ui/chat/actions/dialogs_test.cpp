/*
 * Drives the chat in a test client to check the questions about messages, the list of pins and the
 * adding of friends from a conversation's header. Most tests use Window, which opens a channel and
 * draws the channel view together with the frame pieces. Its clicks, gateway events and answers
 * each draw frames afterwards, so a check sees their outcome. The calls that ask a question only
 * set state, so a test has to draw before it looks for the dialog.
 */
#include <doctest/doctest.h>

#include "app/messages/message_actions.h"
#include "backend/commands/messages.h"
#include "backend/events/session.h"
#include "store/messages.h"
#include "testing/client.h"
#include "testing/sights.h"
#include "testing/walk.h"
#include "ui/chat/actions/confirm_dialog.h"
#include "ui/chat/channel_view.h"
#include "ui/chat/header/pins.h"
#include "ui/main_frame/frame_pieces.h"
#include "ui/widgets/names.h"

namespace ui {
namespace {

constexpr Snowflake GENERAL{12}, CONVERSATION{32}, OLD_PIN{5};

struct Window {
  testing::Client client;

  explicit Window(Snowflake channel) { client.open_channel(channel); }
  void draw(Context& ctx) {
    CentralPanel{}.show(ctx, [&](Ui& ui) { chat::draw_channel_view(client.app, ui); });
    main_frame::draw_frame_pieces(client.app, ctx);
  }
  void frames() {
    client.screen.frames(3, [&](Context& ctx) { draw(ctx); });
  }
  void click(std::string_view label) {
    client.screen.click(label, [&](Context& ctx) { draw(ctx); });
    frames();
  }
  void tell(const char* name, std::string data) {
    client.receive(backend::events::Gateway{discord::gateway::Dispatch{name, std::move(data)}});
    frames();
  }
  // Answers the request for pins with one message, whose text the tests then look for. They call
  // it after the click that opens the list.
  void answer_with_old_pin() {
    client.answer("/messages/pins", json::list({json::object({{"id", OLD_PIN},
                                                              {"channel_id", GENERAL},
                                                              {"content", "of old"},
                                                              {"author", json::object({{"id", 2}})}})}));
    frames();
  }
  bool shows(std::string_view text) { return client.screen.painted(text); }
};

}

TEST_CASE("the question about a message goes when somebody else deletes it") {
  Window window(GENERAL);
  const Snowflake message = store::history(window.client.app.store(), GENERAL)->messages.back().id;
  chat::ask_to_delete(window.client.app, GENERAL, message);
  window.frames();
  CHECK(window.shows("Delete Message"));
  // The message was in the store when the question was asked, so its removal by this event closes
  // the dialog without an answer.
  window.tell("MESSAGE_DELETE", R"({"channel_id": "12", "id": ")" + to_string(message) + R"("})");
  CHECK_FALSE(window.shows("Delete Message"));
}

TEST_CASE("a message in the question shares no editor, hover card or list with itself in the chat") {
  testing::Server server;
  furnish_for_sights(server);
  testing::SignedIn ben{server, "ben"};
  const Snowflake channel = discord::testing::GENERAL;
  const Snowflake message = store::history(ben.app.store(), channel)->messages.back().id;
  // With the editor open in the chat and the question on top, the same message is on screen twice,
  // which is when ids could clash.
  app::start_edit(ben.app, channel, message);
  chat::ask_to_delete(ben.app, channel, message);
  walk(ben, "hover :octopus: > hover ben reacted with :octopus:");
  CHECK(ben.shows("ben reacted with :octopus:"));
  CHECK_FALSE(testing::has_met_double_ids(ben.screen.ctx()));
  walk(ben, "How do you get there?");
  CHECK(ben.shows("By bike"));
  CHECK_FALSE(testing::has_met_double_ids(ben.screen.ctx()));
}

TEST_CASE("an old pin is asked about though its message isn't loaded") {
  Window window(GENERAL);
  // Neither the history nor a list of pins holds this message here, so the dialog has to do
  // without a preview. False asks to unpin.
  chat::ask_to_pin(window.client.app, GENERAL, OLD_PIN, false);
  window.frames();
  CHECK(window.shows("Unpin Message"));
}

TEST_CASE("what is unpinned leaves the open list before the service answers") {
  Window window(GENERAL);
  window.frames();
  window.click("Pinned Messages");
  window.answer_with_old_pin();
  CHECK(window.shows("of old"));
  // The list has been answered by now, so the question can take its copy of the message from
  // there.
  chat::ask_to_pin(window.client.app, GENERAL, OLD_PIN, false);
  window.frames();
  window.click("Remove it please!");
  // The list must still be open, or the missing text below would prove nothing. No answer to the
  // unpinning is given in this test, so the text can only go because the pin is dropped
  // beforehand.
  CHECK(chat::pins::is_open(window.client.app));
  CHECK_FALSE(window.shows("of old"));
}

TEST_CASE("Tab leads to a pin's buttons, which show only then") {
  Window window(GENERAL);
  window.frames();
  window.click("Pinned Messages");
  window.answer_with_old_pin();
  CHECK_FALSE(window.shows("Jump"));
  window.client.screen.key(Key::Tab, {.shift = true});
  window.frames();
  CHECK(window.shows("Jump"));
  // One more step back leaves the button reached first, and Enter on the next one has to close the
  // list.
  window.client.screen.key(Key::Tab, {.shift = true});
  window.frames();
  window.client.screen.key(Key::Enter);
  window.frames();
  CHECK_FALSE(chat::pins::is_open(window.client.app));
}

TEST_CASE("friends are added from a conversation's header, as long as it is there") {
  Window window(CONVERSATION);
  window.frames();
  window.click("Add Friends to DM");
  CHECK(window.shows("Add Friends to DM"));
  // The id is that of the conversation on screen, so the header from which friends were being
  // added loses its channel.
  window.tell("CHANNEL_DELETE", R"({"id": "32", "type": 1})");
  CHECK_FALSE(window.shows("New Message"));
}

}
