#include "media/audio/soundboard_sound.h"

namespace audio {

size_t most_samples(const media_files::SoundForm& form) {
  constexpr size_t LONGEST_SECONDS = 10;
  return LONGEST_SECONDS * size_t(form.rate * form.channels);
}

Result<DecodedSound> decode_sound(std::string_view file) {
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

}
