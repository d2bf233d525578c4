#include "media/expression_upload.h"

#include <cerrno>
#include <fstream>

#include "base/text/encodings.h"
#include "base/text/utf8.h"
#include "media_files/sound_reader.h"
#include "text/i18n.h"

namespace media {
namespace {

using base::Result;

constexpr size_t MOST_BYTES = 512 * 1024;
constexpr std::chrono::milliseconds LONGEST_SOUND{5200};

std::unexpected<base::Error> failure(const char* english, std::initializer_list<i18n::Gap> gaps = {}) {
  return std::unexpected(base::Error{i18n::translate_format(english, gaps)});
}

const char* sticker_type(std::string_view file) {
  return file.starts_with("\x89PNG") ? "image/png" : file.starts_with("GIF8") ? "image/gif" : nullptr;
}

const char* sound_type(std::string_view file) {
  const bool has_frame_sync = file.size() >= 2 && uint8_t(file[0]) == 0xFF && uint8_t(file[1]) >= 0xE0;
  return file.starts_with("ID3") || has_frame_sync ? "audio/mpeg" : file.starts_with("OggS") ? "audio/ogg" : nullptr;
}

// Reads one byte more than is allowed, which shows that a file is too big.
Result<std::string> read_start(const std::filesystem::path& path) {
  const auto unreadable = [](std::error_code error) {
    return failure("Couldn't read the file: {e}", {{"e", error.message()}});
  };
  std::error_code error;
  const uintmax_t size = std::filesystem::file_size(path, error);
  if (error) return unreadable(error);
  std::string start(std::min<uintmax_t>(size, MOST_BYTES + 1), '\0');
  if (!std::ifstream(path, std::ios::binary).read(start.data(), std::ssize(start)))
    return unreadable({errno, std::generic_category()});
  return start;
}

Result<ExpressionUpload> read_upload(const std::filesystem::path& path, const char* (*type_of)(std::string_view),
                                     const char* wrong_type) {
  auto file = read_start(path);
  if (!file) return std::unexpected(file.error());
  const char* const type = type_of(*file);
  if (!type) return failure(wrong_type);
  if (file->size() > MOST_BYTES)
    return failure("That file is too big (the limit is {kb} KB).", {{"kb", MOST_BYTES / 1024}});
  return ExpressionUpload{text::make_utf8(path.filename().string()), type,
                          std::make_shared<const std::string>(std::move(*file))};
}

}

std::string ExpressionUpload::data_address() const {
  return "data:" + media_type + ";base64," + text::base64(*bytes);
}

Result<ExpressionUpload> read_sticker_upload(const std::filesystem::path& path) {
  return read_upload(path, sticker_type, "Stickers must be PNG, APNG or GIF files.");
}

Result<ExpressionUpload> read_sound_upload(const std::filesystem::path& path) {
  auto upload = read_upload(path, sound_type, "Sounds must be MP3 or OGG files.");
  if (!upload) return upload;
  // If we can't measure a sound, the service decides whether it is too long.
  const auto sound = media_files::open_sound(*upload->bytes, {});
  if (sound && (*sound)->duration > LONGEST_SOUND) return failure("Sounds can be up to 5.2 seconds long.");
  return upload;
}

}
