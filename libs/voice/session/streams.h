#pragma once

#include <cstdint>
#include <memory>

#include "voice/call/engine.h"
#include "voice/session/media_thread.h"
#include "voice/session/workshop.h"
#include "voice/stream/mix.h"

// Go Live: each stream, sent or watched, is a connection of its own.
namespace voice {

template <class Handle> struct StartedStream {
  std::shared_ptr<Handle> handle;
  MediaThread thread;
};

// The plan has everything but its tracks.
StartedStream<OwnStream> start_stream(const Workshop&, MediaThread::Plan, ShareWish, Redraw);
StartedStream<WatchedStream> watch_stream(const Workshop&, MediaThread::Plan, stream::StreamMix&, Redraw);

}
