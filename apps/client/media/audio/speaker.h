#pragma once

#include <memory>
#include <span>

#include "media_files/sound_reader.h"
#include "platform/sound_output.h"

namespace audio {

// The speaker that the user has chosen for calls. Sound from any other speaker would reach the call through the
// microphone. Null: there is none, which is logged once. The desktop's volume control shows `purpose`.
std::unique_ptr<sound_output::Output> open_chosen_speaker(const media_files::SoundForm&, const char* purpose);

// The volume is 0 to 2. A file's samples may be far beyond full scale; they are clamped.
void apply_volume(std::span<float> samples, float volume);

}
