/*
 * Carries window contents and key strokes to screen readers, and their requests back, through an
 * Exchange that the Bridge shares with a detached thread. On that thread, Service follows the
 * accessibility status on the session bus and connects to the readers' bus while it is wanted.
 * Each round of its loop handles bus messages, passes on keys, reports at most one new picture and
 * then sleeps until a bus, a deadline or the bell wakes it. The Exchange's lock guards the queues
 * and `wake`.
 */
#include "platform/screen_reader/bridge.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <mutex>
#include <thread>
#include <unordered_map>
#include <utility>

#include <poll.h>
#include <pthread.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include "base/log.h"
#include "platform/screen_reader/address.h"
#include "platform/screen_reader/changes.h"

namespace screen_reader {

// The data that the program and the thread exchange.
struct Exchange {
  static constexpr size_t MOST_WAITING = 256;  // a hostile listener must not fill the memory

  const int bell = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);  // wakes the thread
  std::atomic<bool> is_active = false, is_over = false;

  std::mutex lock;
  std::optional<Tree> tree;  // only the newest one is kept
  std::vector<KeyStroke> keys;
  std::vector<Request> requests;
  std::vector<KeyAnswer> key_answers;
  std::function<void()> wake;

  ~Exchange() { close(bell); }

  // Rings after the change, under the lock. The eventfd keeps its count, so a ring that comes
  // before the thread polls isn't lost.
  void leave(auto change) {
    const std::scoped_lock held(lock);
    change();
    eventfd_write(bell, 1);
  }

  // False: the bridge has ended or the queue is full. `wake` runs with the lock held, so it must
  // not call back into a Bridge function that takes the same lock. Testing `is_over` first
  // matters, since `wake` is empty from then on and calling it would throw.
  bool ask(Request request) {
    const std::scoped_lock held(lock);
    if (is_over || requests.size() >= MOST_WAITING) return false;
    requests.push_back(std::move(request));
    wake();
    return true;
  }

  void answer_key(KeyAnswer answer) {
    const std::scoped_lock held(lock);
    if (is_over || key_answers.size() >= MOST_WAITING) return;
    key_answers.push_back(answer);
    wake();
  }

  void set_active(bool active) {
    const std::scoped_lock held(lock);
    // Calls `wake` only on a real change. After the end, the thread's last set_active(false) stops
    // here.
    if (is_over || is_active.exchange(active) == active) return;
    if (!active) {
      tree.reset();
      keys.clear();
      key_answers.clear();
    }
    wake();
  }
};

namespace {

using std::chrono::steady_clock;

constexpr char LOG[] = "talverno::reader";
constexpr char A11Y_STATUS[] = "org.a11y.Status";
constexpr auto BETWEEN_PICTURES = std::chrono::milliseconds(40);
constexpr int CALLS_IN_A_ROW = 200;       // after that many, a new picture has its turn
constexpr uint64_t MOST_UNREAD = 10'000;  // messages that the bus hasn't taken yet

// Returning 0 lets sd-bus offer the message to other handlers as well.
int raise_flag(sd_bus_message*, void* flag, sd_bus_error*) {
  *static_cast<bool*>(flag) = true;
  return 0;
}

// The bus keeps the address of `flag`, so the flag has to outlive the connection.
void watch(sd_bus* bus, const std::string& rule, bool& flag) {
  sd_bus_add_match(bus, nullptr, rule.c_str(), raise_flag, &flag);
}

std::string owner_rule(const char* name) {
  return fmt::format("type='signal',sender='org.freedesktop.DBus',member='NameOwnerChanged',arg0='{}'", name);
}

// Sees each incoming message as a filter. Signals and replies get 0 and so pass on to their own
// handlers.
int answer_call(sd_bus_message* message, void* program, sd_bus_error*) {
  uint8_t type = 0;
  sd_bus_message_get_type(message, &type);
  return type == SD_BUS_MESSAGE_METHOD_CALL ? answer(*static_cast<Program*>(program), message) : 0;
}

// The thread's work. The session bus reports whether anybody listens; the screen readers are on a bus of their own.
class Service {
 public:
  Service(Exchange& exchange, std::string name) : exchange_(exchange) {
    program_.name = std::move(name);
    program_.ask = [&exchange](Request request) { return exchange.ask(std::move(request)); };
  }

  void run() {
    sd_bus* session = nullptr;
    if (sd_bus_open_user(&session) < 0) return;
    session_.reset(session);
    watch(session, owner_rule(A11Y_BUS), status_is_old_);
    watch(session, fmt::format("type='signal',path='{}',member='PropertiesChanged'", A11Y_PATH), status_is_old_);
    while (!exchange_.is_over) {
      // Lowered before the status is asked for, so that a signal handled later raises it again and
      // causes another look.
      if (std::exchange(status_is_old_, false)) follow_status();
      // Losing the session bus ends the thread, whereas losing the readers' bus only disconnects;
      // the next change of status may connect again.
      if (!process(session_.get())) return;
      if (readers_ && !serve_readers()) disconnect();
      if (!status_is_old_) sleep();
    }
  }

