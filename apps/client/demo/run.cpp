/*
 * Plays the part of the service: takes commands from a queue one after another and sends events
 * back. run owns the World and shares it with handlers and spawned tasks. StartSession is handled
 * here, since it renews the event sender that everything else uses; other commands are looked up
 * by type in the table of handlers.
 */
#include "demo/run.h"

#include <algorithm>
#include <cassert>

#include "backend/commands/session.h"
#include "backend/events/session.h"
#include "backend/read_account.h"
#include "base/log.h"
#include "demo/command_handlers.h"
#include "demo/data/profiles.h"
#include "demo/data/ready.h"
#include "demo/message_generator.h"
#include "demo/message_tasks.h"

namespace demo {
namespace {

using namespace std::chrono_literals;
namespace gateway = discord::gateway;
using backend::events::Gateway;

// Shows the account's last known state until the service "answers", as for every account that was used before.
void show_last_time(World& world) {
  constexpr Snowflake FIRST_CHANNEL{12};  // the one that is opened
  world.events.send(backend::events::UserSettings{build_user_settings()});
  backend::events::Snapshot snapshot = backend::read_snapshot(to_text(build_ready_payload()));
  snapshot.messages = message_page(world, FIRST_CHANNEL, {});
  world.events.send(std::move(snapshot));
  dispatch(world, "GUILD_MEMBER_LIST_UPDATE", build_member_list(LOUNGE));
}

net::Task<> start_session(WorldRef world, uint64_t session) {
  // Has to come before the first event, so that this and whatever is sent through World later
  // belongs to the new session.
  world->events = world->events.for_session(session);
  world->events.send(Gateway{gateway::Connecting{}});
  // is_lively is still false only in the first session, so the last known state is shown once.
  if (!world->is_lively) show_last_time(*world);
  co_await pause(world, 300ms);
  world->events.send(backend::events::UserSettings{build_user_settings()});
  world->events.send(backend::read_ready(to_text(build_ready_payload())));
  // The exchange marks the world as lively even at AT_ONCE, and keeps a later session from
  // starting a second generator.
  if (!std::exchange(world->is_lively, true) && world->haste != AT_ONCE) net::spawn(message_generator_task(world));
}

void handle_command(const WorldRef& world, const base::Parcel& command) {
  const auto handlers = command_handlers();
  const auto handler = std::ranges::find(handlers, command.key(), &CommandHandler::command);
  if (handler == handlers.end()) {
    log::error("talverno::demo", "commands: one was sent that has no line in demo/command_handlers.cpp");
    assert(!"a command has no handler");
    return;
  }
  // A listed command without an answer is ignored on purpose, unlike one that isn't listed.
  if (handler->answer) handler->answer(world, command);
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
