#pragma once

#include <memory>
#include <optional>
#include <string>

#include "platform/audio_devices.h"
#include "voice/audio/device_callbacks.h"
#include "voice/call/engine.h"

// Choosing and opening the speaker and the microphone. All of it may wait.
namespace voice::audio {

using DeviceWish = std::optional<std::string>;  // an id; none: the system's default

template <class Callback> struct OpenDevice {
  OpenDevice(Shared& shared, const audio_devices::Device& device)
      : id(device.id), callback(shared, device), worker_bell(shared.worker_bell) {}

  void fail(const char* why) {
    failure = why;
    worker_bell.ring();
  }

  const std::string id;
  Callback callback;
  Bell& worker_bell;
  std::atomic<const char*> failure = nullptr;     // why the stream has died
  std::unique_ptr<audio_devices::Stream> stream;  // ends first: it calls into the above
};
using Speaker = OpenDevice<Playback>;
using Microphone = OpenDevice<Capture>;

// Opens the chosen device, otherwise the default one. An unplugged device stays chosen, one that refuses doesn't.
using audio_devices::Delay;
Result<std::unique_ptr<Speaker>> open_speaker(audio_devices::Devices&, DeviceWish&, Delay, Shared&);
Result<std::unique_ptr<Microphone>> open_microphone(audio_devices::Devices&, DeviceWish&, Delay, Shared&);

// True: opening would now choose another device.
bool is_superseded(const Speaker&, const DeviceWish&, const audio_devices::List&);
bool is_superseded(const Microphone&, const DeviceWish&, const audio_devices::List&);

AudioDeviceList list_devices(audio_devices::Devices&);  // for the user to choose from

}
