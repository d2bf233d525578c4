#include "media/audio/soundboard_sound.h"

#include <algorithm>
#include <mutex>
#include <set>
#include <thread>
#include <utility>

#include <pthread.h>

#include "base/log.h"
#include "base/text/strings.h"
#include "media/audio/speaker.h"
#include "media/decoding/helper.h"
#include "voice/call/engine.h"

namespace audio {
namespace {

constexpr std::string_view TARGET = "talverno::audio";

// The call engine reads Ogg Opus by itself, so this works even if the media decoders are missing.
std::optional<DecodedSound> decode_ogg_opus(std::string_view file) {
  if (!file.starts_with("OggS")) return {};
  const auto engine = voice::engine();
  auto sound = engine ? (*engine)->read_ogg_opus(file) : std::nullopt;
  if (!sound || sound->channels == 0) return {};
  return DecodedSound{{.channels = sound->channels}, std::move(sound->samples)};
}

// Counts how many sounds of each person are playing.
class Heard {
 public:
  bool begin(media::Owner by) {
    constexpr size_t MOST_OF_ONE = 3, MOST = 12;
    const std::lock_guard lock(mutex_);
    if (owners_.count(by) == MOST_OF_ONE || owners_.size() == MOST) return false;
    owners_.insert(by);
    return true;
  }

  void end(media::Owner by) {
    const std::lock_guard lock(mutex_);
    owners_.erase(owners_.find(by));
  }

 private:
  std::mutex mutex_;
  std::multiset<media::Owner> owners_;
};

void write(sound_output::Output& output, DecodedSound& sound, const std::atomic<float>& volume) {
  const size_t moment = size_t(sound.form.rate / 50) * sound.form.channels;
  for (std::span<float> rest = sound.samples; !rest.empty();) {
    const auto now = rest.first(std::min(rest.size(), moment));
    apply_volume(now, volume);
    if (!output.write(now)) return;
    rest = rest.subspan(now.size());
  }
  std::this_thread::sleep_for(output.delay());
}

void play(std::string_view file, const std::atomic<float>& volume, media::Owner by) {
  auto sound = decode_soundboard_sound(file, by);
  if (!sound)
    return log::warn(TARGET, "soundboard: can't decode the sound ({} bytes, starts \"{}\"): {}", file.size(),
                     text::printable_start(file, 12), sound.error().text);
  const auto output = open_chosen_speaker(sound->form, "Soundboard");
  if (output) write(*output, *sound, volume);
}

}

Result<DecodedSound> decode_soundboard_sound(std::string_view file, media::Owner by) {
  Result<DecodedSound> sound = decoding::shared_helper()->sound(file, by);
  if (!sound)
    if (auto opus = decode_ogg_opus(file)) sound = std::move(*opus);
  if (sound) sound->samples.resize(std::min(sound->samples.size(), most_samples(sound->form)));
  return sound;
}

void play_soundboard_sound(std::shared_ptr<const std::string> file, LiveVolume volume, media::Owner by) {
  static auto& heard = *new Heard;  // the threads may outlast main
  if (!heard.begin(by)) return;
  std::thread([file = std::move(file), volume = std::move(volume), by] {
    pthread_setname_np(pthread_self(), "talverno-sound");
    play(*file, *volume, by);
    heard.end(by);
  }).detach();
}

}
