#include "web/player_addresses.h"

#include <algorithm>
#include <cctype>
#include <vector>

#include <fmt/format.h>

#include "base/text/characters.h"
#include "base/text/encodings.h"
#include "base/text/strings.h"
#include "base/text/url.h"

namespace web {
namespace {

using Query = std::vector<std::pair<std::string, std::string>>;

struct VideoSite {
  std::string_view provider, host;  // one match is enough; a host that begins with "." means a whole domain
  Query autoplay;
};
const VideoSite VIDEO_SITES[] = {
    {"YouTube", "www.youtube.com", {{"autoplay", "1"}, {"auto_play", "1"}}},
    {"Twitch", ".twitch.tv", {{"parent", PLAYER_HOST}, {"autoplay", "true"}}},
    {"TikTok", "www.tiktok.com", {{"utm_source", "discord.gg"}, {"autoplay", "1"}}},
    {"", "w.soundcloud.com", {{"auto_play", "true"}}},
    {"", "player.vimeo.com", {{"autoplay", "1"}}},
    {"", "open.spotify.com", {}},
    {"", "embed.music.apple.com", {}},
};

constexpr std::pair<std::string_view, float> SPOTIFY_HEIGHTS[] = {{"track", 80},  {"show", 232},   {"episode", 232},
                                                                  {"album", 352}, {"artist", 352}, {"playlist", 352}};

Query query_of(const text::Url& url) {
  Query query;
  if (!url.query) return query;
  for (const std::string_view piece : text::split(*url.query, '&')) {
    const size_t sign = std::min(piece.find('='), piece.size());
    if (!piece.empty())
      query.emplace_back(text::form_decode(piece.substr(0, sign)),
                         text::form_decode(piece.substr(std::min(sign + 1, piece.size()))));
  }
  return query;
}

void set_query_params(text::Url& url, const Query& wanted) {
  Query query = query_of(url);
  for (const auto& pair : wanted) std::erase_if(query, [&](const auto& old) { return old.first == pair.first; });
  query.insert(query.end(), wanted.begin(), wanted.end());
  std::string written;
  for (const auto& [key, value] : query)
    written += fmt::format("{}{}={}", written.empty() ? "" : "&", text::form_encode(key), text::form_encode(value));
  url.query = written;
}

bool is_site(const VideoSite& site, std::string_view provider, const std::string& host) {
  if (!provider.empty() && provider == site.provider) return true;
  return site.host.starts_with('.') ? ('.' + host).ends_with(site.host) : host == site.host;
}

// "us", "en-gb"
bool is_storefront(std::string_view segment) {
  return (segment.size() == 2 || segment.size() == 5) &&
         std::ranges::all_of(segment, [](char c) { return (c >= 'a' && c <= 'z') || c == '-'; });
}

}

std::optional<std::string> autoplay_url(std::string_view provider, std::string_view video_address) {
  auto url = text::parse_url(video_address);
  if (!url || url->scheme != "https") return {};
  const auto site =
      std::ranges::find_if(VIDEO_SITES, [&](const VideoSite& site) { return is_site(site, provider, *url->host); });
  if (site != std::end(VIDEO_SITES) && !site->autoplay.empty()) set_query_params(*url, site->autoplay);
  return to_string(*url);
}

std::string unknown_host(std::string_view player_address) {
  const std::string host = text::parse_url(player_address).value_or(text::Url{}).host.value_or("");
  const auto is_known = [&](const VideoSite& site) { return is_site(site, {}, host); };
  return std::ranges::any_of(VIDEO_SITES, is_known) ? "" : host;
}

std::optional<ProviderPlayer> spotify_player(std::string_view link) {
  const auto url = text::parse_url(link);
  if (!url || url->host != "open.spotify.com") return {};
  auto segments = text::split(url->path, '/');
  std::erase_if(segments, [](std::string_view segment) { return segment.empty() || segment.starts_with("intl-"); });
  if (segments.size() < 2) return {};
  const size_t first = segments.size() >= 4 && segments[0] == "user" && segments[2] == "playlist" ? 2 : 0;
  const std::string_view kind = segments[first], id = segments[first + 1];
  const auto known = std::ranges::find_if(SPOTIFY_HEIGHTS, [&](const auto& row) { return row.first == kind; });
  if (known == std::end(SPOTIFY_HEIGHTS)) return {};
  if (!std::ranges::all_of(id, [](unsigned char c) { return std::isalnum(c); })) return {};
  return ProviderPlayer{
      fmt::format("https://open.spotify.com/embed/{}/{}?utm_source=discord&utm_medium=desktop", kind, id),
      known->second};
}

std::optional<ProviderPlayer> apple_music_player(std::string_view link) {
  constexpr float SONG = 175, VIDEO = 371, LIST = 450;
  const auto url = text::parse_url(link);
  if (!url || url->host != "music.apple.com") return {};
  const std::string path = url->path.substr(std::min(url->path.find_first_not_of('/'), url->path.size()));
  auto segments = text::split(path, '/');
  segments.resize(2);
  const Query query = query_of(*url);
  const auto song = std::ranges::find_if(query, [](const auto& pair) { return pair.first == "i"; });
  const std::string kind = song != query.end() ? "song" : text::lower(segments[is_storefront(segments[0]) ? 1 : 0]);
  return ProviderPlayer{fmt::format("https://embed.music.apple.com/{}?theme=dark&i={}", path,
                                    song != query.end() ? text::form_encode(song->second) : ""),
                        kind == "song"          ? SONG
                        : kind == "music-video" ? VIDEO
                                                : LIST};
}

}
