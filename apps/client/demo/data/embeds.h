#pragma once

#include <string>
#include <string_view>

#include "base/json/value.h"

// Embeds and attachments of the demo's messages: each kind of preview, player, picture and button once.
namespace demo {

inline constexpr std::string_view PAGE = "https://www.debian.org/intro/";
inline constexpr std::string_view REPOSITORY = "https://github.com/libsdl-org/SDL";
inline constexpr std::string_view MUSIC_VIDEO = "https://www.youtube.com/watch?v=aqz-KE-bpKQ";
inline constexpr std::string_view FILM = "https://vimeo.com/76979871";
inline constexpr std::string_view TRACK = "https://soundcloud.com/the-tentacles/eight-arms";
inline constexpr std::string_view SONG = "https://open.spotify.com/track/4cOdK2wGLETKBW3PvgPWqT";
inline constexpr std::string_view VIDEO_FILE = "https://example.com/flower.mp4";
std::string gif_page(std::string_view gif);

json::Value music_video_embed();
json::Value gif_embed(std::string_view gif);
json::Value token_embed();
json::Value token_buttons();
json::Value rich_embed();
json::Value link_embed();
json::Value article_embed();
json::Value gallery_embeds();
json::Value spoiler_embed();
json::Value film_embed();
json::Value track_embed();
json::Value song_embed();
json::Value video_file_embed();

json::Value gif_attachment(std::string_view gif);
json::Value picture_attachment();
json::Value video_attachments();  // a video, and a picture behind a spoiler

}
