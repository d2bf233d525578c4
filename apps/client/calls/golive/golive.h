#pragma once

#include "calls/golive/streams.h"

// Go Live: what the user asks for. Change the streams in an action, never while drawing.
namespace golive {

constexpr size_t MOST_WATCHED = 4;

std::string stream_key(std::optional<Snowflake> guild, Snowflake channel, Snowflake streamer);

void watch_stream(App&, Snowflake streamer, Snowflake channel);  // from anywhere: joins the call and shows it
void start_watching(App&, Snowflake streamer);                   // in the current call
void focus_stream(App&, Snowflake streamer);                     // shows it large
void toggle_full_screen(App&, Snowflake streamer);               // for that stream and the window

void open_go_live_dialog(App&);           // in a connected call, while not streaming
void start_streaming(App&, ShareChoice);  // closes the dialog

void update_streams(App&, toolkit::Context&);  // each frame

}
