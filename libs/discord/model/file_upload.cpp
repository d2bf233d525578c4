#include "discord/model/file_upload.h"

#include <cerrno>
#include <cstring>

#include "base/files.h"

namespace discord::model {

std::optional<uint64_t> size_of(const FileUpload& file) {
  if (const auto* bytes = std::get_if<std::shared_ptr<const std::string>>(&file.source)) return (*bytes)->size();
  std::error_code missing;
  const uintmax_t size = std::filesystem::file_size(std::get<std::filesystem::path>(file.source), missing);
  if (missing) return {};
  return size;
}

Result<std::shared_ptr<const std::string>> load_bytes(const FileUpload& file) {
  if (const auto* bytes = std::get_if<1>(&file.source)) return *bytes;
  const auto& path = std::get<0>(file.source);
  auto bytes = files::read(path);
  if (!bytes) return std::unexpected(base::Error{"couldn't read " + path.string() + ": " + std::strerror(errno)});
  return std::make_shared<const std::string>(std::move(*bytes));
}

}
