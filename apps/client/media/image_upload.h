#pragma once

#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <string>

#include "base/result.h"

// A picture that the user has picked, in a form that the service takes: an avatar, a server's icon, an emoji.
namespace media {

struct ImageUpload {
  std::string media_type;  // "image/png"
  std::string bytes;

  std::string data_address() const;  // "data:image/png;base64,…"
};

// A PNG, JPEG or GIF within the byte limit stays as it is; any other is shrunk to fit. The error is for the user.
Result<ImageUpload> read_image_upload(const std::filesystem::path&, uint32_t max_side, size_t byte_limit);

}
