#pragma once

#include <optional>

#include "app/app.h"
#include "backend/events/media.h"
#include "media/audio/cues.h"

// The sound cues, as far as the user wants to hear them.
namespace app {

using audio::SoundCue;

bool is_audible(App&, SoundCue);  // by the switches for sounds and the streamer mode
void play_cue(App&, SoundCue, float volume = 1);
void preview_cue(App&, SoundCue, float volume);  // also one that is switched off, unless all sounds are
void set_looping_cue(App&, std::optional<SoundCue>, float volume = 1);  // in every frame; none: no ring

void prefetch_cues(App&);
void cue_fetched(App&, const events::SoundFetched&);

}
