/*
 * Takes the settings through a real file in the temporary folder, named after the process so that
 * parallel runs don't meet. One client changes and saves them, and a second one must read them
 * back. The other test blocks the file's path and follows the notice until the path is free again.
 */
#include <doctest/doctest.h>
#include <unistd.h>

#include "app/settings/preferences.h"
#include "app/toasts.h"
#include "base/files.h"
#include "local/prefs/appearance.h"
#include "local/prefs/applied.h"
#include "local/prefs/chat.h"
#include "style/fonts.h"
#include "testing/client.h"
#include "text/i18n.h"

TEST_CASE("a preference lives on in the file and shows at once") {
  const auto path = std::filesystem::temp_directory_path() / ("talverno-app-prefs-" + std::to_string(getpid()));
  {
    testing::Client client;
    prefs::load(client.app, path);
    client.app.state<prefs::Appearance>().toast_seconds = 30;
    client.app.state<prefs::Appearance>().locale = "de";
    client.app.state<prefs::Chat>().chat_font_size = 20;
    prefs::save(client.app);
    CHECK(prefs::applied().chat.chat_font_size == 20);
    CHECK(fonts::chat_size() == 20);
    prefs::finish(client.app);
  }
  testing::Client client;
  prefs::load(client.app, path);
  CHECK(client.app.state<prefs::Appearance>().toast_seconds == 30);
  CHECK(i18n::translate("Cancel") == "Abbrechen");
  CHECK(client.app.state<prefs::Chat>().chat_font_size == 20);
  // The language and the applied settings belong to the process, not to a client. They are put
  // back here, or later tests would run in German with a chat font of 20.
  i18n::set_language("en-US");
  testing::Client untouched;
  prefs::apply(untouched.app);
  std::filesystem::remove(path);
}

TEST_CASE("settings that the disk doesn't take are told until it takes them") {
  const auto path = std::filesystem::temp_directory_path() / ("talverno-full-" + std::to_string(getpid()));
  testing::Client client;
  const auto toasts = [&] {
    files::wait_until_kept();
    client.screen.advance(5);
    client.screen.frame([&](toolkit::Context& ctx) { prefs::tell_unsaved(client.app, ctx); });
    return client.app.state<app::Toasts>().list;
  };
  // A folder that isn't empty can't be replaced by a file, so the write fails. Once it is gone,
  // the same settings are written without a second call of keep.
  std::filesystem::create_directories(path / "in its way");
  files::keep(path, "settings");
  REQUIRE(toasts().size() == 1);
  CHECK(toasts()[0].text.shown() == "Your settings can't be saved on this computer (Is a directory).");
  std::filesystem::remove_all(path);
  CHECK(toasts().empty());
  std::filesystem::remove(path);
}
