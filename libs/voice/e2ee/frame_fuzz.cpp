#include <cassert>

#include "voice/e2ee/clear_ranges.h"
#include "voice/e2ee/decryptor.h"
#include "voice/e2ee/encryptor.h"

// Takes the bytes for a frame that arrives, and then for one from an encoder, which must decrypt to the body that was
// encrypted.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  using namespace voice::e2ee;
  if (size == 0) return 0;
  const Codec codec = Codec(1 + bytes[0] % int(Codec::Av1));
  const std::string_view frame(reinterpret_cast<const char*>(bytes) + 1, size - 1);
  const voice::mls::Secret base("sixteen  bytes !");
  Decryptor decryptor;
  decryptor.transition_to_key_ratchet(base, {});
  decryptor.decrypt_frame(frame, {});

  SplitFrame split;
  if (parse_frame(frame, split)) assert(frame.starts_with(reconstruct_frame(split, split.encrypted)));

  const auto sent = Encryptor(base, 1 << 20).encrypt_frame(codec, frame);
  if (sent && frame != OPUS_SILENCE_PACKET && split_frame(codec, frame, split))
    assert(decryptor.decrypt_frame(*sent, {}) == reconstruct_frame(split, split.encrypted));
  return 0;
}
