/*
 * Tests the join settings at two levels: the planning, merging and request-building functions
 * directly, and the page through a simulated user, ana, and a test server. The page cases click
 * and type, then compare the last PATCH body, the server's guild record and what the screen shows.
 * Calls to server.ask bypass the page, to prepare a form or to play another administrator. A fault
 * set on the server hits one request, so the next save gets through.
 */
#include <doctest/doctest.h>

#include "app/account/account_switch.h"
#include "discord/routes/screening.h"
#include "testing/server_settings.h"
#include "ui/server_settings/community/access_state.h"

namespace {

using namespace discord::testing;
using namespace ui::server_settings;
using json::list, json::object;
using Owner = ::testing::ServerSettingsTab;

constexpr char FORM[] = "/guilds/100/member-verification";
constexpr std::string_view UNSAVED = "you have unsaved changes";

TEST_CASE("access: a save that lacks something says what") {
  using enum JoinMode;
  // Blank entries count as missing: the label "  " is no question, the choice " " no choice and
  // the rule " " no rule. The messages are compared by their beginnings.
  const std::pair<AccessState, std::string_view> CASES[] = {
      {{ApplyToJoin, false, {.rules = {"Be kind"}, .questions = {{.label = "  "}}}}, "Add a non-server rules question"},
      {{ApplyToJoin, false, {.questions = {{"MULTIPLE_CHOICE", "Tea?", {" "}}}}}, "Give each multiple choice question"},
      {{InviteOnly, true, {.rules = {" "}}}, "You need to add one or more rules."},
  };
  for (const auto& [edited, missing] : CASES) CHECK(plan_access_save({}, edited).error().shown().starts_with(missing));
}

TEST_CASE_FIXTURE(Owner,
                  "access: a server without a form gets rules and an application, and loses the application again") {
  open("ACCESS");
  click("Apply to Join");
  click("Enter a rule");
  ana.type("  Wash up ");
  ana.key(toolkit::Key::Enter);
  // Moves the focus from the field for new rules back to the rule just added, to test Enter there
  // as well.
  for (int i = 0; i < 2; ++i) ana.key(toolkit::Key::Tab, {.shift = true});
  ana.key(toolkit::Key::Enter);  // leads on from the first rule
  ana.type("Dry up");            // without Enter
  ana.click("Save Changes");

  // Kept for the second save, which must send the same rules again without the question.
  const json::Value terms = last_body("PATCH", FORM)["form_fields"].items()[0];
  CHECK(terms["values"] == list({"Wash up", "Dry up"}));
  // The suggested question is sent although nobody edited it.
  CHECK(last_body("PATCH", FORM)["form_fields"].items()[1] ==
        object({{"field_type", "TEXT_INPUT"}, {"label", "Why do you want to join our server?"}, {"required", true}}));
  // Fails if the field for new rules still holds "Dry up" after the save, since typed text counts
  // as unsaved.
  CHECK_FALSE(ana.shows(UNSAVED));
  CHECK(ana.screen.find("Apply to Join")->value == "on");

  click("Invite Only");
  ana.click("Save Changes");
  // The rules still need the form, so it stays enabled when the application ends.
  CHECK(last_body("PATCH", FORM) == object({{"form_fields", list({terms})}, {"enabled", true}}));
  CHECK_FALSE(ana.shows(UNSAVED));
}

TEST_CASE_FIXTURE(Owner, "access: an application without rules ends without asking for rules") {
  // Taken before any edit: starting and ending an application must leave the features as they
  // were.
  const json::Value features = kitchen()["features"];
  open("ACCESS");
  click("Apply to Join");
  click("Enter a question");
  retype("Tea?");
  ana.click("Save Changes");
  click("Invite Only");
  CHECK(ana.screen.find("Server Rules")->value == "off");
  CHECK(ana.shows("everyone whose application is still waiting is let in"));
  ana.click("Save Changes");
  // With neither questions nor rules left, the form is emptied and switched off.
  CHECK(last_body("PATCH", FORM) == object({{"form_fields", list({})}, {"enabled", false}}));
  CHECK(kitchen()["features"] == features);
  CHECK_FALSE(ana.shows(UNSAVED));

  // The saved form has no questions now, so this one comes from FirstQuestions and not from the
  // server.
  click("Apply to Join");
  CHECK(ana.shows("Tea?"));
}

TEST_CASE_FIXTURE(Owner, "access: a server in Discovery leaves it when its applications end with \"Invite Only\"") {
  // Discoverable and with an application at once, so "Invite Only" has to undo both: DISCOVERABLE
  // by the guild request, the approval by the form.
  kitchen().set("features", list({"COMMUNITY", "DISCOVERABLE"}));
  const json::Value question = object({{"field_type", "TEXT_INPUT"}, {"label", "Tea?"}, {"required", true}});
  server.ask("ana", "PATCH", FORM, object({{"form_fields", list({question})}, {"enabled", true}}));
  open("ACCESS");
  click("Invite Only");
  ana.click("Save Changes");
  CHECK(kitchen()["features"] == list({"COMMUNITY"}));
  CHECK(ana.screen.find("Invite Only")->value == "on");
}

TEST_CASE_FIXTURE(Owner, "access: a look at another way to join changes nothing, and keeps a written question") {
  open("ACCESS");
  click("Apply to Join");
  CHECK(ana.shows(UNSAVED));
  // The suggested question is untouched, so choose_join_mode takes it out again and the draft
  // equals the saved state.
  click("Invite Only");
  CHECK_FALSE(ana.shows(UNSAVED));

  click("Apply to Join");
  click("Enter a question");
  retype("Tea?");
  click("Invite Only");
  // The mode is back where it was, but the draft still holds "Tea?", which differs from the
  // suggestion and is not thrown away.
  CHECK(ana.shows(UNSAVED));
  click("Apply to Join");
  CHECK(ana.shows("Tea?"));
}

TEST_CASE_FIXTURE(Owner, "access: a question keeps what the editor doesn't show") {
  // Neither this type nor a description can be chosen in the editor. Both must come back unchanged
  // when something else is saved.
  const json::Value question =
      object({{"field_type", "SKETCH"}, {"label", "Draw a pie"}, {"required", false}, {"description", "Any pie"}});
  server.ask("ana", "PATCH", FORM, object({{"form_fields", list({question})}, {"enabled", true}}));
  open("ACCESS");
  click("Be civil and respectful");
  click("Add a question");
  ana.type("Tea? ");
  ana.click("Save Changes");
  CHECK(last_body("PATCH", FORM)["form_fields"].items().back()["label"] == "Tea?");
  // The question has moved to index 1 because the rules are sent as the first field.
  CHECK(last_body("PATCH", FORM)["form_fields"].items()[1] == question);
}

TEST_CASE_FIXTURE(Owner, "access: the form waits for the features, and a half-failed save keeps the edits") {
  kitchen().set("features", list({"COMMUNITY"}));
  open("ACCESS");
  click("Discoverable");
  click("Help keep things safe");

  server.fault("/guilds/100", {.status = 403, .code = 50013});
  ana.click("Save Changes");
  CHECK(ana.shows("Couldn't change how people join"));
  // No form was sent at all: its request starts only after the features are accepted.
  CHECK(last_body("PATCH", FORM).is_null());

  // Now the features get through and the form fails, which leaves the save half done.
  server.fault(FORM, {.status = 403, .code = 50013});
  ana.click("Save Changes");
  CHECK(kitchen()["features"] == list({"COMMUNITY", "DISCOVERABLE"}));
  CHECK(ana.shows("Couldn't save the join settings"));
  CHECK(ana.shows(UNSAVED));

  // The guild is already discoverable, so this save has just the form left to deliver.
  ana.click("Save Changes");
  CHECK(server.ask("ana", "GET", FORM).body["form_fields"].items()[0]["values"] == list({"Help keep things safe"}));
  CHECK_FALSE(ana.shows(UNSAVED));
}

TEST_CASE_FIXTURE(Owner, "access: who reloads before the form has left is told, and finds it again") {
  kitchen().set("features", list({"COMMUNITY"}));
  open("ACCESS");
  click("Discoverable");
  click("Help keep things safe");
  // Holds back the answer to the features. The account is reloaded before it arrives, so the
  // callback that would send the form is lost and the user must be told.
  server.weather = [](const Seen&) { return Fate::LateAnswer; };
  ana.click("Save Changes");
  ana.app.later(app::reload_account);
  server.settle();
  server.weather = {};
  server.release();
  CHECK(ana.shows("Couldn't save the join settings"));
  open("ACCESS");
  CHECK(ana.shows(UNSAVED));
}

TEST_CASE_FIXTURE(Owner, "access: a save keeps the rules that another administrator has added meanwhile") {
  const auto save = [&](json::Value rules) {
    const json::Value terms = object({{"field_type", "TERMS"}, {"label", "Rules"}, {"values", std::move(rules)}});
    server.ask("ana", "PATCH", FORM, object({{"form_fields", list({terms})}, {"enabled", true}}));
  };
  SUBCASE("to others") {
    save(list({"Wash up"}));
  }
  // Empty on purpose: doctest runs the case again without the earlier save, so the page opens on a
  // guild that has no form.
  SUBCASE("as the first ones") {}
  open("ACCESS");
  // Changes the form behind the open page, before the user adds a rule.
  save(list({"Wash up", "Dry up"}));
  click("Enter a rule");
  ana.type("Sweep");
  ana.key(toolkit::Key::Enter);
  ana.click("Save Changes");
  const json::Value rules = last_body("PATCH", FORM)["form_fields"].items()[0]["values"];
  // The others' rules keep their order and the user's own comes last.
  CHECK(rules == list({"Wash up", "Dry up", "Sweep"}));
}

TEST_CASE("access: a rule that is being written stays in its place while others are saved") {
  const auto with = [](std::vector<std::string> rules) { return AccessState{.form = {.rules = std::move(rules)}}; };
  // The user changed "Wash" to "Wash up" while somebody else replaced "Dry" with "Sweep". The edit
  // lands in the first place, and "Dry", which the user hadn't touched, doesn't return.
  const AccessState merged = merge_access(with({"Wash", "Dry"}), with({"Wash up", "Dry"}), with({"Wash", "Sweep"}));
  CHECK(merged.form.rules == std::vector<std::string>{"Wash up", "Sweep"});
}

TEST_CASE("access: who switches the rules off doesn't end an application that somebody else has begun meanwhile") {
  const ui::ScreeningForm rules{.rules = {"Wash up"}},
      application{.rules = {"Wash up"}, .questions = {{.label = "Tea?"}}};
  // Builds the record that the server would hold for `newest`, then applies to it a save that
  // switches the form off and knows only `before`.
  const auto sent_on = [&](const ui::ScreeningForm& before, const ui::ScreeningForm& newest) {
    const json::Value record = discord::routes::save_screening_form(KITCHEN, newest, newest, {}).rebase->body({});
    return discord::routes::save_screening_form(KITCHEN, before, before, false).rebase->body(record);
  };
  CHECK(sent_on(rules, rules)["enabled"] == false);
  CHECK(sent_on(application, application)["enabled"] == false);
  // The application is news to this user, so the switch is left out of the request. In the case
  // above they knew of it, and switching off is meant.
  CHECK(sent_on(rules, application)["enabled"].is_null());
  CHECK(sent_on(rules, application)["form_fields"].items().size() == 2);
}

TEST_CASE_FIXTURE(Owner, "access: who has taken an example goes on with a rule of their own") {
  open("ACCESS");
  click("Be civil and respectful");
  // Typed without a click: taking an example must put the focus into the field for the next rule.
  ana.type("Wash up");
  ana.click("Save Changes");
  CHECK(last_body("PATCH", FORM)["form_fields"].items()[0]["values"] == list({"Be civil and respectful", "Wash up"}));
}

TEST_CASE_FIXTURE(Owner, "access: the page follows others while I edit it") {
  open("ACCESS");
  click("Be civil and respectful");
  click("Server Rules");
  const json::Value question = object({{"field_type", "TEXT_INPUT"}, {"label", "Tea?"}, {"required", true}});
  // Arrives while a draft is open. The draft changed only the rules, so mode and question are
  // taken over and the save sends both fields.
  server.ask("ana", "PATCH", FORM, object({{"form_fields", list({question})}, {"enabled", true}}));
  CHECK(ana.shows("Tea?"));
  CHECK(ana.screen.find("Apply to Join")->value == "on");
  ana.click("Save Changes");
  CHECK(last_body("PATCH", FORM)["form_fields"].items().size() == 2);
  CHECK_FALSE(ana.shows(UNSAVED));
}

}
