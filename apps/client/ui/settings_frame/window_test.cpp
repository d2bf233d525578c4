/*
 * Plays a user who edits settings pages, and checks what becomes of the typed text when the page,
 * the window, the server or the login goes away. The pages are small ones made for these tests;
 * three of them share one draft type and one save function, so a mix-up between their drafts would
 * show. The tests open a window, click and type through a signed-in client, and steer the answers
 * of a test server with faults. A stalled request stays unanswered until `server.release()`, which
 * lets a test act in the middle of a save. The last tests cover the paged list and the question.
 */
#include <doctest/doctest.h>

#include "app/account/account_switch.h"
#include "app/messages/chat_sight.h"
#include "app/navigation.h"
#include "app/toasts.h"
#include "base/merged.h"
#include "discord/routes/bans.h"
#include "discord/routes/members.h"
#include "discord/testing/edits.h"
#include "store/guilds.h"
#include "store/members.h"
#include "testing/clicks.h"
#include "testing/signed_in.h"
#include "ui/settings_frame/draft.h"
#include "ui/settings_frame/paged_list.h"
#include "ui/settings_frame/question.h"
#include "ui/settings_frame/requests.h"
#include "ui/settings_frame/window.h"
#include "ui/widgets/setting_rows.h"
#include "ui/widgets/text_fields.h"

namespace ui::settings_frame {
namespace {

using discord::testing::Fault, discord::testing::KITCHEN;

// A page with a draft.
struct Names {
  std::string nickname;
  bool operator==(const Names&) const = default;
};

// Sends the whole nickname, so the value from before the edit isn't needed. The handler for
// success is empty: the tests read the new name from the field or the store.
void save_names(App& app, const Names&, const Names& edited) {
  send(app, routes::set_nickname(target(app), {}, edited.nickname), "Couldn't save the name: {e}", [](App&) {});
}

// All three versions are needed to tell the user's change from one made elsewhere. With "" before,
// "Chef" edited and "" now, only the user has changed the name, so "Chef" has to stay.
Names merge_names(const Names& before, const Names& edited, const Names& now) {
  return base::merged_fields(before, edited, now, &Names::nickname);
}

// Reads the stored nickname anew in each frame, so a finished save reaches the draft as the new
// saved value. The signed-in user has to be a member of the target guild, as the member is read
// straight from the store.
void draw_names(App& app, Ui& ui) {
  const Names saved{store::member(app.store(), target(app), app.store()->me->id)->nick};
  Names& names = draft(app, saved, save_names, merge_names);
  // Set again in each frame, so a click on the switch changes nothing in the draft. It does take
  // the focus from the field, which one test relies on.
  bool is_cook = true;
  toggle_row(ui, "Cook", is_cook);
  text_field(ui, {.text = names.nickname, .id = Id::of("nickname"), .label = in_field("Your name here")});
}

// A global, because `draw_row` is a lambda without captures. It counts over all frames, so a test
// sets it to 0 right before the frame it measures.
size_t rows_drawn = 0;

// The row text starts with "row of" so that a test can tell a drawn row from the same name typed
// into the search field.
constexpr ListKind<Ban> BANS{
    .page = routes::bans,
    .page_size = routes::BANS_PER_PAGE,
    .id = [](const Ban& ban) { return std::optional(ban.user->id); },
    .matches = ban_matches_search,
    .row_height = 50,
    .draw_row = [](App&, Ui& ui, const Ban& ban) { ++rows_drawn, ui.label("row of " + ban.user->username); },
    .texts = {"Find", "{n} loaded", "None", "None", "No match"},
};

// The list has to outlive the frame, as it holds the loaded pages, so it lives in the page's
// state. The wrapper gives it its kind without an argument from outside.
void draw_list(App& app, Ui& ui) {
  struct Bans {
    PagedList<Ban> list{BANS};
  };
  state<Bans>(app).list.draw(app, ui);
}

// More rows than fit into a window.
void draw_switches(App& app, Ui& ui) {
  // The saved value is always empty here, so turning on any row makes an unsaved change and brings
  // up the bar. The nickname holds the name of the row that is on, which means that at most one
  // is: after "Row 3", choosing "Row 5" turns "Row 3" off in the next frame.
  Names& names = draft(app, Names{}, save_names, merge_names);
  for (int row = 0; row < 40; ++row) {
    const std::string name = "Row " + std::to_string(row);
    bool is_on = names.nickname == name;
    if (toggle_row(ui, name, is_on)) names.nickname = name;
  }
}

constexpr Page SWITCHES{.key = "SWITCHES", .title = "Switches", .draw = draw_switches};
constexpr Page NAMES{.key = "NAMES", .title = "Names", .draw = draw_names};
// Differs from NAMES in its key and title alone. Both edit the same stored nickname, so nothing
// but the page keeps their drafts apart.
constexpr Page MORE_NAMES{.key = "MORE_NAMES", .title = "More names", .draw = draw_names};
constexpr Page LIST{.key = "LIST", .title = "List", .draw = draw_list};
// The order counts: a sheet opens on its first page when no key is given.
constexpr Entry ENTRIES[] = {NAMES, MORE_NAMES, LIST, SWITCHES};
constexpr Window WINDOW{
    .shape = Shape::Sheet,
    .entries = [] { return std::span<const Entry>(ENTRIES); },
    .has_target = [](const store::Store& store, Snowflake guild) { return store::guild(store, guild) != nullptr; }};

constexpr char UNSAVED[] = "Careful — you have unsaved changes!";

// Made afresh for each run of a test, and for each subcase too. The server has to be declared
// before the client, which is built from it and must be destroyed first.
struct Settings {
  void show(const char* page) {
    open(ana.app, WINDOW, KITCHEN, page);
    server.settle();
  }
  // Leaves "Chef" in the field as an unsaved change; nothing has been sent yet.
  void edit() {
    show("NAMES");
    ana.click("Your name here");
    ana.type("Chef");
  }
  // Needs a draft with unsaved changes, or there is no button to click. The fault goes by path,
  // which is why an empty nickname will do here.
  void save_without_answer() {
    server.fault(routes::set_nickname(KITCHEN, {}, "").path, {.kind = Fault::Stall});
    ana.click("Save Changes");
    REQUIRE(ana.shows("Saving…"));
  }

