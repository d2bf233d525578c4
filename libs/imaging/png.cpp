#include <png.h>

#include "imaging/encode.h"
#include "imaging/formats.h"

namespace imaging {
namespace {

class PngImage {
 public:
  PngImage() { image.version = PNG_IMAGE_VERSION; }
  PngImage(const PngImage&) = delete;
  ~PngImage() { png_image_free(&image); }
  base::Error error() const { return {image.message}; }

  png_image image{};
};

}

Result<Picture> decode_png(std::string_view file) {
  PngImage png;
  if (!png_image_begin_read_from_memory(&png.image, file.data(), file.size())) return std::unexpected(png.error());
  if (const auto fits = check_size(png.image.width, png.image.height); !fits) return std::unexpected(fits.error());
  png.image.format = PNG_FORMAT_RGBA;
  png.image.flags |= PNG_IMAGE_FLAG_16BIT_sRGB;  // else such files are taken for linear light and come out pale
  Picture picture{png.image.width, png.image.height};
  if (!png_image_finish_read(&png.image, nullptr, picture.rgba.data(), 0, nullptr)) return std::unexpected(png.error());
  return picture;
}

Result<std::string> encode_png(const Picture& picture) {
  PngImage png;
  png.image.width = picture.width;
  png.image.height = picture.height;
  png.image.format = PNG_FORMAT_RGBA;
  png_alloc_size_t size = PNG_IMAGE_PNG_SIZE_MAX(png.image);
  std::string file(size, '\0');
  if (!png_image_write_to_memory(&png.image, file.data(), &size, 0, picture.rgba.data(), 0, nullptr))
    return std::unexpected(png.error());
  file.resize(size);
  file.shrink_to_fit();
  return file;
}

}
