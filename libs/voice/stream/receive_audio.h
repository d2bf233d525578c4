#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "base/result.h"
#include "voice/session/track.h"
#include "voice/stream/mix.h"
#include "voice/stream/sync.h"

namespace voice::stream {

// The sound of a watched stream, from Opus packets to mono blocks. Unlike a voice it has no pauses in which its delay
// could be corrected, so it is stretched or squeezed by a few samples a block.
class StreamAudioReceiver {
 public:
  explicit StreamAudioReceiver(StreamSync&);
  ~StreamAudioReceiver();

  Result<void> add_source(UserId owner, uint32_t ssrc);  // in place of the owner's last
  void remove_participant(UserId);
  std::optional<UserId> owner_of(uint32_t ssrc) const;

  bool push_packet(Rtp in_the_clear, Time arrival);  // false: dropped, for its size or because it comes late or twice
  std::optional<AudioBlock> next_block(Time);        // every 20 ms
  void reset();                                      // what waits is stale

 private:
  class Source;

  Source* source_of(uint32_t ssrc);

  StreamSync& sync_;
  std::map<uint32_t, UserId> owners_;             // by SSRC
  std::vector<std::unique_ptr<Source>> sources_;  // of those who have sent something: viewers are announced, too
};

}