 private:
  bool is_wanted() const {
    for (const char* name : {"IsEnabled", "ScreenReaderEnabled"}) {
      const Message reply = ask(session_.get(), A11Y_BUS, A11Y_PATH, PROPERTIES, "Get", "ss", A11Y_STATUS, name);
      // sd-bus stores a boolean as an int; a bool would be too small for it.
      int holds = 0;
      if (reply && sd_bus_message_read(reply.get(), "v", "b", &holds) > 0 && holds) return true;
    }
    return false;
  }

  void follow_status() {
    const bool wanted = is_wanted();
    if (!wanted) return disconnect();
    if (!readers_) connect();
  }

  void connect() {
    const std::string address = readers_address(session_.get());
    sd_bus* bus = nullptr;
    if (address.empty() || sd_bus_new(&bus) < 0) return;
    // Owned from here on, so the failures below also close it.
    readers_.reset(bus);
    const char* name = nullptr;
    // As a bus client, the connection gets a unique name, under which readers address this
    // program.
    if (sd_bus_set_address(bus, address.c_str()) < 0 || sd_bus_set_bus_client(bus, true) < 0 || sd_bus_start(bus) < 0 ||
        sd_bus_get_unique_name(bus, &name) < 0) {
      log::warn(LOG, "no connection to the screen readers' bus");
      return readers_.reset();
    }
    program_.address = name;
    sd_bus_add_filter(bus, nullptr, answer_call, &program_);
    watch(bus, owner_rule(REGISTRY), registry_is_new_);
    // Raised by hand, because a registry that already runs sends no signal; serve_readers() then
    // announces the program.
    registry_is_new_ = true;
    log::info(LOG, "a screen reader may listen");
    exchange_.set_active(true);
  }

  void disconnect() {
    if (!readers_) return;
    readers_.reset();
    // Against an empty picture, the next connection's first tree counts as entirely new.
    program_.picture = {};
    program_.gone.clear();
    questions_.clear();
    exchange_.set_active(false);
    log::info(LOG, "no screen reader listens");
  }

  // Announces the program to the registry; again after each start of a registry.
  void announce() {
    const Message reply = ask(readers_.get(), REGISTRY, ROOT_PATH, "org.a11y.atspi.Socket", "Embed", "(so)",
                              program_.address.c_str(), ROOT_PATH);
    // These values stay if the registry doesn't answer.
    const char *name = "", *path = NULL_PATH;
    if (reply) sd_bus_message_read(reply.get(), "(so)", &name, &path);
    program_.desktop = {name, path};
  }

  // False: the connection failed, and run() then drops it.
  bool serve_readers() {
    if (std::exchange(registry_is_new_, false)) announce();
    if (!process(readers_.get())) return false;
    std::vector<KeyStroke> keys;
    std::optional<Tree> tree;
    {
      // The lock covers just the swaps, so the program never waits for bus traffic here.
      const std::scoped_lock held(exchange_.lock);
      keys.swap(exchange_.keys);
      // A tree that comes too early stays in the exchange, where a newer one replaces it. After a
      // picture at 0 ms, trees at 10 and 30 ms lead to a single report at about 40 ms, of the
      // later one.
      if (steady_clock::now() >= next_picture_) tree.swap(exchange_.tree);
      has_more_pictures_ = exchange_.tree.has_value();
    }
    for (const KeyStroke& key : keys) tell_key(key);
    if (tree) {
      // The new picture has to be in place first, since tell_changes() compares `before` with
      // program_.picture.
      const Picture before = std::exchange(program_.picture, Picture(std::move(*tree)));
      tell_changes(readers_.get(), program_, before);
      next_picture_ = steady_clock::now() + BETWEEN_PICTURES;
    }
    uint64_t unread = 0;
    sd_bus_get_n_queued_write(readers_.get(), &unread);
    // Beyond the limit, flushing blocks this thread until the bus has taken the messages, which
    // bounds the queue.
    return unread < MOST_UNREAD || sd_bus_flush(readers_.get()) >= 0;
  }

  // A key with a nonzero question goes out as the call whose answer is wanted; the other keys need
  // none.
  void tell_key(const KeyStroke& key) {
    sd_bus_message* call = nullptr;
    if (sd_bus_message_new_method_call(
            readers_.get(), &call, REGISTRY, "/org/a11y/atspi/registry/deviceeventcontroller",
            "org.a11y.atspi.DeviceEventController", key.question ? "NotifyListenersSync" : "NotifyListenersAsync") < 0)
      return;
    const Message owned(call);
    // Both signatures describe 32-bit integers in the same places, so the same arguments fit
    // either.
    sd_bus_message_append(call, keys_are_signed_ ? "(uiiiisb)" : "(uiuuisb)", uint32_t(!key.is_pressed), key.symbol,
                          key.code, key.modifiers, key.time, sendable(key.text).c_str(), int(key.writes));
    sd_bus_call_async(readers_.get(), nullptr, call, take_key_answer, this, 0);
    uint64_t number = 0;
    // The message gets its number when it is sent. The reply can't overtake this entry, because
    // this same thread handles it later.
    if (key.question && sd_bus_message_get_cookie(call, &number) >= 0) questions_.emplace(number, key.question);
  }

