#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <span>

#include "base/result.h"

struct pa_context;
struct pa_operation;
struct pa_stream;
struct pa_threaded_mainloop;

// A connection to the sound server, with the thread on which libpulse calls back. Private to this library.
namespace pulse {

class Server {
 public:
  static Result<std::shared_ptr<Server>> connect();
  ~Server();

  // Callbacks run with this lock held; hold it, too, when you call the functions below.
  void lock();
  void unlock();

  pa_context* context() const { return context_; }
  bool is_alive() const;
  int last_error() const;

  // False: the server is gone or doesn't answer. Then the operation's callbacks are never called.
  bool finish(pa_operation*);
  void forget(pa_operation*);  // the operation goes on, but nobody waits for it
  bool wait_until(const std::function<bool()>& is_done);
  void wake_waiters();

  void run_on_thread(void (*job)());
  void close(pa_stream*);

 private:
  Server();

  pa_threaded_mainloop* loop_;
  pa_context* context_;
};

// Hands what a recording stream has received to `heard`, piece by piece. Holes are skipped.
void read_all(pa_stream*, const std::function<void(std::span<const float>)>& heard);

uint32_t bytes_of(std::chrono::milliseconds, uint32_t rate, uint32_t channels);  // of samples as floats

}
