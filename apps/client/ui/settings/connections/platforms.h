#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/json/value.h"

// The platforms whose accounts people connect, by the service's names for them.
namespace ui::connections {

std::string platform_name(std::string_view type);

// What the service knows of an account there.
struct Statistic {
  std::string value;  // none: a badge, like "Verified"
  const char* label = "";
  bool highlighted = false;
};
std::vector<Statistic> statistics(std::string_view type, const json::Value& metadata);

}
