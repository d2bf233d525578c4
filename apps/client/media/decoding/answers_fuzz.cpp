#include <span>

#include <unistd.h>

#include "media/decoding/records.h"

namespace {

using namespace decoding;

template <class Take> auto taken(std::span<const uint8_t> answer, Take take) {
  int other_socket = -1;
  const Wire::End end = Wire::make(other_socket).value();
  Wire decoder({other_socket, dup(end.memory)}), client(end);
  for (const uint8_t byte : answer) decoder.put(byte);
  decoder.pass_turn();
  client.wait_for_turn();
  auto result = take(client);
  return client.is_broken() ? decltype(result)(std::unexpected(base::Error{})) : std::move(result);
}

}

// The answers of a decoder that its file has taken over.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  const std::span answer(bytes, size);
  (void)taken(answer, [](Wire& wire) { return take_image(wire, 1 << 20); });
  (void)taken(answer, take_sound);
  (void)taken(answer, take_duration);
  (void)taken(answer, take_film_sound);
  (void)taken(answer, [](Wire& wire) -> Result<void> {
    constexpr uint32_t WIDTH = 6, HEIGHT = 4;
    std::array<uint8_t, WIDTH * HEIGHT * 4> rgba;
    const auto video = take_call_picture(wire);
    return video && *video ? voice::video::convert_picture_to_rgba(**video, WIDTH, HEIGHT, rgba) : Result<void>();
  });
  drawcore::RgbaImage picture;
  (void)taken(answer, [&](Wire& wire) { return take_film_picture(wire, {64, 48}, picture); });
  if (const auto animation = taken(answer, take_animation))
    for (size_t i = 0; i < (*animation)->frame_count(); ++i) (*animation)->frame(i);
  return 0;
}
