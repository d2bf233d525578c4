/*
 * Sets filters and a maximum level that the whole program shares, then compares the file with the
 * one record that may pass both.
 */
#include <filesystem>
#include <fstream>
#include <iterator>

#include <doctest/doctest.h>

#include "base/log.h"

namespace {

struct Id {
  int value;
};
// Overload resolution in base::logged finds this through the namespace of Id.
std::string to_string(Id id) {
  return "#" + std::to_string(id.value);
}

}

TEST_CASE("log: the longest target decides, and the file gets what passes") {
  const auto path = std::filesystem::temp_directory_path() / ("talverno-log-test-" + std::to_string(getpid()));
  log::set_filter("info,talverno=debug,talverno::voice=warn,net=trace");
  CHECK(log::enabled(log::Level::Info, "other"));
  CHECK_FALSE(log::enabled(log::Level::Debug, "other"));
  CHECK(log::enabled(log::Level::Debug, "talverno::app"));
  CHECK_FALSE(log::enabled(log::Level::Info, "talverno::voice::mix"));
  CHECK_FALSE(log::enabled(log::Level::Debug, "net::http"));

  REQUIRE(log::open_file(path));
  log::debug("other", "unseen {}", 1);
  // The escape character, the control character C2 9B and the carriage return are dropped, and the
  // stray byte 9B becomes U+FFFD. The "e" is written \x65 because a plain one would count as
  // another digit of \x9B.
  log::info("talverno::app", "nav: opened {} in {}\nand more", Id{7}, "a\033[2J s\xC2\x9B\x9B\x65rver\r");
  log::set_max_level(log::Level::Info);
  log::debug("talverno::app", "capped");
  log::set_max_level(log::Level::Trace);
  log::set_filter("warn");

  std::ifstream file(path);
  const std::string text(std::istreambuf_iterator<char>(file), {});
  // Compares up to the end of the file, so an unseen or capped record would fail here too.
  CHECK(text.substr(text.find(' ')) ==
        " INFO  talverno::app] nav: opened #7 in a[2J s\xEF\xBF\xBD\x65rver\n    and more\n");
  std::filesystem::remove(path);
}
