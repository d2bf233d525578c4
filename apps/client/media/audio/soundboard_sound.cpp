#include "media/audio/soundboard_sound.h"

#include <algorithm>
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

// The call engine reads Ogg Opus by itself, also where the media decoders are missing.
std::optional<DecodedSound> decode_ogg_opus(std::string_view file) {
  if (!file.starts_with("OggS")) return {};
  const auto engine = voice::engine();
  auto sound = engine ? (*engine)->read_ogg_opus(file) : std::nullopt;
  if (!sound || sound->channels == 0) return {};
  return DecodedSound{{.channels = sound->channels}, std::move(sound->samples)};
}

void play(std::string_view file, float volume) {
  auto sound = decode_soundboard_sound(file);
  if (!sound)
    return log::warn(TARGET, "soundboard: can't decode the sound ({} bytes, starts \"{}\"): {}", file.size(),
                     text::printable_start(file, 12), sound.error().text);
  const auto output = open_chosen_speaker(sound->form, "Soundboard");
  if (!output) return;
  for (float& sample : sound->samples) sample = std::clamp(sample * volume, -1.f, 1.f);
  if (output->write(sound->samples)) std::this_thread::sleep_for(output->delay());
}

}

Result<DecodedSound> decode_soundboard_sound(std::string_view file) {
  Result<DecodedSound> sound = decoding::shared_helper()->sound(file);
  if (!sound)
    if (auto opus = decode_ogg_opus(file)) sound = std::move(*opus);
  if (sound) sound->samples.resize(std::min(sound->samples.size(), most_samples(sound->form)));
  return sound;
}

void play_soundboard_sound(std::shared_ptr<const std::string> file, float volume) {
  std::thread([file = std::move(file), volume = std::clamp(volume, 0.f, 2.f)] {
    pthread_setname_np(pthread_self(), "talverno-sound");
    play(*file, volume);
  }).detach();
}

}
