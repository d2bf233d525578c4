#pragma once

#include <optional>

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "ui/widgets/names.h"

// A video without sound or controls above everything else. For a quest's video, the service is told how much was
// watched.
namespace ui::media_viewer {

struct WatchedVideo {
  Caption title{};
  std::string address{};
  double seconds = 0;  // how long it is to be watched
  Vec2 size{1280, 720};
  double start = 0;  // what the service has counted already
  std::optional<Snowflake> quest{};
};

void open_video_window(App&, WatchedVideo);
void draw_video_window(App&, Context&);

struct WatchTime {
  double position = 0, reported = 0, needed = 0;  // seconds
};

// The watch time to tell the service now, if any.
std::optional<double> due_report(const WatchTime&, bool is_closing);

}
