#include <doctest/doctest.h>
#include <unistd.h>

#include "app/settings/preferences.h"
#include "base/files.h"
#include "local/prefs/appearance.h"
#include "local/prefs/applied.h"
#include "local/prefs/chat.h"
#include "testing/client.h"

TEST_CASE("a preference lives on in the file and shows at once") {
  const auto path = std::filesystem::temp_directory_path() / ("talverno-app-prefs-" + std::to_string(getpid()));
  {
    testing::Client client;
    prefs::load(client.app, path);
    client.app.state<prefs::Appearance>().toast_seconds = 30;
    client.app.state<prefs::Chat>().chat_font_size = 20;
    prefs::save(client.app);
    CHECK(prefs::applied().chat.chat_font_size == 20);
    prefs::finish(client.app);
  }
  testing::Client client;
  prefs::load(client.app, path);
  CHECK(client.app.state<prefs::Appearance>().toast_seconds == 30);
  CHECK(client.app.state<prefs::Chat>().chat_font_size == 20);
  testing::Client untouched;
  prefs::apply(untouched.app);
  std::filesystem::remove(path);
}
