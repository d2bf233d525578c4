#include "platform/sound_module.h"

extern "C" [[gnu::visibility("default")]] const sound_output::SoundModule talverno_sound;

const sound_output::SoundModule talverno_sound{sound_output::in_module::open};
