#include "imaging/decode.h"

#include <fmt/format.h>

#include "imaging/formats.h"

namespace imaging {
namespace {

struct Signature {
  Format format;
  std::string_view begin;
};
constexpr Signature SIGNATURES[] = {
    {Format::Png, "\x89PNG"},
    {Format::Jpeg, "\xFF\xD8\xFF"},
    {Format::Gif, "GIF8"},
    {Format::Bmp, "BM"},
};

}

Result<void> check_size(uint64_t width, uint64_t height) {
  if (width == 0 || height == 0) return std::unexpected(base::Error{"the picture has no size"});
  if (width > LONGEST_SIDE || height > LONGEST_SIDE || width * height > MOST_PIXELS)
    return std::unexpected(base::Error{fmt::format("a picture of {} × {} pixels is too big", width, height)});
  return {};
}

Result<Picture> first_frame(Result<std::unique_ptr<Animation>> animation) {
  if (!animation) return std::unexpected(animation.error());
  const auto frame = (*animation)->next();
  if (!frame) return std::unexpected(frame.error());
  if (!*frame) return std::unexpected(base::Error{"the file holds no picture"});
  return *(*frame)->picture;
}

Format format_of(std::string_view file) {
  for (const auto& [format, begin] : SIGNATURES)
    if (file.starts_with(begin)) return format;
  return file.size() > 12 && file.starts_with("RIFF") && file.substr(8).starts_with("WEBP") ? Format::WebP
                                                                                            : Format::Unknown;
}

Result<Picture> decode(std::string_view file) {
  switch (format_of(file)) {
  case Format::Png:
    return decode_png(file);
  case Format::Jpeg:
    return decode_jpeg(file);
  case Format::Gif:
    return first_frame(open_gif(file));
  case Format::WebP:
    return decode_webp(file);
  case Format::Bmp:
    return decode_bmp(file);
  case Format::Unknown:
    break;
  }
  return std::unexpected(base::Error{"this is no picture of a known format"});
}

Result<std::unique_ptr<Animation>> open_animation(std::string_view file) {
  switch (format_of(file)) {
  case Format::Png:
    return open_apng(file);
  case Format::Gif:
    return open_gif(file);
  case Format::WebP:
    return open_webp(file);
  default:
    return std::unexpected(base::Error{"this is no animation of a known format"});
  }
}

}
