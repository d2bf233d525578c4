#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "discord/testing/world.h"

// The hosts of the test server. If its World::address is the service's own, it has the service's hosts, each with one
// job only. Otherwise everything is below its one address.
namespace discord::testing {

inline constexpr std::string_view GATEWAY_HOST = "gateway.discord.gg", RESUMING_HOST = "gateway-kitchen.discord.gg";

std::vector<std::string_view> service_hosts();  // all of them

std::string media_address(const World&);   // where World::files are served
std::string upload_address(const World&);  // where they are uploaded

// Translates a path on that host into the path that the routes know. Empty: the host has no such thing.
std::string path_at(const World&, std::string_view host, std::string path);

}
