#pragma once

#include <memory>
#include <span>

#include "media_files/sound_reader.h"
#include "platform/sound_output.h"

namespace audio {

// The speaker that the user has chosen for calls. From any other, the microphone would send a call's sounds back.
// Null: there is none, which the log tells once. `purpose` is what the desktop's volume control shows.
std::unique_ptr<sound_output::Output> open_chosen_speaker(const media_files::SoundForm&, const char* purpose);

// The volume is 0 to 2. A file's samples may be far beyond full scale, and are no louder for it.
void apply_volume(std::span<float> samples, float volume);

}
