#include <map>

#include <doctest/doctest.h>

#include "backend/tasks/theme_stylesheet.h"
#include "net/runtime.h"

namespace {

// Each sheet's text ends with a letter that names it.
struct Web {
  std::map<std::string, std::string> sheets;
  std::vector<std::string> asked{};

  net::Task<Result<std::string>> fetch(std::string address) {
    asked.push_back(address);
    if (!sheets.contains(address)) co_return std::unexpected(base::Error{"HTTP 404"});
    co_return sheets[address];
  }

  net::Task<> load(std::string link, std::string& order) {
    const auto css = co_await backend::fetch_theme_css(link, [this](std::string address) { return fetch(address); });
    for (const char letter : css.value_or(""))
      if (letter >= 'A' && letter <= 'Z') order += letter;
  }

  std::string order_of(std::string link) {
    std::string order;
    net::run_loop(load(std::move(link), order));
    return order;
  }
};

TEST_CASE("theme: imports stand before what imports them, three levels deep, without web fonts or missing ones") {
  Web web{{{"https://raw.githubusercontent.com/o/r/main/t.css",
            "@import 'https://a'; @import 'https://fonts.googleapis.com/f'; @import 'https://gone'; @import "
            "'https://b'; T"},
           {"https://a", "@import 'https://c'; A"},
           {"https://b", "B"},
           {"https://c", "@import 'https://d'; C"},
           {"https://d", "@import 'https://e'; D"},
           {"https://e", "E"}}};
  CHECK(web.order_of(" https://github.com/o/r/blob/main/t.css ") == "DCBAT");
  CHECK(web.asked.size() == 6);
}

TEST_CASE("theme: endless imports end") {
  std::string itself, missing;
  for (int i = 0; i < 1000; ++i) itself += "@import 'https://self';", missing += "@import 'https://gone';";
  Web web{{{"https://self", itself + "S"}, {"https://m", missing + "M"}}};
  CHECK(web.order_of("https://self").size() == 13);
  CHECK(web.order_of("https://m") == "M");
  CHECK(web.asked.size() < 100);
}

}
