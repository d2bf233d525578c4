#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/json/value.h"

namespace discord::testing {

struct FormFile {
  std::string field, name, content_type, bytes;
};

struct MultipartForm {
  json::Value fields;  // texts; those inside "payload_json" as they are
  std::vector<FormFile> files;
};

// A multipart/form-data body. Its first line is the boundary.
MultipartForm read_multipart(std::string_view body);

}
