#include <doctest/doctest.h>

#include "voice/signaling/endpoint.h"

TEST_CASE("endpoint: a token goes only to the service's media domain, or to the server that the user chose") {
  const std::string missing = "Missing Discord voice endpoint", invalid = "Invalid Discord voice endpoint",
                    outside = "Voice endpoint is outside Discord media";
  struct Case {
    std::string named, server, outcome;
  };
  const Case cases[]{
      {" A.discord.media:443 ", "", "wss://a.discord.media/?v=8"},
      {"wss://a.discord.media:2083/", "", "wss://a.discord.media:2083/?v=8"},
      {"a.discord.media/x/y", "", "wss://a.discord.media/x/y?v=8"},
      {"wss://", "", missing},
      {"/", "", missing},
      {"discord.media", "", outside},
      {"adiscord.media", "", outside},
      {"evil.example/a.discord.media", "", outside},
      {"a.discord.media/x//y", "", invalid},
      {"a.discord.media/../y", "", invalid},
      {"a.discord.media/" + std::string(129, 'x'), "", invalid},
      {"evil.example#.discord.media", "", invalid},
      {"evil.example\\.discord.media", "", invalid},
      {"me@a.discord.media", "", invalid},
      {std::string(243, 'a') + ".discord.media", "", invalid},
      {"ws://a.discord.media", "https://discord.com", invalid},
      {"wss://discord.com", "https://discord.com", outside},
      {"canary.discord.com:443", "https://canary.discord.com", outside},
      {"ws://home.example:81/voice?x=1", "http://HOME.example:80", "ws://home.example:81/voice?v=8 custom"},
      {"wss://home.example", "https://home.example", "wss://home.example/?v=8 custom"},
      {"ws://home.example", "https://home.example", invalid},
      {"wss://home.example/#x", "https://home.example", invalid},
      {"home.example:3004", "https://home.example", "wss://home.example:3004/?v=8 custom"},
      {"home.example:3004", "http://home.example:3001", "ws://home.example:3004/?v=8 custom"},
      {"other.example:3004", "http://home.example:3001", outside},
      {"a.discord.media:443", "http://home.example:3001", "wss://a.discord.media/?v=8"},
      {"wss://other.example", "https://home.example", outside},
  };
  for (const Case& row : cases) {
    const auto endpoint = voice::signaling::parse_voice_endpoint(row.named, row.server);
    CAPTURE(row.named);
    CHECK((endpoint ? endpoint->url + (endpoint->is_custom_server ? " custom" : "") : endpoint.error().text) ==
          row.outcome);
  }
}
