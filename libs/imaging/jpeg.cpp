#include <memory>

#include <turbojpeg.h>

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

// Each scan of a progressive file is a pass over the whole picture, and an empty one takes but ten bytes.
bool has_too_many_scans(const Header& header, std::string_view file) {
  constexpr std::string_view SCAN = "\xFF\xDA";
  constexpr uint64_t MOST_PIXELS_READ = uint64_t(1) << 30;  // about a second
  uint64_t scans = 0;
  for (size_t at = file.find(SCAN); at != file.npos; at = file.find(SCAN, at + SCAN.size())) ++scans;
  return scans * uint64_t(header.width) * uint64_t(header.height) > MOST_PIXELS_READ;
}

// Printers' files keep their inks inverted.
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
  return checked_size(uint64_t(header->width), uint64_t(header->height));
}

Result<void> decode_jpeg(std::string_view file, std::span<uint8_t> rgba) {
  const Turbo turbo(tjInitDecompress());
  const auto header = read_header(turbo, file);
  if (!header) return std::unexpected(header.error());
  const bool inks = header->colours == TJCS_CMYK || header->colours == TJCS_YCCK;
  if (has_too_many_scans(*header, file)) return std::unexpected(base::Error{"the JPEG file has too many scans"});
  const int failed =
      tjDecompress2(turbo.get(), reinterpret_cast<const unsigned char*>(file.data()), file.size(), rgba.data(),
                    header->width, 0, header->height, inks ? TJPF_CMYK : TJPF_RGBA, TJFLAG_LIMITSCANS);
  // A warning is a picture that breaks off: what there is gets shown.
  if (failed && tjGetErrorCode(turbo.get()) != TJERR_WARNING) return std::unexpected(error_of(turbo));
  if (inks) inks_to_colours(rgba);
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
