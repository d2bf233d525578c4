#include <doctest/doctest.h>

#include "web/player_addresses.h"
#include "web/player_page.h"

TEST_CASE("a video's address gets what makes its provider's player start") {
  const struct {
    const char *provider, *address, *player;
  } CASES[] = {
      {"", "https://www.youtube.com/embed/a?v=a%20b&autoplay=0&t=10#x",
       "https://www.youtube.com/embed/a?v=a+b&t=10&autoplay=1&auto_play=1#x"},
      {"", "https://clips.twitch.tv/embed?parent=a&clip&parent=b",
       "https://clips.twitch.tv/embed?clip=&parent=talverno.localhost&autoplay=true"},
      {"TikTok", "https://t.example/", "https://t.example/?utm_source=discord.gg&autoplay=1"},
      {"", "https://player.vimeo.com/video/1", "https://player.vimeo.com/video/1?autoplay=1"},
      {"youtube", "HTTPS://Other.example/a?b", "https://other.example/a?b"},
      {"YouTube", "http://www.youtube.com/embed/a", ""},
      {"YouTube", "javascript:alert(1)", ""},
  };
  for (const auto& [provider, address, player] : CASES)
    CHECK(web::autoplay_url(provider, address).value_or("") == player);
}

TEST_CASE("a player is known by its host alone, whatever the embed says") {
  constexpr std::pair<const char*, const char*> HOSTS[] = {
      {"https://www.youtube.com/embed/a", ""},
      {"https://clips.twitch.tv/embed", ""},
      {"https://open.spotify.com/embed/track/a", ""},
      {"https://embed.music.apple.com/us/album/1", ""},
      {"https://www.youtube.com.evil.example/embed/a", "www.youtube.com.evil.example"},
      {"https://www.youtube.com@evil.example/", "evil.example"},
      {"https://www.youtub\u0435.com/", "www.xn--youtub-8of.com"},  // a Cyrillic letter
  };
  for (const auto& [address, host] : HOSTS) CHECK(web::unknown_host(address) == host);
}

TEST_CASE("a music link has a player as tall as its kind") {
  const struct {
    const char *link, *player;
    float height;
  } CASES[] = {
      {"https://open.spotify.com/intl-de/track/A1?si=x",
       "https://open.spotify.com/embed/track/A1?utm_source=discord&utm_medium=desktop", 80},
      {"https://open.spotify.com/user/ana/playlist/B2",
       "https://open.spotify.com/embed/playlist/B2?utm_source=discord&utm_medium=desktop", 352},
      {"https://open.spotify.com/track/", "", 0},
      {"https://open.spotify.com/track/A-1", "", 0},
      {"https://open.spotify.com/podcast/A1", "", 0},
      {"https://open.spotify.com.example/track/A1", "", 0},
      {"https://music.apple.com/us/album/a/1?x=y&i=456", "https://embed.music.apple.com/us/album/a/1?theme=dark&i=456",
       175},
      {"https://music.apple.com/en-gb/music-video/1",
       "https://embed.music.apple.com/en-gb/music-video/1?theme=dark&i=", 371},
      {"https://music.apple.com/EN/song/1", "https://embed.music.apple.com/EN/song/1?theme=dark&i=", 450},
      {"https://music.apple.com/us", "https://embed.music.apple.com/us?theme=dark&i=", 450},
  };
  for (const auto& [link, address, height] : CASES) {
    const auto player =
        web::spotify_player(link).value_or(web::apple_music_player(link).value_or(web::ProviderPlayer{}));
    CHECK(player.address == address);
    CHECK(player.height == height);
  }
}

TEST_CASE("a player's address can't leave its frame's attribute") {
  CHECK(
      web::player_page_html(R"(https://a/"><b>&amp;)", 0).contains(R"(src="https://a/&quot;&gt;&lt;b&gt;&amp;amp;")"));
}
