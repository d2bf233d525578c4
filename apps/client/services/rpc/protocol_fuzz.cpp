// The bytes that a program on this machine writes into the Rich Presence socket.
#include "base/json/parse.h"
#include "services/rpc/activities.h"
#include "services/rpc/protocol.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  std::string received(reinterpret_cast<const char*>(bytes), size), client_id = "42";
  // Few made-up frames hold an activity, so the input is also read as one.
  if (const auto activity = json::parse(received)) rpc::normalise_activity("42", "a game", *activity, {{"a", "1"}});
  for (auto frame = rpc::take_frame(received); frame && *frame; frame = rpc::take_frame(received))
    if (const rpc::Reaction reaction = rpc::react(**frame, client_id, {}); reaction.answer) to_bytes(*reaction.answer);
  return 0;
}
