/*
 * Checks that an answer which comes late doesn't disturb what the user has typed since. Each entry
 * of FORMS is filled in and saved while the server holds back its answer, then typed in again, and
 * saved a second time after the release. The methods noted on the way show what each save did. The
 * webhook case does the same with an editor that is opened while another webhook is being created.
 */
#include <doctest/doctest.h>

#include "app/wishes/channel_settings.h"
#include "app/wishes/settings.h"
#include "testing/server_settings.h"
#include "testing/walk.h"

namespace {

using namespace discord::testing;
using Owner = ::testing::ServerSettingsTab;

constexpr std::string_view PNG = "\x89PNG\r\n\x1A\n and so on";

struct Form {
  app::Action page;
  const char *filled_in, *field;
  // "POST", "PATCH" means that the first save creates and the second changes what was created. A
  // second POST would make another one.
  std::vector<std::string> methods;  // the methods of the two saves
};

// clang-format off
const Form FORMS[] = {
    {app::wishes::OpenServerSettings{KITCHEN, "GUILD_AUTOMOD"}, "Create > BLOCK WORDS > type ketchup > Save", "BLOCK WORDS", {"POST", "PATCH"}},
    {app::wishes::OpenServerSettings{KITCHEN, "GUILD_AUTOMOD"}, "Edit > BLOCK WORDS > type ketchup > Save", "BLOCK WORDS", {"PATCH", "PATCH"}},
    {app::wishes::OpenServerSettings{KITCHEN, "STICKERS"}, "Upload Sticker > Browse > Related Emoji* > type fire > Upload", "Description", {"POST", "PATCH"}},
    {app::wishes::OpenServerSettings{KITCHEN, "STICKERS"}, "Too Hot > Description > type Ouch > Save", "Description", {"PATCH", "PATCH"}},
    {app::wishes::OpenServerSettings{KITCHEN, "SOUNDBOARD"}, "Kettle: Edit > Sound Name* > type Ouch > Save", "Sound Name*", {"PATCH", "PATCH"}},
    {app::wishes::OpenChannelSettings{QUESTIONS}, "Create Tag > type Soup > Save", "Name", {"POST", "PUT"}},
};
// clang-format on

}

TEST_CASE("what is typed while a form is being saved stays in it, as a change of what was saved") {
  for (const Form& form : FORMS) {
    INFO(std::string(form.filled_in));
    Owner owner;
    owner.offer_files({{"pan.png", PNG}});
    owner.ana.app.later(form.page);
    std::vector<std::string> methods;
    owner.server.weather = [&](const Seen& seen) {
      // Reading goes through at once and isn't noted, so `methods` holds only the saves.
      if (seen.method == "GET") return Fate::Fine;
      methods.push_back(seen.method);
      return Fate::LateAnswer;
    };
    ::testing::walk(owner.ana, form.filled_in);
    ::testing::walk(owner.ana, form.field);
    owner.ana.type("crisps");
    owner.server.release();
    CHECK(owner.still_shows("crisps"));
    ::testing::walk(owner.ana, "Save");
    owner.server.release();
    CHECK(methods == form.methods);
    // Nothing was typed during the second save, so its answer closes the form.
    CHECK_FALSE(owner.still_shows("Save"));
  }
}

TEST_CASE_FIXTURE(Owner, "a new webhook leaves the editor alone in which its user has gone on to write") {
  open("INTEGRATIONS");
  click("View Webhooks");
  server.weather = [](const Seen& seen) { return seen.method == "POST" ? Fate::LateAnswer : Fate::Fine; };
  click("New Webhook");
  // Another webhook's editor is opened while the new one is still unanswered; the answer must not
  // replace it.
  click("Oven Timer");
  click("NAME");
  retype("Bread is ready");
  server.release();
  CHECK(still_shows("Bread is ready"));
  CHECK(ana.shows("Carrier Pigeon"));
}
