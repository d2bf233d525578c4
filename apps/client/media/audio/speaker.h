#pragma once

#include "media_files/sound_reader.h"
#include "platform/sound_output.h"
#include "voice/call/controls.h"

namespace audio {

// The speaker that the user has chosen for calls. From any other, the microphone would send a call's sounds back.
inline auto open_chosen_speaker(const media_files::SoundForm& form, const char* purpose) {
  return sound_output::open(form.rate, form.channels, purpose, voice::controls().audio().output_device.value_or(""));
}

}
