/*
 * Plays pastes and drops whose content comes late, or never, against a test server, and checks
 * where the content ends up and when messages leave. In `SlowPaste`, `paste(n)` opens gap n in the
 * field that has the keyboard, and `arrive(n, words)` fills it. An `Arrival` with `{}` as its
 * content stands for a program that never answers. Between the two, the tests switch channels,
 * send, edit, reload or close things, and then compare `draft()` and `sent()` with what is
 * expected.
 */
#include <doctest/doctest.h>

#include "app/account/account_switch.h"
#include "app/messages/drafts.h"
#include "app/messages/message_actions.h"
#include "app/messages/send_message.h"
#include "app/navigation.h"
#include "app/toasts.h"
#include "discord/testing/edits.h"
#include "store/users.h"
#include "testing/signed_in.h"
#include "text/format/local_time.h"
#include "toolkit/dropped.h"
#include "ui/composer/composer_test.h"
#include "ui/composer/uploads.h"
#include "ui/profile/popout_host.h"
#include "ui/search/search_bar.h"

namespace ui::composer {
namespace {

using discord::testing::GENERAL, discord::testing::KITCHEN, discord::testing::QUESTIONS, discord::testing::RECIPES;
using event::Arrival, event::Paste;
using Texts = std::vector<std::string>;

const FileInput PICTURE{.name = "image.png", .bytes = std::make_shared<const std::string>("a picture")};

// The copied text comes from another program, which is slow.
struct SlowPaste {
  testing::Server server;
  testing::SignedIn dan{server, "dan"};
  // Members are initialised in the order of their declaration, so this counts the messages that
  // GENERAL has before the test does anything. The server has to stay first, because both others
  // use it.
  size_t before = server.channel(GENERAL).messages.size();

  SlowPaste() { app::open_channel(dan.app, GENERAL); }

