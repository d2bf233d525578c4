#pragma once

#include <string_view>
#include <vector>

// Which parameters of a link only serve to track who shared it.
namespace plindor::plugins {

// Written as "name", or "name*" for all names that begin like this. "@example.com" or "@example.*" may follow.
struct TrackingRule {
  std::string_view name;
  std::string_view domain = "*";
  bool is_prefix = false;
};

inline constexpr std::string_view SHOP_SITE = "amazon.*";  // its links also contain tracking data in the path

std::vector<TrackingRule>
collect_rules(std::string_view custom_lines);  // the built-in ones first; they point into `custom_lines`
bool host_matches(std::string_view host, std::string_view domain);
bool keep_pair(const std::vector<TrackingRule>&, std::string_view host, std::string_view name_and_value);

}
