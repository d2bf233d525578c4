#include "media/player/network_film.h"

#include <algorithm>
#include <condition_variable>
#include <mutex>
#include <thread>
#include <utility>
#include <vector>

#include <fmt/format.h>
#include <pthread.h>

#include "media/address_forms.h"
#include "media/player/kept_bytes.h"
#include "net/http_client.h"
#include "net/runtime.h"
#include "platform/product.h"

namespace player {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

constexpr uint64_t MOST_AHEAD = 16 << 20, KEPT_BEHIND = 4 << 20;

// Where one of the file's readers is reading.
struct Place {
  uint64_t at = 0;
  bool is_waiting = false;
  Clock::time_point read;  // last
};

}

struct NetworkFilm::State {
  std::mutex mutex;
  std::condition_variable changed;
  net::Queue<int> woken;  // wakes the thread, which then checks what to load

  KeptBytes bytes;
  std::vector<const Place*> places;
  const Place* latest = nullptr;  // the reader that has read last

  // The connection
  uint64_t number = 0;  // data from an earlier connection is for another place
  uint64_t begin = 0;   // in the file
  uint64_t next = 0;    // place of the next byte that it brings

  bool has_begun = false, is_released = false;
  bool rests = false;                  // after a long time without network, until somebody waits
  bool has_places = false;             // the host sends any part; else only once, from the beginning
  std::optional<uint64_t> size;        // of the file
  std::optional<base::Error> cut_by;   // why the connection ended; another one may do better
  std::optional<base::Error> failure;  // for good

  bool is_wanted(uint64_t connection) const { return !is_released && connection == number && !failure; }
  bool is_whole() const { return size && bytes.end_of(0) >= *size; }

  bool lacks(uint64_t place) const { return bytes.end_of(place) == place && (!size || place < *size); }
  bool is_starving(const Place& place) const { return place.is_waiting && lacks(place.at); }
  bool is_served(const Place& place) const { return bytes.end_of(place.at) == next; }

  // From where a connection should load. Readers that the present connection doesn't serve come first.
  std::optional<uint64_t> needed_place() const {
    for (const Place* place : places)
      if (is_starving(*place) && !is_served(*place)) return place->at;
    for (const Place* place : places)
      if (is_starving(*place)) return place->at;
    if (!latest || rests) return {};
    const uint64_t end = bytes.end_of(latest->at);
    return lacks(end) && end < latest->at + MOST_AHEAD ? std::optional(end) : std::nullopt;
  }

  bool has_enough() const {
    return std::ranges::none_of(places,
                                [&](const Place* place) { return is_served(*place) && next < place->at + MOST_AHEAD; });
  }

  // True: a reader waits for another part of the file. Sound is often up to some seconds behind its pictures in the
  // file, though, and then arrives soon with the same connection. If the two are far apart, they take turns.
  bool is_needed_elsewhere() const {
    constexpr uint64_t NEAR = 256 << 10, APART = 4 << 20, TURN = 512 << 10;
    constexpr auto IDLE = 2s;
    if (!has_places) return false;
    const auto now = Clock::now();
    bool leads_on = false, is_awaited = false;
    for (const Place* place : places) {
      leads_on |= is_served(*place) && now - place->read < IDLE;
      is_awaited |= is_served(*place) && is_starving(*place);
    }
    return std::ranges::any_of(places, [&](const Place* place) {
      if (!is_starving(*place) || is_served(*place)) return false;
      const bool comes_soon = place->at > next && place->at - next <= (leads_on ? APART : NEAR);
      return !comes_soon && (!is_awaited || next - begin >= TURN);
    });
  }

  static net::Task<> run(std::shared_ptr<State> self, std::string address) {
    std::optional<Clock::time_point> fails_since;
    while (const auto connection = self->next_connection()) {
      {
        const net::Job transfer = net::start(fetch(self, address, *connection, self->begin));
        while (self->is_busy(*connection)) co_await self->woken.pop();
      }
      if (const auto pause = self->pause_after(*connection, fails_since)) co_await net::sleep(*pause);
    }
  }

