/*
 * Decrypts one sender's frames while keys change underneath. A frame is parsed once and offered to
 * the key sets from newest to oldest; each set rejects used nonces, finds or derives the cipher of
 * the nonce's generation, and records the nonce only if the frame opens. Replaced key sets and
 * older generations live on for GRACE_PERIOD, so late frames can still be read.
 */
#include "voice/e2ee/decryptor.h"

#include <algorithm>
#include <ranges>

namespace voice::e2ee {
namespace {

constexpr std::chrono::seconds GRACE_PERIOD{10};
constexpr uint32_t MOST_GENERATIONS_AHEAD = 250;
constexpr int64_t MOST_FRAMES_A_SECOND = 170;

}

bool ReplayWindow::is_fresh(uint64_t nonce) const {
  if (!newest_ || nonce > *newest_) return true;
  const uint64_t behind = *newest_ - nonce;
  return behind < missing_.size() && missing_[behind];
}

// Call it only for a nonce that is_fresh accepts, since reset throws beyond the window. After 7,
// nonce 10 shifts the bits by 3 and marks distances 1 and 2, so 9 and 8 may still come. The first
// nonce marks nothing as missing, which shuts out all lower ones.
void ReplayWindow::note(uint64_t nonce) {
  if (newest_ && nonce <= *newest_) {
    missing_.reset(*newest_ - nonce);
    return;
  }
  const size_t ahead = std::min<uint64_t>(nonce - newest_.value_or(nonce), missing_.size());
  missing_ <<= ahead;
  for (size_t skipped = 1; skipped < ahead; ++skipped) missing_.set(skipped);
  newest_ = nonce;
}

void CryptorManager::drop_expired(Time now) {
  std::erase_if(cryptors_, [&](const auto& entry) { return entry.second.expiry < now; });
  // Moves the lower bound past generations without a cipher and erases their keys, but never past
  // the newest. Generations below the bound are refused from then on.
  while (oldest_generation_ < newest_generation_ && !cryptors_.contains(oldest_generation_))
    ratchet_.erase(oldest_generation_++);
}

// Refuses generations that the sender can't have reached yet: a forged nonce must not make us ratchet.
CryptorManager::Cryptor* CryptorManager::cryptor_for_generation(uint32_t generation, Time now) {
  const int64_t age = std::max<int64_t>(std::chrono::floor<std::chrono::seconds>(now - made_).count(), 0);
  if (generation < oldest_generation_ || generation > newest_generation_ + MOST_GENERATIONS_AHEAD) return nullptr;
  // The highest nonce a sender could have reached at this age, reduced to its generation. In the
  // first second only generation 0 passes.
  if (generation > (MOST_FRAMES_A_SECOND * age) >> GENERATION_SHIFT) return nullptr;
  if (const auto found = cryptors_.find(generation); found != cryptors_.end()) return &found->second;
  const auto key = ratchet_.key_for_generation(generation);
  if (!key) return nullptr;
  // A late generation gets the short life at once; the others get theirs when `open` sees a newer
  // one succeed.
  const Time expiry = generation < newest_generation_ ? now + GRACE_PERIOD : Time::max();
  return &cryptors_.try_emplace(generation, mls::Cipher(*key, FRAME_TAG_SIZE), expiry).first->second;
}

std::optional<std::string> CryptorManager::open(const SplitFrame& split, uint32_t nonce, Time now) {
  const uint32_t generation = generation_of(nonce, oldest_generation_);
  // Puts the widened generation above the counter bits, so nonces keep rising across generations
  // and one replay window serves them all.
  const uint64_t big_nonce = uint64_t(generation) << GENERATION_SHIFT | nonce % (1 << GENERATION_SHIFT);
  if (!replays_.is_fresh(big_nonce)) return {};
  drop_expired(now);
  Cryptor* cryptor = cryptor_for_generation(generation, now);
  if (!cryptor) return {};
  auto plain = cryptor->cipher.open(cipher_nonce(nonce), split.unencrypted, split.encrypted);
  if (!plain) return {};

  // Only now is the frame proved genuine. Noting the nonce earlier would let a forged frame use it
  // up or push the window ahead.
  replays_.note(big_nonce);
  if (generation > newest_generation_) {
    newest_generation_ = generation;
    for (auto& [number, older] : cryptors_)
      if (number < generation) older.expiry = std::min(older.expiry, now + GRACE_PERIOD);
  }
  return plain;
}

void Decryptor::drop_expired(Time now) {
  while (!managers_.empty() && managers_.front().expiry < now) managers_.pop_front();
}

void Decryptor::transition_to_key_ratchet(const mls::Secret& base, Time now) {
  drop_expired(now);
  // The minimum keeps a second change from extending a life: keys replaced at 100 s end at 110 s,
  // even if others follow at 105 s.
  for (CryptorManager& manager : managers_) manager.expiry = std::min(manager.expiry, now + GRACE_PERIOD);
  managers_.emplace_back(base, now);
}

std::optional<std::string> Decryptor::decrypt_frame(std::string_view frame, Time now) {
  if (frame == OPUS_SILENCE_PACKET) return std::string(frame);
  drop_expired(now);
  const auto nonce = parse_frame(frame, split_);
  if (!nonce) return {};
  // The newest keys first: they open nearly all.
  for (CryptorManager& manager : managers_ | std::views::reverse)
    if (const auto plain = manager.open(split_, *nonce, now)) return reconstruct_frame(split_, *plain);
  return {};
}

}
