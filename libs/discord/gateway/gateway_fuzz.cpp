#include <cstdlib>

#include <zlib.h>

#include "base/json/parse.h"
#include "base/json/reader.h"
#include "discord/gateway/protocol.h"
#include "discord/settings_proto/fields.h"
#include "discord/settings_proto/frecency.h"
#include "discord/settings_proto/settings.h"
#include "net/headers.h"
#include "net/websocket_frames.h"

namespace {

using namespace discord;

void require(bool held) {
  if (!held) std::abort();
}

void read_payload(std::string_view payload) {
  const auto envelope = gateway::read_envelope(payload);
  if (!envelope) return;
  json::Reader d(envelope->d);
  const json::Value whole = d.value();
  if (d.failed() || !envelope->d_is_checked) return;  // failed: a number beyond all bounds
  require(d.finish() && json::parse(to_text(whole)) == whole);
}

// Reads bytes as they come from the socket, even the compressed messages in them.
void read_stream(std::string_view bytes) {
  size_t place = 0;
  net::Frame frame;
  gateway::ZlibStream stream;
  while (take_frame(bytes, place, false, frame) == net::FrameState::Whole) {
    require(place <= bytes.size() && frame.payload.size() <= place);
    if (frame.opcode == net::Opcode::Text) read_payload(frame.payload);
    if (frame.opcode != net::Opcode::Binary) continue;
    const auto payload = stream.feed(frame.payload);
    if (!payload) return;
    if (*payload) read_payload(**payload);
  }
}

// Compressed here, since random bytes would never match a checksum or a code table.
void read_compressed(std::string_view payload, size_t cut) {
  std::string packed(payload.size() + 1024, '\0');
  z_stream packer{};
  deflateInit(&packer, 1);
  packer.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(payload.data()));
  packer.avail_in = uInt(payload.size());
  packer.next_out = reinterpret_cast<Bytef*>(packed.data());
  packer.avail_out = uInt(packed.size());
  deflate(&packer, Z_SYNC_FLUSH);
  packed.resize(packed.size() - packer.avail_out);
  deflateEnd(&packer);
  cut = std::min(cut, packed.size());
  // The service never splits a payload there: these bytes mark its end.
  if (std::string_view(packed).substr(0, cut).ends_with(std::string_view("\0\0\xFF\xFF", 4))) return;

  gateway::ZlibStream stream;
  auto read = stream.feed(std::string_view(packed).substr(0, cut));
  if (read && !*read) read = stream.feed(std::string_view(packed).substr(cut));
  require(read && *read && **read == payload);
  read_payload(payload);
}

void read_settings(std::string_view bytes) {
  auto settings = settings_proto::decode_user_settings(bytes);
  if (!settings) return;
  const auto again = settings_proto::decode_user_settings(settings_proto::encode_fields(settings->fields));
  require(again && again->fields == settings->fields && again->guild_folders.size() == settings->guild_folders.size());
  settings_proto::move_guild(settings->fields, {5}, 0, 0);
  (void)settings_proto::status_update(settings->fields, "idle", {});
  (void)settings_proto::encode_favourite_gifs_message(bytes, {.url = "a"}, true);
}

}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  if (size < 2) return 0;
  const std::string_view bytes(reinterpret_cast<const char*>(data) + 2, size - 2);
  switch (data[0] % 4) {
  case 0:
    read_stream(bytes);
    break;
  case 1:
    read_compressed(bytes, data[1]);
    break;
  case 2:
    read_settings(bytes);
    break;
  case 3: {
    std::string received(bytes);
    while (net::take_head(received)) {
    }
    break;
  }
  }
  return 0;
}
