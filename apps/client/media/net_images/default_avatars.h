#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string_view>

#include "imaging/picture.h"

namespace net_images {

struct DefaultAvatar {
  imaging::Picture picture;
  std::array<uint8_t, 3> background;  // the bubble would outshine it in a search for the picture's colour
};

// "…/embed/avatars/3.png": people without a picture of their own. None: another address.
std::optional<DefaultAvatar> default_avatar(std::string_view address);

}