  // Only the number is set, with neither text nor files, so the field can do no more than keep a
  // place for it.
  void paste(uint64_t number) { event(Paste{.awaited = number}); }
  void arrive(uint64_t number, const char* words) { event(Arrival{number, Paste{words}}); }
  // Settles after each event. A test that needs two events in one frame has to hand the first one
  // to `dan.screen` itself.
  void event(Event event) {
    dan.screen.event(std::move(event));
    dan.settle();
  }
  std::string& draft(Snowflake channel) { return app::draft(dan.app, channel).text; }
  // Reads the messages as they are now on the server, so an edited message shows its new text at
  // its old place.
  Texts sent() {
    Texts texts;
    const auto& messages = server.channel(GENERAL).messages;
    for (size_t i = before; i < messages.size(); ++i) texts.emplace_back(messages[i]["content"].text());
    return texts;
  }
};

}

TEST_CASE_FIXTURE(Fixture, "a pasted picture is attached, also after a click elsewhere") {
  // doctest runs the whole case once for each subcase. This empty one leaves the keyboard where it
  // is.
  SUBCASE("with the keyboard") {}
  SUBCASE("without") {
    client.screen.move({400, 100});
    client.screen.press();
    frames();
    client.screen.release();
    frames(2);
    // Makes sure that the click really took the keyboard away, or both subcases would test the
    // same.
    REQUIRE_FALSE(client.screen.ctx().focused());
  }
  client.screen.event(Paste{.files = {PICTURE}});
  frames(2);
  CHECK(shows("image.png"));
  CHECK(waiting_uploads(client.app, channel).size() == 1);
}

TEST_CASE_FIXTURE(SlowPaste, "a text that comes late needs no right to attach files") {
  constexpr const char* ATTACHING = "32768";
  const json::Value forbidden = json::object({{"id", KITCHEN}, {"type", 0}, {"allow", "0"}, {"deny", ATTACHING}});
  change_channel(server.world, server.channel(GENERAL),
                 json::object({{"permission_overwrites", json::list({forbidden})}}));
  server.settle();
  paste(1);
  app::open_channel(dan.app, RECIPES);
  dan.settle();
  arrive(1, "soup");
  CHECK(draft(GENERAL) == "soup");
  // The field is off the screen, so the text goes through `take_in`, which calls `attach` even
  // with an empty list of files. That must not lead to a complaint about the missing permission.
  CHECK(dan.app.state<app::Toasts>().list.empty());
}

TEST_CASE_FIXTURE(SlowPaste, "a slow paste: it stays in the channel for which it was pasted") {
  dan.type("look: ");
  // Two gaps at the same place, behind "look: ": one will be filled with words, the other with a
  // picture.
  paste(1);
  paste(2);
  app::open_view(dan.app, KITCHEN, RECIPES);
  dan.type("soup");
  SUBCASE("while the user is elsewhere") {
    arrive(1, "leeks");
    event(Arrival{2, Paste{.files = {PICTURE}}});
  }
  // The gaps have to outlive the reload, or the arrivals would find nobody who waits for them.
  SUBCASE("after a reload") {
    app::reload_account(dan.app);
    dan.settle();
    arrive(1, "leeks");
    event(Arrival{2, Paste{.files = {PICTURE}}});
  }
  CHECK(draft(RECIPES) == "soup");
  CHECK_FALSE(has_uploads(dan.app, RECIPES));
  CHECK(draft(GENERAL) == "look: leeks");
  CHECK(waiting_uploads(dan.app, GENERAL).size() == 1);
  // The keyboard is in RECIPES now, so this Enter must not send the draft of GENERAL.
  dan.key(Key::Enter);
  CHECK(sent().empty());
}

TEST_CASE_FIXTURE(SlowPaste, "a slow paste: its message waits for it, and those after it wait too") {
  paste(1);
  dan.type(" and ");
  paste(2);
  // Moves the text with both gaps from the box to the outbox, which leaves the box empty for the
  // next message.
  dan.key(Key::Enter);
  CHECK(draft(GENERAL).empty());
  dan.type("next");
  dan.key(Key::Enter);
  // Doesn't come from the box and has no gap, but still has to queue behind the held message to
  // keep the order.
  app::send_message(dan.app, GENERAL, "a picked GIF");
  dan.settle();
  CHECK(sent().empty());
  CHECK(dan.shows("Your message will be sent as soon as what you pasted has arrived."));
  // Never sent with Enter, so it shows below that the box is left alone, or what a returned
  // message does to it.
  dan.type("last");
  SUBCASE("until all of it is there") {
    // The second gap is filled first: the numbers, not the order of arrival, decide where words
    // go.
    arrive(2, "milk");
    CHECK(sent().empty());
    SUBCASE("a text") {
      arrive(1, "eggs");
      CHECK(sent() == Texts{"eggs and milk", "next", "a picked GIF"});
    }
    SUBCASE("pictures, as many as a message can hold") {
      // Eleven pictures for ten places: the message goes out with ten. No words fill the gap, and
      // " and milk" loses its leading space when it is sent.
      event(Arrival{1, Paste{.files = std::vector(11, PICTURE)}});
      CHECK(sent() == Texts{"next", "a picked GIF", "and milk"});  // an upload doesn't delay other messages
      CHECK(server.channel(GENERAL).messages.back()["attachments"].items().size() == 10);
    }
    CHECK(draft(GENERAL) == "last");
  }
  SUBCASE("until it is clear that it never comes") {
    arrive(2, "milk");
    event(Arrival{1, {}});
    CHECK(dan.shows("Your message wasn't sent: the program that you copied from doesn't answer."));
    CHECK(sent() == Texts{"next", "a picked GIF"});
    // The returned message is put before the newer words, on a line of its own, and keeps its
    // leading space. The messages behind it are free to go.
    CHECK(draft(GENERAL) == " and milk\nlast");
  }
  SUBCASE("until the user stops waiting") {
    dan.click("Stop waiting");
    CHECK(sent() == Texts{"next", "a picked GIF"});
    CHECK(draft(GENERAL) == " and \nlast");
    // Nobody holds number 1 any more, so the late words must not show up anywhere.
    arrive(1, "eggs");
    CHECK(draft(GENERAL) == " and \nlast");
  }
  SUBCASE("also through a reload") {
    app::reload_account(dan.app);
    dan.settle();
    arrive(1, "eggs");
    arrive(2, "milk");
    CHECK(sent() == Texts{"eggs and milk", "next", "a picked GIF"});
  }
  CHECK_FALSE(dan.shows("what you pasted is there"));
}

TEST_CASE_FIXTURE(SlowPaste, "a slow paste: a picture that comes for a scheduled message waits for the next one") {
  constexpr const char* SCHEDULED = "/users/@me/scheduled-messages";
  server.fault(SCHEDULED, {.status = 204});
  app::Draft& box = app::draft(dan.app, GENERAL);
  // One hour ahead, in milliseconds.
  box.send_at = format::now_ms() + 3'600'000;
  paste(1);
  // The words are enough for a message, so it is scheduled without the picture. The picture goes
  // to the box, whose own time is cleared.
  SUBCASE("beside a text") {
    dan.type("soup at seven");
    dan.key(Key::Enter);
    event(Arrival{1, Paste{.files = {PICTURE}}});
    CHECK(server.seen(SCHEDULED).size() == 1);
    CHECK_FALSE(box.send_at);
  }
  // Without the picture nothing is left to schedule. The time therefore stays in the box, for the
  // message that the picture will be part of.
  SUBCASE("alone, and then nothing is scheduled yet") {
    dan.key(Key::Enter);
    event(Arrival{1, Paste{.files = {PICTURE}}});
    CHECK(server.seen(SCHEDULED).empty());
    CHECK(box.send_at);
  }
  CHECK(box.text.empty());
  CHECK(dan.shows("image.png"));
}

TEST_CASE_FIXTURE(SlowPaste, "a slow paste: Enter in the frame that hears that it never comes sends nothing") {
  dan.type("look: ");
  paste(1);
  // Queued without settling, so that the next line puts the failed arrival into the same frame,
  // behind the key press.
  dan.screen.event(event::KeyPress{.key = Key::Enter, .physical = {}, .pressed = true, .modifiers = {}});
  event(Arrival{1, {}});
  CHECK(sent().empty());
  CHECK(draft(GENERAL) == "look: ");
}

TEST_CASE_FIXTURE(SlowPaste, "a slow paste: it comes behind a name that was completed meanwhile") {
  dan.type("hi @ev");
  paste(1);
  // Replaces "@ev" with a longer mention and a space. The gap stood behind the old text and has to
  // move with it, or "leeks" would land inside the mention.
  dan.key(Key::Tab);
  arrive(1, "leeks");
  CHECK(draft(GENERAL).ends_with("> leeks"));
}

TEST_CASE_FIXTURE(SlowPaste, "a slow paste: who deletes all there is deletes its words, too, but no picture") {
  dan.type("look: ");
  paste(1);
  paste(2);
  // Both modifiers are set, so the shortcut doesn't depend on the platform's choice between them.
  dan.key(Key::A, {.ctrl = true, .command = true});
  dan.key(Key::Backspace);
  dan.type("new");
  dan.key(Key::Enter);
  arrive(1, "a secret");
  event(Arrival{2, Paste{.files = {PICTURE}}});
  // The deleted gaps give up their place in the text, but the message still waits for their
  // numbers. The words are thrown away, while the picture is attached to "new".
  CHECK(sent() == Texts{"new"});
  CHECK(server.channel(GENERAL).messages.back()["attachments"].items().size() == 1);
}

TEST_CASE_FIXTURE(SlowPaste,
                  "a slow paste: an edit is saved once it is there, and the next words are the next message") {
  dan.type("soup");
  dan.key(Key::Enter);
  // Opens the last message for editing.
  dan.key(Key::ArrowUp);
  dan.type(" with ");
  paste(1);
  CHECK(dan.shows("Waiting for what you pasted…"));
  // Closes the edit, which now waits by itself, and gives the keyboard back to the message box.
  // The server still has the old text.
  dan.key(Key::Enter);
  dan.type("next");
  CHECK(sent() == Texts{"soup"});
  SUBCASE("it comes") {
    arrive(1, "leeks");
    CHECK(sent() == Texts{"soup with leeks"});
    CHECK(app::draft(dan.app, GENERAL).edits.empty());
  }
  SUBCASE("it never comes") {
    event(Arrival{1, {}});
    CHECK(sent() == Texts{"soup"});
    CHECK(app::draft(dan.app, GENERAL).edits.begin()->second.text == "soup with ");
    // The failed edit is open again, but the keyboard stays in the message box, so that typing
    // isn't diverted in the middle of a word.
    dan.type("!");
    CHECK(draft(GENERAL) == "next!");
  }
  CHECK(draft(GENERAL).starts_with("next"));
}

TEST_CASE_FIXTURE(SlowPaste, "a slow paste: only Escape drops it while an earlier edit is being saved") {
  dan.type("soup");
  dan.key(Key::Enter);
  // Keeps the saving of the first edit pending until `server.release()`.
  server.fault("/channels/111/messages", {.kind = discord::testing::Fault::Stall, .method = "PATCH"});
  dan.key(Key::ArrowUp);
  dan.type("!");
  dan.key(Key::Enter);
  // Opens the same message a second time, with "soup!" as its text although the server hasn't
  // confirmed that yet.
  dan.key(Key::ArrowUp);
  paste(1);
  SUBCASE("Escape") {
    dan.key(Key::Escape);
    // Escape has removed the gap together with the second edit. The first edit, "soup!", must be
    // untouched.
    arrive(1, "leeks");
    dan.key(Key::ArrowUp);
    CHECK(app::draft(dan.app, GENERAL).edits.begin()->second.text == "soup!");
  }
  SUBCASE("Enter, and the earlier one is saved first") {
    dan.key(Key::Enter);
    server.release();
    dan.settle();
    // Arrives only after the first edit is saved, and then completes the second one.
    arrive(1, "leeks");
    CHECK(sent() == Texts{"soup!leeks"});
  }
  SUBCASE("somebody deletes the message") {
    const json::Value& message = server.channel(GENERAL).messages.back();
    server.ask("ana", "DELETE", "/channels/111/messages/" + std::string(message["id"].text()));
    dan.settle();
    arrive(1, "leeks");
    // With its message gone the edit has nothing to be saved to, so its text and gap move to the
    // message box.
    CHECK(draft(GENERAL) == "soup!leeks");
  }
}

TEST_CASE_FIXTURE(SlowPaste, "a slow paste: Enter in a search field waits for it, and a closed field takes nothing") {
  const auto open_switcher = [&] { dan.key(Key::K, {.ctrl = true, .command = true}); };
  open_switcher();
  paste(1);
  SUBCASE("Enter") {
    // The switcher's field has no draft, so `hold_presses` keeps this Enter back and repeats it
    // once "recipes" is there.
    dan.key(Key::Enter);
    CHECK(app::place(dan.app).channel == GENERAL);
    arrive(1, "recipes");
    CHECK(app::place(dan.app).channel == RECIPES);
  }
  SUBCASE("closed") {
    dan.key(Key::Escape);
    // The reopened switcher must not inherit the gap, which was dropped when its field left the
    // screen.
    open_switcher();
    arrive(1, "recipes");
    dan.key(Key::Enter);
    CHECK(app::place(dan.app).channel != RECIPES);
  }
}

TEST_CASE_FIXTURE(SlowPaste, "a slow paste: a form's button waits for it, unless the user turns to something else") {
  app::open_channel(dan.app, QUESTIONS);
  dan.settle();
  dan.type("Leeks");
  // Goes on from the post's title to its text.
  dan.key(Key::Enter);
  dan.type("How are ");
  paste(1);
  dan.type(" cleaned?");
  // The click is held like an Enter would be: the post is not created yet.
  dan.click("Post");
  CHECK(app::place(dan.app).channel == QUESTIONS);
  SUBCASE("waits") {
    arrive(1, "leeks");
    const auto post = app::place(dan.app).channel;
    REQUIRE(post != QUESTIONS);
    CHECK(server.channel(*post).messages[0]["content"].text() == "How are leeks cleaned?");
  }
  SUBCASE("the user writes on") {
    // A click into the text takes the focus from the button, and with it the held press. The words
    // still arrive, but nothing is posted.
    dan.click("How are  cleaned?");
    arrive(1, "leeks");
    CHECK(app::place(dan.app).channel == QUESTIONS);
  }
  SUBCASE("it never comes") {
    event(Arrival{1, {}});
    CHECK(app::place(dan.app).channel == QUESTIONS);
    // The failure has cancelled the held click, so posting takes a new one. It works at once, as
    // nothing is awaited any more.
    dan.click("Post");
    CHECK(app::place(dan.app).channel != QUESTIONS);
  }
}

TEST_CASE_FIXTURE(SlowPaste, "a slow paste: half a thread or post gets it, though its user has left the channel") {
  const auto paste_and_leave = [&] {
    dan.type("with ");
    paste(1);
    app::open_channel(dan.app, RECIPES);
    dan.settle();
  };
  SUBCASE("a thread") {
    dan.click("Threads");
    dan.click("Create");
    paste_and_leave();
    arrive(1, "leeks");
    app::open_channel(dan.app, GENERAL);
    dan.settle();
    CHECK(dan.shows("with leeks"));
    // Enter acts on the thread's form, so no message may appear in GENERAL.
    dan.key(Key::Enter);
    CHECK(sent().empty());
  }
  SUBCASE("a post") {
    app::open_channel(dan.app, QUESTIONS);
    dan.settle();
    dan.type("Soup");
    dan.key(Key::Enter);
    paste_and_leave();
    SUBCASE("a text") {
      arrive(1, "leeks");
      app::open_channel(dan.app, QUESTIONS);
      dan.settle();
      CHECK(dan.shows("with leeks"));
    }
    SUBCASE("a picture") {
      event(Arrival{1, Paste{.files = {PICTURE}}});
      // A forum has no message box to fall back on: the picture belongs to the unfinished post.
      CHECK(waiting_uploads(dan.app, QUESTIONS).size() == 1);
    }
  }
  CHECK_FALSE(has_uploads(dan.app, RECIPES));
}

TEST_CASE_FIXTURE(SlowPaste, "a slow paste: a message written on somebody's card waits in their conversation") {
  profile::toggle_user_popout(dan.app, *store::user(dan.app.store(), server.person("eve").id), KITCHEN, {400, 100});
  dan.settle();
  dan.click("Message @Eve");
  dan.type("soup with ");
  paste(1);
  // Closes the card. The message, gap included, passes to the conversation's outbox and waits
  // there.
  dan.key(Key::Enter);
  CHECK_FALSE(dan.app.state<profile::UserPopout>().user);
  // The bar appears only after `UNNOTICED`, 0.3 seconds, so the clock has to move on first.
  dan.screen.advance(1);
  dan.settle();
  CHECK(dan.shows("Your message will be sent as soon as what you pasted has arrived."));
  app::open_channel(dan.app, GENERAL);
  arrive(1, "leeks");
  dan.settle();
  CHECK(sent().empty());
  app::message_user(dan.app, server.person("eve").id);
  dan.settle();
  CHECK(dan.shows("soup with leeks"));
}

TEST_CASE_FIXTURE(SlowPaste, "a slow paste: another conversation's search doesn't get it") {
  search::focus_search_bar(dan.app);
  dan.settle();
  paste(1);
  app::message_user(dan.app, server.person("eve").id);
  dan.settle();
  // A search has no draft to go to. Its gap must be gone, although the conversation opened now has
  // a search field as well.
  arrive(1, "leeks");
  CHECK_FALSE(dan.shows("leeks"));
}

TEST_CASE_FIXTURE(SlowPaste, "dropped files come to where they were let go, however late they are handed over") {
  const auto let_go_over = [&](Snowflake channel) {
    app::open_channel(dan.app, channel);
    dan.settle();
    // Stands for letting go of files over the window, whose content will come as number 1.
    toolkit::dropped(dan.screen.ctx()) = 1;
    dan.settle();
  };
  const auto hand_over = [&] { event(Arrival{1, Paste{.files = {PICTURE}}}); };
  SUBCASE("after another channel was opened") {
    let_go_over(GENERAL);
    app::open_channel(dan.app, RECIPES);
    dan.settle();
    hand_over();
    CHECK_FALSE(has_uploads(dan.app, RECIPES));
    CHECK(waiting_uploads(dan.app, GENERAL).size() == 1);
  }
  SUBCASE("after Enter") {
    let_go_over(GENERAL);
    // A drop makes a message wait just as a paste does: "look" stays back until the files are
    // there.
    dan.type("look");
    dan.key(Key::Enter);
    CHECK(sent().empty());
    hand_over();
    CHECK(sent() == Texts{"look"});
    CHECK(server.channel(GENERAL).messages.back()["attachments"].items().size() == 1);
  }
  SUBCASE("as words, where the caret was") {
    dan.type("look: ?");
    // Puts the caret between "look: " and "?". The gap opens there at byte 6, and "!" is typed
    // behind it, so the address comes before "!?".
    dan.key(Key::ArrowLeft);
    let_go_over(GENERAL);
    dan.type("!");
    event(Arrival{1, Paste{.text = "https://example.org/soup.png"}});
    dan.key(Key::Enter);
    CHECK(sent() == Texts{"look: https://example.org/soup.png!?"});
  }
  SUBCASE("over a forum") {
    let_go_over(QUESTIONS);
    app::open_channel(dan.app, RECIPES);
    hand_over();
    CHECK(waiting_uploads(dan.app, QUESTIONS).size() == 1);
  }
}

}
