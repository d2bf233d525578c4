#include <charconv>

#include <fmt/format.h>
#include <zlib.h>

#include "base/text/encodings.h"
#include "base/text/strings.h"
#include "discord/testing/hosts.h"
#include "discord/testing/routes.h"

namespace discord::testing {
namespace {

Answer upload_slots(Call& call) {
  json::Value slots = json::list();
  for (const json::Value& file : call.body["files"].items()) {
    const std::string path =
        fmt::format("attachments/{}/{}", text::random_hex(8), text::percent_encode(file["filename"].text()));
    slots.push(json::object(
        {{"id", file["id"]}, {"upload_url", upload_address(call.world) + "/" + path}, {"upload_filename", path}}));
  }
  return ok(json::object({{"attachments", std::move(slots)}}));
}

// Returns addresses that are valid until 2106.
Answer refresh_addresses(Call& call) {
  json::Value refreshed = json::list();
  for (const json::Value& address : call.body["attachment_urls"].items()) {
    const std::string_view original = address.text(), file = original.substr(0, original.find('?'));
    refreshed.push(json::object({{"original", original}, {"refreshed", fmt::format("{}?ex=ffffffff", file)}}));
  }
  return ok(json::object({{"refreshed_urls", std::move(refreshed)}}));
}

void append_chunk(std::string& png, std::string_view type, std::string_view bytes) {
  const auto append = [&](uint32_t number) {
    for (int shift = 24; shift >= 0; shift -= 8) png += char(number >> shift);
  };
  append(uint32_t(bytes.size()));
  const std::string whole = std::string(type) + std::string(bytes);
  png += whole;
  append(uint32_t(crc32(0, reinterpret_cast<const Bytef*>(whole.data()), uInt(whole.size()))));
}

// Draws a picture whose colour depends on the path.
std::string make_png(std::string_view path) {
  constexpr int SIDE = 64;
  const size_t colour = std::hash<std::string_view>()(path);
  std::string pixels;
  for (int row = 0; row < SIDE; ++row) {
    pixels += '\0';
    for (int column = 0; column < SIDE; ++column) pixels += {char(colour), char(colour >> 8), char(colour >> 16)};
  }
  std::string packed(compressBound(pixels.size()), '\0');
  uLongf size = packed.size();
  compress(reinterpret_cast<Bytef*>(packed.data()), &size, reinterpret_cast<const Bytef*>(pixels.data()),
           pixels.size());
  packed.resize(size);
  std::string png = "\x89PNG\r\n\x1A\n";
  append_chunk(png, "IHDR", std::string_view("\0\0\0\x40\0\0\0\x40\x08\x02\0\0\0", 13));
  append_chunk(png, "IDAT", packed);
  append_chunk(png, "IEND", {});
  return png;
}

Answer upload(Call& call) {
  call.world.files[std::string(call.parts[0])] = call.request.body;
  return {};
}

// Players of sounds and videos ask for a file from some byte on, and so do clients that were cut off.
Answer served(const Call& call, std::string_view path, const std::string& file) {
  constexpr const char* TYPE = "application/octet-stream";
  constexpr std::string_view UNIT = "bytes=";
  // The service makes still pictures of videos, but this server doesn't: the client would load the whole video for
  // nothing.
  if (!call.query("format").empty() && file.substr(0, 12).contains("ftyp")) return error(415, "Unsupported Media Type");
  const std::string version = fmt::format("\"{}\"", path);
  const std::string headers = fmt::format("Accept-Ranges: bytes\r\nETag: {}\r\n", version);
  const std::string_view range = net::find_header(call.request.headers, "range").value_or("");
  const bool is_same = net::find_header(call.request.headers, "if-range").value_or(version) == version;
  size_t first = 0;
  if (range.starts_with(UNIT)) std::from_chars(range.data() + UNIT.size(), range.data() + range.size(), first);
  if (!range.starts_with(UNIT) || !is_same || first >= file.size())
    return {.body = file, .type = TYPE, .headers = headers};
  return {.status = 206,
          .body = file.substr(first),
          .type = TYPE,
          .headers = fmt::format("{}Content-Range: bytes {}-{}/{}\r\n", headers, first, file.size() - 1, file.size())};
}

// An uploaded picture is served under any ending, but an emoji that came as WebP only under that one. Every other path
// gives a plain picture. There is none in "missing/" and for the service's artwork, which the client replaces by its
// own drawings.
Answer download(Call& call) {
  const std::string path(call.parts[0]);
  const auto is_missing = [&](std::string_view file) {
    return path.starts_with("emojis/") && file.substr(0, 12).contains("WEBP") && !path.ends_with(".webp");
  };
  for (const std::string& name : {path, path.substr(0, path.rfind('.'))})
    if (const auto file = call.world.files.find(name); file != call.world.files.end())
      return is_missing(file->second) ? error(415, "Unsupported Media Type") : served(call, name, file->second);
  if (path.starts_with("missing/") || path.starts_with("assets/content/")) return error(404, "404: Not Found");
  return {200, make_png(path), "image/png"};
}

// clang-format off
constexpr Route ROUTES[] = {
    {"POST", "/channels/:/attachments", upload_slots},
    {"POST", "/attachments/refresh-urls", refresh_addresses},
    {"PUT", "/upload/*", upload, true},
    {"GET", "/cdn/*", download, true},
};
// clang-format on

}

extern const Subject FILES{.routes = ROUTES};

}
