#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "base/json/value.h"

// Turns an activity from a program into one that the user's presence may contain.
namespace rpc {

using AssetTable = std::map<std::string, std::string, std::less<>>;  // image name or link -> the service's key for it

bool is_id(std::string_view);  // digits only

// Programs may neither report a stream nor set a custom status: both become "playing".
uint64_t allowed_type(const json::Value& activity);

// To fill the table, the service must be asked for these: images behind links, and the application's own images.
std::vector<std::string> image_links(const json::Value& activity);
bool needs_asset_list(const json::Value& activity);

// Leaves out fields of the wrong type, and images that aren't in the table.
json::Value normalise_activity(std::string_view application, std::string_view name, const json::Value& activity,
                               const AssetTable&);

}
