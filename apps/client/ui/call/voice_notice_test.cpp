/*
 * Writes a last-call record for ana's own user and the staged channel to a file, loads it, and
 * checks that the notice is drawn, is heard exactly once and is gone after an answer. Doctest runs
 * the body again for the second subcase, so both answers start from a freshly loaded record.
 */
#include <doctest/doctest.h>
#include <unistd.h>

#include "base/files.h"
#include "calls/last_call.h"
#include "testing/heard.h"
#include "ui/call/staged_call_test.h"
#include "ui/call/voice_notice.h"

namespace ui::call {

TEST_CASE_FIXTURE(StagedCall, "voice notice: the call of the last run is offered until that is answered") {
  // The process id keeps test runs at the same time from sharing the file.
  const auto file = std::filesystem::temp_directory_path() / fmt::format("talverno-voice-notice-{}", getpid());
  REQUIRE(files::replace(file, fmt::format(R"({{"user":{},"channel":{}}})", id("ana").value, channel.value)));
  voice_call::load_last_call(ana.app, file);
  std::filesystem::remove(file);
  CHECK(ana.shows("Reconnect"));
  picture("notice");
  testing::listen(ana);
  const auto is_spoken = [](const auto& node) {
    return node.role == screen_reader::Role::Notice && node.name.starts_with("You were in a voice channel");
  };
  CHECK(std::ranges::count_if(testing::heard_window(ana).nodes, is_spoken) == 1);
  SUBCASE("dismissed") {
    ana.click("Dismiss");
  }
  SUBCASE("accepted") {
    ana.click("Reconnect");
    CHECK(voice_call::is_in(ana.app, channel));
  }
  CHECK(!ana.shows("Reconnect"));
}

}
