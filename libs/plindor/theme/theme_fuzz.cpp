#include <cstdint>

#include "plindor/theme/css_reader.h"
#include "plindor/theme/theme.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  const std::string css(reinterpret_cast<const char*>(bytes), size);
  plindor::theme::collect_imports(css);
  plindor::theme::parse_color(css);
  plindor::theme::parse_theme_css(css);
  // Within a block that is read, so that the fuzzer gets to the values without finding a slot's name first.
  plindor::theme::parse_theme_css(":root{--font-code:var(--a);--text-link:" + css + "}");
  return 0;
}
