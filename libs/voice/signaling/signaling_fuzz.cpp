#include <cstdlib>

#include "base/text/strings.h"
#include "voice/mls/delivery.h"
#include "voice/signaling/endpoint.h"
#include "voice/testing/scripted_connection.h"

using namespace voice;

// The first byte chooses the role and how far the connection has come. Then a step in each line: its first byte is the
// op, and the rest the payload. Without keys nothing may be sent.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  static const std::string external_sender = mls::external_sender(mls::SigningKey::generate());
  if (size == 0) return 0;
  const std::string_view lines(reinterpret_cast<const char*>(bytes + 1), size - 1);
  (void)signaling::parse_voice_endpoint(lines, "http://a");

  testing::ScriptedConnection script(Role(bytes[0] % 3));
  if (bytes[0] & 4) script.set_up();
  if (bytes[0] & 8) script.say_binary(25, external_sender);
  for (const std::string_view line : text::split(lines, '\n')) {
    const int op = line.empty() ? 0 : line[0] & 31;
    if (op == 0)
      script.run(std::chrono::seconds(1));
    else if (op == 1)
      script.answer_discovery();
    else if (op == 3)
      script.connection->receive_signal({std::string(line.substr(1)), bool(line[0] & 32)}, script.now);
    else if (op == 7)
      script.connection->socket_closed({}), script.connection->socket_opened(script.now);
    else
      op < 25 ? script.say(op, line.substr(1)) : script.say_binary(op, line.substr(1));
    if (script.connection->encrypt(Media::Audio, "sound")) std::abort();
  }
  return 0;
}
