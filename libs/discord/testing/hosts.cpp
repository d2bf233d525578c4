#include "discord/testing/hosts.h"

#include <algorithm>

#include <fmt/format.h>

#include "discord/addresses.h"
#include "discord/api/server.h"

namespace discord::testing {
namespace {

constexpr std::string_view STORAGE_HOST = "uploads.storage.googleapis.com";

constexpr std::string_view host_of(std::string_view address) {
  return address.substr(address.rfind('/') + 1);
}

struct Host {
  std::string_view name, folder;  // the part of this server that it serves
};
constexpr Host HOSTS[] = {
    {host_of(addresses::MEDIA), "/cdn"}, {host_of(addresses::MEDIA_PROXY), "/cdn"},
    {STORAGE_HOST, "/upload"},           {GATEWAY_HOST, "/gateway"},
    {RESUMING_HOST, "/gateway"},
};

bool plays_service(const World& world) {
  return server::is_service_itself(world.address);
}

std::string without_api_prefix(std::string path) {
  constexpr std::string_view API = "/api/v9";
  if (path.starts_with(API)) path.erase(0, API.size());
  return path;
}

}

std::vector<std::string_view> service_hosts() {
  std::vector<std::string_view> all{addresses::WEB_HOST};
  for (const Host& host : HOSTS) all.push_back(host.name);
  return all;
}

std::string media_address(const World& world) {
  return plays_service(world) ? std::string(addresses::MEDIA) : world.address + "/cdn";
}

std::string upload_address(const World& world) {
  return plays_service(world) ? fmt::format("https://{}", STORAGE_HOST) : world.address + "/upload";
}

std::string path_at(const World& world, std::string_view host, std::string path) {
  if (!plays_service(world)) return without_api_prefix(std::move(path));
  const auto known = std::ranges::find(HOSTS, host, &Host::name);
  if (known != std::end(HOSTS)) return std::string(known->folder) + path;
  const bool is_elsewhere =
      std::ranges::any_of(HOSTS, [&](const Host& other) { return path.starts_with(other.folder); });
  return host == addresses::WEB_HOST && !is_elsewhere ? without_api_prefix(std::move(path)) : "";
}

}