  ::testing::Server server;
  ::testing::SignedIn ana{server, "ana"};
};

TEST_CASE_FIXTURE(Settings, "settings: unsaved changes hold the page and the window until they are reset") {
  edit();
  // Three ways out in a row: another page, closing the window, and a reload. Each has to leave the
  // draft where it is.
  ana.click("List");
  ana.key(Key::Escape);
  ana.key(Key::R, {.ctrl = true});
  REQUIRE(ana.shows(UNSAVED));

  for (int i = 0; i < 60; ++i) ana.frame();  // until the bar stops shaking
  ana.click("Reset");
  CHECK_FALSE(ana.shows("Chef"));
  // With the draft reset, a single Escape is enough.
  ana.key(Key::Escape);
  CHECK_FALSE(is_open(ana.app, WINDOW));
}

TEST_CASE_FIXTURE(Settings,
                  "settings: whoever goes on to a channel sees it when the changes are saved or thrown away") {
  edit();
  // The channel is opened behind the window, so the chat isn't in sight until the draft is settled
  // one way or the other. The user doesn't have to ask for the channel again.
  app::open_channel(ana.app, discord::testing::RECIPES);
  REQUIRE(ana.shows(UNSAVED));
  CHECK_FALSE(app::chat_in_sight(ana.app));
  SUBCASE("saved") {
    ana.click("Save Changes");
  }
  SUBCASE("thrown away") {
    ana.click("Reset");
  }
  CHECK(app::chat_in_sight(ana.app) == discord::testing::RECIPES);
}

TEST_CASE_FIXTURE(Settings, "settings: a refused save keeps what was typed, a saved draft ends") {
  const std::string path = routes::set_nickname(KITCHEN, {}, "").path;
  edit();
  server.fault(path, {.status = 403, .code = 50013});
  ana.click("Save Changes");
  CHECK(ana.shows("Couldn't save the name: "));
  CHECK(ana.shows("Chef"));

  // The same draft is saved a second time, which shows that a refusal leaves it usable. Once the
  // answer is there, "Chef" in the field is the stored name and no longer a draft.
  save_without_answer();
  server.release();
  CHECK_FALSE(ana.shows(UNSAVED));
  CHECK(ana.shows("Chef"));
}

TEST_CASE_FIXTURE(Settings, "settings: what is typed during a save stays, as an unsaved change") {
  edit();
  save_without_answer();
  ana.click("Your name here");
  // The click may put the caret anywhere in "Chef"; End makes sure that the new text is appended.
  ana.key(Key::End);
  ana.type(" Ana");

  SUBCASE("something new") {
    server.release();
    CHECK(ana.shows("Chef Ana"));
    // Goes back to "Chef", the name just saved, and not to the empty one from before the save.
    ana.click("Reset");
    CHECK_FALSE(ana.shows("Chef Ana"));
    CHECK(ana.shows("Chef"));
  }
  SUBCASE("the old value") {
    // "Chef Ana" has 8 characters, so the field ends up empty, as it was before the save. That
    // must still count as a change: the server now has "Chef", and the field may not jump back to
    // it.
    for (int i = 0; i < 8; ++i) ana.key(Key::Backspace);
    server.release();
    CHECK(ana.screen.find("Your name here")->value.empty());
    ana.click("Save Changes");
    CHECK(store::member(ana.app.store(), KITCHEN, ana.app.store()->me->id)->nick.empty());
  }
}

TEST_CASE_FIXTURE(Settings,
                  "settings: a save without an answer keeps nobody in the window, and shows to who comes back") {
  edit();
  save_without_answer();
  ana.key(Key::Escape);
  ana.key(Key::Escape);
  CHECK_FALSE(is_open(ana.app, WINDOW));
  // The draft is still waiting for its answer, so the page shows both the typed name and the
  // running save. The answer then ends it without another click.
  show("NAMES");
  CHECK(ana.shows("Chef"));
  CHECK(ana.shows("Saving…"));
  server.release();
  CHECK_FALSE(ana.shows("Saving…"));
  CHECK_FALSE(ana.shows(UNSAVED));
  CHECK(store::member(ana.app.store(), KITCHEN, ana.app.store()->me->id)->nick == "Chef");
}

TEST_CASE_FIXTURE(Settings, "settings: what a save was refused after its page was left comes back unsaved") {
  const std::string path = routes::set_nickname(KITCHEN, {}, "").path;
  edit();
  // Delays requests to this one path; everything else, such as the new login, is answered as
  // usual.
  server.weather = [&](const discord::testing::Seen& seen) {
    return seen.path == path ? discord::testing::Fate::LateRequest : discord::testing::Fate::Fine;
  };
  server.fault(path, {.status = 403, .code = 50013, .message = "Missing Permissions"});
  ana.click("Save Changes");
  SUBCASE("closed") {
    ana.key(Key::Escape);
    ana.key(Key::Escape);
  }
  SUBCASE("reloaded") {
    ana.key(Key::R, {.ctrl = true});
  }
  SUBCASE("signed out by the service, and in again") {
    app::session_ended(ana.app, "a test");
    server.settle();
    // The same person signs in again, so the refused text has to outlive the session and find its
    // way back to its owner.
    app::login_with_token(ana.app, server.person("ana").token, server.world.address);
    server.settle();
  }
  REQUIRE_FALSE(is_open(ana.app, WINDOW));
  // Has to be cleared before the second save below, which would be held back as well.
  server.weather = {};
  server.release();
  // The window is closed by now, so the failure is told outside it.
  CHECK(ana.shows("Couldn't save the name: "));

  // Another page comes first, to show that the text returns with its own page and not with the
  // window.
  show("LIST");
  show("NAMES");
  CHECK(ana.shows("Chef"));
  CHECK(ana.shows("Missing Permissions"));
  ana.click("Save Changes");
  CHECK(store::member(ana.app.store(), KITCHEN, ana.app.store()->me->id)->nick == "Chef");
}

TEST_CASE_FIXTURE(Settings, "settings: who leaves a form with buttons of its own is asked first") {
  // Static, as the page's functions are lambdas without captures and can't reach locals of the
  // test.
  static std::string typed;
  constexpr auto draw = [](App&, Ui& ui) {
    text_field(ui, {.text = typed, .id = Id::of("own_form"), .label = in_field("A rule")});
  };
  constexpr auto is_unsaved = [](App&) { return !typed.empty(); };
  static bool is_allowed;
  is_allowed = true;
  static constexpr Page FORM{.key = "FORM",
                             .title = "Form",
                             .is_allowed = [](const store::Store&, Snowflake) { return is_allowed; },
                             .draw = draw,
                             .is_unsaved = is_unsaved};
  static constexpr Entry FORMS[] = {FORM, LIST};
  static constexpr Window OWN{.shape = Shape::Sheet, .entries = [] { return std::span<const Entry>(FORMS); }};
  open(ana.app, OWN, {}, "FORM");
  server.settle();
  ana.click("A rule");
  ana.type("Be kind");
  ana.click("List");
  // Answers the question that the click on "List" has raised. The user stays on the form and the
  // text is kept.
  ana.key(Key::Escape);
  CHECK(ana.shows("Be kind"));
  // A form that is no longer allowed must not vanish with its text: the next Escape still has to
  // ask, and only the discard closes the window.
  is_allowed = false;  // the user loses the right meanwhile
  ana.key(Key::Escape);
  ana.click("Discard Changes");
  CHECK_FALSE(is_open(ana.app, OWN));
}

TEST_CASE_FIXTURE(Settings, "settings: who leaves before a slow paste has come is asked first") {
  show("NAMES");
  ana.click("Your name here");
  // Announces a paste whose text is still to come. The field is empty, yet leaving now would lose
  // the text, so the page counts as unsaved. The arrival below carries the same number, 1, and
  // fills the field.
  ana.screen.event(toolkit::event::Paste{.awaited = 1});
  ana.settle();
  ana.click("List");
  REQUIRE(ana.shows("Discard Changes"));
  ana.key(Key::Escape);
  ana.screen.event(toolkit::event::Arrival{1, toolkit::event::Paste{"Chef"}});
  ana.settle();
  CHECK(ana.shows("Chef"));
  CHECK(ana.shows("Save Changes"));
}

TEST_CASE_FIXTURE(Settings, "settings: a rate limit that holds a save back for long tells how long") {
  // 300 seconds are the 5 minutes expected in the message.
  server.fault(routes::set_nickname(KITCHEN, {}, "").path, {.kind = Fault::RateLimit, .seconds = 300});
  edit();
  ana.click("Save Changes");
  CHECK(ana.shows("This will take another 5 minutes."));
}

TEST_CASE_FIXTURE(Settings, "settings: the late answer to one page's save leaves the next page's draft alone") {
  edit();
  save_without_answer();
  ana.click("More names");
  ana.click("Your name here");
  ana.type("Baker");
  CHECK(ana.shows("Save Changes"));

  // The answer stores "Chef", which is also the saved value behind the second page. "Baker" must
  // neither be replaced by it nor be taken for saved.
  server.release();

  CHECK(ana.shows("Baker"));
  CHECK(ana.shows(UNSAVED));
}

TEST_CASE_FIXTURE(Settings,
                  "settings: the steps of a save go on after the window has closed, apart from the next one") {
  show("NAMES");
  // Marks the state of the window in which the save begins. The second answer reads it and writes
  // "Old" there, so a mix-up with a later window shows on either side.
  state<Names>(ana.app).nickname = "First";
  // `then` is captured by copy, since the answer comes after this call has returned. `target(app)`
  // is read when each step is sent: the second one runs inside the first one's answer and must
  // still get the first window's guild.
  const auto rename = [](App& app, const char* nickname, app::Action then) {
    send(app, routes::set_nickname(target(app), {}, nickname), "", [then](App& app) { then(app); });
  };
  std::string heard;
  rename(ana.app, "Chef", [&](App& app) {
    rename(app, "Baker", [&](App& app) { heard = std::exchange(state<Names>(app).nickname, "Old"); });
  });
  SUBCASE("closed") {
    close(ana.app);
  }
  SUBCASE("opened for another server") {
    open(ana.app, WINDOW, discord::testing::WORKSHOP, "NAMES");
  }
  server.settle();
  CHECK(heard == "First");
  // "Old" went into the state of the earlier window; the present one has seen nothing of it.
  CHECK(state<Names>(ana.app).nickname.empty());
  CHECK(store::member(ana.app.store(), KITCHEN, ana.app.store()->me->id)->nick == "Baker");
}

TEST_CASE_FIXTURE(Settings,
                  "settings: what is sent after the window has closed hears its answer, whatever opens then") {
  const auto rename = routes::set_nickname(KITCHEN, {}, "Chef");
  server.fault(rename.path, {.kind = Fault::Stall});
  bool is_answered = false;
  // Sent with no window open, so the request belongs to none. Opening and closing one meanwhile
  // must not take its handler away.
  send(ana.app, rename, "", [&](App&) { is_answered = true; });
  show("LIST");
  close(ana.app);
  server.release();
  server.settle();
  CHECK(is_answered);
}

TEST_CASE_FIXTURE(Settings, "settings: who clicks beside the fields writes on in the one used last") {
  edit();
  // An empty spot of the page. Press and release get a frame each, so that the client sees them
  // one after the other.
  ana.screen.move({1000, 600});
  ana.screen.press();
  ana.frame();
  ana.screen.release();
  ana.frame();
  REQUIRE_FALSE(ana.app.ctx().focused());
  ana.type(" de cuisine");
  CHECK(ana.shows("Chef de cuisine"));
}

TEST_CASE_FIXTURE(Settings, "settings: a press beside the window closes it, one on a notice only what it hits") {
  // Has no `has_target`, so it can be opened without a guild.
  static constexpr Window CARD{.shape = Shape::Card, .entries = WINDOW.entries};
  open(ana.app, CARD, {}, "LIST");
  constexpr auto NOTICE = toolkit::Id::of("notice");
  app::toast_until_closed(ana.app, "The network is gone", NOTICE);
  server.settle();
  ::testing::click_last(ana, "Close");
  CHECK_FALSE(app::is_told(ana.app, NOTICE));
  REQUIRE(is_open(ana.app, CARD));
  // Near the left edge, outside the card. The press alone closes the window; no release follows.
  ana.screen.move({5, 400});
  ana.screen.press();
  server.settle();
  CHECK_FALSE(is_open(ana.app, CARD));
}

TEST_CASE_FIXTURE(Settings, "settings: what is typed on a switch goes to the field beside it") {
  show("NAMES");
  ana.click("Cook");
  ana.type("Chef");
  CHECK(ana.shows("Chef"));
}

TEST_CASE_FIXTURE(Settings, "settings: what was clicked stays clear of the bar that this brings") {
  show("SWITCHES");
  int last = 0;
  const auto place = [&] { return *::testing::place_of(ana, "Row " + std::to_string(last)); };
  while (place().max.y < 780) ++last;
  // The loop stops at the first row that reaches down to 780 or further, so the one before it is
  // the lowest row above that line. With 40 rows, more than fit, there is such a row.
  --last;
  const float before = place().max.y;
  ana.click("Row " + std::to_string(last));
  for (int i = 0; i < 60; ++i) ana.frame();
  const float bar = ::testing::place_of(ana, "Save Changes")->min.y;
  // Makes sure that the test means something: at its old place the row would have been under the
  // bar.
  CHECK(before > bar);
  CHECK(place().max.y < bar);
}

TEST_CASE_FIXTURE(Settings, "settings: the window goes with its server, unsaved changes or not") {
  edit();
  // The guild itself is deleted, so there is nothing left to save to, and the draft can't hold the
  // window.
  server.ask("ana", "DELETE", "/guilds/100");
  server.settle();
  CHECK_FALSE(is_open(ana.app, WINDOW));
}

TEST_CASE_FIXTURE(Settings,
                  "settings: who is kicked out of their only server finds what they had typed once they are back") {
  discord::testing::Guild& kitchen = server.guild(KITCHEN);
  const Snowflake me = ana.app.store()->me->id;
  // Leaves every server but one. The store learns of each removal in `settle`, so without it the
  // loop would find the same guild again and not end.
  while (ana.app.store()->guilds.size() > 1) {
    const auto other =
        std::ranges::find_if(ana.app.store()->guilds, [](const auto& one) { return one.first != KITCHEN; });
    discord::testing::remove_member(server.world, server.guild(other->first), me);
    server.settle();
  }
  edit();
  discord::testing::remove_member(server.world, kitchen, me);
  server.settle();
  REQUIRE(ana.app.store()->guilds.empty());
  CHECK_FALSE(is_open(ana.app, WINDOW));

  discord::testing::add_member(server.world, kitchen, me);
  server.settle();
  show("NAMES");
  CHECK(ana.shows("Chef"));
  CHECK(ana.shows(UNSAVED));
}

TEST_CASE_FIXTURE(Settings, "paged list: only rows in view are drawn, and a search goes on through the pages") {
  auto& bans = server.guild(KITCHEN).collections["bans"];
  // The ids start at 2^62, well above the ones already there, and rise with the number in the
  // name. Bans already in the list count towards the 2500, so with up to 99 of them "n2400" is
  // still among the new ones.
  for (uint64_t i = 0; bans.size() < 2500; ++i)
    bans.push_back(json::object(
        {{"user", json::object({{"id", Snowflake{(1ull << 62) + i}}, {"username", "n" + std::to_string(i)}})}}));
  show("LIST");
  CHECK(ana.shows("1000 loaded"));
  rows_drawn = 0;
  ana.frame();
  // Rows are 50 high, so 20 of them would take 1000 in height, out of 1000 loaded rows.
  CHECK(rows_drawn < 20);

  ana.click("Find");
  // This name isn't on the first page. The search has to fetch the rest, until all 2500 are
  // loaded.
  ana.type("n2400");
  CHECK(ana.shows("row of n2400"));
  CHECK(ana.shows("2500 loaded"));
}

TEST_CASE_FIXTURE(Settings, "paged list: a failed page waits for the user") {
  server.fault("/guilds/100/bans", {.status = 403, .code = 50013});
  show("LIST");
  // The button is there because the list doesn't retry by itself. The second request succeeds.
  ana.click("Try Again");
  CHECK(ana.shows("row of oscar"));
}

TEST_CASE_FIXTURE(Settings, "a question runs its action only on yes, and Escape leaves the window below it open") {
  int confirmed = 0;
  const auto put_question = [&] {
    ask(ana.app, {"Sure?", "It can't be undone.", "Burn It"}, [&](App&) { ++confirmed; });
    server.settle();
  };
  show("NAMES");
  put_question();
  ana.key(Key::Escape);
  CHECK(confirmed == 0);
  CHECK(is_open(ana.app, WINDOW));

  // Asked again after a no, to show that the count ends at 1 and the dropped action doesn't run
  // late.
  put_question();
  ana.click("Burn It");
  CHECK(confirmed == 1);
}

}
}
