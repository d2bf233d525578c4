#pragma once

#include <filesystem>
#include <memory>
#include <string>

#include "base/result.h"

// A sticker or a soundboard sound that the user has picked. It is uploaded as it is.
namespace media {

struct ExpressionUpload {
  std::string file_name;
  std::string media_type;  // found by the contents, not by the name
  std::shared_ptr<const std::string> bytes;

  std::string data_address() const;
};

// The errors are for the user.
base::Result<ExpressionUpload> read_sticker_upload(const std::filesystem::path&);
base::Result<ExpressionUpload> read_sound_upload(const std::filesystem::path&);

}
