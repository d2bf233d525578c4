/*
 * Checks that a change made in the settings reaches the service once, even if the window closes,
 * opens again or the account reloads while a request is under way. make plays one entry of CHANGES
 * in a world of its own, holds back one request by its number and returns what the server was
 * told. The last case plays each entry undisturbed first, then again for each request and each
 * disturbance, and compares the texts. Another case checks that a role still being created is
 * shown as such after the page is opened again.
 */
#include <regex>

#include <doctest/doctest.h>

#include "app/account/account_switch.h"
#include "app/wishes/channel_settings.h"
#include "app/wishes/settings.h"
#include "testing/server_settings.h"
#include "testing/walk.h"

// Changes made in the settings arrive, whatever happens to the window while they are on their way.
namespace {

using namespace discord::testing;
using app::wishes::OpenChannelSettings, app::wishes::OpenServerSettings, app::wishes::OpenUserSettings;
using Owner = ::testing::ServerSettingsTab;

constexpr std::string_view PNG = "\x89PNG\r\n\x1A\n and so on";

struct Change {
  app::Action page;
  // `way` leads up to the last step and may be empty, if that step can be taken as soon as the
  // page is open.
  const char *way, *last_step;  // the step that sends the change
};

// clang-format off
const Change CHANGES[] = {
    {OpenServerSettings{KITCHEN, "PROFILE"}, "SERVER DESCRIPTION > type Soup", "Save Changes"},
    {OpenServerSettings{KITCHEN, "TAG"}, "HEART", "Save Changes"},
    {OpenServerSettings{KITCHEN, "ENGAGEMENT"}, "Only @mentions", "Save Changes"},
    {OpenServerSettings{KITCHEN, "ENGAGEMENT"}, "", "Enable Server Widget"},
    {OpenServerSettings{KITCHEN, "BOOST_PERKS"}, "Show Boost progress bar", "Save Changes"},
    {OpenServerSettings{KITCHEN, "EMOJI"}, "", "Upload Emoji"},
    {OpenServerSettings{KITCHEN, "EMOJI"}, ":teapot: > press Ctrl+A > type samovar", "press Enter"},
    {OpenServerSettings{KITCHEN, "EMOJI"}, "teapot: Delete", "Delete"},
    {OpenServerSettings{KITCHEN, "STICKERS"}, "Upload Sticker > Browse > Related Emoji* > type fire", "Upload"},
    {OpenServerSettings{KITCHEN, "STICKERS"}, "Too Hot > Description > type Ouch", "Save"},
    {OpenServerSettings{KITCHEN, "SOUNDBOARD"}, "Kettle: Edit > Sound Name* > type Ouch", "Save"},
    {OpenServerSettings{KITCHEN, "ROLES"}, "Guests > ROLE NAME > type Soup", "Save Changes"},
    {OpenServerSettings{KITCHEN, "ROLES"}, "Guests > Permissions > Mute Members", "Save Changes"},
    {OpenServerSettings{KITCHEN, "ROLES"}, "", "Create Role"},
    {OpenServerSettings{KITCHEN, "ROLES"}, "Guests > Delete Role", "Okay"},
    {OpenServerSettings{KITCHEN, "INVITES"}, "", "potluck: Revoke invite"},
    {OpenServerSettings{KITCHEN, "ACCESS"}, "Enter a rule > type Sweep > press Enter", "Save Changes"},
    {OpenServerSettings{KITCHEN, "INTEGRATIONS"}, "View Webhooks", "New Webhook"},
    {OpenServerSettings{KITCHEN, "INTEGRATIONS"}, "View Webhooks > Oven Timer > NAME > type Soup", "Save Changes"},
    {OpenServerSettings{KITCHEN, "INTEGRATIONS"}, "Remove", "Remove"},
    {OpenServerSettings{KITCHEN, "MODERATION"}, "", "High"},
    {OpenServerSettings{KITCHEN, "BANS"}, "Mallory", "Revoke Ban"},
    {OpenServerSettings{KITCHEN, "GUILD_AUTOMOD"}, "Create > BLOCK WORDS > type ketchup", "Save"},
    {OpenServerSettings{KITCHEN, "GUILD_AUTOMOD"}, "Edit > BLOCK WORDS > type ketchup", "Save"},
    {OpenServerSettings{KITCHEN, "GUILD_TEMPLATES"}, "Template Title* > type Base", "Generate Template"},
    {OpenChannelSettings{GENERAL}, "CHANNEL TOPIC > type Soup", "Save Changes"},
    {OpenChannelSettings{GENERAL, "PERMISSIONS"}, "Deny Send Messages", "Save Changes"},
    {OpenChannelSettings{GENERAL, "PERMISSIONS"}, "", "Private Channel"},
    {OpenChannelSettings{QUESTIONS}, "Create Tag > type Soup", "Save"},
    {OpenUserSettings{"PROFILES"}, "Add your pronouns > type she/her", "Save Changes"},
};
// clang-format on

enum class Meanwhile : uint8_t { Nothing, Closes, OpensAgain, Reloads };

// Everything that was sent to the service.
std::string told(Owner& owner) {
  std::string all;
  for (const Seen& seen : owner.server.seen("/"))
    if (seen.method != "GET") all += seen.method + " " + seen.path + " " + seen.body.substr(0, 200) + "\n";
  // A path that ends in an 18-digit number ends in "ID" afterwards, so two runs can be compared.
  // Shorter numbers stay and must agree.
  static const std::regex new_ids("[0-9]{17,}|[0-9a-f]{32,}");  // they differ in each test world
  return std::regex_replace(all, new_ids, "ID");
}

struct Outcome {
  std::string told;
  size_t requests = 0;  // requests that were sent until the change was made
};

// Holds back the answer to request number `held` until `meanwhile` has happened.
Outcome make(const Change& change, Meanwhile meanwhile, size_t held) {
  Owner owner;
  const auto open = [&] {
    owner.ana.app.later(change.page);
    owner.server.settle();
  };
  owner.offer_files({{"pan.png", PNG}});
  open();
  if (*change.way) ::testing::walk(owner.ana, change.way);
  Outcome outcome;
  // The count starts after `way`, so request 1 is the first one that follows from the last step.
  size_t asked = 0;
  owner.server.weather = [&](const Seen& seen) {
    ++asked;
    // Keeps the number of the last request that wasn't a GET, with the GETs before it counted. For
    // GET, PATCH, GET it is 2: holding back the third couldn't affect the change.
    if (seen.method != "GET") outcome.requests = asked;
    // The count is raised before this test, so a `held` of 0 matches no request.
    return meanwhile != Meanwhile::Nothing && asked == held ? Fate::LateRequest : Fate::Fine;
  };
  ::testing::walk(owner.ana, change.last_step);
  if (meanwhile == Meanwhile::Reloads)
    owner.ana.app.later(app::reload_account);
  else if (meanwhile != Meanwhile::Nothing)
    owner.ana.app.later(app::wishes::CloseSettings{});
  // Lets the closing or reloading happen before the page is opened again.
  owner.server.settle();
  // The page opens here while the request is still held back, so it must cope with the late
  // answer. After Closes it opens only once everything has arrived.
  if (meanwhile != Meanwhile::Closes) open();
  // The function refers to locals that end before `owner` does, so it must not stay with the
  // server. It also stops the counting.
  owner.server.weather = {};
  owner.server.release();
  owner.server.settle();
  if (meanwhile == Meanwhile::Closes) open();
  // The page that is open now must show no trace of an unfinished save, nor a form or draft that
  // offers the change again.
  for (const char* left : {"Saving…", "Uploading…", "Creating…", "Deleting…", "unsaved changes", "Related Emoji"}) {
    INFO(std::string(left));
    CHECK_FALSE(owner.still_shows(left));
  }
  outcome.told = told(owner);
  return outcome;
}

}

