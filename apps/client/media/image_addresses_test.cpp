/*
 * Checks how picture addresses are built: still forms of animated pictures, custom emoji, size
 * parameters, profile effects and avatar decorations. The first case also installs an animation
 * player and changes the motion settings and the applied preferences, which later calls read, so
 * its steps depend on their order and it puts these back at the end.
 */
#include <doctest/doctest.h>

#include "discord/model/user.h"
#include "local/prefs/applied.h"
#include "media/image_addresses.h"

using namespace media;

TEST_CASE("image addresses: animations stand still unless they may move") {
  struct Case {
    const char *address, *still;
  };
  // On the avatar and icon paths a GIF becomes a PNG, and a doubled .gif ending is replaced whole.
  // Stickers and other hosts get #still, which takes the place of an existing fragment. The host
  // must match in full: a longer name that starts the same way counts as another host.
  constexpr Case CASES[] = {
      {"https://x.y/a.png?b#c", "https://x.y/a.png?b#c"},
      {"https://x.y/a.gif?x=1#frag", "https://x.y/a.gif?x=1#still"},
      {"https://cdn.discordapp.com/avatars/1/a_b.gif?size=128",
       "https://cdn.discordapp.com/avatars/1/a_b.png?size=128"},
      {"https://cdn.discordapp.com/icons/1/a.gif.gif", "https://cdn.discordapp.com/icons/1/a.png"},
      {"https://cdn.discordapp.com/stickers/1.gif", "https://cdn.discordapp.com/stickers/1.gif#still"},
      {"https://cdn.discordapp.com.evil.org/avatars/1.gif", "https://cdn.discordapp.com.evil.org/avatars/1.gif#still"},
  };
  for (const auto& [address, still] : CASES) CHECK(still_image_url(address) == still);

  CHECK(custom_emoji_url({7}, true, 48) == "https://cdn.discordapp.com/emojis/7.webp?size=48");
  play_animations([](std::string_view address) { return std::string(address) + "#vframe=3"; });
  CHECK(custom_emoji_url({7}, true, 48) == "https://cdn.discordapp.com/emojis/7.webp?size=48&animated=true#vframe=3");
  CHECK(custom_emoji_url({7}, false, 48) == "https://cdn.discordapp.com/emojis/7.webp?size=48");
  set_motion({.emoji = false});
  CHECK(custom_emoji_url({7}, true, 48) == "https://cdn.discordapp.com/emojis/7.webp?size=48");
  // The default motion comes back first, so that the preferences alone hold the next emoji still.
  set_motion({});
  prefs::set_applied({.appearance = {.reduced_motion = true, .reduced_motion_sync = false}});
  CHECK(custom_emoji_url({7}, true, 48) == "https://cdn.discordapp.com/emojis/7.webp?size=48");
  prefs::set_applied({});
  play_animations({});
}

TEST_CASE("image addresses: sizes") {
  CHECK(with_size_param("https://a/b?size=4096&x=1", 64) == "https://a/b?size=64&x=1");
  CHECK(with_size_param("https://a/b?size=", 64) == "https://a/b?size=64");
  CHECK(with_size_param("https://a/b", 64) == "https://a/b");
  // 65 goes up to 128, while 700 comes down to 640.
  for (const auto& [width, shown] : {std::pair(10.f, "64"), {64.f, "64"}, {65.f, "128"}, {700.f, "640"}})
    CHECK(profile_effect_uri("x", width) == std::string("x#@effect=") + shown);
}

TEST_CASE("image addresses: avatar decorations") {
  discord::model::User user;
  CHECK_FALSE(avatar_decoration_url(user, true));
  user.avatar_decoration_data = {.asset = "a_1"};
  CHECK(avatar_decoration_url(user, true) ==
        "https://cdn.discordapp.com/avatar-decoration-presets/a_1.png?size=96&passthrough=false");
}
