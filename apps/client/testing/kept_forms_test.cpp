/*
 * Runs one test over a table of forms: it fills in their controls one by one and prints labels and
 * values as text, which must be the same after the form was closed and shown again. Controls that
 * were on screen before the form opened are remembered, so that they are left alone. A second
 * client of the same user stands for the restart: it gets the first one's drafts as text and must
 * then show the same form.
 */
#include <algorithm>

#include <doctest/doctest.h>

#include "app/account/account_switch.h"
#include "app/account/session.h"
#include "app/messages/drafts.h"
#include "app/messages/message_actions.h"
#include "app/navigation.h"
#include "store/messages.h"
#include "testing/signed_in.h"
#include "testing/walk.h"
#include "text/format/local_time.h"
#include "ui/chat/new_thread_panel.h"
#include "ui/compose_tools/poll_dialog.h"

// If a form keeps its words, each of its controls must come back as it was. This test fails if one of a draft's
// functions (local/drafts.cpp, app/messages/drafts.cpp) leaves out a field.
namespace {

using discord::model::Snowflake, discord::testing::GENERAL, discord::testing::QUESTIONS;
using testing::SignedIn, toolkit::Id, toolkit::Key, toolkit::WidgetNode;

void open_thread_form(SignedIn& client) {
  ui::chat::new_thread::open(client.app, GENERAL);
}

void open_post_form(SignedIn& client) {
  const auto is_button = [](const WidgetNode& one) {
    return one.kind == WidgetNode::Button && one.label == "New Post";
  };
  const auto controls = client.screen.widgets();
  // Without such a button nothing happens, so a second call is harmless when the form is already
  // open.
  if (const auto button = std::ranges::find_if(controls, is_button); button != controls.end())
    testing::click(client, *button);
}

void open_poll(SignedIn& client) {
  // A poll that is already in the draft isn't opened a second time.
  if (!app::draft(client.app, GENERAL).poll) ui::compose_tools::open_poll_dialog(client.app, GENERAL);
}

void answer_somebody(SignedIn& client) {
  drafts::Draft& draft = app::draft(client.app, GENERAL);
  // The draft already has its answer, so the text isn't typed twice.
  if (draft.reply.message) return;
  // One hour from now, in milliseconds.
  draft.send_at = format::now_ms() + 3'600'000;
  // Answers the last message of the stored history, which must therefore exist and not be empty.
  app::start_reply(client.app, GENERAL, store::history(client.app.store(), GENERAL)->messages.back().id);
  client.type("About soup");
}

struct Form {
  const char* name;
  Snowflake channel;
  void (*show)(SignedIn&);  // may be called again
  // If false, the test skips the step with Escape and goes straight to the reload.
  bool outlasts_escape = true;
};
constexpr Form FORMS[] = {{"a new thread", GENERAL, open_thread_form},
                          {"a new post", QUESTIONS, open_post_form},
                          {"a poll", GENERAL, open_poll, false},
                          {"an answer for later", GENERAL, answer_somebody, false}};

// Its presence shows that a time is set. It counts as a value, but fill_in must not press it, or
// the time would be lost.
constexpr std::string_view CANCELS = "Cancel scheduling";

// Some controls show their value by their name, or by their presence.
bool has_value(const WidgetNode& control) {
  constexpr std::string_view BY_NAME[] = {"@ ON", "@ OFF", CANCELS};
  return control.kind == WidgetNode::TextEdit || control.kind == WidgetNode::Checkbox ||
         control.kind == WidgetNode::Select || std::ranges::count(BY_NAME, control.label);
}

std::vector<WidgetNode> controls_in(SignedIn& client) {
  client.settle();
  client.screen.advance(1);  // closed layers fade out
  client.settle();
  std::vector<WidgetNode> controls = client.screen.widgets();
  std::erase_if(controls, [](const WidgetNode& control) { return !has_value(control); });
  return controls;
}

// Leaves out the ids, so that two clients can be compared by what their controls show.
std::string told(const std::vector<WidgetNode>& controls) {
  std::string all;
  for (const WidgetNode& control : controls) all += control.label + ": " + control.value + "\n";
  return all;
}

void open(SignedIn& client, const Form& form) {
  app::open_channel(client.app, form.channel);
  client.settle();
  form.show(client);
}

void fill(SignedIn& client, const WidgetNode& control) {
  client.app.ctx().request_focus(control.id);
  client.settle();
  // The label makes the texts of differently named fields differ, so a mix-up of two fields would
  // be noticed.
  if (control.kind == WidgetNode::TextEdit) return client.type("About " + control.label);
  client.key(Key::Space);
  if (control.kind != WidgetNode::Select) return;
  // Space has opened the list. This moves on to another choice, and Enter takes it.
  client.key(Key::ArrowDown);
  client.key(Key::Enter);
}

void fill_in(SignedIn& client, const std::vector<WidgetNode>& others) {
  for (const WidgetNode& control : controls_in(client)) {
    if (std::ranges::count(others, control.id, &WidgetNode::id) || !control.enabled || control.label == CANCELS)
      continue;
    fill(client, control);
    // Read anew, because `control` still holds the state before it was filled.
    const auto now = controls_in(client);
    const auto filled = std::ranges::find(now, control.id, &WidgetNode::id);
    INFO(control.label);
    REQUIRE(filled != now.end());
    // A button such as "@ ON" changes its label instead of its value.
    CHECK((filled->value != control.value || filled->label != control.label));
  }
}

}

TEST_CASE("a form comes back with all that was filled in, after Escape, a reload and a restart") {
  for (const Form& form : FORMS) {
    INFO(std::string(form.name));
    testing::Server server;
    SignedIn ana{server, "ana"}, next{server, "ana"};
    app::open_channel(ana.app, form.channel);
    const auto others = controls_in(ana);
    open(ana, form);
    fill_in(ana, others);
    const std::string filled = told(controls_in(ana));
    // Without this, a form that never opened would pass the comparisons below.
    REQUIRE(filled != told(others));
    if (form.outlasts_escape) {
      ana.key(Key::Escape);
      // Makes sure that Escape really took the form away, so that the next check sees a reopened
      // one.
      CHECK(told(controls_in(ana)) != filled);
      open(ana, form);
      CHECK(told(controls_in(ana)) == filled);
    }
    app::reload_account(ana.app);
    server.settle();
    open(ana, form);
    CHECK(told(controls_in(ana)) == filled);

    const app::AccountId account = *next.app.state<app::Session>().account;
    // Drops what this client may have already, so that the form can only come from the text passed
    // next.
    app::forget_drafts(next.app, account);
    app::drafts_read(next.app, account, drafts::to_text(app::own_drafts(ana.app)));
    open(next, form);
    CHECK(told(controls_in(next)) == filled);
  }
}
