#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

namespace net_images {

// "…/embed/avatars/3.png": people without a picture of their own. None: another address.
std::optional<std::shared_ptr<const std::string>> default_avatar(std::string_view address);

// What lies behind its speech bubble, which would outshine it in a search for the picture's colour.
std::optional<std::array<uint8_t, 3>> default_avatar_colour(std::string_view address);

}
