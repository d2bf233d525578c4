#include "discord/model/file_upload.h"

#include <cerrno>
#include <cstring>
#include <fstream>
#include <iterator>

namespace discord::model {

Result<std::shared_ptr<const std::string>> load_bytes(const FileUpload& file) {
  if (const auto* bytes = std::get_if<1>(&file.source)) return *bytes;
  const auto& path = std::get<0>(file.source);
  const auto failed = [&] {
    return std::unexpected(base::Error{"couldn't read " + path.string() + ": " + std::strerror(errno)});
  };
  std::ifstream stream(path, std::ios::binary | std::ios::ate);
  if (!stream) return failed();
  const std::streamoff size = stream.tellg();
  if (size < 0) return failed();
  auto bytes = std::make_shared<std::string>(size_t(size), '\0');
  stream.seekg(0);
  if (size > 0 && !stream.read(bytes->data(), size)) return failed();
  return bytes;
}

}
