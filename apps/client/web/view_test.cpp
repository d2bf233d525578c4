#include <doctest/doctest.h>

#include "web/addresses.h"
#include "web/view.h"

TEST_CASE("a page is placed in pixels, and cut to its clip and to what covers it") {
  const toolkit::Rect rect{{10, -20}, {110, 30}};
  CHECK(web::compute_placement({rect, {{0, 0}, {100, 100}}}, 1.5) ==
        platform::WebPlace{{15, -30, 150, 75}, {0, 30, 135, 45}, 1.5});
  CHECK_FALSE(web::compute_placement({rect, {{0, 28.1f}, {100, 100}}}, 1.5));

  const toolkit::Rect notice{{50, 10}, {200, 20}}, dialog{{0, -50}, {200, 50}}, beside{{0, 40}, {200, 50}};
  CHECK(web::compute_placement({rect}, 1, std::vector{notice, beside})->covers ==
        std::vector<platform::PixelBox>{{40, 30, 60, 10}});
  CHECK_FALSE(web::compute_placement({rect}, 1, std::vector{dialog}));
}

TEST_CASE("an origin is matched whole") {
  const std::string origins[] = {"https://discord.com", web::BELOW_HCAPTCHA};
  for (const char* address : {"https://DISCORD.com:443/login?a", "https://a.b.hcaptcha.com/"})
    CHECK_MESSAGE(platform::has_origin(address, origins), std::string(address));
  for (const char* address : {"http://discord.com/", "https://discord.com:8443/", "https://ana@discord.com/",
                              "https://discord.com.example/", "https://a.discord.com/", "https://nothcaptcha.com/",
                              "https://example.org/.hcaptcha.com", "blob:https://discord.com/1", "about:blank", ""})
    CHECK_MESSAGE(!platform::has_origin(address, origins), std::string(address));
}
