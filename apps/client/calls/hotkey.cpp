#include "calls/hotkey.h"

#include <chrono>
#include <thread>

#include <pthread.h>

#include "platform/global_keys.h"
#include "voice/call/controls.h"

namespace hotkey {
namespace {

using namespace std::chrono_literals;
using voice::TransmitMode;

struct PushToTalk {
  uint32_t key = 0;
  bool is_needed = false;
  std::jthread thread;
};

PushToTalk& push_to_talk() {
  static PushToTalk one;
  return one;
}

void follow_key(std::stop_token stop, uint32_t key) {
  // Events of the keyboard and the mouse wake this thread. It also polls, as the system may withhold them.
  constexpr auto INTERVAL = 8ms, RELEASE_DELAY = 20ms, AT_REST = 250ms;
  pthread_setname_np(pthread_self(), "talverno-ptt");
  global_keys::Keyboard keyboard;
  const std::stop_callback ends_wait(stop, [&] { keyboard.interrupt(); });
  std::chrono::steady_clock::time_point held_until;
  while (!stop.stop_requested()) {
    const bool is_down = keyboard.is_down(key);
    const auto now = std::chrono::steady_clock::now();
    if (is_down) held_until = now + INTERVAL + RELEASE_DELAY;
    const bool is_held = now < held_until;
    voice::controls().transmit = is_held ? TransmitMode::KeyHeld : TransmitMode::KeyUp;
    keyboard.wait(is_held ? INTERVAL : AT_REST);
  }
}

}

void set_push_to_talk(uint32_t key, bool is_needed) {
  PushToTalk& running = push_to_talk();
  if (running.key == key && running.is_needed == is_needed) return;
  running = {.key = key, .is_needed = is_needed};  // joins the thread, which could otherwise overwrite the next line
  voice::controls().transmit = key ? TransmitMode::KeyUp : TransmitMode::VoiceActivity;
  if (key && is_needed) running.thread = std::jthread(follow_key, key);
}

bool takes_middle_button() {
  return push_to_talk().key == global_keys::MIDDLE_BUTTON;
}

}
