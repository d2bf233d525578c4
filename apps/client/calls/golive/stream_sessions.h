#pragma once

#include "calls/golive/golive.h"

namespace backend::events {
struct Stream;
struct StreamSession;
}
namespace json {
class Reader;
}

// A stream after it was asked for: the gateway names its room and its server, and the engine's session reports.
namespace golive {

inline constexpr const char* LOG = "talverno::golive";

// These end the session; the service isn't told.
void remove_own(App&);
void remove_watched(App&, const WatchedStream&);

void stream_created(App&, json::Reader&);
void stream_server_changed(App&, json::Reader&);
void stream_changed(App&, json::Reader&);
void stream_deleted(App&, json::Reader&);

void session_started(App&, backend::events::StreamSession&&);
void session_reported(App&, backend::events::Stream&&);

}
