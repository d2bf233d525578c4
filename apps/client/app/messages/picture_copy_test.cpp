#include <doctest/doctest.h>

#include "app/messages/picture_copy.h"
#include "app/toasts.h"
#include "testing/client.h"

namespace app {

TEST_CASE("a saved picture is called as at its address, with the ending of what it is") {
  const struct {
    const char *address, *bytes, *name;
  } CASES[] = {
      {"https://x.org/a/photo.final.jpeg?size=64#x", "\xff\xd8\xff\xe0", "photo.final.jpg"},
      {"https://x.org/a/photo.final.jpeg", "GIF89a", "photo.final.gif"},
      {"https://x.org/a/", "\x89PNG\r\n\x1a\n", "image.png"},
      {"https://x.org/a/photo.png", "sizeftypavif", "photo.avif"},
      {"https://x.org/a/plain", "", "plain.png"},
      {"https://x.org/a/%E5%86%99%20b%2F..%0A.png", "", "写 b_.._.png"},
  };
  for (const auto& [address, bytes, name] : CASES) CHECK(picture_file_name(address, bytes) == name);
}

TEST_CASE("a picture that can't be loaded is told once") {
  testing::Client client;
  copy_picture(client.app, "bytes://missing");
  client.screen.frames(3, [&](toolkit::Context& ctx) { finish_picture_copies(client.app, ctx); });
  REQUIRE(client.app.state<Toasts>().list.size() == 1);
  CHECK(client.app.state<Toasts>().list[0].text.shown() == "Couldn't load that image.");
}

}
