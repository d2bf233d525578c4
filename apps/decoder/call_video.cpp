#include "decoder/call_video.h"

#include "media/decoding/records.h"

void serve_call_video(decoding::Wire& wire) {
  using Answer = Result<decoding::CallPicture>;
  const auto decoder = voice::video::open_software_decoder();
  while (decoder) {
    wire.wait_for_turn();
    if (wire.is_broken()) return;
    bool has_picture = false;
    const auto decoded = decoder->decode(wire.take_view(), [&](const voice::video::DecodedPicture& picture) {
      put_answer(wire, Answer(picture));  // in place of the frame, which the decoder has read
      has_picture = true;
      return Result<void>();
    });
    if (!has_picture) put_answer(wire, decoded ? Answer() : std::unexpected(decoded.error()));
    wire.pass_turn();
  }
}
