/*
 * Turns the RTP packets of a watched stream's participants into blocks of sound. A packet goes to
 * the source of its SSRC, which is made on the first packet if an owner is known. For each block,
 * every source decodes or conceals what its position asks for, stretches it slightly to hold the
 * target delay, and the results are added up. StreamSync is shared by the sources and supplies
 * delays and tags. Nothing here locks, so calls must not overlap.
 */
#include "voice/stream/receive_audio.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <span>
#include <utility>

#include "voice/audio/opus.h"

namespace voice::stream {
namespace {

constexpr size_t MOST_SOURCES = 16;
constexpr int MOST_PACKETS = 128;
constexpr int MOST_STRETCH = 5;  // samples a block
// Eight Opus packets of the shortest length, 2.5 ms, make 20 ms; a ninth covers the stretch.
constexpr int MOST_CONCEALED_IN_A_ROW = 3, MOST_DECODINGS_A_BLOCK = 9;

// Interpolates linearly between neighbours. With as many samples as a block has, each place falls
// on a sample and the sound is unchanged. The index after is capped because the last place may
// have no neighbour.
Block resampled(std::span<const float> samples) {
  Block block;
  for (size_t at = 0; at < BLOCK_SAMPLES; ++at) {
    const float place = float(at) * samples.size() / BLOCK_SAMPLES;
    const size_t before = place, after = std::min(before + 1, samples.size() - 1);
    block[at] = samples[before] + (place - before) * (samples[after] - samples[before]);
  }
  return block;
}

}

// One SSRC's sound: waiting packets, a decoder and a position on the sender's timestamps. It is
// idle without a position, waits until its first sample is due, and then runs until nothing is
// left.
class StreamAudioReceiver::Source {
 public:
  Source(StreamSync& sync, UserId owner, uint32_t ssrc, audio::Decoder decoder)
      : id{owner, ssrc, Media::Audio}, sync_(sync), decoder_(std::move(decoder)) {}

  const StreamSync::Source id;

  bool push(Rtp packet, Time arrival) {
    if (next_sequence_) {
      // The 16-bit difference survives wrapping: with 65535 next, number 1 is 2 ahead. A negative
      // one means that its turn has passed. A jump too far ahead restarts the source at this
      // packet.
      const int ahead = int16_t(packet.sequence - *next_sequence_);
      if (ahead < 0) return false;
      const bool is_far_ahead = position_ && int32_t(packet.timestamp - *position_) > int32_t(SAMPLE_RATE / 2);
      if (ahead >= MOST_PACKETS || is_far_ahead) reset();
    }
    if (std::ranges::count(packets_, packet.sequence, &Rtp::sequence)) return false;
    if (!newest_ || int16_t(packet.sequence - newest_->sequence) > 0) {
      if (newest_ && int32_t(packet.timestamp - newest_->timestamp) < 0) reset();  // the sender has started again
      newest_ = {packet.sequence, packet.timestamp};
    }
    if (!next_sequence_) next_sequence_ = packet.sequence;
    // After an idle time the numbering goes on, but the position is taken afresh from this packet.
    if (!position_) {
      position_ = packet.timestamp;
      sync_.plan(id, packet.timestamp, arrival);
    }
    sync_.observe_audio_arrival(id.ssrc, packet.timestamp, arrival);
    packets_.push_back(std::move(packet));
    return true;
  }

  std::optional<AudioBlock> next_block(Time now) {
    if (!position_) return {};
    const uint32_t start = *position_;
    const Time::duration delay = sync_.target_delay(id.ssrc);
    // Only a delay above the usual one postpones the start. Once started, a source isn't held back
    // again; later changes of the delay are met by stretching.
    const Time due = sync_.plan(id, start, now).instant + std::max<Time::duration>(delay - USUAL_DELAY, {});
    has_started_ |= now >= due;
    if (!has_started_) return {};

    std::array<float, BLOCK_SAMPLES + MOST_STRETCH> room{};
    const auto samples = std::span(room).first(BLOCK_SAMPLES + stretch_towards(delay));
    // Zero samples alone don't end the sound: if a packet waits beyond a long gap, a silent block
    // is returned and the position moves on towards it.
    if (fill(samples, start) == 0 && packets_.empty() && unread_.empty()) {
      go_idle();
      return {};
    }
    // Advances by the samples used up, not by the block's length; this is how stretching shortens
    // or lengthens the wait.
    position_ = start + samples.size();
    return AudioBlock{resampled(samples), sync_.note_produced(id, start, now)};
  }

