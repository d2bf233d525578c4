/*
 * Sends one captured block a tick while the line flows, and drops what waits whenever the flow
 * changes or ticks have stopped for 100 ms.
 */
#include "voice/stream/sound_track.h"

namespace voice {
namespace {

using namespace std::chrono_literals;

constexpr auto LONGEST_GAP = 100ms;

}

void SoundTrack::flow(Line&, Flow flow, Time now) {
  flows_ = flow == Flow::Flowing;
  capture_->set_heard(flows_);
  last_tick_ = now;
  pause();
}

void SoundTrack::tick(Line& line, Time now) {
  if (const auto set = sender_.set_bitrate(audio::Encoder::STREAM_BITRATE); !set) return line.end(set.error().text);
  // last_tick_ has to move on even while nothing flows, so the exchange stands first.
  if (now - std::exchange(last_tick_, now) >= LONGEST_GAP || !flows_) return pause();
  const auto block = capture_->take();
  if (!block) return;  // it comes late
  if (const auto sent = sender_.send(line, *block); !sent) line.end(sent.error().text);
}

void SoundTrack::pause() {
  capture_->clear();
  sender_.forget_announcement();
}

}
