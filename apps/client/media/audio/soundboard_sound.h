#pragma once

#include <atomic>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "media/fairness/owner.h"
#include "media_files/sound_reader.h"

namespace audio {

// A whole sound file in memory. A soundboard sound lasts up to five seconds; anything beyond ten is cut off.
struct DecodedSound {
  media_files::SoundForm form;
  std::vector<float> samples;
};
Result<DecodedSound> decode_soundboard_sound(std::string_view file, media::Owner by = media::Owner::Me);
Result<DecodedSound> decode_sound(std::string_view file);  // for the decoder process: decodes the file itself
size_t most_samples(const media_files::SoundForm&);

using LiveVolume = std::shared_ptr<const std::atomic<float>>;  // 0 to 2; a sound follows it while it plays

// Plays the sound to its end, on a thread of its own. A failure is logged. A few sounds of one person may overlap;
// further ones aren't played.
void play_soundboard_sound(std::shared_ptr<const std::string> file, LiveVolume, media::Owner by);

}
