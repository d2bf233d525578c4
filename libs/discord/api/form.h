#pragma once

#include <memory>
#include <string>
#include <utility>
#include <vector>

namespace discord::http {

// The body of a multipart upload: text fields and one file.
struct Form {
  std::vector<std::pair<std::string, std::string>> fields;
  std::string file_name, content_type;
  std::shared_ptr<const std::string> file;
};

}