  // Waits until a connection is needed, and returns its number. None: nobody reads any more.
  std::optional<uint64_t> next_connection() {
    std::unique_lock lock(mutex);
    std::optional<uint64_t> needed;
    changed.wait(lock, [&] {
      if (!failure) needed = needed_place();
      return is_released || needed;
    });
    if (is_released) return {};
    cut_by.reset();
    begin = next = *needed;
    return ++number;
  }

  bool is_busy(uint64_t connection) {
    const std::lock_guard lock(mutex);
    return is_wanted(connection) && !cut_by && !is_needed_elsewhere();
  }

  // Hosts close a connection that isn't read, for example while the film is paused, and the network may fail for some
  // seconds. The film then goes on where it was. After PATIENCE it fails if a reader still waits; a paused film may
  // wait longer.
  std::optional<std::chrono::milliseconds> pause_after(uint64_t connection,
                                                       std::optional<Clock::time_point>& fails_since) {
    constexpr auto PATIENCE = 60s;
    constexpr std::chrono::milliseconds LONGEST = 2s;
    const std::lock_guard lock(mutex);
    if (!is_wanted(connection) || !cut_by || next > begin) {
      fails_since.reset();
      rests = false;
    }
    if (!is_wanted(connection) || !cut_by) return {};
    const auto now = Clock::now();
    const auto failing = std::chrono::duration_cast<std::chrono::milliseconds>(now - fails_since.value_or(now));
    fails_since = now - failing;
    const bool was_useless = std::ranges::any_of(
        places, [&](const Place* place) { return is_starving(*place) && now - place->read >= PATIENCE; });
    rests = failing >= PATIENCE;
    if (has_places && !(rests && was_useless)) return std::min(LONGEST, 200ms + failing / 2);
    failure = cut_by;
    changed.notify_all();
    return {};
  }

  static net::Task<> fetch(std::shared_ptr<State> self, std::string address, uint64_t connection, uint64_t from) {
    net::HttpRequest request{.url = std::move(address),
                             .headers = {{"Accept-Encoding", "identity"}, {"Range", fmt::format("bytes={}-", from)}},
                             .time_limit = 0ms,
                             .longest_silence = 20s,
                             .most_bytes = SIZE_MAX};
    request.take_head = [&](int status, const net::Headers& headers) { self->take_head(connection, status, headers); };
    request.take_piece = [&](std::string_view piece, std::optional<uint64_t> length) {
      return self->take_piece(connection, piece, length);
    };
    const net::HttpClient client(fmt::format("{}/{}", product::NAME, product::VERSION));
    const auto answer = co_await client.send(std::move(request));
    const std::lock_guard lock(self->mutex);
    if (self->is_wanted(connection)) self->end(answer);
  }

  void take_head(uint64_t connection, int status, const net::Headers& headers) {
    constexpr int PART = 206;
    const std::lock_guard lock(mutex);
    if (!is_wanted(connection)) return;
    has_begun = true;
    const std::string_view range = net::find_header(headers, "content-range").value_or("");
    const bool is_asked_one = status == PART && range.starts_with(fmt::format("bytes {}-", begin));
    if (status == PART && !is_asked_one && begin > 0 && !range.starts_with("bytes 0-"))
      failure = base::Error{"the server sent another part of the file"};
    const auto whole = is_asked_one ? video::parse_count(range.substr(range.rfind('/') + 1)) : std::nullopt;
    has_places = whole.has_value();
    if (has_places)
      size = whole;
    else
      begin = next = 0;
    changed.notify_all();
  }

  // Waits while enough is loaded.
  bool take_piece(uint64_t connection, std::string_view piece, std::optional<uint64_t> length) {
    std::unique_lock lock(mutex);
    if (!is_wanted(connection)) return false;
    if (!has_places && length) size = length;
    if (auto put = bytes.put(next, piece); !put) failure = put.error();
    next += piece.size();
    if (bytes.size() > bytes.room()) make_room();
    changed.notify_all();
    if (!has_places) return !failure;
    const auto goes_elsewhere = [&] { return is_needed_elsewhere() || (has_enough() && needed_place()); };
    changed.wait(lock, [&] { return !is_wanted(connection) || goes_elsewhere() || !has_enough(); });
    if (!is_wanted(connection) || !goes_elsewhere()) return is_wanted(connection);
    ++number;
    woken.push(0);
    return false;
  }

