/*
 * Reads a film over HTTP into a window of bytes in memory, from which a blocking reader takes what
 * it needs. A detached thread runs State::run, which opens one connection after another, each from
 * the place where the window ends. Reader and thread share State under its mutex: `changed` wakes
 * those that block, `woken` the coroutine that watches a transfer. A jump out of the window gives
 * the connection a new number, so that what the old one still brings is ignored. `download` does
 * without all this and writes to a file while its caller waits.
 */
#include "media/player/network_source.h"

#include <algorithm>
#include <cerrno>
#include <condition_variable>
#include <cstring>
#include <mutex>
#include <thread>
#include <utility>

#include <fmt/format.h>
#include <pthread.h>
#include <unistd.h>

#include "media/address_forms.h"
#include "net/http_client.h"
#include "net/runtime.h"
#include "platform/product.h"

namespace player {
namespace {

using namespace std::chrono_literals;

constexpr size_t MOST_AHEAD = 4 << 20, KEPT_BEHIND = 256 << 10;  // readers go back and forth a little
constexpr std::chrono::seconds LONGEST_SILENCE = 20s;

net::HttpClient make_client() {
  return net::HttpClient(fmt::format("{}/{}", product::NAME, product::VERSION));
}

net::HttpRequest request_for(const std::string& address) {
  return {.url = address,
          .headers = {{"Accept-Encoding", "identity"}},  // places count in the file itself
          .time_limit = 0ms,
          .longest_silence = LONGEST_SILENCE,
          .most_bytes = SIZE_MAX};
}

std::string refusal(int status) {
  return fmt::format("the server answered {}", status);
}

}

struct NetworkSource::State {
  std::mutex mutex;
  std::condition_variable changed;
  net::Queue<int> woken;  // each time that the thread has to look at what follows

  // The part of the file that is here, and who reads where in it.
  uint64_t begin = 0, reader = 0;
  std::string bytes;

  uint64_t connection = 0;  // what an earlier one still brings is of another place
  bool has_begun = false, has_ended = false, is_released = false;
  std::optional<uint64_t> size;        // if any place can be asked for
  std::optional<base::Error> cut_by;   // why the connection ended; another one may do better
  std::optional<base::Error> failure;  // for good

  struct Part {
    uint64_t connection = 0, from = 0;
  };

  uint64_t end() const { return begin + bytes.size(); }
  bool is_wanted(uint64_t number) const { return !is_released && number == connection; }

  static net::Task<> run(std::shared_ptr<State> self, std::string address) {
    int failures = 0;
    while (const auto part = self->next_part()) {
      {
        const net::Job transfer = net::start(fetch(self, address, *part));
        while (self->is_busy(*part)) co_await self->woken.pop();
      }
      if (const auto pause = self->pause_after(*part, failures)) co_await net::sleep(*pause);
    }
  }

  // None: nobody reads any more.
  std::optional<Part> next_part() {
    std::unique_lock lock(mutex);
    changed.wait(lock, [&] { return is_released || (!has_ended && !failure); });
    cut_by.reset();
    // The new number makes an earlier connection stale. With `begin` at 1000 and 500 bytes here,
    // the next request starts at 1500.
    return is_released ? std::nullopt : std::optional(Part{++connection, end()});
  }

  bool is_busy(const Part& part) {
    const std::lock_guard lock(mutex);
    return is_wanted(part.connection) && !has_ended && !cut_by && !failure;
  }

  // Hosts close a connection that isn't read, as during a pause. It is opened again where it ended, but not for ever.
  std::optional<std::chrono::milliseconds> pause_after(const Part& part, int& failures) {
    constexpr int MOST_FAILURES = 4;
    const std::lock_guard lock(mutex);
    if (!is_wanted(part.connection) || !cut_by || end() > part.from) failures = 0;
    if (!is_wanted(part.connection) || !cut_by) return {};
    // Without a size there is no other place to ask for, and the first cut is final. Otherwise
    // three attempts in a row that bring nothing are followed by pauses of 200, 400 and 600 ms,
    // and the fourth fails for good. One that brought bytes has set the count back to 0 above.
    if (size && ++failures < MOST_FAILURES) return failures * 200ms;
    failure = cut_by;
    changed.notify_all();
    return {};
  }

  static net::Task<> fetch(std::shared_ptr<State> self, std::string address, Part part) {
    constexpr int BEYOND_THE_END = 416;
    net::HttpRequest request = request_for(address);
    request.headers.push_back({"Range", fmt::format("bytes={}-", part.from)});
    request.take_head = [&](int status, const net::Headers& headers) { self->take_head(part, status, headers); };
    request.take_piece = [&](std::string_view piece, std::optional<uint64_t>) { return self->take_piece(part, piece); };
    const auto answer = co_await make_client().send(std::move(request));
    const std::lock_guard lock(self->mutex);
    // A failure from take_head makes take_piece stop the request. Its text has to stay, rather
    // than be replaced by what the stopped request reports.
    if (!self->is_wanted(part.connection) || self->failure) co_return;
    if (!answer)
      self->cut_by = base::Error{answer.error().text};
    else if (answer->status < 300 || answer->status == BEYOND_THE_END)
      self->has_ended = true;
    else
      self->failure = base::Error{refusal(answer->status)};
    self->has_begun = true;
    self->changed.notify_all();
    self->woken.push(0);
  }

