#include "base/text/url.h"

// An address that was read and written must read as the same address again. Otherwise a check and a request could mean
// two different places.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  const std::string_view address(reinterpret_cast<const char*>(bytes), size);
  const auto base = text::parse_url("https://example.com/folder/page?query#part");
  for (const text::Url* from : {static_cast<const text::Url*>(nullptr), &*base}) {
    const auto url = text::parse_url(address, from);
    if (!url) continue;
    const auto again = text::parse_url(to_string(*url));
    if (!again || to_string(*again) != to_string(*url)) __builtin_trap();
  }
  return 0;
}