TEST_CASE_FIXTURE(Owner, "what is on its way isn't offered again to whoever closes the settings or reloads") {
  open("ROLES");
  // The creation is held back, so the window closes or the account reloads before its answer is
  // there. doctest runs the case anew for each SUBCASE.
  server.weather = [](const Seen& seen) { return seen.method == "POST" ? Fate::LateAnswer : Fate::Fine; };
  click("Create Role");
  SUBCASE("closes") {
    ana.app.later(app::wishes::CloseSettings{});
  }
  SUBCASE("reloads") {
    ana.app.later(app::reload_account);
  }
  server.settle();
  open("ROLES");
  // If the button said "Create Role" again already, a second click would create a second role.
  CHECK(still_shows("Creating…"));
  server.release();
  CHECK(ana.shows("Create Role"));
}

TEST_CASE("what is changed in the settings arrives once, whatever becomes of their window meanwhile") {
  for (const Change& change : CHANGES) {
    INFO(std::string(change.way), " > ", std::string(change.last_step));
    const Outcome undisturbed = make(change, Meanwhile::Nothing, 0);
    // With three requests this makes nine runs, three disturbances for each request held back.
    for (size_t held = 1; held <= undisturbed.requests; ++held)
      for (const Meanwhile meanwhile : {Meanwhile::Closes, Meanwhile::OpensAgain, Meanwhile::Reloads}) {
        CAPTURE(int(meanwhile));
        CAPTURE(held);
        CHECK(make(change, meanwhile, held).told == undisturbed.told);
      }
  }
}
