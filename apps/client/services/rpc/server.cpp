/*
 * Listens on the first free socket name and runs one coroutine for each connected program.
 * handle_client reads bytes, takes frames from them, sends the activities on as events and writes
 * the answers. Events carry the connection's number, which tells apart two programs with the same
 * application id. When a connection ends, a last event without an activity clears what it had
 * reported.
 */
#include "services/rpc/server.h"

#include <fmt/format.h>

#include "backend/events/local.h"
#include "base/log.h"
#include "net/local_listener.h"
#include "platform/folders.h"
#include "services/rpc/protocol.h"

namespace rpc {
namespace {

using namespace std::chrono_literals;
using backend::Redraw, backend::events::RpcActivity;

constexpr const char* LOG = "talverno::rpc";

std::optional<net::LocalListener> take_first_free_name() {
  constexpr int NAMES = 10;
  const std::filesystem::path folder = folders::shared_runtime();
  if (folder.empty()) {
    log::info(LOG, "rpc: XDG_RUNTIME_DIR isn't set; Rich Presence is off");
    return {};
  }
  for (int number = 0; number < NAMES; ++number) {
    const std::filesystem::path file = folder / fmt::format("discord-ipc-{}", number);
    const auto listener = net::LocalListener::bind(file);
    // A name that can't be bound, for example because another client serves it, is skipped.
    if (!listener) continue;
    log::info(LOG, "rpc: serving Rich Presence on {}", file.string());
    return *listener;
  }
  log::warn(LOG, "rpc: every discord-ipc pipe is in use; Rich Presence is off");
  return {};
}

// The unnamed last parameter is this program's reference to `place`. It is held until the
// coroutine ends, which frees the place.
net::Task<> handle_client(net::Connection connection, uint64_t number, SharedUser user, backend::EventSender events,
                          std::shared_ptr<void> /*place*/) {
  std::string received, client_id;
  while (true) {
    const auto frame = take_frame(received);
    if (!frame) break;
    // Reads only when the buffer holds no whole frame, so several frames that arrive at once are
    // all handled first.
    if (!*frame) {
      if (co_await connection.read(received)) continue;
      break;
    }
    // `*user` is read anew for each frame, so a handshake gets the user as it is at that moment.
    Reaction reaction = react(**frame, client_id, *user);
    if (reaction.sets_activity) events.send(RpcActivity{number, client_id, std::move(reaction.activity)}, Redraw::Soon);
    if (reaction.answer && !co_await connection.write(to_bytes(*reaction.answer))) break;
    // Comes after the write, so that a refused handshake still gets its Close frame.
    if (reaction.ends) break;
    co_await net::sleep(0ms);  // a program that never pauses must not have the network thread to itself
  }
  // Without a handshake no activity can have been reported, so there is nothing to clear.
  if (!client_id.empty()) events.send(RpcActivity{.connection = number}, Redraw::Soon);
}

}

net::Task<> run_server(SharedUser user, backend::EventSender events) {
  const auto listener = take_first_free_name();
  if (!listener) co_return;
  constexpr int MOST_PROGRAMS = 255;
  const auto place = std::make_shared<bool>();  // each connected program holds a reference
  for (uint64_t count = 0;;) {
    const auto connection = co_await listener->accept();
    // run_server holds one reference itself. With 254 programs the count is 255 and one more is
    // let in; with 255 it is 256, and the new connection is dropped.
    if (connection && place.use_count() <= MOST_PROGRAMS)
      net::spawn(handle_client(*connection, ++count, user, events, place));
    else if (!connection)
      log::warn(LOG, "rpc: accept failed: {}", connection.error().text);
    co_await net::sleep(connection ? 0s : 1s);  // if file descriptors are used up, trying again at once doesn't help
  }
}

}
