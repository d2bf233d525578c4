#include "platform/end_signals.h"

#include <atomic>
#include <cerrno>
#include <thread>
#include <utility>

#include <pthread.h>
#include <semaphore.h>
#include <signal.h>

namespace platform {
namespace {

sem_t arrivals;
std::atomic<int> last_signal;

// Signals have a handler and aren't blocked, since the programs that this one starts would inherit the mask.
void on_signal(int signal) {
  const int interrupted = errno;
  last_signal = signal;
  sem_post(&arrivals);
  errno = interrupted;
}

}

void catch_end_signals(std::function<void(int signal)> asked_to_end) {
  sem_init(&arrivals, 0, 0);
  std::thread([asked_to_end = std::move(asked_to_end)] {
    pthread_setname_np(pthread_self(), "talverno-signal");
    while (true)
      if (sem_wait(&arrivals) == 0) asked_to_end(last_signal);
  }).detach();

  struct sigaction action{};
  action.sa_handler = on_signal;
  action.sa_flags = SA_RESTART | int(SA_RESETHAND);
  for (const int signal : {SIGTERM, SIGINT, SIGHUP}) {
    struct sigaction before{};
    sigaction(signal, nullptr, &before);
    if (before.sa_handler != SIG_IGN) sigaction(signal, &action, nullptr);  // respects nohup
  }
}

}
