#include "voice/signaling/endpoint.h"

#include <algorithm>
#include <cctype>

#include "base/text/characters.h"
#include "base/text/strings.h"
#include "base/text/url.h"

namespace voice::signaling {
namespace {

constexpr std::string_view SERVICE = ".discord.com", MEDIA_DOMAIN = ".discord.media", SECURE = "wss://";

bool is_custom_server_endpoint(const text::Url& endpoint, std::string_view base_address) {
  const auto server = text::parse_url(base_address);
  if (!server || (server->scheme != "http" && server->scheme != "https")) return false;
  if (('.' + server->host.value_or("")).ends_with(SERVICE)) return false;  // it has media hosts of its own
  const bool is_as_secure = endpoint.scheme == "wss" || (endpoint.scheme == "ws" && server->scheme == "http");
  return is_as_secure && endpoint.host == server->host;
}

bool is_plain_path(std::string_view path) {
  constexpr size_t LONGEST = 128;
  const auto is_plain = [](uint8_t c) {
    return c < 0x80 && (std::isalnum(c) || std::string_view("-._~/").contains(c));
  };
  const auto is_named = [](std::string_view part) { return !part.empty() && part != "." && part != ".."; };
  return !path.empty() && path.size() <= LONGEST && std::ranges::all_of(path, is_plain) &&
         std::ranges::all_of(text::split(path, '/'), is_named);
}

Result<text::Url, Failure> parse_bare_host(std::string_view host) {
  constexpr size_t LONGEST = 256;
  if (host.starts_with(SECURE)) host.remove_prefix(SECURE.size());
  if (host.ends_with('/')) host.remove_suffix(1);
  if (host.empty()) return std::unexpected(Failure{"Missing Discord voice endpoint"});

  const size_t slash = host.find('/');
  const bool is_plain = host.size() <= LONGEST && host.find_first_of("@?#\\%") == host.npos &&
                        (slash == host.npos || is_plain_path(host.substr(slash + 1)));
  const auto url = is_plain ? text::parse_url(std::string(SECURE).append(host)) : std::nullopt;
  if (!url || !url->host) return std::unexpected(Failure{"Invalid Discord voice endpoint", Failure::Final});
  if (!url->host->ends_with(MEDIA_DOMAIN))
    return std::unexpected(Failure{"Voice endpoint is outside Discord media", Failure::Final});
  return *url;
}

Result<text::Url, Failure> parse_trusted(std::string_view named, std::string_view base_address) {
  const bool is_url = named.starts_with("ws://") || named.starts_with(SECURE);
  const std::string_view scheme = is_url ? "" : base_address.starts_with("http://") ? "ws://" : SECURE;
  const auto url = text::parse_url(std::string(scheme).append(named));
  if (url && url->username.empty() && url->password.empty() && !url->fragment &&
      is_custom_server_endpoint(*url, base_address))
    return *url;
  return parse_bare_host(named);
}

}

Result<Endpoint, Failure> parse_voice_endpoint(std::string_view named, std::string_view base_address) {
  auto url = parse_trusted(text::trim(named), base_address);
  if (!url) return std::unexpected(url.error());
  url->query = "v=8";
  return Endpoint{to_string(*url), is_custom_server_endpoint(*url, base_address)};
}

}
