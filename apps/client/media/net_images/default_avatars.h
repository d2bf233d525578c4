#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string_view>

#include "imaging/picture.h"

namespace net_images {

struct DefaultAvatar {
  imaging::Picture picture;
  std::array<uint8_t, 3> background;  // the picture's main colour; a search would find that of the bubble
};

// "…/embed/avatars/3.png": the avatars of people who haven't uploaded one, drawn here. None: another address.
std::optional<DefaultAvatar> default_avatar(std::string_view address);

}
