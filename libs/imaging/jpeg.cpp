#include <algorithm>
#include <array>
#include <cstring>
#include <iterator>
#include <memory>
#include <utility>
#include <vector>

#include <turbojpeg.h>

#include "imaging/bytes.h"
#include "imaging/encode.h"
#include "imaging/formats.h"

namespace imaging {
namespace {

struct CloseTurbo {
  void operator()(void* handle) const { tjDestroy(handle); }
};
using Turbo = std::unique_ptr<void, CloseTurbo>;

struct FreeTurbo {
  void operator()(unsigned char* bytes) const { tjFree(bytes); }
};

base::Error error_of(const Turbo& turbo) {
  return {tjGetErrorStr2(turbo.get())};
}

struct Header {
  int width = 0, height = 0, subsampling = 0, colours = 0;
};

Result<Header> read_header(const Turbo& turbo, std::string_view file) {
  Header header;
  if (tjDecompressHeader3(turbo.get(), reinterpret_cast<const unsigned char*>(file.data()), file.size(), &header.width,
                          &header.height, &header.subsampling, &header.colours) != 0)
    return std::unexpected(error_of(turbo));
  return header;
}

constexpr uint8_t APPLICATION_DATA = 0xE1, PROGRESSIVE = 0xC2, PIXELS = 0xDA, END = 0xD9;

struct Part {
  uint8_t kind = END;
  std::string_view content;
  size_t end = 0;
};

// The first part of the file from there on. After the picture's end there may be a film, or more pictures.
Part part_from(std::string_view file, size_t at) {
  constexpr uint8_t FIRST = 0xC0, FIRST_WITHOUT_CONTENT = 0xD0, FILLING = 0xFF;
  for (at = file.find('\xFF', at); at < file.size() && at + 4 <= file.size(); at = file.find('\xFF', at + 1)) {
    const uint8_t kind = byte_at(file, at + 1);
    if (kind == END) return {};
    if (kind < FIRST || kind == FILLING || (kind >= FIRST_WITHOUT_CONTENT && kind < END)) continue;
    const std::string_view content = file.substr(at + 4, std::max(big16(file, at + 2), 2u) - 2);
    return {kind, content, at + 4 + content.size()};
  }
  return {};
}

uint64_t count_parts(std::string_view file, uint8_t kind) {
  uint64_t count = 0;
  for (Part part = part_from(file, 2); part.kind != END; part = part_from(file, part.end)) count += part.kind == kind;
  return count;
}

// Each scan of a progressive file is a pass over the whole picture, though an empty one takes only ten bytes. So a
// small file could take very long.
bool has_too_many_scans(const Header& header, std::string_view file) {
  constexpr uint64_t MOST_PIXELS_READ = uint64_t(1) << 30;  // about a second
  return count_parts(file, PIXELS) * uint64_t(header.width) * uint64_t(header.height) > MOST_PIXELS_READ;
}

// A camera that was held upright stores its photo on its side. The Exif record says how to turn it.
struct Turn {
  bool is_on_side = false, from_right = false, from_below = false;  // how the stored rows and columns must be read
  bool is_needed() const { return is_on_side || from_right || from_below; }
};

Turn turn_in_exif(std::string_view record) {
  constexpr uint32_t ORIENTATION = 0x0112;
  constexpr Turn TURNS[] = {{},
                            {},
                            {.from_right = true},
                            {.from_right = true, .from_below = true},
                            {.from_below = true},
                            {.is_on_side = true},
                            {.is_on_side = true, .from_below = true},
                            {.is_on_side = true, .from_right = true, .from_below = true},
                            {.is_on_side = true, .from_right = true}};
  constexpr size_t HEADER = 8, FIELD = 12;
  if (record.size() < HEADER) return {};
  const bool is_big_endian = record.starts_with("MM");
  const auto number = [&](size_t at) { return is_big_endian ? big16(record, at) : little16(record, at); };
  const size_t fields = is_big_endian ? big32(record, 4) : little32(record, 4);
  if (fields + 2 > record.size()) return {};
  size_t at = fields + 2;
  for (uint32_t left = number(fields); left > 0 && at + FIELD <= record.size(); --left, at += FIELD)
    if (number(at) == ORIENTATION) return number(at + 8) < std::size(TURNS) ? TURNS[number(at + 8)] : Turn{};
  return {};
}

Turn turn_of(std::string_view file) {
  using namespace std::string_view_literals;
  constexpr std::string_view EXIF = "Exif\0\0"sv;
  for (Part part = part_from(file, 2); part.kind != END && part.kind != PIXELS; part = part_from(file, part.end))
    if (part.kind == APPLICATION_DATA && part.content.starts_with(EXIF))
      return turn_in_exif(part.content.substr(EXIF.size()));
  return {};
}

// Turns the picture in place, since there may be no memory for a copy of a large photo. Each pixel is replaced by the
// one that belongs there, until such a chain of replacements is back at its start.
void turn(std::span<uint8_t> rgba, uint32_t stored_width, uint32_t stored_height, Turn turn) {
  constexpr size_t PIXEL = 4;
  const uint32_t width = turn.is_on_side ? stored_height : stored_width;
  const auto source_of = [=](uint32_t place) {
    const uint32_t x = place % width, y = place / width;
    const uint32_t column = turn.is_on_side ? y : x, row = turn.is_on_side ? x : y;
    return (turn.from_below ? stored_height - 1 - row : row) * stored_width +
           (turn.from_right ? stored_width - 1 - column : column);
  };
  std::vector<bool> is_done(rgba.size() / PIXEL);
  for (uint32_t first = 0; first < is_done.size(); ++first) {
    if (is_done[first]) continue;
    std::array<uint8_t, PIXEL> left;
    std::memcpy(left.data(), &rgba[first * PIXEL], PIXEL);
    uint32_t place = first;
    for (uint32_t source = source_of(place); source != first; source = source_of(place)) {
      std::memcpy(&rgba[place * PIXEL], &rgba[source * PIXEL], PIXEL);
      is_done[place] = true;
      place = source;
    }
    std::memcpy(&rgba[place * PIXEL], left.data(), PIXEL);
    is_done[place] = true;
  }
}

// Files for printing contain inks, with inverted values.
void inks_to_colours(std::span<uint8_t> rgba) {
  for (size_t i = 0; i < rgba.size(); i += 4) {
    uint8_t* pixel = rgba.data() + i;
    for (int channel = 0; channel < 3; ++channel) pixel[channel] = uint8_t(pixel[channel] * pixel[3] / 255);
    pixel[3] = 255;
  }
}

}

Result<Size> jpeg_size(std::string_view file) {
  const auto header = read_header(Turbo(tjInitDecompress()), file);
  if (!header) return std::unexpected(header.error());
  const auto [width, height] = std::pair(uint32_t(header->width), uint32_t(header->height));
  return turn_of(file).is_on_side ? Size{height, width} : Size{width, height};
}

bool is_progressive_jpeg(std::string_view file) {
  return format_of(file) == Format::Jpeg && count_parts(file, PROGRESSIVE) > 0;
}

Result<void> decode_jpeg(std::string_view file, std::span<uint8_t> rgba) {
  Turbo turbo(tjInitDecompress());
  const auto header = read_header(turbo, file);
  if (!header) return std::unexpected(header.error());
  const bool inks = header->colours == TJCS_CMYK || header->colours == TJCS_YCCK;
  if (has_too_many_scans(*header, file)) return std::unexpected(base::Error{"the JPEG file has too many scans"});
  const int failed =
      tjDecompress2(turbo.get(), reinterpret_cast<const unsigned char*>(file.data()), file.size(), rgba.data(),
                    header->width, 0, header->height, inks ? TJPF_CMYK : TJPF_RGBA, TJFLAG_LIMITSCANS);
  // A warning means that the data ends early. What there is of the picture is shown.
  if (failed && tjGetErrorCode(turbo.get()) != TJERR_WARNING) return std::unexpected(error_of(turbo));
  if (inks) inks_to_colours(rgba);
  if (const Turn needed = turn_of(file); needed.is_needed())
    turn(rgba, uint32_t(header->width), uint32_t(header->height), needed);
  return {};
}

Result<std::string> encode_jpeg(const Picture& picture, int quality) {
  const Turbo turbo(tjInitCompress());
  unsigned char* written = nullptr;
  unsigned long size = 0;
  const int failed = tjCompress2(turbo.get(), picture.rgba.data(), int(picture.width), 0, int(picture.height),
                                 TJPF_RGBX, &written, &size, TJSAMP_420, quality, 0);
  const std::unique_ptr<unsigned char, FreeTurbo> owner(written);
  if (failed) return std::unexpected(error_of(turbo));
  return std::string(reinterpret_cast<const char*>(written), size);
}

}
