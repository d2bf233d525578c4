/*
 * Tests the AutoMod form by itself and the tab as a user meets it. The first cases call
 * `new_rule_form`, `rule_form` and `checked_rule` directly. Those with the `Owner` fixture click
 * and type in a client that talks to a test server, then check the requests sent, the server's own
 * records and what the screen shows.
 */
#include <doctest/doctest.h>

#include "base/json/parse.h"
#include "base/json/reader.h"
#include "discord/routes/automod.h"
#include "testing/server_settings.h"
#include "ui/server_settings/safety/automod_form.h"

namespace {

using namespace discord::testing;
using namespace ui::server_settings;
using namespace discord::model::automod_trigger;
using json::list, json::object;
using Owner = ::testing::ServerSettingsTab;

constexpr std::string_view RULES = "/guilds/100/auto-moderation/rules";

TEST_CASE("automod: a form that lacks something says what") {
  // `edit` is a plain function pointer, so the lambdas in the table can't capture anything. An
  // empty `missing` means that the form must pass.
  struct Case {
    uint8_t trigger;
    void (*edit)(AutoModRuleForm&);
    std::string_view missing;
  };
  // Each form starts as a new rule that blocks messages and gets one edit. Separators and blanks
  // alone count as no words. The limits are tried at their edges: 61 characters, and 0, 50 and 51
  // mentions. The FLAGGED_WORDS form lacks a channel too, but the trigger is checked first. SPAM
  // can't time out, so its last form is left without a response.
  constexpr Case CASES[] = {
      {CUSTOM_WORDS, [](AutoModRuleForm& form) { form.keywords = " , ,", form.patterns = "\r\n"; },
       "Add at least one word"},
      {CUSTOM_WORDS, [](AutoModRuleForm& form) { form.patterns = "x"; }, ""},
      {CUSTOM_WORDS, [](AutoModRuleForm& form) { form.keywords = "brine, " + std::string(61, 'x'); },
       "A word can have"},
      {FLAGGED_WORDS, [](AutoModRuleForm& form) { form.sends_alert = true; }, "Pick at least one list"},
      {MENTION_SPAM, [](AutoModRuleForm& form) { form.mention_limit = "0"; }, "The mention limit"},
      {MENTION_SPAM, [](AutoModRuleForm& form) { form.mention_limit = "51"; }, "The mention limit"},
      {MENTION_SPAM, [](AutoModRuleForm& form) { form.mention_limit = "50"; }, ""},
      {SPAM, [](AutoModRuleForm& form) { form.sends_alert = true; }, "Pick a channel"},
      {SPAM, [](AutoModRuleForm& form) { form.blocks_message = false, form.times_out = true; },
       "Pick at least one response"},
  };
  for (const auto& [trigger, edit, missing] : CASES) {
    AutoModRuleForm form = new_rule_form("Rule", trigger);
    edit(form);
    const auto rule = checked_rule(form);
    CAPTURE(missing);
    CHECK(rule.has_value() == missing.empty());
    if (!rule) CHECK(rule.error().shown().starts_with(missing));
  }
}

TEST_CASE("automod: words may stand one below the other") {
  AutoModRuleForm form = new_rule_form("Rule", CUSTOM_WORDS);
  // The line break at the end leaves an empty piece, which must not become a word.
  form.keywords = "ketchup\nbrine, sour milk\n";
  // The comma belongs to the pattern and must not split it.
  form.patterns = "a{1,3}\n\nb";
  const auto rule = checked_rule(form);
  REQUIRE(rule);
  CHECK(rule->keywords == std::vector<std::string>{"ketchup", "brine", "sour milk"});
  CHECK(rule->patterns == std::vector<std::string>{"a{1,3}", "b"});
}

// The record holds what a trip through the form could lose: a word containing the separator, a
// pattern with blanks around it, two alerts, an unusual time-out and an action of an unknown type.
TEST_CASE("automod: saving an untouched rule keeps what the form can't show") {
  const json::Value record =
      *json::parse(R"({"id": "7", "name": "Bot's", "event_type": 1, "trigger_type": 1, "enabled": false,
    "trigger_metadata": {"keyword_filter": ["well, well"], "regex_patterns": [" a+ "], "allow_list": []},
    "actions": [{"type": 2, "metadata": {"channel_id": "5"}}, {"type": 2, "metadata": {"channel_id": "6"}},
                {"type": 3, "metadata": {"duration_seconds": 77}}, {"type": 4, "metadata": {"new": true}}],
    "exempt_roles": ["8"], "exempt_channels": ["9"]})");
  const ui::AutoModRule rule = *record.as<ui::AutoModRule>();
  // The rule is compared as it was read, without a trip through the form, so any loss or
  // reordering would show up in the body. "{}" means that no difference was found.
  const auto route = discord::routes::change_automod_rule(KITCHEN, rule, *checked_rule(rule_form(rule)));

  CHECK(route.path == std::string(RULES) + "/7");
  CHECK(to_text(*route.body) == "{}");
}

