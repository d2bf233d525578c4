/*
 * Checks the words of audit log entries and how the tab behaves. The first cases pass handwritten
 * JSON through the formatting functions and compare whole sentences or lines. The later ones click
 * through the tab as the user ana, against a test server that can be told to fail or to stall a
 * request. Faults are set before the step that sends the request they are meant for.
 */
#include <doctest/doctest.h>

#include "base/json/parse.h"
#include "base/json/reader.h"
#include "discord/testing/audit.h"
#include "local/prefs/applied.h"
#include "testing/server_settings.h"
#include "ui/server_settings/safety/audit_sentences.h"

namespace {

using namespace discord::testing;
using namespace ui::server_settings;
using json::list, json::object;
using Owner = ::testing::ServerSettingsTab;

constexpr char LOG[] = "/guilds/100/audit-logs";

// Bold parts are in brackets.
std::string sentence(const store::Store& store, const json::Value& entry) {
  // The entry is merged over defaults and its own keys win, so a case can set user_id to null.
  // User 5 is listed as "mod" and webhook 6 as "Hook"; other names have to come from the store,
  // the options or the changes.
  const auto log = *object({{"audit_log_entries", list({merged(object({{"user_id", "5"}, {"id", "0"}}), entry)})},
                            {"users", list({object({{"id", "5"}, {"username", "mod"}})})},
                            {"webhooks", list({object({{"id", "6"}, {"name", "Hook"}})})}})
                        .as<ui::AuditLog>();
  std::string words;
  for (const auto& [text, bold] : format_audit_entry({store, KITCHEN, log, log.entries.front()}))
    words += bold ? "[" + text + "]" : text;
  return words;
}

TEST_CASE_FIXTURE(Owner, "audit log: an entry names what it can, from the log, the store or its changes") {
  // Target 9 is known nowhere and brings out the fallback words. Target 111 is in the store, whose
  // name wins over the "old" in the changes. The entry id 0 stands for the start of 2015, the
  // service's epoch, so a time out until 8 January 2015 lasts exactly one week.
  constexpr std::pair<const char*, std::string_view> CASES[] = {
      {R"({"action_type": 7, "user_id": null})", "[Someone] made a change (action 7)"},
      {R"({"action_type": 10, "changes": [{"key": "name", "new_value": "Den"}, {"key": "type", "new_value": 2}]})",
       "[mod] created a voice channel [Den]"},
      {R"({"action_type": 11, "target_id": "111", "changes": [{"key": "name", "new_value": "old"}]})",
       "[mod] updated the channel [#general]"},
      {R"({"action_type": 12, "target_id": "9"})", "[mod] removed [a deleted channel]"},
      {R"({"action_type": 13, "target_id": "121", "options": {"type": "0", "role_name": "Cooks"}})",
       "[mod] added permission overrides for [Cooks] in [Lounge]"},
      {R"({"action_type": 20, "target_id": "9"})", "[mod] kicked [Unknown User]"},
      {R"({"action_type": 21, "options": {"members_removed": "4", "delete_member_days": "30"}})",
       "[mod] pruned 4 members for 30 days of inactivity"},
      {R"({"action_type": 24, "changes": [{"key": "nick"}, {"key": "communication_disabled_until", "new_value": "2015-01-08T00:00:00Z"}]})",
       "[mod] timed out [someone] for 1 week"},
      {R"({"action_type": 24, "changes": [{"key": "communication_disabled_until", "new_value": null}]})",
       "[mod] removed the time out from [someone]"},
      {R"({"action_type": 24, "target_id": "5", "changes": [{"key": "nick"}]})", "[mod] changed their nickname"},
      {R"({"action_type": 24, "changes": [{"key": "deaf", "new_value": false}]})", "[mod] server undeafened [someone]"},
      {R"({"action_type": 27, "options": {"count": "1"}})", "[mod] disconnected 1 member from voice"},
      {R"({"action_type": 31, "target_id": "102"})", "[mod] updated the role [Cooks]"},
      {R"({"action_type": 32, "target_id": "9", "changes": [{"key": "name", "old_value": "Gone"}]})",
       "[mod] deleted the role [Gone]"},
      {R"({"action_type": 51, "target_id": "6"})", "[mod] updated the webhook [Hook]"},
      {R"({"action_type": 62, "target_id": "9"})", "[mod] deleted the emoji [an emoji]"},
      {R"({"action_type": 72, "options": {"count": "5", "channel_id": "112"}})",
       "[mod] deleted 5 messages by [someone] in [#recipes]"},
      {R"({"action_type": 143, "target_id": "5", "options": {"auto_moderation_rule_name": "Spam"}})",
       "[AutoMod] blocked a message by [mod] ([Spam])"},
  };
  for (const auto& [entry, words] : CASES) CHECK(sentence(ana.app.store(), *json::parse(entry)) == words);
}

TEST_CASE("audit log: a change reads as a line") {
  using json::Value;
  // A list whose items all have a name is read as those names; the list of plain texts below stays
  // JSON.
  const Value roles = list({object({{"name", "Mods"}}), object({{"name", "Admins"}})});
  // The fields are key, old value and new value, and {} is an absent one. Absent on both sides
  // leaves just the key, while an empty text reads as "none". The last topic has 161 characters,
  // one over the limit: 160 are kept before the ellipsis, and "ä" counts as one although it takes
  // two bytes.
  const std::pair<ui::AuditChange, std::string> CASES[] = {
      {{"$add", {}, roles}, "Added roles: Mods, Admins"},
      {{"afk_timeout", Value(60), Value(300)}, "Afk timeout: 60 → 300"},
      {{"hoist", Value(true), {}}, "Hoist: on → none"},
      {{"topic", {}, Value("")}, "Topic: none"},
      {{"features", {}, list({"NEWS"})}, R"(Features: ["NEWS"])"},
      {{"nick", {}, {}}, "Nick"},
      {{"topic", {}, Value(std::string(159, 'x') + "äö")}, "Topic: " + std::string(159, 'x') + "ä…"},
  };
  for (const auto& [change, line] : CASES) CHECK(audit_change_text(change) == line);
}

// The same entry is formatted before and after the mode is switched on, so the difference comes
// from the preference alone. Invites inside a longer text are hidden too, but the rest of that
// text stays.
TEST_CASE_FIXTURE(Owner, "audit log: Streamer Mode hides the codes of invites") {
  const json::Value entry = *json::parse(R"({"action_type": 40, "changes": [{"key": "code", "new_value": "abc"}]})");
  CHECK(sentence(ana.app.store(), entry) == "[mod] created an invite [abc]");
  prefs::set_applied({.streamer = {.streamer_mode = true}});
  CHECK(sentence(ana.app.store(), entry) == "[mod] created an invite [•••]");
  CHECK(audit_change_text({"vanity_url_code", json::Value("abc"), {}}) == "Vanity url code: ••• → none");
  CHECK(audit_change_text({"topic", {}, json::Value("See discord.gg/abc")}) == "Topic: See discord.gg/•••");
}

TEST_CASE_FIXTURE(Owner, "audit log: the filters narrow it, and a row opens its details") {
  open("AUDIT_LOG");
  ana.click("All Actions");
  ana.click("Update Channel");
  ana.click("All Users");
  ana.click("cleo");
  // Both filters go to the server as part of the request; the tab doesn't sift the entries itself.
  CHECK(server.seen(LOG).back().path ==
        LOG + ("?limit=50&user_id=" + to_string(server.person("cleo").id)) + "&action_type=11");
  CHECK_FALSE(ana.shows("banned"));

  // The first click on the row opens the details and the second closes them.
  ana.click("cleo updated the channel #general");
  CHECK(ana.shows("Topic: Chat → Whatever is on the table"));
  ana.click("cleo updated the channel #general");
  CHECK_FALSE(ana.shows("Topic: Chat"));

  // Just the action changes here, so the user filter still holds and no entry is left.
  ana.click("Update Channel");
  ana.click("Delete Channel");
  CHECK(ana.shows("NO LOGS YET"));
}

// Puts 50 entries, a full page, on top of those that the test server's log already has. Without a
// full first page there would be no "Load More". They are added before the tab opens, as opening
// it loads the first page.
struct LongLog : Owner {
  LongLog() {
    for (int i = 0; i < 50; ++i) audit(server.guild(KITCHEN), server.person("ben").id, "", {.action = 1});
    open("AUDIT_LOG");
  }
};

TEST_CASE_FIXTURE(LongLog, "audit log: a further page that failed can be asked for again") {
  // The fault hits one request, so the second click gets through.
  server.fault(LOG, {.status = 403, .code = 50013});
  click("Load More");
  CHECK(ana.shows("Couldn't load more of the audit log"));

  // The button is back because the failed page was taken off the count again. It is gone in the
  // end, as the second page isn't full.
  click("Load More");
  reach("cleo banned mallory");
  CHECK(ana.shows("cleo banned mallory"));
  CHECK_FALSE(ana.screen.find("Load More"));
}

TEST_CASE_FIXTURE(LongLog, "audit log: a page that comes after the filter has changed is dropped") {
  // The stalled answer belongs to the old filter and arrives after the new one was chosen. It must
  // not bring its entries into the filtered list, which has to stay empty.
  server.fault(LOG, {.kind = Fault::Stall});
  click("Load More");
  click("All Actions");
  ana.click("Delete Channel");

  server.release();

  CHECK(ana.shows("NO LOGS YET"));
}

TEST_CASE_FIXTURE(Owner, "audit log: a failed first page offers another try") {
  // Set before the tab opens, so that it meets the request for the first page. That failure is
  // shown in place of the list with a button, not as a message above entries that are already
  // there.
  server.fault(LOG, {.status = 403, .code = 50013});
  open("AUDIT_LOG");
  CHECK(ana.shows("Couldn't load the audit log"));
  ana.click("Try Again");
  CHECK(ana.shows("cleo banned oscar"));
}

}
