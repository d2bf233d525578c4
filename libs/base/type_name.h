#pragma once

#include <string_view>

namespace base {

// For logs and failing tests: "backend::commands::SendTyping".
template <class T> constexpr std::string_view type_name() {
  const std::string_view signature = __PRETTY_FUNCTION__;  // "… [T = name]"
  const size_t start = signature.find("T = ") + 4;
  return signature.substr(start, signature.size() - 1 - start);
}

}
