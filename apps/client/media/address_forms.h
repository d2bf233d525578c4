#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// Address formats that several loaders share.
namespace video {

// The key under which an animation is kept. It never ends in ".gif", since the toolkit's own loaders would otherwise
// take it.
std::string loader_key(std::string_view address);
std::string_view bytes_uri(std::string_view key);  // the address of the file behind the key

// "KEY#vframe=12"
struct FrameAddress {
  std::string_view key;
  uint64_t frame = 0;
};
std::optional<FrameAddress> parse_frame_uri(std::string_view address);
std::string frame_uri(std::string_view key, uint64_t frame);

std::optional<uint64_t> parse_count(std::string_view digits);  // "12" or "+12"

}

namespace net_images {

// Whether the address begins with "https://" or belongs to the configured server.
bool is_network_address(std::string_view);

// Whether the address is of a file that the user has picked or pasted. All other "bytes://" addresses are the program's
// own.
bool is_picked_file(std::string_view address);

// The address of the file from which a frame comes. None: the address isn't a frame's.
std::optional<std::string_view> frame_source_uri(std::string_view address);

}