TEST_CASE_FIXTURE(Owner, "automod: a new rule outlives a refusal, is listed and stands in the audit log") {
  open("GUILD_AUTOMOD");
  click("Create");
  // Typing right after opening replaces the suggested name.
  ana.type("Condiments");
  click("BLOCK WORDS");
  ana.type("ketchup, , *brine* ");
  click("Add a role");
  pick("Cooks");
  // The first "Save" is refused. The second sends the same words and role without retyping, which
  // shows that the editor kept them.
  server.fault(std::string(RULES), {.status = 403, .code = 50013});
  click("Save");
  CHECK(ana.shows("Couldn't save the rule"));

  click("Save");
  const json::Value body = last_body("POST", RULES);
  CHECK(body["trigger_metadata"]["keyword_filter"] == list({"ketchup", "*brine*"}));
  // No custom message was typed, so the metadata is empty.
  CHECK(body["actions"] == list({object({{"type", 1}, {"metadata", object({})}})}));
  CHECK(body["exempt_roles"] == list({COOKS}));
  // No "Save" button is left, so the editor has closed.
  CHECK_FALSE(ana.screen.find("Save"));
  CHECK(ana.shows("Condiments"));

  ana.click("Audit Log");
  CHECK(ana.shows("ana created the AutoMod rule Condiments"));
}

TEST_CASE_FIXTURE(Owner, "automod: a rule is changed in place, and deleted after a question") {
  open("GUILD_AUTOMOD");
  click("Edit");
  // For an existing rule typing adds to the words, hence the comma in front.
  ana.type(", mustard");
  click("Enabled");
  click("Remove Moderators");
  click("Save");
  reach("Edit");
  CHECK(ana.shows("Disabled · Block message · Send alert"));
  const json::Value saved = server.ask("ana", "GET", std::string(RULES)).body.items()[0];
  CHECK(saved["exempt_roles"] == list());
  CHECK(saved["trigger_metadata"]["keyword_filter"].items().back() == "mustard");

  click("Edit");
  // This only brings up the question; the next click deletes.
  click("Delete Rule");
  click("Delete");
  reach("Create");
  CHECK_FALSE(ana.shows("Table manners"));
  CHECK(server.ask("ana", "GET", std::string(RULES)).body == list());
}

TEST_CASE_FIXTURE(Owner, "automod: a save keeps what another administrator has changed meanwhile") {
  // Asks the server anew on each call, so the checks below see its present record and not what the
  // client has loaded.
  const auto rule = [&] { return server.ask("ana", "GET", std::string(RULES)).body.items()[0]; };
  open("GUILD_AUTOMOD");
  click("Edit");
  // Changes the rule behind the open form, which still has the old name and only Moderators as an
  // exempt role.
  server.ask("ana", "PATCH", std::string(RULES) + "/" + std::string(rule()["id"].text()),
             object({{"name", "Cutlery"}, {"exempt_roles", list({MODERATORS, COOKS})}}));

  click("Enabled");
  click("Remove Moderators");
  // doctest runs the whole case again for each subcase, so both start from a fresh form, and the
  // checks at the end hold for both.
  SUBCASE("and waits for it") {
    click("Save");
  }
  SUBCASE("and has closed the settings before the first answer") {
    // The answer is held back, Escape closes the settings meanwhile, and the save has to finish
    // after the release without its editor.
    server.fault(std::string(RULES) + "/" + std::string(rule()["id"].text()), {.kind = discord::testing::Fault::Stall});
    click("Save");
    ana.key(toolkit::Key::Escape);
    server.release();
    server.settle();
  }

  CHECK(rule()["name"] == "Cutlery");
  // After the click the form's own list is empty, and sending that would drop Cooks. Just the
  // removal of Moderators may reach the server's list.
  CHECK(rule()["exempt_roles"] == list({COOKS}));
  CHECK_FALSE(rule()["enabled"].boolean());
}

TEST_CASE_FIXTURE(Owner, "automod: who leaves while a rule is being saved is let go once it is") {
  open("GUILD_AUTOMOD");
  click("Create");
  click("BLOCK WORDS");
  ana.type("ketchup");
  // Only the POST that creates the rule is delayed; other requests go through as usual.
  server.weather = [](const Seen& seen) { return seen.method == "POST" ? Fate::LateRequest : Fate::Fine; };
  click("Save");
  click("Safety Setup");
  // Leaving in the middle of a save doesn't raise the question at once, but only when the save is
  // still unanswered 1.1 seconds later.
  CHECK_FALSE(ana.shows("Discard Changes"));
  ana.screen.advance(1.1);
  CHECK(ana.shows("Discard Changes"));
  server.weather = {};
  server.release();
  server.settle();
  CHECK_FALSE(ana.shows("Discard Changes"));
  // The tab clicked before the wait opens by itself once the save is through.
  CHECK(ana.shows("Verification Level"));
}

}
