/*
 * Keeps a jitter buffer and a decoder for each speaker and adds their sound up into one block.
 * queue_packet() files arrivals by SSRC; mix() draws on each source through read(), which decodes
 * only as much as the block needs, and applies the volume set for that user. The same pass updates
 * each source's hangover, from which speaking() answers.
 */
#include "voice/audio/mixer.h"

#include "voice/audio/microphone/voice_gate.h"

namespace voice::audio {
namespace {

constexpr size_t MOST_SOURCES = 127;
constexpr int MOST_DECODES = 8;  // for one source and block: enough for the shortest packets
constexpr float SPEAKING_DB = -45;

}

Result<void> Mixer::add_source(UserId user, uint32_t ssrc) {
  if (const auto owner = user_of(ssrc)) {
    if (owner == user) return {};
    return std::unexpected(base::Error{"Voice SSRC belongs to another participant"});
  }
  // Goes before the budget check, so that a user can change SSRC even when 127 sources are in use.
  remove_user(user);
  if (sources_.size() >= MOST_SOURCES) return std::unexpected(base::Error{"Voice decoder budget exceeded"});
  auto decoder = Decoder::make();
  if (!decoder) return std::unexpected(decoder.error());
  sources_.push_back({user, ssrc, std::move(*decoder)});
  return {};
}

void Mixer::remove_user(UserId user) {
  std::erase_if(sources_, [&](const Source& source) { return source.user == user; });
}

std::optional<UserId> Mixer::user_of(uint32_t ssrc) const {
  const auto source = std::ranges::find(sources_, ssrc, &Source::ssrc);
  return source == sources_.end() ? std::nullopt : std::optional(source->user);
}

void Mixer::queue_packet(uint32_t ssrc, uint16_t sequence, std::string opus) {
  if (const auto source = std::ranges::find(sources_, ssrc, &Source::ssrc); source != sources_.end())
    source->packets.push(sequence, std::move(opus), health_);
}

std::optional<Block> Mixer::mix(const std::map<UserId, uint16_t>& percent) {
  std::optional<Block> mixed;
  for (Source& source : sources_) {
    Block voice;
    const size_t count = read(source, voice);
    // Measured before the volume is applied, so a user turned down to 0 still shows as speaking.
    source.hangover = count > 0 && level_db(voice) > SPEAKING_DB ? HANGOVER_BLOCKS : std::max(source.hangover - 1, 0);
    if (count == 0) continue;

    const auto volume = percent.find(source.user);
    const float gain = volume == percent.end() ? 1 : float(std::min(volume->second, LOUDEST_PERCENT)) / 100;
    // The first source with sound starts the sum from zeros; without any, the result stays none.
    Block& sum = mixed ? *mixed : mixed.emplace();
    for (size_t i = 0; i < count; ++i) sum[i] += gain * clamped(voice[i]);
  }
  if (mixed) std::ranges::transform(*mixed, mixed->begin(), clamped);
  return mixed;
}

void Mixer::flush() {
  for (Source& source : sources_) {
    source.packets = {};
    // The rest of the last decoded packet goes too, or it would be heard after the flush.
    source.unread = {};
    source.hangover = 0;
  }
}

std::vector<UserId> Mixer::speaking() const {
  std::vector<UserId> users;
  for (const Source& source : sources_)
    if (source.hangover > 0) users.push_back(source.user);
  return users;
}

// Returns how many samples the source had; the rest of the block is silence.
size_t Mixer::read(Source& source, Block& block) {
  size_t placed = 0;
  for (int decodes = 0;; ++decodes) {
    // What is left of the last packet comes first: one of 60 ms decodes to 2880 samples, which
    // serve three blocks of 960.
    const size_t count = std::min(BLOCK_SAMPLES - placed, source.unread.size());
    std::ranges::copy(source.unread.first(count), block.begin() + placed);
    source.unread = source.unread.subspan(count);
    placed += count;
    if (placed == BLOCK_SAMPLES || decodes == MOST_DECODES) break;

    const auto packet = source.packets.next(health_);
    if (!packet) break;
    const size_t samples = source.decoder.decode(*packet, source.decoded).value_or(0);  // a bad one is skipped
    // The unread samples lie in `decoded`, so a new decode may come only once they are used up,
    // which is so whenever the block isn't full yet.
    source.unread = std::span(source.decoded).first(samples);
  }
  std::fill(block.begin() + placed, block.end(), 0.f);
  return placed;
}

}
