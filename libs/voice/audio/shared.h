#pragma once

#include <atomic>

#include "voice/audio/bell.h"
#include "voice/audio/block_ring.h"
#include "voice/audio/health.h"
#include "voice/call/controls.h"

namespace voice::audio {

constexpr size_t RING_BLOCKS = 16;

// What the call's thread, the worker and the callbacks of the devices share.
struct Shared {
  std::atomic<bool> active = false, microphone_muted = false, speaker_muted = false, stop = false;
  std::atomic<bool> alone = false;                                // in the call
  std::atomic<uint64_t> microphone_epoch = 0, speaker_epoch = 0;  // when one grows, its callback drops what it holds
  std::atomic<bool> resync = false;                               // what the microphone has queued is stale
  std::atomic<float> level_db = SILENT_DB;                        // of the microphone, before automatic gain

  BlockRing captured{RING_BLOCKS};  // from the worker to the call: what has passed the gate
  BlockRing mixed{RING_BLOCKS};     // from the call to the worker: the others
  Bell worker_bell;                 // rung when there is something for the worker to do
  Health health;

  bool is_capture_enabled() const { return active && !stop && !microphone_muted; }
  bool is_playback_enabled() const { return active && !stop && !speaker_muted; }
};

}