  void take_head(const Part& part, int status, const net::Headers& headers) {
    constexpr int PART = 206;
    const std::lock_guard lock(mutex);
    if (!is_wanted(part.connection)) return;
    const std::string_view range = net::find_header(headers, "content-range").value_or("");
    size = status == PART ? video::parse_count(range.substr(range.rfind('/') + 1)) : std::nullopt;
    // A 200 starts at byte 0, and its bytes would land in the window as if they were those from
    // `part.from` on.
    if (!size && part.from > 0) failure = base::Error{"the server sends it only as a whole"};
    has_begun = true;
    changed.notify_all();
  }

  // Waits while there is enough.
  bool take_piece(const Part& part, std::string_view piece) {
    std::unique_lock lock(mutex);
    if (!is_wanted(part.connection) || failure) return false;
    // Trimming waits for twice the amount, so that it isn't done for each piece: with `begin` at 0
    // and the reader at 600 KiB, 344 KiB go and 256 KiB stay behind the reader. `read` lets the
    // reader be at most KEPT_BEHIND past end(), so no more is erased than is there.
    if (reader > begin + 2 * KEPT_BEHIND) {
      bytes.erase(0, reader - KEPT_BEHIND - begin);
      begin = reader - KEPT_BEHIND;
    }
    bytes += piece;
    changed.notify_all();
    // Blocks the loop's thread, so nothing more is taken from the connection during a pause.
    // `read` wakes it when the reader moves.
    changed.wait(lock, [&] { return !is_wanted(part.connection) || end() < reader + MOST_AHEAD; });
    return is_wanted(part.connection);
  }

  // Called with the lock held. The caller has to notify `changed`, as next_part may be waiting
  // there after an end or a failure.
  void move_to(uint64_t place) {
    bytes.clear();
    begin = place;
    ++connection;
    has_ended = false;
    failure.reset();
    woken.push(0);
  }
};

NetworkSource::NetworkSource(std::string address, const std::atomic<bool>& given_up)
    : state_(std::make_shared<State>()), given_up_(given_up) {
  std::thread thread([state = state_, address = std::move(address)] { net::run_loop(State::run(state, address)); });
  pthread_setname_np(thread.native_handle(), "talverno-film");
  thread.detach();
}

NetworkSource::~NetworkSource() {
  const std::lock_guard lock(state_->mutex);
  state_->is_released = true;
  state_->changed.notify_all();
  state_->woken.push(0);
}

std::optional<uint64_t> NetworkSource::size() {
  std::unique_lock lock(state_->mutex);
  while (!state_->has_begun && !given_up_) state_->changed.wait_for(lock, 50ms);
  return state_->size;
}

bool NetworkSource::has_ahead(double share) {
  const State& state = *state_;
  const std::lock_guard lock(state_->mutex);
  if (!state.size || state.has_ended || state.failure) return true;
  // For a film of 20 MiB, a share of a tenth asks for 2 MiB. MOST_AHEAD is the limit, since
  // take_piece stops there and a larger reserve would never come.
  return state.end() >= state.reader + std::min(MOST_AHEAD, size_t(double(*state.size) * share));
}

Result<size_t> NetworkSource::read(uint64_t place, std::span<char> into) {
  State& state = *state_;
  std::unique_lock lock(state.mutex);
  if (place < state.begin || place > state.end() + KEPT_BEHIND) state.move_to(place);
  state.reader = place;
  state.changed.notify_all();
  while (!given_up_ && place >= state.end() && !state.failure && !state.has_ended) state.changed.wait_for(lock, 50ms);
  if (given_up_) return std::unexpected(base::Error{"stopped"});
  // Bytes that are here are given out even after a failure. They may be fewer than asked for; the
  // 0 below means the end of the file.
  if (place < state.end()) return state.bytes.copy(into.data(), into.size(), place - state.begin);
  if (state.failure) return std::unexpected(*state.failure);
  return 0;
}

Result<void> download(const std::string& address, const std::atomic<bool>& given_up, int file) {
  constexpr uint64_t MOST = 1 << 30;
  uint64_t total = 0;
  std::optional<base::Error> failure;
  net::HttpRequest request = request_for(address);
  // An unknown `length` passes the comparison with MOST, as an empty optional is less than a
  // number. Then the running total alone sets the limit.
  request.take_piece = [&](std::string_view piece, std::optional<uint64_t> length) {
    if (given_up)
      failure = base::Error{"stopped"};
    else if ((total += piece.size()) > MOST || length > MOST)
      failure = base::Error{"the video is too big to download"};
    else if (write(file, piece.data(), piece.size()) != ssize_t(piece.size()))
      failure = base::Error{std::strerror(errno)};
    return !failure;
  };
  const auto fetch = [&]() -> net::Task<> {
    const auto answer = co_await make_client().send(std::move(request));
    if (failure) co_return;
    if (!answer) failure = base::Error{answer.error().text};
    if (answer && answer->status >= 300) failure = base::Error{refusal(answer->status)};
  };
  // Runs on the caller's thread until the request is over, so the references in the lambdas stay
  // valid.
  net::run_loop(fetch());
  if (failure) return std::unexpected(*failure);
  return {};
}

}
