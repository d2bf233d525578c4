#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "base/json/value.h"

// Turns an activity that a program has sent into one that the user's presence may carry.
namespace rpc {

using AssetTable = std::map<std::string, std::string, std::less<>>;  // an image's name or link -> the service's key

bool is_id(std::string_view);  // digits only

// Programs may neither stream nor set a custom status: both become "playing".
uint64_t allowed_type(const json::Value& activity);

// Which images the service must be asked for to fill the table: those behind links, and the application's own.
std::vector<std::string> image_links(const json::Value& activity);
bool needs_asset_list(const json::Value& activity);

// Members of the wrong kind are left out, and so are images that the table lacks.
json::Value normalise_activity(std::string_view application, std::string_view name, const json::Value& activity,
                               const AssetTable&);

}
