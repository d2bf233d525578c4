#include "discord/api/server.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <mutex>
#include <optional>
#include <shared_mutex>

#include <fmt/format.h>

#include "base/text/characters.h"
#include "discord/addresses.h"

namespace discord::server {
namespace {

std::shared_mutex mutex;
std::string base(DEFAULT_ADDRESS);

std::string_view host_of(std::string_view address) {
  address.remove_prefix(std::min(address.find("://") + 3, address.size()));
  address = address.substr(0, address.find('/'));
  if (address.starts_with('[')) return address.substr(0, address.find(']') + 1);
  return address.substr(0, address.find(':'));
}

std::optional<std::array<uint8_t, 4>> ipv4_of(std::string_view host) {
  std::array<uint8_t, 4> numbers{};
  const char *at = host.data(), *const end = at + host.size();
  for (size_t i = 0; i < numbers.size(); ++i) {
    if (i > 0 && (at == end || *at++ != '.')) return {};
    const auto read = std::from_chars(at, end, numbers[i]);
    if (read.ec != std::errc{}) return {};
    at = read.ptr;
  }
  return at == end ? std::optional(numbers) : std::nullopt;
}

// This machine or its own network: nobody listens between.
bool is_near(std::string_view host) {
  if (host == "localhost" || host == "[::1]") return true;
  const auto address = ipv4_of(host);
  if (!address) return false;
  const auto [a, b, c, d] = *address;
  return a == 127 || a == 10 || (a == 192 && b == 168) || (a == 172 && b >= 16 && b < 32);
}

}

std::string base_url() {
  const std::shared_lock lock(mutex);
  return base;
}

bool set_base_url(std::string_view typed) {
  std::string address(text::trim(typed));
  while (address.ends_with('/')) address.pop_back();
  if (address.empty()) return false;
  const bool plain = address.starts_with("http://");
  if (!plain && !address.starts_with("https://")) address.insert(0, "https://");
  const std::string_view host = host_of(address);
  if (host.empty() || (plain && !is_near(host)) || address.contains('@')) return false;
  const std::unique_lock lock(mutex);
  base = std::move(address);
  return true;
}

std::string api_url(std::string_view path) {
  return fmt::format("{}/api/v9{}", base_url(), path);
}

std::string gateway_url() {
  // http becomes ws, https wss
  return fmt::format("ws{}/gateway?v=9&encoding=json&compress=zlib-stream", base_url().substr(4));
}

std::string media_url(std::string_view address) {
  for (const std::string_view host : {addresses::MEDIA, addresses::MEDIA_PROXY})
    if (address.starts_with(host)) return fmt::format("{}/cdn{}", base_url(), address.substr(host.size()));
  return std::string(address);
}

}
