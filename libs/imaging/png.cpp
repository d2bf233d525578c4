#include <algorithm>

#include <png.h>

#include "imaging/encode.h"
#include "imaging/formats.h"
#include "imaging/png_chunks.h"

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

// Removes texts, since the PNG library would unpack them, too. A few kilobytes can become eight megabytes, a thousand
// times in a file.
std::string without_texts(std::string_view file) {
  std::string kept(PNG_SIGNATURE);
  file.remove_prefix(std::min(PNG_SIGNATURE.size(), file.size()));
  while (const auto chunk = take_png_chunk(file)) {
    if (!chunk->type.ends_with("Xt")) kept += chunk->whole;  // tEXt, zTXt, iTXt
    if (chunk->type == "IEND") return kept;
  }
  return kept += file;  // the incomplete rest
}

}

Result<Size> png_size(std::string_view file) {
  file.remove_prefix(std::min(PNG_SIGNATURE.size(), file.size()));
  const auto header = take_png_chunk(file);
  if (!header || header->type != "IHDR" || header->content.size() < 8)
    return std::unexpected(base::Error{"the PNG file has no header"});
  return Size{big32(header->content, 0), big32(header->content, 4)};
}

Result<void> decode_png(std::string_view file, std::span<uint8_t> rgba) {
  const std::string plain = without_texts(file);
  file = plain;
  PngImage png;
  if (!png_image_begin_read_from_memory(&png.image, file.data(), file.size())) return std::unexpected(png.error());
  png.image.format = PNG_FORMAT_RGBA;
  png.image.flags |= PNG_IMAGE_FLAG_16BIT_sRGB;  // else the library assumes linear light, and they look pale
  if (!png_image_finish_read(&png.image, nullptr, rgba.data(), 0, nullptr)) return std::unexpected(png.error());
  return {};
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
