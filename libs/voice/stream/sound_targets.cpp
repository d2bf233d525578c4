/*
 * Chooses the programs to record and sums what their taps deliver. watch() lists the players,
 * leaves out the client's own family, closes the taps of those that have ended or gone quiet,
 * opens new ones and returns an error when there is no hope of sound. Between its calls mix_into()
 * or pass_over() empties the taps into each target's queue, which also sets the heard_at by which
 * check_tap() knows a dead tap.
 */
#include "voice/stream/sound_targets.h"

#include <algorithm>

namespace voice {
namespace {

using namespace std::chrono_literals;
using desktop_sound::Player;
using desktop_sound::Tap;

constexpr int MOST_TAPS = 16, MOST_FAILED_LISTINGS = 19;
constexpr size_t IN_HAND = 3840, MOST_SAMPLES = 9600;  // 40 ms, 100 ms
constexpr std::chrono::milliseconds FIRST_RETRY = 250ms;
constexpr int MOST_DOUBLINGS = 3;
constexpr auto STALE_AFTER = 4s, START_PATIENCE = 10s, GIVE_UP_AFTER = 8s;

}

Result<void> SoundTargets::watch(Time now) {
  auto listed = desktop_.players();
  if (!listed) {
    // Until a listing has succeeded, the first failure is final. After that 19 in a row are borne,
    // nearly 5 s at four calls a second, and the 20th is returned.
    if (failed_listings_ && ++*failed_listings_ <= MOST_FAILED_LISTINGS) return {};
    return std::unexpected(listed.error());
  }
  failed_listings_ = 0;

  std::vector<Player> players = strangers_among(std::move(*listed));
  // Players that play come first, as false sorts before true, so they get the free places.
  std::ranges::sort(players, {}, [](const Player& player) { return std::pair(!player.is_playing, player.process); });
  for (auto& [id, target] : targets_) {
    target.has_ended = !std::ranges::count(players, id, &Player::id);
    if (!target.has_ended || !target.tap) continue;
    read_tap(target, MOST_SAMPLES, now);  // it is heard to its end
    target.tap.reset();
  }
  std::erase_if(targets_, [](const auto& target) { return target.second.has_ended && target.second.samples.empty(); });
  for (const Player& player : players) {
    Target& target = targets_[player.id];
    // A pause brings no sound, so the 4 s of patience in check_tap() count from when the program
    // plays again.
    if (!std::exchange(target.is_playing, player.is_playing) && target.has_run) target.heard_at = now;
    check_tap(target, now);
  }
  // A loop of its own: is_playing must be up to date for all and dead taps closed before
  // make_room_for() counts and picks.
  for (const Player& player : players) {
    Target& target = targets_[player.id];
    if (target.tap || now < target.retry_at || !make_room_for(target)) continue;
    target.tap = desktop_.tap(player);
    target.has_run = false;
    target.heard_at = now;
  }
  return check_progress(now);
}

void SoundTargets::mix_into(std::span<float> stereo, Time now) {
  for (auto& [id, target] : targets_) {
    if (target.tap) read_tap(target, MOST_SAMPLES, now);
    std::deque<float>& samples = target.samples;
    // A program's sound comes unevenly, so some is kept in hand.
    if (!target.is_primed && !target.has_ended && samples.size() < IN_HAND) continue;
    const size_t count = std::min(samples.size(), stereo.size());
    for (size_t i = 0; i < count; ++i) stereo[i] += samples[i];
    samples.erase(samples.begin(), samples.begin() + count);
    // A queue that could not fill the chunk has run dry and must gather 40 ms again.
    target.is_primed = count == stereo.size();
  }
}

void SoundTargets::pass_over(Time now) {
  for (auto& [id, target] : targets_) {
    // What was played before a pause is stale.
    if (!target.tap || !read_tap(target, IN_HAND, now)) target.samples.clear();
    target.is_primed = false;
  }
}

// Keeps the newest samples, and returns whether any have come.
bool SoundTargets::read_tap(Target& target, size_t most, Time now) {
  std::deque<float>& samples = target.samples;
  const size_t before = samples.size();
  target.tap->read(samples);
  // Compared before the trimming, after which a full queue is no longer than it was.
  const bool has_news = samples.size() > before;
  if (has_news) target.heard_at = now;
  if (samples.size() > most) samples.erase(samples.begin(), samples.end() - most);
  return has_news;
}

// The process first, then its parent and so on. Ids are reused, so the links may form a circle.
std::vector<int> SoundTargets::ancestry_of(int process) {
  std::vector<int> ancestry{process};
  for (;;) {
    const int parent = desktop_.parent_of(ancestry.back()).value_or(0);
    if (parent == 0 || std::ranges::count(ancestry, parent)) return ancestry;
    ancestry.push_back(parent);
  }
}

std::vector<Player> SoundTargets::strangers_among(std::vector<Player> players) {
  // A process whose parent can no longer be told is forgotten, or a stranger that gets its id
  // later would be left out too.
  std::erase_if(own_family_, [this](int process) { return !desktop_.parent_of(process); });
  own_family_.insert(desktop_.own_process());
  const std::vector<int> own_ancestry = ancestry_of(desktop_.own_process());
  std::erase_if(players, [&](const Player& player) {
    if (!player.process || std::ranges::count(own_ancestry, *player.process)) return true;
    const std::vector<int> ancestry = ancestry_of(*player.process);
    const auto relative = std::ranges::find_first_of(ancestry, own_family_);
    if (relative == ancestry.end()) return false;
    // With 12 started by 11 and 11 by us, 10, this remembers 12 and 11. When 11 ends, 12 is still
    // known as ours.
    own_family_.insert(ancestry.begin(), relative);
    return true;
  });
  return players;
}

void SoundTargets::check_tap(Target& target, Time now) {
  if (!target.tap) return;
  const Tap::State state = target.tap->state();
  if (state == Tap::State::Running) {
    target.has_run = true;
    target.failures = 0;
    has_ever_captured_ |= target.is_playing;
    if (!target.is_playing || now - target.heard_at < STALE_AFTER) return;
  }
  if (state == Tap::State::Starting && now - target.heard_at < START_PATIENCE) return;

  // Taps that never ran are tried again after 250 ms, 500 ms, 1 s and then 2 s each time; one that
  // had run, after 250 ms.
  const int doublings = target.has_run ? 0 : std::min(target.failures++, MOST_DOUBLINGS);
  target.retry_at = now + FIRST_RETRY * (1 << doublings);
  target.tap.reset();
  target.samples.clear();
}

// A program that plays takes the place of one that pauses.
bool SoundTargets::make_room_for(const Target& wanted) {
  if (std::ranges::count_if(targets_, [](const auto& target) { return target.second.tap != nullptr; }) < MOST_TAPS)
    return true;
  const auto paused =
      std::ranges::find_if(targets_, [](const auto& target) { return target.second.tap && !target.second.is_playing; });
  if (!wanted.is_playing || paused == targets_.end()) return false;
  // Its queue and retry time go as well, so it may be tapped again as soon as there is room.
  paused->second = {};
  return true;
}

Result<void> SoundTargets::check_progress(Time now) {
  const auto fails = [](const auto& target) { return target.second.is_playing && target.second.failures > 0; };
  // One capture that worked shows that recording is possible, so from then on failing taps no
  // longer end the sound.
  if (has_ever_captured_ || std::ranges::none_of(targets_, fails))
    failing_since_.reset();
  else if (!failing_since_)
    failing_since_ = now;
  if (!failing_since_ || now - *failing_since_ < GIVE_UP_AFTER) return {};
  return std::unexpected(base::Error{"the sound server lets no program be recorded"});
}

}
