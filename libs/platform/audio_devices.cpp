#include "platform/audio_devices.h"

#include <atomic>
#include <mutex>
#include <string_view>

#include <pulse/pulseaudio.h>

#include "platform/pulse_server.h"
#include "platform/thread_priority.h"

namespace audio_devices {
namespace {

using namespace std::chrono_literals;

struct Pieces {
  std::chrono::milliseconds heard, played, buffered_to_play;
};
constexpr Pieces pieces_of(Delay delay) {
  return delay == Delay::Short ? Pieces{10ms, 10ms, 30ms} : Pieces{50ms, 100ms, 200ms};
}
constexpr uint32_t ANY = uint32_t(-1);

std::string id_of(const char* name) {
  return name ? std::string(ID_PREFIX) + name : "";
}

// If a device has more channels or a higher rate than calls support, such as a studio interface, the sound server
// converts.
template <class SinkOrSource> Device device_of(const SinkOrSource& told) {
  const pa_sample_spec& form = told.sample_spec;
  return {.id = id_of(told.name),
          .name = told.description ? told.description : told.name,
          .rate = form.rate >= 8000 && form.rate <= 192000 ? form.rate : 48000,
          .channels = form.channels <= 8 ? form.channels : 2u};
}

void note_defaults(pa_context*, const pa_server_info* server, void* list) {
  if (!server) return;
  static_cast<List*>(list)->default_speaker = id_of(server->default_sink_name);
  static_cast<List*>(list)->default_microphone = id_of(server->default_source_name);
}

void note_speaker(pa_context*, const pa_sink_info* sink, int, void* list) {
  if (sink) static_cast<List*>(list)->speakers.push_back(device_of(*sink));
}

void note_microphone(pa_context*, const pa_source_info* source, int, void* list) {
  if (!source) return;
  auto& [speakers, microphones, default_speaker, default_microphone] = *static_cast<List*>(list);
  Device& device = microphones.emplace_back(device_of(*source));
  device.is_monitor = source->monitor_of_sink != PA_INVALID_INDEX;
  device.is_headset = std::string_view(source->name).starts_with("bluez_");
  for (const Device& speaker : speakers)
    if (device.is_headset && device.id.starts_with(speaker.id)) device.name = speaker.name;
}

Refusal refusal_of(int error) {
  switch (error) {
  case PA_ERR_BUSY:
    return Refusal::Busy;
  case PA_ERR_NOENTITY:
  case PA_ERR_KILLED:
    return Refusal::Gone;
  case PA_ERR_ACCESS:
    return Refusal::Denied;
  case PA_ERR_NOTSUPPORTED:
    return Refusal::Format;
  default:
    return Refusal::Other;
  }
}

// A speaker has `fill`, a microphone `heard`.
class PulseStream : public Stream {
 public:
  PulseStream(std::shared_ptr<pulse::Server> server, Fill fill, Heard heard)
      : server_(std::move(server)), fill_(std::move(fill)), heard_(std::move(heard)) {}

  ~PulseStream() override {
    const std::lock_guard lock(*server_);
    if (stream_) server_->close(stream_);
  }

  Result<void, Refusal> open(const Device& device, Delay delay, Failed failed) {
    const std::lock_guard lock(*server_);
    const auto has_answered = [this] { return pa_stream_get_state(stream_) != PA_STREAM_CREATING; };
    if (!connect(device, delay) || !server_->wait_until(has_answered) ||
        pa_stream_get_state(stream_) != PA_STREAM_READY)
      return std::unexpected(refusal_of(server_->last_error()));
    failed_ = std::move(failed);
    return {};
  }

  // Only for microphones. Some servers never shorten a speaker's delay again, so a speaker has to be reopened.
  void set_delay(Delay delay) override {
    if (!heard_) return;
    const std::lock_guard lock(*server_);
    const pa_buffer_attr buffer = buffer_to_hear(*pa_stream_get_sample_spec(stream_), delay);
    server_->forget(pa_stream_set_buffer_attr(stream_, &buffer, nullptr, nullptr));
    // Otherwise the rest of a long piece in PipeWire would delay everything after it.
    if (delay == Delay::Short) server_->forget(pa_stream_flush(stream_, nullptr, nullptr));
  }

 private:
  static pa_buffer_attr buffer_to_hear(const pa_sample_spec& form, Delay delay) {
    return {ANY, ANY, ANY, ANY, pulse::bytes_of(pieces_of(delay).heard, form.rate, form.channels)};
  }

  bool connect(const Device& device, Delay delay) {
    const pa_sample_spec form{PA_SAMPLE_FLOAT32NE, device.rate, uint8_t(device.channels)};
    pa_channel_map channels;
    pa_channel_map_init_extend(&channels, device.channels, PA_CHANNEL_MAP_ALSA);
    pa_proplist* const facts = pa_proplist_new();
    // This makes the desktop switch a Bluetooth headset to calls, and record from the headset instead of this device.
    if (heard_ && (device.is_headset || !device.is_chosen)) pa_proplist_sets(facts, PA_PROP_MEDIA_ROLE, "phone");
    stream_ = pa_stream_new_with_proplist(server_->context(), "Voice", &form, &channels, facts);
    pa_proplist_free(facts);
    if (!stream_) return false;
    pa_stream_set_state_callback(stream_, changed, this);

    const char* name = device.id.c_str() + ID_PREFIX.size();
    if (heard_) {
      const pa_buffer_attr buffer = buffer_to_hear(form, delay);
      pa_stream_set_read_callback(stream_, read, this);
      return pa_stream_connect_record(stream_, name, &buffer, PA_STREAM_ADJUST_LATENCY) == 0;
    }
    const Pieces pieces = pieces_of(delay);
    const auto bytes = [&](auto time) { return pulse::bytes_of(time, device.rate, device.channels); };
    const pa_buffer_attr buffer{ANY, bytes(pieces.buffered_to_play), ANY, bytes(pieces.played), ANY};
    pa_stream_set_write_callback(stream_, write, this);
    return pa_stream_connect_playback(stream_, name, &buffer, PA_STREAM_ADJUST_LATENCY, nullptr, nullptr) == 0;
  }

