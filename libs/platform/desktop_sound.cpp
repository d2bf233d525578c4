#include "platform/desktop_sound.h"

#include <charconv>
#include <condition_variable>
#include <cstring>
#include <fstream>
#include <map>
#include <mutex>

#include <pulse/pulseaudio.h>
#include <unistd.h>

#include "platform/pulse_server.h"

namespace desktop_sound {
namespace {

using namespace std::chrono_literals;

constexpr pa_sample_spec FORM{PA_SAMPLE_FLOAT32NE, 48000, 2};

std::optional<int> number_at(const char* text) {
  int number = 0;
  if (!text || std::from_chars(text, text + std::strlen(text), number).ec != std::errc{}) return std::nullopt;
  return number;
}

std::optional<int> process_of(const pa_proplist* facts) {
  return number_at(pa_proplist_gets(facts, PA_PROP_APPLICATION_PROCESS_ID));
}

struct Listing {
  std::map<uint32_t, std::string> monitors;          // by sink
  std::map<uint32_t, std::optional<int>> processes;  // by client
  std::vector<Player> players;
};

void note_sink(pa_context*, const pa_sink_info* sink, int, void* listing) {
  if (sink && sink->monitor_source_name)
    static_cast<Listing*>(listing)->monitors[sink->index] = sink->monitor_source_name;
}

void note_client(pa_context*, const pa_client_info* client, int, void* listing) {
  if (client) static_cast<Listing*>(listing)->processes[client->index] = process_of(client->proplist);
}

// If a program plays directly through PipeWire or ALSA, only its client names the process. A loopback also has a
// client, but plays the sound of others.
std::optional<int> process_of(Listing& listing, const pa_sink_input_info& input) {
  const auto process = process_of(input.proplist);
  return process || pa_proplist_contains(input.proplist, "node.link-group") ? process : listing.processes[input.client];
}

void note_player(pa_context*, const pa_sink_input_info* input, int, void* own) {
  auto& listing = *static_cast<Listing*>(own);
  if (!input || !listing.monitors.contains(input->sink)) return;
  listing.players.push_back({.id = input->index,
                             .process = process_of(listing, *input),
                             .is_playing = !input->corked,
                             .route = listing.monitors[input->sink]});
}

// Records a speaker's monitor, limited to one player. The server ends it if the player moves to another speaker.
class PulseTap : public Tap {
 public:
  PulseTap(std::shared_ptr<pulse::Server> server, const Player& player) : server_(std::move(server)) {
    constexpr uint32_t ANY = uint32_t(-1);
    const pa_buffer_attr buffer{ANY, ANY, ANY, ANY, pulse::bytes_of(10ms, FORM.rate, FORM.channels)};
    const auto flags = pa_stream_flags_t(PA_STREAM_ADJUST_LATENCY | PA_STREAM_DONT_MOVE);
    const std::lock_guard lock(*server_);
    stream_ = pa_stream_new(server_->context(), "Shared sound", &FORM, nullptr);
    // Without that limit, the stream would also record the call. So it stays unconnected then, which counts as failed.
    if (stream_ && pa_stream_set_monitor_stream(stream_, player.id) == 0)
      pa_stream_connect_record(stream_, player.route.c_str(), &buffer, flags);
  }

  ~PulseTap() override {
    const std::lock_guard lock(*server_);
    if (stream_) server_->close(stream_);
  }

  State state() override {
    const std::lock_guard lock(*server_);
    const pa_stream_state_t state = stream_ ? pa_stream_get_state(stream_) : PA_STREAM_FAILED;
    return state == PA_STREAM_CREATING ? State::Starting : state == PA_STREAM_READY ? State::Running : State::Failed;
  }

  void read(std::deque<float>& onto) override {
    if (state() != State::Running) return;
    const std::lock_guard lock(*server_);
    pulse::read_all(stream_,
                    [&](std::span<const float> heard) { onto.insert(onto.end(), heard.begin(), heard.end()); });
  }

 private:
  std::shared_ptr<pulse::Server> server_;
  pa_stream* stream_ = nullptr;
};

class PulseDesktop : public Desktop {
 public:
  Result<std::vector<Player>> players() override {
    if (!is_connected()) {
      auto connected = pulse::Server::connect();
      if (!connected) return std::unexpected(connected.error());
      server_ = std::move(*connected);
      hear_of_players();
    }
    const std::lock_guard lock(*server_);
    Listing listing;
    pa_context* const context = server_->context();
    if (!server_->finish(pa_context_get_sink_info_list(context, note_sink, &listing)) ||
        !server_->finish(pa_context_get_client_info_list(context, note_client, &listing)) ||
        !server_->finish(pa_context_get_sink_input_info_list(context, note_player, &listing)))
      return std::unexpected(base::Error{pa_strerror(server_->last_error())});
    return std::move(listing.players);
  }

  bool wait_for_change(std::chrono::steady_clock::time_point until) override {
    std::unique_lock lock(mutex_);
    change_came_.wait_until(lock, until, [this] { return has_changed_; });
    return std::exchange(has_changed_, false);
  }

  std::unique_ptr<Tap> tap(const Player& player) override { return std::make_unique<PulseTap>(server_, player); }

  int own_process() override { return getpid(); }

  std::optional<int> parent_of(int process) override {
    std::ifstream status("/proc/" + std::to_string(process) + "/status");
    constexpr std::string_view FIELD = "PPid:\t";
    for (std::string line; std::getline(status, line);)
      if (line.starts_with(FIELD)) return number_at(line.c_str() + FIELD.size());
    return std::nullopt;
  }

 private:
  bool is_connected() {
    if (!server_) return false;
    const std::lock_guard lock(*server_);
    return server_->is_alive();
  }

  void hear_of_players() {
    const std::lock_guard lock(*server_);
    const auto note = [](pa_context*, pa_subscription_event_type_t event, uint32_t, void* own) {
      if ((event & PA_SUBSCRIPTION_EVENT_TYPE_MASK) != PA_SUBSCRIPTION_EVENT_REMOVE)
        static_cast<PulseDesktop*>(own)->note_change();
    };
    pa_context_set_subscribe_callback(server_->context(), note, this);
    server_->forget(pa_context_subscribe(server_->context(), PA_SUBSCRIPTION_MASK_SINK_INPUT, nullptr, nullptr));
  }

  void note_change() {
    const std::lock_guard lock(mutex_);
    has_changed_ = true;
    change_came_.notify_one();
  }

  std::mutex mutex_;
  std::condition_variable change_came_;
  bool has_changed_ = false;
  std::shared_ptr<pulse::Server> server_;
};

}

std::unique_ptr<Desktop> system_desktop() {
  return std::make_unique<PulseDesktop>();
}

}
