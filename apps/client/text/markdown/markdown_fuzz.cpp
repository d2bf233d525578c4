#include <cstddef>
#include <cstdint>
#include <string_view>

#include "text/highlight/highlight.h"
#include "text/markdown/markdown.h"

// Any bytes as a message: its blocks, and the tokens of its code.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  const std::string_view text(reinterpret_cast<const char*>(bytes), size);
  for (const markdown::Block& block : markdown::parse(text))
    if (const auto* code = std::get_if<markdown::CodeBlock>(&block))
      highlight::highlight_code(code->language, code->code);
  return 0;
}
