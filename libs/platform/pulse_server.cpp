/*
 * Runs a libpulse context on a mainloop thread of its own and turns libpulse's asynchronous
 * requests into waits with a time limit. State callbacks signal the mainloop; wait_until() sleeps
 * on that signal and tests its condition again after each one. connect() and finish() are built on
 * this. The waiting functions need the lock, which pa_threaded_mainloop_wait() gives up while it
 * sleeps, so that callbacks can run.
 */
#include "platform/pulse_server.h"

#include <mutex>

#include <pulse/pulseaudio.h>

#include "platform/product.h"

namespace pulse {
namespace {

constexpr pa_usec_t LONGEST_WAIT = 3 * PA_USEC_PER_SEC;

template <class Changed> void wake(Changed*, void* server) {
  static_cast<Server*>(server)->wake_waiters();
}

}

Server::Server()
    : loop_(pa_threaded_mainloop_new()), context_(pa_context_new(pa_threaded_mainloop_get_api(loop_), product::NAME)) {
  pa_threaded_mainloop_set_name(loop_, "talverno-pulse");
  pa_context_set_state_callback(context_, wake, this);
}

Result<std::shared_ptr<Server>> Server::connect() {
  const std::shared_ptr<Server> server(new Server);
  // Declared after `server`, so a failed return releases the lock before the destructor runs: the
  // mainloop must not be stopped with its lock held.
  const std::lock_guard lock(*server);
  if (pa_threaded_mainloop_start(server->loop_) < 0 ||
      pa_context_connect(server->context_, nullptr, PA_CONTEXT_NOFLAGS, nullptr) < 0 ||
      !server->wait_until([&] { return pa_context_get_state(server->context_) == PA_CONTEXT_READY; }))
    return std::unexpected(base::Error{pa_strerror(server->last_error())});
  return server;
}

Server::~Server() {
  // Once the thread has stopped, no callback can run, and the rest needs no lock. The context goes
  // before the loop whose API it uses.
  pa_threaded_mainloop_stop(loop_);
  pa_context_disconnect(context_);
  pa_context_unref(context_);
  pa_threaded_mainloop_free(loop_);
}

void Server::lock() {
  pa_threaded_mainloop_lock(loop_);
}

void Server::unlock() {
  pa_threaded_mainloop_unlock(loop_);
}

bool Server::is_alive() const {
  return PA_CONTEXT_IS_GOOD(pa_context_get_state(context_));
}

int Server::last_error() const {
  const int error = pa_context_errno(context_);
  // When a wait merely ran out, libpulse has recorded no error, so that case is reported as a
  // timeout.
  return error == PA_OK ? PA_ERR_TIMEOUT : error;
}

// Takes over the caller's reference. An operation that is still running after the wait is
// cancelled, and the result is then false.
bool Server::finish(pa_operation* operation) {
  if (!operation) return false;
  pa_operation_set_state_callback(operation, wake, this);
  if (!wait_until([&] { return pa_operation_get_state(operation) != PA_OPERATION_RUNNING; }))
    pa_operation_cancel(operation);
  const bool is_done = pa_operation_get_state(operation) == PA_OPERATION_DONE;
  pa_operation_unref(operation);
  return is_done;
}

void Server::forget(pa_operation* operation) {
  if (operation) pa_operation_unref(operation);
}

bool Server::wait_until(const std::function<bool()>& is_done) {
  const pa_usec_t end = pa_rtclock_now() + LONGEST_WAIT;
  // pa_threaded_mainloop_wait() has no time limit of its own. This timer signals at `end`; without
  // it, a silent server would block the caller forever.
  pa_time_event* alarm = pa_context_rttime_new(
      context_, end, [](pa_mainloop_api*, pa_time_event* event, const timeval*, void* server) { wake(event, server); },
      this);
  while (!is_done() && is_alive() && pa_rtclock_now() < end) pa_threaded_mainloop_wait(loop_);
  pa_threaded_mainloop_get_api(loop_)->time_free(alarm);
  return is_done();
}

void Server::wake_waiters() {
  pa_threaded_mainloop_signal(loop_, 0);
}

void Server::run_on_thread(void (*job)()) {
  const auto run = [](pa_mainloop_api*, void* job) { reinterpret_cast<void (*)()>(job)(); };
  pa_mainloop_api_once(pa_threaded_mainloop_get_api(loop_), run, reinterpret_cast<void*>(job));
}

void Server::close(pa_stream* stream) {
  pa_stream_set_read_callback(stream, nullptr, nullptr);
  pa_stream_set_write_callback(stream, nullptr, nullptr);
  if (pa_stream_get_state(stream) == PA_STREAM_CREATING) {
    // libpulse can't cancel a request that is under way. Without this, the stream would then run forever.
    const auto disconnect_when_ready = [](pa_stream* late, void*) {
      if (pa_stream_get_state(late) == PA_STREAM_READY) pa_stream_disconnect(late);
    };
    pa_stream_set_state_callback(stream, disconnect_when_ready, nullptr);
  } else {
    pa_stream_set_state_callback(stream, nullptr, nullptr);
    pa_stream_disconnect(stream);
  }
  pa_stream_unref(stream);
}

void read_all(pa_stream* stream, const std::function<void(std::span<const float>)>& heard) {
  const void* samples = nullptr;
  // A hole has bytes but null samples and must be dropped too, or the next peek would return it
  // again. An empty buffer ends the loop before the drop.
  for (size_t bytes = 0; pa_stream_peek(stream, &samples, &bytes) == 0 && bytes > 0; pa_stream_drop(stream))
    if (samples) heard({static_cast<const float*>(samples), bytes / sizeof(float)});
}

uint32_t bytes_of(std::chrono::milliseconds time, uint32_t rate, uint32_t channels) {
  // Dividing before multiplying by the channels keeps whole frames: 25 ms at 44100 Hz are 1102
  // frames, so 8816 bytes in stereo.
  return uint32_t(time.count() * rate / 1000 * channels * sizeof(float));
}

}