  void reset() {
    if (!next_sequence_) return;
    go_idle();
    packets_.clear();
    next_sequence_.reset();
    newest_.reset();
    unread_ = {};
    concealed_in_a_row_ = 0;
    drift_ = 0;
    decoder_.reset();
  }

 private:
  struct Newest {
    uint16_t sequence;
    uint32_t timestamp;
  };

  // Keeps the sequence numbers and the decoder, unlike reset, so late packets from before the
  // pause are still refused.
  void go_idle() {
    position_.reset();
    has_started_ = false;
    sync_.reset_audio_source(id.ssrc);
  }

  // How many samples more than a block to use up, so that the length of the waiting sound approaches the delay.
  int stretch_towards(std::chrono::duration<double> delay) {
    constexpr double TOLERATED = SAMPLE_RATE / 100;
    int32_t waiting = 0;
    for (const Rtp& packet : packets_) waiting = std::max(waiting, int32_t(packet.timestamp - *position_));
    // Each block takes in 2 % of the difference, so a single burst hardly matters. The division
    // counts in steps of 10 ms and the result is cut to a whole number: under 10 ms nothing
    // changes, 30 ms uses 3 extra samples, and from 50 ms on it is 5.
    drift_ += (waiting - SAMPLE_RATE * delay.count() - drift_) * 0.02;
    return std::clamp<double>(drift_ / TOLERATED, -MOST_STRETCH, MOST_STRETCH);
  }

  // Fills in the samples from that timestamp on, and returns how many there were.
  size_t fill(std::span<float> samples, uint32_t start) {
    size_t filled = 0;
    for (int decodings = 0; filled < samples.size();) {
      // Decoding waits until unread_ is empty, since it overwrites the buffer that unread_ points
      // into. The limit ends the loop when packets yield nothing.
      if (unread_.empty() && (++decodings > MOST_DECODINGS_A_BLOCK || !decode_from(start + filled))) break;
      const int64_t gap = int32_t(unread_at_ - uint32_t(start + filled));
      // The skipped samples stay at the zeros of the caller's buffer.
      if (gap > 0) {
        filled += std::min<size_t>(gap, samples.size() - filled);
        continue;
      }
      // Drops what lies before the wanted place: sound from 1000 on, wanted from 1100, loses 100
      // samples.
      take_unread(-gap);
      const auto taken = take_unread(samples.size() - filled);
      std::ranges::copy(taken, samples.begin() + filled);
      filled += taken.size();
    }
    return filled;
  }

  std::span<const float> take_unread(size_t most) {
    const auto taken = unread_.first(std::min(most, unread_.size()));
    unread_ = unread_.subspan(taken.size());
    unread_at_ += taken.size();
    return taken;
  }

  // Decodes the next packet, or makes up sound for the gap before it. False: enough has been made up.
  bool decode_from(uint32_t wanted) {
    // Sequence numbers decide which packet is next, timestamps whether it is due. With no packet
    // waiting, the gap counts as a whole block.
    const auto next = std::ranges::min_element(
        packets_, {}, [&](const Rtp& packet) { return uint16_t(packet.sequence - *next_sequence_); });
    const int32_t gap = next != packets_.end() ? int32_t(next->timestamp - wanted) : BLOCK_SAMPLES;
    if (gap <= 0) {
      // A packet that fails to decode is still used up and yields no samples, so it can't block
      // those behind it.
      unread_ = std::span(decoded_).first(decoder_.decode(next->payload, decoded_).value_or(0));
      unread_at_ = next->timestamp;
      next_sequence_ = next->sequence + 1;
      packets_.erase(next);
      // Packets that all come too late count as none: the source goes idle, and starts again behind them.
      if (std::ssize(unread_) + gap > 0) concealed_in_a_row_ = 0;
      return true;
    }
    if (concealed_in_a_row_ == MOST_CONCEALED_IN_A_ROW) return false;
    ++concealed_in_a_row_;
    // Made-up sound stops where the next packet begins. If the decoder conceals nothing, silence
    // of the same length takes its place.
    const auto room = std::span(decoded_).first(std::min<size_t>(gap, BLOCK_SAMPLES));
    const size_t concealed = decoder_.conceal(room).value_or(0);
    if (concealed == 0) std::ranges::fill(room, 0.f);
    unread_ = concealed > 0 ? room.first(concealed) : room;
    unread_at_ = wanted;
    return true;
  }

