#include "media/net_images/downloads.h"

#include <chrono>
#include <thread>
#include <utility>

#include <fmt/format.h>
#include <pthread.h>

#include "media/fairness/fair_queue.h"
#include "net/http_client.h"
#include "net/runtime.h"
#include "platform/process_memory.h"
#include "platform/product.h"

namespace net_images {
namespace {

using Work = std::function<void()>;
using namespace std::chrono_literals;

// Nearly all files are small and soon there. One that turns out not to be, or is cut off, begins again where few come
// at once. That bounds the memory of all downloads together, and on a slow line the files arrive one after the other.
struct Lane {
  media::FairQueue<Work> queue;
  size_t most_bytes;
  std::chrono::milliseconds time_limit;

  void start_waiting() {
    while (const auto turn = queue.next()) turn->job();
  }
};

Download to_download(Result<net::HttpAnswer, net::HttpError> answer) {
  if (!answer && answer.error().too_long) return {.status = 200, .error = answer.error().text, .too_big = true};
  if (!answer) return {.error = answer.error().text, .timed_out = answer.error().timed_out};
  const auto mime = net::find_header(answer->headers, "content-type");
  Download download{.mime = std::string(mime.value_or("")), .status = uint16_t(answer->status)};
  if (answer->status >= 400)
    download.error = fmt::format("the server answered {}", answer->status);
  else
    download.bytes = std::move(answer->body);
  return download;
}

}

struct Downloads::State {
  net::Queue<Work> posted;  // an empty one ends the thread
  net::HttpClient client{fmt::format("{}/{}", product::NAME, product::VERSION)};
  std::thread thread;

  // The thread's own:
  Lane quick{{12, 6}, 6 << 20, 30s}, patient{{2, 1}, 64 << 20, 10min};
  bool has_received = false, is_collecting = false;

  void enter(Lane& lane, std::string address, media::Owner owner, std::function<void(Download)> done) {
    lane.queue.add({.owner = owner, .job = [=, this, &lane] { net::spawn(load(this, &lane, address, owner, done)); }});
    lane.start_waiting();
  }

  static net::Task<> run(State* state) {
    while (const Work work = co_await state->posted.pop()) work();
  }

  // Others free what this thread has received, most of it within a minute, but only this thread can give it back.
  static net::Task<> collect(State* state) {
    while (std::exchange(state->has_received, false)) {
      co_await net::sleep(60s);
      process_memory::give_back_thread_heap();
    }
    state->is_collecting = false;
  }

  static net::Task<> load(State* state, Lane* lane, std::string address, media::Owner owner,
                          std::function<void(Download)> done) {
    net::HttpRequest request{
        .url = address, .time_limit = lane->time_limit, .longest_silence = 10s, .most_bytes = lane->most_bytes};
    auto answer = co_await state->client.send(std::move(request));
    const bool is_unfinished = !answer && answer.error().began;
    if (is_unfinished && lane == &state->quick)
      state->enter(state->patient, std::move(address), owner, std::move(done));
    else
      done(to_download(std::move(answer)));
    state->has_received = true;
    if (!std::exchange(state->is_collecting, true)) net::spawn(collect(state));
    lane->queue.end(owner, 1);
    lane->start_waiting();
  }
};

Downloads::Downloads() : state_(std::make_unique<State>()) {
  state_->thread = std::thread([state = state_.get()] { net::run_loop(State::run(state)); });
  pthread_setname_np(state_->thread.native_handle(), "talverno-images");
}

Downloads::~Downloads() {
  state_->posted.push({});
  state_->thread.join();
}

void Downloads::post(Work work) {
  state_->posted.push(std::move(work));
}

void Downloads::get(std::string address, media::Owner owner, std::function<void(Download)> done) {
  post([state = state_.get(), address = std::move(address), owner, done = std::move(done)] {
    state->enter(state->quick, address, owner, done);
  });
}

}
