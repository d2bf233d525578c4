#include "discord/api/server.h"

#include <cctype>
#include <charconv>
#include <mutex>
#include <shared_mutex>

#include <fmt/format.h>

#include "base/text/characters.h"
#include "base/text/strings.h"
#include "base/text/url.h"
#include "discord/addresses.h"

namespace discord::server {
namespace {

std::shared_mutex mutex;
std::string base(DEFAULT_ADDRESS);

// This machine or its own network, where servers often have no certificate.
bool is_near(std::string_view host) {
  if (text::is_loopback(host)) return true;
  const auto parts = text::split(host, '.');
  if (parts.size() != 4 || !std::isdigit(uint8_t(host.back()))) return false;
  int second = 0;
  std::from_chars(parts[1].data(), parts[1].data() + parts[1].size(), second);
  return parts[0] == "10" || (parts[0] == "192" && second == 168) || (parts[0] == "172" && second >= 16 && second < 32);
}

}

std::string base_url() {
  const std::shared_lock lock(mutex);
  return base;
}

std::optional<std::string> normalised(std::string_view typed) {
  std::string address(text::trim(typed));
  while (address.ends_with('/')) address.pop_back();
  const bool is_bare = !address.starts_with("http://") && !address.starts_with("https://");
  if (is_bare) address.insert(0, "https://");
  auto url = text::parse_url(address);
  if (!url || address.contains('@') || url->query || url->fragment) return {};
  if (url->scheme == "http" && !is_near(*url->host)) return {};
  // The address of any of the service's web pages stands for the service.
  if (('.' + *url->host).ends_with(fmt::format(".{}", addresses::WEB_HOST))) return std::string(addresses::WEB);
  if (is_bare && text::is_loopback(*url->host)) url->scheme = "http";  // a server on this machine has no certificate
  address = to_string(*url);
  while (address.ends_with('/')) address.pop_back();
  return address;
}

bool set_base_url(std::string_view typed) {
  auto address = normalised(typed);
  if (!address) return false;
  const std::unique_lock lock(mutex);
  base = std::move(*address);
  return true;
}

bool is_service_itself(std::string_view base) {
  return base == addresses::WEB;
}

std::string api_url(std::string_view base, std::string_view path) {
  return fmt::format("{}/api/v9{}", base, path);
}

std::string media_url(std::string_view address) {
  const std::string base = base_url();
  for (const std::string_view host : {addresses::MEDIA, addresses::MEDIA_PROXY})
    if (address.starts_with(host) && !is_service_itself(base))
      return fmt::format("{}/cdn{}", base, address.substr(host.size()));
  return std::string(address);
}

}
