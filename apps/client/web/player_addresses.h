#pragma once

#include <optional>
#include <string>
#include <string_view>

// Turns the address in an embed into that of the provider's embeddable player. None: there is no player.
namespace web {

inline constexpr char PLAYER_HOST[] = "talverno.localhost";  // the host of the page around every player

std::optional<std::string> autoplay_url(std::string_view provider, std::string_view video_address);

// The player's host if anybody could have made its page; empty for a known provider's player.
std::string unknown_host(std::string_view player_address);

struct ProviderPlayer {
  std::string address;
  float height = 0;
  bool operator==(const ProviderPlayer&) const = default;
};
std::optional<ProviderPlayer> spotify_player(std::string_view link);
std::optional<ProviderPlayer> apple_music_player(std::string_view link);

}
