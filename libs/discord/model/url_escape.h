#pragma once

#include <string>
#include <string_view>

namespace discord::model {

// Letters, digits and the kept characters stay, every other byte becomes "%XX".
std::string url_escape(std::string_view text, std::string_view kept = "-._~");

}
