#include "media/audio/soundboard_sound.h"

#include <algorithm>
#include <thread>
#include <utility>

#include <pthread.h>

#include "base/log.h"
#include "base/text/strings.h"
#include "media/audio/speaker.h"
#include "voice/call/engine.h"

namespace audio {
namespace {

constexpr std::string_view TARGET = "talverno::audio";

size_t most_samples(const media_files::SoundForm& form) {
  constexpr size_t LONGEST_SECONDS = 10;
  return LONGEST_SECONDS * size_t(form.rate * form.channels);
}

Result<DecodedSound> decode_media_file(std::string_view file) {
  DecodedSound sound;
  const auto reader = media_files::open_sound(file, sound.form);
  if (!reader) return std::unexpected(reader.error());
  while (sound.samples.size() < most_samples(sound.form)) {
    const auto piece = (*reader)->next();
    if (!piece && sound.samples.empty()) return std::unexpected(piece.error());
    if (!piece || !*piece) break;
    sound.samples.insert(sound.samples.end(), (*piece)->samples.begin(), (*piece)->samples.end());
  }
  return sound;
}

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
  if (!output) return log::warn(TARGET, "soundboard: no audio output: {}", output.error().text);
  for (float& sample : sound->samples) sample = std::clamp(sample * volume, -1.f, 1.f);
  if ((*output)->write(sound->samples)) std::this_thread::sleep_for((*output)->delay());
}

}

Result<DecodedSound> decode_soundboard_sound(std::string_view file) {
  Result<DecodedSound> sound = decode_media_file(file);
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
