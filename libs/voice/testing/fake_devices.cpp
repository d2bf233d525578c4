#include "voice/testing/fake_devices.h"

#include <algorithm>
#include <complex>
#include <map>
#include <mutex>
#include <numbers>

#include "voice/audio/block.h"

namespace voice::testing {

using namespace audio_devices;
using namespace std::chrono_literals;

Signal tone(float hertz, float amplitude) {
  return [=](double seconds) { return amplitude * float(std::sin(2 * std::numbers::pi * hertz * seconds)); };
}

// Block by block, so that a jump in phase after a lost packet doesn't cancel what came before.
float strength_of(float hertz, std::span<const float> sound) {
  std::array<std::complex<float>, BLOCK_SAMPLES> wave;
  for (size_t i = 0; i < BLOCK_SAMPLES; ++i) {
    const double window = 1 - std::cos(2 * std::numbers::pi * double(i) / BLOCK_SAMPLES);
    wave[i] = std::polar(window, 2 * std::numbers::pi * hertz * double(i) / SAMPLE_RATE);
  }
  const size_t blocks = sound.size() / BLOCK_SAMPLES;
  float strength = 0;
  for (size_t block = 0; block < blocks; ++block) {
    std::complex<float> sum;
    for (size_t i = 0; i < BLOCK_SAMPLES; ++i) sum += wave[i] * sound[block * BLOCK_SAMPLES + i];
    strength += 2 * std::abs(sum) / float(BLOCK_SAMPLES * blocks);
  }
  return strength;
}

struct FakeDevices::Room {
  std::mutex mutex;
  List list{.speakers = {{"fake:speaker", "Fake speaker"}},
            .microphones = {{"fake:microphone", "Fake microphone"}},
            .default_speaker = "fake:speaker",
            .default_microphone = "fake:microphone"};
  std::map<std::string, std::optional<Refusal>> refusals;
  std::vector<Stream*> streams;
  std::chrono::milliseconds time{};
  Signal said;
  std::vector<float> heard;

  bool has(const std::string& id) const {
    return std::ranges::count(list.speakers, id, &Device::id) || std::ranges::count(list.microphones, id, &Device::id);
  }
};

struct FakeDevices::Stream : audio_devices::Stream {
  std::shared_ptr<Room> room;
  Device device;
  Delay delay;
  Fill fill;
  Heard heard;
  Failed failed;
  bool is_running = true;

  Stream(std::shared_ptr<Room> room, Device device, Delay delay, Fill fill, Heard heard, Failed failed)
      : room(std::move(room)),
        device(std::move(device)),
        delay(delay),
        fill(std::move(fill)),
        heard(std::move(heard)),
        failed(std::move(failed)) {}

  ~Stream() override {
    const std::lock_guard lock(room->mutex);
    std::erase(room->streams, this);
  }

  void set_delay(Delay wished) override {
    const std::lock_guard lock(room->mutex);
    if (heard) delay = wished;
  }

  // `played` is as long as the time that passes.
  void run(std::chrono::milliseconds time, std::span<float> played) {
    const size_t first = room->time.count() * device.rate / 1000;
    const size_t frames = (room->time + time).count() * device.rate / 1000 - first;
    std::vector<float> samples(frames * device.channels);
    if (fill) {
      fill(samples);
      for (size_t i = 0; i < played.size(); ++i) played[i] += samples[i * frames / played.size() * device.channels];
      return;
    }
    for (size_t i = 0; room->said && i < frames; ++i)
      std::fill_n(&samples[i * device.channels], device.channels, room->said(double(first + i) / device.rate));
    heard(samples);
  }
};

FakeDevices::FakeDevices(Clock clock) : room_(std::make_shared<Room>()) {
  if (clock == Clock::Made) return;
  clock_ = std::jthread([this](std::stop_token stop) {
    for (auto next = std::chrono::steady_clock::now(); !stop.stop_requested(); advance(10ms))
      std::this_thread::sleep_until(next += 10ms);
  });
}

FakeDevices::~FakeDevices() = default;

void FakeDevices::advance(std::chrono::milliseconds time) {
  const std::lock_guard lock(room_->mutex);
  const size_t samples = time.count() * SAMPLE_RATE / 1000;
  room_->heard.resize(room_->heard.size() + samples);
  for (Stream* stream : room_->streams)
    if (stream->is_running) stream->run(time, std::span(room_->heard).last(samples));
  room_->time += time;
}

void FakeDevices::say(Signal signal) {
  const std::lock_guard lock(room_->mutex);
  room_->said = std::move(signal);
}

std::vector<float> FakeDevices::take_heard() {
  const std::lock_guard lock(room_->mutex);
  return std::exchange(room_->heard, {});
}

void FakeDevices::set_list(List list) {
  const std::lock_guard lock(room_->mutex);
  room_->list = std::move(list);
  for (Stream* stream : room_->streams)
    if (!room_->has(stream->device.id) && std::exchange(stream->is_running, false)) stream->failed("unplugged");
}

void FakeDevices::refuse(std::string id, std::optional<Refusal> refusal) {
  const std::lock_guard lock(room_->mutex);
  room_->refusals[std::move(id)] = refusal;
}

void FakeDevices::freeze(const std::string& id) {
  const std::lock_guard lock(room_->mutex);
  for (Stream* stream : room_->streams)
    if (stream->device.id == id) stream->is_running = false;
}

std::vector<std::string> FakeDevices::ids_of(const std::function<bool(const Stream&)>& are_meant) {
  const std::lock_guard lock(room_->mutex);
  std::vector<std::string> ids;
  for (const Stream* stream : room_->streams)
    if (are_meant(*stream)) ids.push_back(stream->device.id);
  std::ranges::sort(ids);
  return ids;
}

std::vector<std::string> FakeDevices::open_ids() {
  return ids_of([](const Stream&) { return true; });
}

std::vector<std::string> FakeDevices::hurried_ids() {
  return ids_of([](const Stream& stream) { return stream.delay == Delay::Short; });
}

List FakeDevices::list() {
  const std::lock_guard lock(room_->mutex);
  return room_->list;
}

Opened FakeDevices::open_speaker(const Device& device, Delay delay, Fill fill, Failed failed) {
  return open(std::make_unique<Stream>(room_, device, delay, std::move(fill), nullptr, std::move(failed)));
}

Opened FakeDevices::open_microphone(const Device& device, Delay delay, Heard heard, Failed failed) {
  return open(std::make_unique<Stream>(room_, device, delay, nullptr, std::move(heard), std::move(failed)));
}

Opened FakeDevices::open(std::unique_ptr<Stream> stream) {
  const std::lock_guard lock(room_->mutex);
  if (!room_->has(stream->device.id)) return std::unexpected(Refusal::Gone);
  if (const auto refusal = room_->refusals[stream->device.id]) return std::unexpected(*refusal);
  room_->streams.push_back(stream.get());
  return stream;
}

}
