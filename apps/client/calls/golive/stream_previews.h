#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "app/app.h"
#include "discord/model/snowflake.h"

// What is shown of a stream beside its video.
namespace golive {

// Call in every frame that shows the preview. The service keeps renewing it, so its address is fetched once a minute.
std::optional<std::string> stream_preview_url(app::App&, const std::string& stream_key);

struct ActivityLine {
  std::string name;
  std::string sentence;  // translated: "Playing Chess"
  std::optional<std::string> picture;
  std::optional<int64_t> start;  // Unix milliseconds
};

std::optional<ActivityLine> activity_line(app::App&, discord::model::Snowflake user);

}
