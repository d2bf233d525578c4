#include <cstdint>

#include "plindor/theme/css_reader.h"
#include "plindor/theme/theme.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  const std::string css(reinterpret_cast<const char*>(bytes), size);
  plindor::theme::collect_imports(css);
  plindor::theme::parse_color(css);
  plindor::theme::parse_theme_css(css);
  // The second call puts the input into a valid block, so that the fuzzer reaches the values without having to guess a
  // variable's name.
  plindor::theme::parse_theme_css(":root{--font-code:var(--a);--text-link:" + css + "}");
  return 0;
}