  StreamSync& sync_;
  audio::Decoder decoder_;
  std::vector<Rtp> packets_;  // in no order; all within 128 numbers of the next
  std::optional<uint16_t> next_sequence_;
  // The highest sequence number so far; a later number with an earlier timestamp shows that the
  // sender has restarted.
  std::optional<Newest> newest_;
  std::optional<uint32_t> position_;  // the timestamp of the next sample; none: idle
  bool has_started_ = false;
  std::array<float, audio::MOST_PACKET_SAMPLES> decoded_{};
  // A view into decoded_, so a Source must stay where it is in memory; the receiver holds it by
  // unique_ptr.
  std::span<const float> unread_;
  uint32_t unread_at_ = 0;
  int concealed_in_a_row_ = 0;
  double drift_ = 0;  // smoothed: samples that wait beyond the delay
};

StreamAudioReceiver::StreamAudioReceiver(StreamSync& sync) : sync_(sync) {}
StreamAudioReceiver::~StreamAudioReceiver() = default;

// An owner has one SSRC at a time: a new one replaces the old along with its source. Zero is
// accepted and ignored. The removal must come before the insertion, or it would take the new entry
// too.
Result<void> StreamAudioReceiver::add_source(UserId owner, uint32_t ssrc) {
  if (ssrc == 0 || owner_of(ssrc) == owner) return {};
  if (owner_of(ssrc)) return std::unexpected(base::Error{"Stream audio SSRC belongs to another participant"});
  remove_participant(owner);
  owners_.emplace(ssrc, owner);
  return {};
}

void StreamAudioReceiver::remove_participant(UserId owner) {
  std::erase_if(owners_, [&](const auto& entry) { return entry.second == owner; });
  std::erase_if(sources_, [&](const auto& source) { return source->id.user == owner; });
}

std::optional<UserId> StreamAudioReceiver::owner_of(uint32_t ssrc) const {
  const auto found = owners_.find(ssrc);
  return found == owners_.end() ? std::nullopt : std::optional(found->second);
}

bool StreamAudioReceiver::push_packet(Rtp packet, Time arrival) {
  // Checked first, so that an unusable packet doesn't occupy one of the 16 sources.
  if (packet.payload.empty() || packet.payload.size() > audio::MOST_PACKET_BYTES) return false;
  Source* const source = source_of(packet.ssrc);
  return source && source->push(std::move(packet), arrival);
}

StreamAudioReceiver::Source* StreamAudioReceiver::source_of(uint32_t ssrc) {
  const auto found = std::ranges::find(sources_, ssrc, [](const auto& source) { return source->id.ssrc; });
  if (found != sources_.end()) return found->get();
  const auto owner = owner_of(ssrc);
  if (!owner || sources_.size() == MOST_SOURCES) return nullptr;
  auto decoder = audio::Decoder::make();
  if (!decoder) return nullptr;
  return sources_.emplace_back(std::make_unique<Source>(sync_, *owner, ssrc, std::move(*decoder))).get();
}

std::optional<AudioBlock> StreamAudioReceiver::next_block(Time now) {
  std::optional<AudioBlock> sum;
  for (const auto& source : sources_) {
    const auto block = source->next_block(now);
    if (!block) continue;
    // The sum carries the tag of the first source that has sound.
    if (!sum) sum = AudioBlock{.tag = block->tag};
    for (size_t at = 0; at < BLOCK_SAMPLES; ++at)
      if (std::isfinite(block->samples[at])) sum->samples[at] += block->samples[at];
  }
  // Clamped once after all are added, so a loud sum in between can still be brought down by
  // another source.
  if (sum) std::ranges::transform(sum->samples, sum->samples.begin(), audio::clamped);
  return sum;
}

// Owners and sources remain; each source starts again with its next packet.
void StreamAudioReceiver::reset() {
  for (const auto& source : sources_) source->reset();
}

}
