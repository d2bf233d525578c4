#pragma once

#include <optional>
#include <string>
#include <string_view>

// From the address in an embed to the provider's embeddable player. None: it has no player.
namespace web {

inline constexpr char PLAYER_HOST[] = "talverno.localhost";  // of the page around every player

std::optional<std::string> autoplay_url(std::string_view provider, std::string_view video_address);

// The host of a page that anybody can have made; empty for a provider's own player.
std::string unknown_host(std::string_view player_address);

struct ProviderPlayer {
  std::string address;
  float height = 0;
  bool operator==(const ProviderPlayer&) const = default;
};
std::optional<ProviderPlayer> spotify_player(std::string_view link);
std::optional<ProviderPlayer> apple_music_player(std::string_view link);

}
