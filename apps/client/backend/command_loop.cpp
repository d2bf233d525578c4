#include "backend/command_loop.h"

#include <algorithm>
#include <cassert>

#include "backend/command_handlers.h"
#include "base/files.h"
#include "base/json/parse.h"
#include "base/log.h"
#include "discord/api/fingerprint.h"
#include "local/browser_locale.h"
#include "local/data_folders.h"
#include "platform/process_memory.h"

namespace backend {
namespace {

constexpr const char* LOG = "talverno::backend";

// The build number of the service's own client; the file need not be there.
std::optional<uint64_t> known_build() {
  const auto& folder = data_folders::config();
  const auto file = folder.empty() ? std::nullopt : files::read(folder / "client-build.json");
  return file ? json::parse(*file).value_or(json::Value())["build"].integer() : std::nullopt;
}

void carry_out(NetworkSide& side, const base::Parcel& command) {
  process_memory::collect_thread_heap();
  const auto handlers = command_handlers();
  const auto handler = std::ranges::find(handlers, command.key(), &CommandHandler::command);
  if (handler == handlers.end()) {
    log::error(LOG, "commands: one was sent that has no line in backend/command_handlers.cpp");
    assert(!"a command has no handler");
    return;
  }
  handler->run(side, command);
}

}

net::Task<> run_command_loop(CommandQueue commands, EventSender events) {
  browser_locale::init();
  discord::fingerprint::set_build_number(known_build());
  NetworkSide side(std::move(events));
  const net::Job work[] = {net::start(run_send_queue(side.sends)), net::start(presence::run_timers(side.presence)),
                           net::start(rpc::run_server(side.rpc_user, side.events))};
  while (const std::optional<base::Parcel> command = co_await commands.pop()) carry_out(side, *command);
}

}
