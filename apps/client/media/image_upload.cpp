/*
 * Turns a picked file into bytes that are small enough to upload. A PNG, JPEG or GIF that meets
 * both the byte limit and the decoding limit passes through unchanged. An animated or still GIF
 * over the byte limit is refused; other files are decoded, shrunk and encoded as PNG, or as JPEG
 * if the PNG is too large. Errors carry a translated text.
 */
#include "media/image_upload.h"

#include <algorithm>
#include <cmath>

#include "base/files.h"
#include "base/text/encodings.h"
#include "imaging/decode.h"
#include "imaging/encode.h"
#include "imaging/resize.h"
#include "media/decoding/helper.h"
#include "media/net_images/decode_limits.h"
#include "text/i18n.h"

namespace media {
namespace {

using imaging::Format;

constexpr size_t MOST_FILE_BYTES = 128 << 20;
constexpr char TOO_BIG[] = "That image is too big (the limit is {kb} KB).";

// The gap's name must be the one in braces in the English text, such as "kb" for {kb}.
std::unexpected<base::Error> failure(const char* english, i18n::Gap gap) {
  return std::unexpected(base::Error{i18n::translate_format(english, {std::move(gap)})});
}

imaging::Picture fitted(imaging::Picture picture, uint32_t max_side) {
  // The longer side decides: 200 × 100 with a limit of 64 gives 0.32, so 64 × 32.
  const double scale = double(max_side) / std::max(picture.width, picture.height);
  if (scale >= 1) return picture;
  // The short side of a very thin picture could round to 0, hence at least 1.
  const auto side = [&](uint32_t pixels) { return uint32_t(std::max(1l, std::lround(pixels * scale))); };
  return imaging::resized(picture, side(picture.width), side(picture.height), imaging::Smoothing::Lanczos);
}

Result<ImageUpload> converted(std::string_view file, uint32_t max_side, size_t byte_limit) {
  auto decoded = decoding::shared_helper()->picture(file);
  if (!decoded) return failure("That file isn't an image TalVerno can read ({e}).", {"e", decoded.error().text});
  const imaging::Picture picture = fitted(std::move(*decoded), max_side);
  auto bytes = imaging::encode_png(picture);
  // A failed PNG also counts as is_png, so its error is reported below and JPEG isn't tried.
  const bool is_png = !bytes || bytes->size() <= byte_limit;
  if (!is_png) bytes = imaging::encode_jpeg(picture, 75);
  if (!bytes) return failure("Couldn't convert the image: {e}", {"e", bytes.error().text});
  if (bytes->size() > byte_limit) return failure(TOO_BIG, {"kb", byte_limit / 1024});
  return ImageUpload{is_png ? "image/png" : "image/jpeg", std::move(*bytes)};
}

}

std::string ImageUpload::data_address() const {
  return "data:" + media_type + ";base64," + text::base64(bytes);
}

Result<ImageUpload> read_image_upload(const std::filesystem::path& path, uint32_t max_side, size_t byte_limit) {
  std::error_code error;
  // When file_size fails it returns the largest possible value, so without the check of the error
  // an unreadable path would be reported as too big.
  if (std::filesystem::file_size(path, error) > MOST_FILE_BYTES && !error)
    return failure(TOO_BIG, {"kb", byte_limit / 1024});
  auto file = error ? std::nullopt : files::read(path);
  if (!file)
    return failure("Couldn't read the file: {e}",
                   {"e", (error ? error : make_error_code(std::errc::permission_denied)).message()});

  const Format format = imaging::format_of(*file);
  const char* type = format == Format::Png    ? "image/png"
                     : format == Format::Jpeg ? "image/jpeg"
                     : format == Format::Gif  ? "image/gif"
                                              : nullptr;
  const bool fits = file->size() <= byte_limit;
  // The service would also take pictures with more pixels than any client can show.
  if (type && fits && net_images::bytes_to_decode(*file, false)) return ImageUpload{type, std::move(*file)};
  // The encoders take a single picture, so a conversion would lose the animation.
  if (format == Format::Gif && !fits) return failure("Animated GIFs must be under {kb} KB.", {"kb", byte_limit / 1024});
  return converted(*file, max_side, byte_limit);
}

}
