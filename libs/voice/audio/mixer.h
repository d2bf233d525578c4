#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "voice/audio/jitter_buffer.h"
#include "voice/audio/opus.h"
#include "voice/call/engine.h"

namespace voice::audio {

// Makes one sound of the packets of all the others, a block at a time.
class Mixer {
 public:
  explicit Mixer(Health& health) : health_(health) {}

  Result<void> add_source(UserId, uint32_t ssrc);  // in place of the one that the user had
  void remove_user(UserId);
  std::optional<UserId> user_of(uint32_t ssrc) const;

  void queue_packet(uint32_t ssrc, uint16_t sequence, std::string opus);
  std::optional<Block> mix(const std::map<UserId, uint16_t>& percent);  // none: nobody had anything to play
  void flush();

  std::vector<UserId> speaking() const;

 private:
  struct Source {
    UserId user;
    uint32_t ssrc;
    Decoder decoder;
    JitterBuffer packets{};
    std::vector<float> decoded = std::vector<float>(MOST_PACKET_SAMPLES);
    std::span<const float> unread{};  // of the decoded samples
    int hangover = 0;
  };

  size_t read(Source&, Block&);

  Health& health_;
  std::vector<Source> sources_;
};

}
