#include "calls/audio_devices.h"

#include <chrono>

#include "app/mailbox.h"
#include "toolkit/context.h"

namespace voice_call {
namespace {

using app::App;
using Clock = std::chrono::steady_clock;

constexpr std::chrono::seconds GOOD_FOR{5};

struct AudioDevices {
  std::optional<voice::AudioDeviceList> list;
  Clock::time_point next_listing;
};

void list_devices(const app::Mailbox& post) {
  const auto engine = voice::engine();
  const auto list = engine ? (*engine)->audio_devices() : voice::AudioDeviceList{};
  post([list](App& app) { app.state<AudioDevices>() = {list, Clock::now() + GOOD_FOR}; });
}

}

const std::optional<voice::AudioDeviceList>& audio_devices(App& app) {
  auto& devices = app.state<AudioDevices>();
  if (Clock::now() >= devices.next_listing) {
    devices.next_listing = Clock::time_point::max();  // until this listing is done
    app::run_in_thread(app, "talverno-audio", list_devices);
  }
  app.ctx().request_redraw_after(GOOD_FOR.count());
  return devices.list;
}

}
