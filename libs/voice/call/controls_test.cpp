/*
 * Checks which values Controls stores for numbers out of range, and which changes count as a
 * change of device.
 */
#include <cmath>

#include <doctest/doctest.h>

#include "voice/call/controls.h"

using namespace voice;

TEST_CASE("controls: stored values are brought into their ranges") {
  Controls controls;
  controls.apply({.input_gain = 1.5f, .output_gain = INFINITY, .gate_threshold_db = -54.5f});
  CHECK(controls.audio().input_gain == 1);
  // Infinity becomes the default 1, not the upper limit 2. Likewise -54.5 isn't cut but rounded
  // away from zero, to -55.
  CHECK(controls.audio().output_gain == 1);
  CHECK(controls.audio().gate_threshold_db == -55);
  controls.apply({.input_gain = -0.2f, .output_gain = 3, .gate_threshold_db = -90});
  CHECK(controls.audio().input_gain == 0);
  CHECK(controls.audio().output_gain == 2);
  CHECK(controls.audio().gate_threshold_db == -80);
}

TEST_CASE("controls: only another device makes the engine reopen one") {
  Controls controls;
  controls.apply({.output_gain = 2});
  CHECK(controls.device_settings_generation() == 0);
  controls.apply({.output_device = "pulse:headset"});
  // The same device again doesn't count, whatever else changes.
  controls.apply({.output_device = "pulse:headset", .voice_isolation = true});
  CHECK(controls.device_settings_generation() == 1);
}
