#include "voice/audio/block.h"

#include "voice/call/controls.h"

namespace voice::audio {

float level_db(std::span<const float> samples) {
  float energy = 0;
  for (const float sample : samples) energy += clamped(sample) * clamped(sample);
  return energy > 0 ? std::clamp(10 * std::log10(energy / float(samples.size())), SILENT_DB, 0.f) : SILENT_DB;
}

void amplify(Block& block, float gain) {
  if (gain == 1) return;
  for (float& sample : block) sample *= gain;
}

}
