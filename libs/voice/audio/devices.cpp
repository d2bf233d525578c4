#include "voice/audio/devices.h"

#include <algorithm>

#include "base/log.h"

namespace voice::audio {
namespace {

using audio_devices::Device;
using audio_devices::Devices;
using audio_devices::List;
using audio_devices::Refusal;

constexpr size_t MOST_LISTED = 128;

// The speakers or the microphones of a list.
struct Choice {
  const std::vector<Device>& devices;
  const std::string& default_id;

  const Device* find(const DeviceWish& id) const {
    const auto found = std::ranges::find(devices, id, &Device::id);
    return found == devices.end() ? nullptr : &*found;
  }

  // Without a microphone, sound servers name the speaker's monitor, which would send what the user hears into the call.
  const Device* usual() const {
    const Device* const named = find(default_id);
    if (!named || !named->is_monitor) return named;
    const auto real = std::ranges::find(devices, false, &Device::is_monitor);
    return real != devices.end() ? &*real : named->is_headset ? named : nullptr;
  }

  bool prefers_another(const std::string& open_id, const DeviceWish& wish) const {
    const Device* chosen = find(wish) ? find(wish) : usual();
    return chosen ? chosen->id != open_id : !find(open_id);
  }
};

Choice speakers_of(const List& list) {
  return {list.speakers, list.default_speaker};
}

Choice microphones_of(const List& list) {
  return {list.microphones, list.default_microphone};
}

std::unexpected<base::Error> failure(std::string text) {
  return std::unexpected(base::Error{std::move(text)});
}

const char* speaker_failure(Refusal refusal) {
  switch (refusal) {
  case Refusal::Busy:
    return "Could not open speaker device: device is busy; close other audio apps and retry";
  case Refusal::Gone:
    return "Could not open speaker device: device disconnected or changed";
  case Refusal::Denied:
    return "Could not open speaker device: system denied audio access";
  case Refusal::Format:
    return "Could not open speaker device: audio format is unsupported; check system sound settings";
  default:
    return "Could not open speaker device: audio driver failed; check system sound settings";
  }
}

Result<void> start(Speaker& speaker, Devices& devices, const Device& device, Delay delay) {
  auto stream = devices.open_speaker(
      device, delay, [&speaker](std::span<float> samples) { speaker.callback.fill(samples); },
      [&speaker](const char* why) { speaker.fail(why); });
  if (!stream) return failure(speaker_failure(stream.error()));
  speaker.stream = std::move(*stream);
  log::info("voice::audio", "voice audio: speaker opened: {} ({} Hz, {} ch)", device.name, device.rate,
            device.channels);
  return {};
}

Result<void> start(Microphone& microphone, Devices& devices, const Device& device, Delay delay) {
  auto stream = devices.open_microphone(
      device, delay, [&microphone](std::span<const float> samples) { microphone.callback.hear(samples); },
      [&microphone](const char* why) { microphone.fail(why); });
  if (!stream) return failure("Could not open microphone; check device and microphone permission");
  microphone.stream = std::move(*stream);
  log::info("voice::audio", "voice audio: microphone opened: {} ({} Hz, {} ch)", device.name, device.rate,
            device.channels);
  return {};
}

template <class Open> Result<std::unique_ptr<Open>> open(Devices& devices, const Device& device, Delay delay,
                                                         Shared& shared) {
  if (device.channels < 1 || device.channels > MOST_CHANNELS || device.rate < 8000 || device.rate > 192000)
    return failure("Audio device format is unsupported; choose another device");
  auto opened = std::make_unique<Open>(shared, device);
  if (const auto started = start(*opened, devices, device, delay); !started) return std::unexpected(started.error());
  return opened;
}

template <class Open>
Result<std::unique_ptr<Open>> open_chosen(Devices& devices, Choice choice, DeviceWish& wish, Delay delay,
                                          Shared& shared, const char* no_default) {
  if (const Device* wished = choice.find(wish)) {
    Device chosen = *wished;
    chosen.is_chosen = true;
    if (auto opened = open<Open>(devices, chosen, delay, shared)) return opened;
    wish.reset();
  }
  const Device* fallback = choice.usual();
  return fallback ? open<Open>(devices, *fallback, delay, shared) : failure(no_default);
}

void offer(Choice choice, std::vector<AudioDevice>& offered, std::optional<std::string>& default_name) {
  for (const Device& device : choice.devices)
    if (!device.is_monitor && offered.size() < MOST_LISTED) offered.push_back({device.id, device.name});
  if (const Device* device = choice.usual()) default_name = device->name;
}

}

Result<std::unique_ptr<Speaker>> open_speaker(Devices& devices, DeviceWish& wish, Delay delay, Shared& shared) {
  return open_chosen<Speaker>(devices, speakers_of(devices.list()), wish, delay, shared,
                              "No default audio output device is available");
}

Result<std::unique_ptr<Microphone>> open_microphone(Devices& devices, DeviceWish& wish, Delay delay, Shared& shared) {
  return open_chosen<Microphone>(devices, microphones_of(devices.list()), wish, delay, shared,
                                 "No default microphone is available");
}

bool is_superseded(const Speaker& speaker, const DeviceWish& wish, const List& list) {
  return speakers_of(list).prefers_another(speaker.id, wish);
}

bool is_superseded(const Microphone& microphone, const DeviceWish& wish, const List& list) {
  return microphones_of(list).prefers_another(microphone.id, wish);
}

AudioDeviceList list_devices(Devices& devices) {
  const List list = devices.list();
  AudioDeviceList offered;
  offer(microphones_of(list), offered.inputs, offered.default_input_name);
  offer(speakers_of(list), offered.outputs, offered.default_output_name);
  return offered;
}

}
