#include <doctest/doctest.h>

#include "drawcore/text/emoji_pictures.h"
#include "media/emoji_images.h"
#include "testing/made_clock.h"
#include "toolkit/testing.h"

using namespace toolkit;
using namespace std::chrono_literals;

TEST_CASE("emoji images: an emoji that the font doesn't know shows its first part") {
  CHECK(emoji::image_url("😀") == "https://talverno.localhost/emoji/1f600.png");
  CHECK(emoji::image_url("❤\uFE0F\u200D🔥") == "https://talverno.localhost/emoji/2764-200d-1f525.png");
  CHECK(emoji::image_url("👍🏽\u200D👍") == "https://talverno.localhost/emoji/1f44d-1f3fd.png");
}

TEST_CASE("emoji images: their addresses load within a few frames") {
  toolkit::testing::Harness screen;
  emoji::install_images(screen.ctx());
  std::vector<std::string> addresses;
  for (char last = '0'; last <= '9'; ++last)
    for (const char* start : {"1f60", "1f61", "1f62", "1f63"})
      addresses.push_back(std::string("https://talverno.localhost/emoji/") + start + last + ".png");

  size_t ready = 0;
  const auto draw = [&](Context& ctx) {
    ready = 0;
    for (const auto& address : addresses) ready += std::holds_alternative<Texture>(ctx.load_texture(address));
  };
  screen.frame(draw);
  CHECK(ready > 0);
  CHECK(ready < addresses.size());
  screen.frames(2, draw);
  CHECK(ready == addresses.size());
}

TEST_CASE("emoji images: an emoji that the font doesn't know is a box with a name") {
  const std::string unknown = "\U0001F6D8";  // a landslide, which the font knows on a Debian 13 with its updates
  toolkit::testing::Harness screen;
  emoji::install_images(screen.ctx());
  screen.frame(
      [&](Context& ctx) { CHECK(std::holds_alternative<Texture>(ctx.load_texture(emoji::image_url(unknown)))); });
  const bool is_known = drawcore::text::has_emoji_picture(unknown);
  CHECK(emoji::name_of_unknown(unknown) == (is_known ? "" : ":landslide:"));
  CHECK(emoji::name_of_unknown("😀").empty());
}

TEST_CASE("emoji images: after a look through the picker, the latest fifty stay") {
  ::testing::MadeClock clock;
  toolkit::testing::Harness screen;
  emoji::install_images(screen.ctx());
  const auto draw = [&](char32_t first, int count) {
    return screen.frame([&](Context& ctx) {
      for (int i = 0; i < count; ++i)
        ctx.load_texture(fmt::format("https://talverno.localhost/emoji/{:x}.png", uint32_t(first) + uint32_t(i)));
    });
  };
  size_t gone = 0;
  for (char32_t first = U'\U0001F400'; first < U'\U0001F4C8'; first += 20) {
    gone += draw(first, 20).textures.frees.size();
    clock.pass(1s);
  }
  clock.pass(1min);
  for (int i = 0; i < 2; ++i) gone += draw(U'\U0001F4B4', 20).textures.frees.size();
  CHECK(gone == 150);
}

TEST_CASE("emoji images: when one scrolls back in the picker, all are there in the first frame") {
  toolkit::testing::Harness screen;
  emoji::install_images(screen.ctx());
  int ready = 0;
  const auto draw = [&](char32_t first, int count) {
    screen.frame([&](Context& ctx) {
      ready = 0;
      for (int i = 0; i < count; ++i)
        ready += std::holds_alternative<Texture>(
            ctx.load_texture(fmt::format("https://talverno.localhost/emoji/{:x}.png", uint32_t(first) + uint32_t(i))));
    });
  };
  for (char32_t first = U'\U0001F400'; first < U'\U0001F4C8'; first += 20) draw(first, 20);
  draw(U'\U0001F400', 70);
  CHECK(ready == 70);
}
