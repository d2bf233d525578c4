#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace web {

// A page with the provider's player in a frame that fills it. The page posts "fs1" when full screen begins, and "fs0"
// when it ends.
std::string player_page_html(std::string_view address, uint32_t background);

// A page without a player, which opens the connections that the next player will need.
inline constexpr char BLANK_PLAYER_PAGE[] =
    R"(<!doctype html><html><head><meta charset="utf-8"><link rel="preconnect" href="https://www.youtube.com">)"
    R"(<link rel="preconnect" href="https://i.ytimg.com"><link rel="preconnect" href="https://open.spotify.com">)"
    R"(<style>html,body{margin:0;height:100%;background:#000}</style></head><body></body></html>)";

}
