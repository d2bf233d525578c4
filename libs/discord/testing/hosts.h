#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "discord/testing/world.h"

// A test server whose World::address is the service's own plays that as it is: a host for each of its jobs, of which
// none does another's. Any other has all below its one address.
namespace discord::testing {

inline constexpr std::string_view GATEWAY_HOST = "gateway.discord.gg", RESUMING_HOST = "gateway-kitchen.discord.gg";

std::vector<std::string_view> service_hosts();  // all of them

std::string media_address(const World&);   // where World::files are served
std::string upload_address(const World&);  // where they come from

// The path by which the routes know what that host has there. Empty: it has no such thing.
std::string path_at(const World&, std::string_view host, std::string path);

}
