#include <sodium.h>

#include "voice/testing/scripted_connection.h"
#include "voice/transport/discovery.h"

using namespace voice;
using Script = testing::ScriptedConnection;

// A datagram as it is, and as a server with the key could seal it: the first byte says how much stays in the clear.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  static Script& call = *new Script(Role::Call, true);
  if (call.datagrams.empty()) call.set_up(R"({"dave_protocol_version": 0})");
  if (size == 0) return 0;

  std::string datagram(reinterpret_cast<const char*>(bytes + 1), size - 1);
  (void)transport::parse_ip_discovery_reply(datagram, 0);
  call.connection->receive_datagram(datagram, call.now);

  const size_t clear = std::min<size_t>(bytes[0], datagram.size()), secret = datagram.size() - clear;
  datagram.resize(datagram.size() + 20);
  auto* const start = reinterpret_cast<uint8_t*>(datagram.data());
  const uint8_t nonce[24]{};
  crypto_aead_xchacha20poly1305_ietf_encrypt(start + clear, nullptr, start + clear, secret, start, clear, nullptr,
                                             nonce, Script::KEY.data());
  call.connection->receive_datagram(datagram, call.now);
  call.track->packets.clear();
  call.track->compounds.clear();
  return 0;
}
