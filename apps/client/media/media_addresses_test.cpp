/*
 * Checks the sizes asked for in picture addresses and the expiry of attachment addresses. The
 * expiry checks compare with the real clock, so they use times far in the past or future.
 */
#include <doctest/doctest.h>

#include "discord/model/embed.h"
#include "media/media_addresses.h"

TEST_CASE("pictures are asked for in the size in which they are drawn") {
  using discord::model::EmbedMedia;
  const std::string photo = "https://media.discordapp.net/a/b.png";
  // Drawn sizes are in points, at 1.5 pixels each: 400 × 300 asks for 600 × 450. In the third row
  // 6000 × 4500 pixels exceed the file's 4000 × 3000, so the address stays; the second row has no
  // file size to compare with and asks anyway.
  const struct {
    EmbedMedia picture;
    toolkit::Vec2 drawn;
    std::string address;
  } CASES[] = {
      {{.url = photo, .width = 4000, .height = 3000}, {400, 300}, photo + "?width=600&height=450"},
      {{.url = photo + "?x=1"}, {4000, 3000}, photo + "?x=1&width=6000&height=4500"},
      {{.url = photo, .width = 4000, .height = 3000}, {4000, 3000}, photo},
      {{.url = "https://media.discordapp.net/a/b.GIF?x=1"}, {40, 30}, "https://media.discordapp.net/a/b.GIF?x=1"},
      {{.url = "https://example.org/b.png"}, {40, 30}, "https://example.org/b.png"},
      {{.url = "https://example.org/b.png", .proxy_url = "https://images-ext-1.discordapp.net/x/b.png"},
       {20, 10},
       "https://images-ext-1.discordapp.net/x/b.png?width=30&height=15"},
  };
  for (const auto& [picture, drawn, address] : CASES) CHECK(media::proxy_image_url(picture, drawn, 1.5f) == address);
  CHECK(media::spoiler_preview_url("a?b#c") == "a?b&format=webp&width=24&height=24");
}

TEST_CASE("the address of an attachment is good until the time that it names") {
  const std::string file = "https://cdn.discordapp.com/attachments/1/2/a.png";
  // An attachment without an expiry counts as expired.
  CHECK(media::has_expired(file));
  CHECK(media::has_expired(file + "?ex=65d903de&is=65c68ede&hm=24&"));
  CHECK_FALSE(media::has_expired(file + "?ex=ffffffff&is=65c68ede&hm=24&"));
  // The expiry is found behind other parameters too, and on the proxy host.
  CHECK(media::has_expired("https://media.discordapp.net/attachments/1/2/a.gif?width=20&ex=65d903de"));
  CHECK_FALSE(media::has_expired("https://cdn.discordapp.com/emojis/1.webp"));
  CHECK_FALSE(media::has_expired("https://example.org/attachments/1/2/a.png"));
}