  void make_room() {
    if (!has_places) {
      failure = base::Error{"the video is too big to download"};
      return;
    }
    std::vector<Stretch> wanted;
    for (const Place* place : places)
      wanted.push_back({place->at - std::min(place->at, KEPT_BEHIND), place->at + MOST_AHEAD});
    bytes.keep_only(std::move(wanted));
  }

  // Called with the lock held.
  void end(const Result<net::HttpAnswer, net::HttpError>& answer) {
    constexpr int BEYOND_THE_END = 416;
    has_begun = true;
    if (!answer)
      cut_by = base::Error{answer.error().text};
    else if (answer->status >= 300 && answer->status != BEYOND_THE_END)
      failure = base::Error{fmt::format("the server answered {}", answer->status)};
    else if (size && next < *size)
      cut_by = base::Error{"the file ends too soon"};
    else
      size = next;
    changed.notify_all();
    woken.push(0);
  }
};

class NetworkFilm::Reader : public media_files::Source {
 public:
  Reader(std::shared_ptr<State> state, GivenUp given_up) : state_(std::move(state)), given_up_(std::move(given_up)) {
    const std::lock_guard lock(state_->mutex);
    state_->places.push_back(&place_);
    note_read();
  }
  ~Reader() override {
    const std::lock_guard lock(state_->mutex);
    std::erase(state_->places, &place_);
    if (state_->latest == &place_) state_->latest = nullptr;
  }

  std::optional<uint64_t> size() override {
    std::unique_lock lock(state_->mutex);
    wait_until(lock, [&] { return state_->has_begun; });
    return state_->has_places || state_->is_whole() ? state_->size : std::nullopt;
  }

  Result<size_t> read(uint64_t place, std::span<char> into) override {
    State& state = *state_;
    std::unique_lock lock(state.mutex);
    place_.at = place;
    note_read();
    place_.is_waiting = true;
    wait_until(lock, [&] {
      if (state.is_needed_elsewhere()) state.woken.push(0);
      return !state.lacks(place) || state.failure;
    });
    place_.is_waiting = false;
    if (state.lacks(place)) return std::unexpected(state.failure.value_or(base::Error{"stopped"}));
    return state.bytes.read(place, into);
  }

  bool has_ahead(double share) override {
    const State& state = *state_;
    const std::lock_guard lock(state_->mutex);
    if (!state.size || state.failure) return true;
    const uint64_t end = state.bytes.end_of(place_.at);
    return end >= std::min(*state.size, place_.at + std::min(MOST_AHEAD, uint64_t(double(*state.size) * share)));
  }

 private:
  void note_read() {
    place_.read = Clock::now();
    state_->latest = &place_;
    state_->changed.notify_all();
  }

  template <class Wanted> void wait_until(std::unique_lock<std::mutex>& lock, Wanted wanted) {
    while (!wanted() && !given_up_()) state_->changed.wait_for(lock, 50ms);
  }

  const std::shared_ptr<State> state_;
  const GivenUp given_up_;
  Place place_;
};

NetworkFilm::NetworkFilm(std::string address) : state_(std::make_shared<State>()) {
  std::thread thread([state = state_, address = std::move(address)] { net::run_loop(State::run(state, address)); });
  pthread_setname_np(thread.native_handle(), "talverno-film");
  thread.detach();
}

NetworkFilm::~NetworkFilm() {
  const std::lock_guard lock(state_->mutex);
  state_->is_released = true;
  state_->changed.notify_all();
  state_->woken.push(0);
}

std::shared_ptr<media_files::Source> NetworkFilm::open(GivenUp given_up) const {
  return std::make_shared<Reader>(state_, std::move(given_up));
}

bool NetworkFilm::becomes_whole(const GivenUp& given_up) const {
  std::unique_lock lock(state_->mutex);
  const auto is_over = [&] { return state_->has_places || state_->is_whole() || state_->failure; };
  while (!is_over() && !given_up()) state_->changed.wait_for(lock, 50ms);
  return !state_->has_places && state_->is_whole();
}

bool NetworkFilm::has_failed() const {
  const std::lock_guard lock(state_->mutex);
  return state_->failure.has_value();
}

}
