#include "demo/run.h"

#include "backend/commands/session.h"
#include "backend/events/session.h"
#include "demo/command_handlers.h"
#include "demo/data/media.h"
#include "demo/data/ready.h"
#include "demo/message_generator.h"

namespace demo {
namespace {

using namespace std::chrono_literals;
namespace gateway = discord::gateway;
using backend::events::Gateway;

net::Task<> start_session(WorldRef world, uint64_t session) {
  world->events = world->events.for_session(session);
  world->events.send(Gateway{gateway::Connecting{}});
  if (!world->is_lively) media::serve(world->events.for_session(0));
  co_await pause(world, 300ms);
  world->events.send(backend::events::UserSettings{build_user_settings()});
  world->events.send(Gateway{gateway::Connected{}});
  dispatch(*world, "READY", build_ready_payload());
  if (!std::exchange(world->is_lively, true)) net::spawn(message_generator_task(world));
}

}

net::Task<> run(backend::CommandQueue commands, backend::EventSender events, double haste) {
  const auto world = std::make_shared<World>(World{.events = std::move(events), .haste = haste});
  while (const std::optional<base::Parcel> command = co_await commands.pop()) {
    if (command->key() == &base::type_key<backend::commands::StartSession>)
      co_await start_session(world, command->look<backend::commands::StartSession>().session);
    else
      handle_command(world, *command);
  }
}

}
