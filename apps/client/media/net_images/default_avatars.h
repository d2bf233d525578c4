#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

namespace net_images {

// "…/embed/avatars/3.png": people without a picture of their own. None: another address.
std::optional<std::shared_ptr<const std::string>> default_avatar(std::string_view address);

}
