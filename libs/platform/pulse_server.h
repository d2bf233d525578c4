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

  // Callbacks run with this lock held; everything below wants it too.
  void lock();
  void unlock();

  pa_context* context() const { return context_; }
  bool is_alive() const;
  int last_error() const;

  // False: the server is gone or doesn't answer. The callbacks of an operation that wasn't finished never come.
  bool finish(pa_operation*);
  void forget(pa_operation*);  // it goes on, and nobody waits
  bool wait_until(const std::function<bool()>& is_done);
  void wake_waiters();

  void run_on_thread(void (*job)());
  void close(pa_stream*);

 private:
  Server();

  pa_threaded_mainloop* loop_;
  pa_context* context_;
};

// Hands what a recording stream has received to `heard`, in the pieces in which it came. Holes are passed over.
void read_all(pa_stream*, const std::function<void(std::span<const float>)>& heard);

uint32_t bytes_of(std::chrono::milliseconds, uint32_t rate, uint32_t channels);  // of floats

}
