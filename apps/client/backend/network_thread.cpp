#include <thread>

#include <pthread.h>

#include "backend/command_loop.h"
#include "backend/link.h"
#include "backend/thread_pipe.h"
#include "demo/run.h"
#include "net/runtime.h"

namespace backend {
namespace {

void run_network_thread(CommandQueue commands, std::shared_ptr<ThreadPipe> pipe, bool demo) {
  pthread_setname_np(pthread_self(), "talverno-net");
  const EventSender events(pipe);
  net::run_loop(demo ? demo::run(std::move(commands), events) : run_command_loop(std::move(commands), events));
  pipe->stop_receiving();
}

}

std::unique_ptr<Link> spawn_network_thread(bool demo) {
  CommandQueue commands;
  auto pipe = std::make_shared<ThreadPipe>(
      [commands](std::optional<base::Parcel> command) mutable { commands.push(std::move(command)); });
  // Never joined: the window doesn't wait for the network when it closes.
  std::thread(run_network_thread, commands, pipe, demo).detach();
  return std::make_unique<Link>(std::move(pipe));
}

}
