/*
 * Builds addresses that ask the media hosts for pictures in the size needed, and reads from an
 * attachment's address whether it has run out. It works on the text of addresses alone and sends
 * nothing. An address that can't be resized this way comes back as it was.
 */
#include "media/media_addresses.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdint>
#include <ctime>

#include <fmt/format.h>

#include "base/text/characters.h"
#include "discord/addresses.h"
#include "discord/model/embed.h"

namespace media {
namespace {

// Pictures from other sites come through hosts of the service whose names begin like this.
constexpr std::string_view FOREIGN_PICTURES = "https://images-ext-", MEDIA_DOMAIN = ".discordapp.net/";

bool is_proxied(std::string_view address) {
  constexpr std::string_view HOST = discord::addresses::MEDIA_PROXY;
  // The slash must follow at once, or a longer host name with the same start would match.
  if (address.starts_with(HOST)) return address.substr(HOST.size()).starts_with('/');
  return address.starts_with(FOREIGN_PICTURES) && address.contains(MEDIA_DOMAIN);
}

uint32_t to_pixels(float points, float pixels_per_point) {
  // Clamping as a double keeps the conversion in range: 0 points give 1 pixel, and huge sizes stop
  // at the largest uint32_t.
  return uint32_t(std::clamp<double>(std::ceil(points * pixels_per_point), 1, UINT32_MAX));
}

char joint(std::string_view address) {
  return address.contains('?') ? '&' : '?';
}

}

std::string proxy_image_url(const discord::model::EmbedMedia& picture, toolkit::Vec2 drawn, float pixels_per_point) {
  const std::string& address = picture.proxy_url.empty() ? picture.url : picture.proxy_url;
  // The query and fragment are cut off and the case is lowered, so that "b.GIF?x=1" is recognised
  // as a GIF.
  const std::string path = text::lower(std::string_view(address).substr(0, address.find_first_of("?#")));
  if (!is_proxied(address) || path.ends_with(".gif") || address.contains("width=")) return address;
  const uint32_t width = to_pixels(drawn.x, pixels_per_point), height = to_pixels(drawn.y, pixels_per_point);
  // Both sides must reach the file's own size. If that size isn't known, the drawn size is asked
  // for.
  if (picture.width && picture.height && width >= *picture.width && height >= *picture.height) return address;
  return fmt::format("{}{}width={}&height={}", address, joint(address), width, height);
}

bool has_expired(std::string_view address) {
  constexpr std::string_view EXPIRY = "ex=";
  const size_t path = address.find("/attachments/");
  const std::string_view host = address.substr(0, path);
  if (path == address.npos || (host != discord::addresses::MEDIA && host != discord::addresses::MEDIA_PROXY))
    return false;
  // Stays 0, and so expired, if the address has no "ex=" or no hexadecimal number follows it.
  std::time_t until = 0;
  if (const size_t at = address.find(EXPIRY, path); at != address.npos)
    std::from_chars(address.data() + at + EXPIRY.size(), address.data() + address.size(), until, 16);
  return until <= std::time(nullptr);
}

std::string spoiler_preview_url(std::string_view address) {
  // Parameters added after a '#' would belong to the fragment, which isn't sent to the host.
  address = address.substr(0, address.find('#'));
  return fmt::format("{}{}format=webp&width=24&height=24", address, joint(address));
}

}
