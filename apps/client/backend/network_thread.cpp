#include <thread>

#include <pthread.h>

#include "backend/channel.h"
#include "backend/command_loop.h"
#include "backend/link.h"
#include "demo/run.h"
#include "net/runtime.h"

namespace backend {
namespace {

void run_network_thread(CommandQueue commands, std::shared_ptr<Channel> channel, bool demo) {
  pthread_setname_np(pthread_self(), "talverno-net");
  const EventSender events(channel);
  net::run_loop(demo ? demo::run(std::move(commands), events) : run_command_loop(std::move(commands), events));
  channel->stop_receiving();
}

}

std::unique_ptr<Link> spawn_network_thread(bool demo) {
  CommandQueue commands;
  auto channel = std::make_shared<Channel>(
      [commands](std::optional<base::Parcel> command) mutable { commands.push(std::move(command)); });
  // Never joined: the window doesn't wait for the network when it closes.
  std::thread(run_network_thread, commands, channel, demo).detach();
  return std::make_unique<Link>(std::move(channel));
}

}