  // Handles replies to both kinds of call. A refusal of the argument types switches the signature
  // for later keys; the refused key isn't sent again. Keys without a question have no entry and
  // end at the extract. For the others, an error counts as "not taken".
  static int take_key_answer(sd_bus_message* reply, void* service, sd_bus_error*) {
    auto& self = *static_cast<Service*>(service);
    // Registries accept different types, whatever their description says.
    if (sd_bus_message_is_method_error(reply, SD_BUS_ERROR_INVALID_ARGS)) self.keys_are_signed_ = false;
    uint64_t number = 0;
    int is_taken = 0;
    sd_bus_message_get_reply_cookie(reply, &number);
    const auto question = self.questions_.extract(number);
    if (!question) return 0;
    if (!sd_bus_message_is_method_error(reply, nullptr)) sd_bus_message_read(reply, "b", &is_taken);
    self.exchange_.answer_key({question.mapped(), is_taken != 0});
    return 0;
  }

  // False only on an error. True means that the bus is idle or has used up its turn.
  static bool process(sd_bus* bus) {
    for (int i = 0; i < CALLS_IN_A_ROW; ++i) {
      const int done = sd_bus_process(bus, nullptr);
      if (done <= 0) return done == 0;
    }
    return true;
  }

  void sleep() {
    using std::chrono::milliseconds;
    // poll() skips entries with a negative descriptor, so a missing bus needs no special case.
    pollfd watched[]{{exchange_.bell, POLLIN, 0}, {-1, 0, 0}, {-1, 0, 0}};
    auto until = has_more_pictures_ ? next_picture_ : steady_clock::time_point::max();
    for (size_t i = 0; sd_bus * bus : {session_.get(), readers_.get()}) {
      ++i;
      if (!bus) continue;
      watched[i] = {sd_bus_get_fd(bus), short(sd_bus_get_events(bus)), 0};
      uint64_t due = 0;
      // sd-bus gives an absolute time on the monotonic clock, in microseconds. Messages still
      // queued after a full turn make it due at once.
      if (sd_bus_get_timeout(bus, &due) > 0 && due != UINT64_MAX)
        until = std::min(until, steady_clock::time_point(std::chrono::microseconds(due)));
    }
    // Rounded up: with 0.4 ms left, rounding down would give 0 and make the loop spin until the
    // deadline.
    const auto left = std::chrono::ceil<milliseconds>(until - steady_clock::now());
    const bool is_endless = until == steady_clock::time_point::max();
    if (!exchange_.is_over)
      poll(watched, std::size(watched), is_endless ? -1 : int(std::clamp<int64_t>(left.count(), 0, 60'000)));
    // Resets the bell before the next round reads the exchange, so a later ring wakes the next
    // poll.
    eventfd_t rings = 0;
    eventfd_read(exchange_.bell, &rings);
  }

  Exchange& exchange_;
  Program program_;
  Bus session_, readers_;
  std::unordered_map<uint64_t, uint64_t> questions_;  // about keys, by the call's number
  bool status_is_old_ = true, registry_is_new_ = false, has_more_pictures_ = false, keys_are_signed_ = true;
  steady_clock::time_point next_picture_{};
};

// Holds its own share of the exchange, which therefore outlives the Bridge if the thread is still
// busy.
void run_thread(std::shared_ptr<Exchange> exchange, std::string program) {
  pthread_setname_np(pthread_self(), "talverno-reader");
  Service(*exchange, std::move(program)).run();
  exchange->set_active(false);
}

}

Bridge::Bridge(std::string program, std::function<void()> wake) : exchange_(std::make_shared<Exchange>()) {
  exchange_->wake = std::move(wake);
  // Never joined: a bus that doesn't answer must not keep the program from ending.
  std::thread(run_thread, exchange_, std::move(program)).detach();
}

// Waits for the lock, so a running `wake` finishes first and none begins afterwards.
Bridge::~Bridge() {
  exchange_->leave([&] {
    exchange_->is_over = true;
    exchange_->wake = {};
  });
}

bool Bridge::is_active() const {
  return exchange_->is_active;
}

void Bridge::show(Tree tree) {
  if (is_active()) exchange_->leave([&] { exchange_->tree = std::move(tree); });
}

void Bridge::tell_key(KeyStroke key) {
  if (!is_active()) return;
  // Strokes beyond the limit are dropped, as the caller must not wait.
  exchange_->leave([&] {
    if (exchange_->keys.size() < Exchange::MOST_WAITING) exchange_->keys.push_back(std::move(key));
  });
}

std::vector<Request> Bridge::take_requests() {
  if (!is_active()) return {};
  const std::scoped_lock held(exchange_->lock);
  return std::exchange(exchange_->requests, {});
}

std::vector<KeyAnswer> Bridge::take_key_answers() {
  if (!is_active()) return {};
  const std::scoped_lock held(exchange_->lock);
  return std::exchange(exchange_->key_answers, {});
}

}
