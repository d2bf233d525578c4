#include "discord/model/file_upload.h"

#include <cerrno>
#include <cstring>

#include "base/files.h"

namespace discord::model {

Result<std::shared_ptr<const std::string>> load_bytes(const FileUpload& file) {
  if (const auto* bytes = std::get_if<1>(&file.source)) return *bytes;
  const auto& path = std::get<0>(file.source);
  auto bytes = files::read(path);
  if (!bytes) return std::unexpected(base::Error{"couldn't read " + path.string() + ": " + std::strerror(errno)});
  return std::make_shared<const std::string>(std::move(*bytes));
}

}