  static void changed(pa_stream* stream, void* own) {
    auto& self = *static_cast<PulseStream*>(own);
    self.server_->wake_waiters();
    if (self.failed_ && !PA_STREAM_IS_GOOD(pa_stream_get_state(stream)))
      self.failed_(pa_strerror(self.server_->last_error()));
  }

  static void read(pa_stream* stream, size_t, void* own) {
    pulse::read_all(stream, static_cast<PulseStream*>(own)->heard_);
  }

  static void write(pa_stream* stream, size_t wanted, void* own) {
    while (wanted > 0) {
      void* room = nullptr;
      size_t bytes = wanted;
      if (pa_stream_begin_write(stream, &room, &bytes) < 0 || bytes == 0) return;
      bytes = std::min(bytes, wanted);
      static_cast<PulseStream*>(own)->fill_({static_cast<float*>(room), bytes / sizeof(float)});
      if (pa_stream_write(stream, room, bytes, nullptr, 0, PA_SEEK_RELATIVE) < 0) return;
      wanted -= bytes;
    }
  }

  std::shared_ptr<pulse::Server> server_;
  Fill fill_;
  Heard heard_;
  Failed failed_;
  pa_stream* stream_ = nullptr;
};

class PulseDevices : public Devices {
 public:
  ~PulseDevices() override { disconnect(); }

  List list() override {
    const std::lock_guard guard(mutex_);
    if (!connect()) return {};
    const std::lock_guard lock(*server_);
    if (!is_stale_.exchange(false)) return list_;

    pa_context* context = server_->context();
    List fresh;
    if (server_->finish(pa_context_get_server_info(context, note_defaults, &fresh)) &&
        server_->finish(pa_context_get_sink_info_list(context, note_speaker, &fresh)) &&
        server_->finish(pa_context_get_source_info_list(context, note_microphone, &fresh)))
      list_ = std::move(fresh);
    else
      is_stale_ = true;
    return list_;
  }

  Opened open_speaker(const Device& device, Delay delay, Fill fill, Failed failed) override {
    return open(device, delay, std::move(fill), nullptr, std::move(failed));
  }

  Opened open_microphone(const Device& device, Delay delay, Heard heard, Failed failed) override {
    if (device.is_headset && device.is_monitor) heard = [](auto) {};
    return open(device, delay, nullptr, std::move(heard), std::move(failed));
  }

 private:
  Opened open(const Device& device, Delay delay, Fill fill, Heard heard, Failed failed) {
    const std::lock_guard guard(mutex_);
    if (!device.id.starts_with(ID_PREFIX) || !connect()) return std::unexpected(Refusal::Gone);
    raise_priority();
    auto stream = std::make_unique<PulseStream>(server_, std::move(fill), std::move(heard));
    if (const auto opened = stream->open(device, delay, std::move(failed)); !opened)
      return std::unexpected(opened.error());
    return stream;
  }

  bool connect() {
    if (server_) {
      const std::lock_guard lock(*server_);
      if (server_->is_alive()) return true;
    }
    disconnect();
    server_ = pulse::Server::connect().value_or(nullptr);  // without a sound server, there are no devices
    if (!server_) return false;

    const std::lock_guard lock(*server_);
    const auto mark_stale = [](pa_context*, pa_subscription_event_type_t, uint32_t, void* own) {
      static_cast<PulseDevices*>(own)->is_stale_ = true;
    };
    pa_context_set_subscribe_callback(server_->context(), mark_stale, this);
    const auto changes = PA_SUBSCRIPTION_MASK_SERVER | PA_SUBSCRIPTION_MASK_SINK | PA_SUBSCRIPTION_MASK_SOURCE;
    is_stale_ = true;
    is_raised_ = false;
    return server_->finish(pa_context_subscribe(server_->context(), pa_subscription_mask_t(changes), nullptr, nullptr));
  }

  void disconnect() {
    if (!server_) return;
    const auto server = std::move(server_);  // open streams still hold it
    const std::lock_guard lock(*server);
    pa_context_set_subscribe_callback(server->context(), nullptr, nullptr);
  }

  // Done before the first stream, so that no callback waits for the system's answer.
  void raise_priority() {
    if (std::exchange(is_raised_, true)) return;
    const std::lock_guard lock(*server_);
    server_->run_on_thread([] { thread_priority::raise(thread_priority::Kind::Audio, "speaker and microphone"); });
  }

  std::mutex mutex_;  // lock it before the server; callbacks never lock it
  std::shared_ptr<pulse::Server> server_;
  List list_;
  std::atomic<bool> is_stale_ = true;
  bool is_raised_ = false;
};

}

std::unique_ptr<Devices> system_devices() {
  return std::make_unique<PulseDevices>();
}

}
