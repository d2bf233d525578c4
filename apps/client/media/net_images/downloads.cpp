#include "media/net_images/downloads.h"

#include <algorithm>
#include <chrono>
#include <thread>
#include <utility>

#include <fmt/format.h>
#include <pthread.h>

#include "media/fairness/fair_queue.h"
#include "media/net_images/unfinished_files.h"
#include "net/http_client.h"
#include "net/runtime.h"
#include "platform/process_memory.h"
#include "platform/product.h"

namespace net_images {
namespace {

using Work = std::function<void()>;
using Clock = std::chrono::steady_clock;
using Wanted = Downloads::Wanted;
using namespace std::chrono_literals;

constexpr int MOST_TURNS = 6;

// Nearly all files are small and arrive soon. They use the quick lane. A file that turns out to be large or slow, or is
// cut off, goes on in the patient lane, which loads few at once. That bounds the memory of all downloads together, and
// on a slow line the files arrive one after the other.
struct Lane {
  media::FairQueue<std::function<bool()>> queue;  // a job returns false if nobody waits for its file any more
  size_t most_bytes;

  void start_waiting() {
    while (const auto turn = queue.next())
      if (!turn->job()) queue.end(turn->owner, turn->room);
  }
};

Download to_download(const Result<net::HttpAnswer, net::HttpError>& answer, Part part) {
  if (!answer && answer.error().too_long) return {.status = 200, .error = answer.error().text, .too_big = true};
  if (!answer) return {.error = answer.error().text, .timed_out = answer.error().timed_out};
  Download download{.mime = std::move(part.mime), .status = uint16_t(answer->status)};
  if (answer->status >= 300)
    download.error = fmt::format("the server answered {}", answer->status);
  else
    download.bytes = std::move(part.bytes);
  return download;
}

}

struct Downloads::State {
  net::Queue<Work> posted;  // an empty one ends the thread
  net::HttpClient client{fmt::format("{}/{}", product::NAME, product::VERSION)};
  std::thread thread;

  const std::chrono::milliseconds turn;

  // Only for the download thread:
  Lane quick{{12, 6}, 6 << 20}, patient{{2, 1}, 64 << 20};
  UnfinishedFiles unfinished;
  bool has_received = false, is_collecting = false;

  void enter(Lane& lane, Wanted wanted, int turns = 0) {
    const media::Owner owner = wanted.owner;
    const auto start = [this, &lane, wanted = std::move(wanted), turns] {
      if (!wanted.is_awaited()) return false;
      net::spawn(load(this, &lane, wanted, turns));
      return true;
    };
    lane.queue.add({.owner = owner, .job = start});
    lane.start_waiting();
  }

  static net::Task<> run(State* state) {
    while (const Work work = co_await state->posted.pop()) work();
  }

  // Other threads free what this thread has received, most of it within a minute. But only this thread can give that
  // memory back to the system.
  static net::Task<> collect(State* state) {
    while (std::exchange(state->has_received, false) || !state->unfinished.empty()) {
      co_await net::sleep(60s);
      state->unfinished.sweep();
      process_memory::give_back_thread_heap();
    }
    state->is_collecting = false;
  }

  // A slow download makes way for others, for example if its host sends single bytes. Each turn is twice as long as the
  // last, since some hosts start the file again.
  bool makes_way(const Lane& lane, const Wanted& wanted, int turns, const Part& part, Clock::duration taken) const {
    const bool can_go_on = !part.version.empty();
    if (can_go_on && !wanted.is_awaited()) return true;
    if (taken < turn * (1 << turns)) return false;
    return lane.queue.holds_up_others(wanted.owner, 1) || (&lane == &quick && can_go_on);
  }

  static net::Task<> load(State* state, Lane* lane, Wanted wanted, int turns) {
    Part part = state->unfinished.take(wanted.address);
    const size_t before = part.bytes.size();
    net::HttpRequest request{.url = wanted.address,
                             .headers = part.headers(),
                             .time_limit = 10min,
                             .longest_silence = 10s,
                             .most_bytes = lane->most_bytes - std::min(lane->most_bytes, before)};
    bool fits = true, makes_way = false;
    request.take_head = [&](int status, const net::Headers& headers) { fits = part.take_head(status, headers); };
    request.take_piece = [&, begun = Clock::now()](std::string_view piece, std::optional<uint64_t>) {
      if (fits) part.bytes += piece;
      makes_way = state->makes_way(*lane, wanted, turns, part, Clock::now() - begun);
      return fits && !makes_way;
    };
    const auto answer = co_await state->client.send(std::move(request));
    const bool goes_on = makes_way || lane == &state->quick || (!part.version.empty() && part.bytes.size() > before);
    state->end(*lane, std::move(wanted), answer, std::move(part), goes_on ? turns + 1 : MOST_TURNS);
  }

  void end(Lane& lane, Wanted wanted, const Result<net::HttpAnswer, net::HttpError>& answer, Part part, int turns) {
    const media::Owner owner = wanted.owner;
    const bool is_too_big = !answer && answer.error().too_long && &lane == &patient;
    const bool is_cut = !answer && answer.error().began && !is_too_big;
    if (is_cut) unfinished.keep(wanted.address, std::move(part));
    if (is_cut && turns < MOST_TURNS)
      enter(patient, std::move(wanted), turns);
    else
      wanted.done(to_download(answer, std::move(part)));
    has_received = true;
    if (!std::exchange(is_collecting, true)) net::spawn(collect(this));
    lane.queue.end(owner, 1);
    lane.start_waiting();
  }
};

Downloads::Downloads(std::chrono::milliseconds turn) : state_(new State{.turn = turn}) {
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

void Downloads::get(Wanted wanted) {
  post([state = state_.get(), wanted = std::move(wanted)] { state->enter(state->quick, wanted); });
}

}
