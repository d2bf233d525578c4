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

// Printers' files keep their inks inverted.
void inks_to_colours(Picture& picture) {
  for (size_t i = 0; i < picture.rgba.size(); i += 4) {
    uint8_t* pixel = picture.rgba.data() + i;
    for (int channel = 0; channel < 3; ++channel) pixel[channel] = uint8_t(pixel[channel] * pixel[3] / 255);
    pixel[3] = 255;
  }
}

}

Result<Picture> decode_jpeg(std::string_view file) {
  const Turbo turbo(tjInitDecompress());
  const auto* bytes = reinterpret_cast<const unsigned char*>(file.data());
  int width = 0, height = 0, subsampling = 0, colours = 0;
  if (tjDecompressHeader3(turbo.get(), bytes, file.size(), &width, &height, &subsampling, &colours) != 0)
    return std::unexpected(error_of(turbo));
  if (const auto fits = check_size(uint64_t(width), uint64_t(height)); !fits) return std::unexpected(fits.error());

  Picture picture{uint32_t(width), uint32_t(height)};
  const bool inks = colours == TJCS_CMYK || colours == TJCS_YCCK;
  // A small file can ask for thousands of passes over a big picture.
  const int failed = tjDecompress2(turbo.get(), bytes, file.size(), picture.rgba.data(), width, 0, height,
                                   inks ? TJPF_CMYK : TJPF_RGBA, TJFLAG_LIMITSCANS);
  // A warning is a picture that breaks off: what there is gets shown.
  if (failed && tjGetErrorCode(turbo.get()) != TJERR_WARNING) return std::unexpected(error_of(turbo));
  if (inks) inks_to_colours(picture);
  return picture;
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
