/*
 * Reads the dialect from a context's version text and derives from it what the shaders may use. Of
 * the text, only the first number with a dot counts, together with an " ES " before it.
 */
#include "glpainter/shader_version.h"

#include <algorithm>
#include <charconv>

namespace glpainter {
namespace {

// Anything but a number up to 255 counts as 0.
int number(std::string_view text) {
  // from_chars accepts no plus sign. It reports 256 as out of range for a uint8_t, which gives 0,
  // as does text after the digits.
  if (text.starts_with('+')) text.remove_prefix(1);
  uint8_t value = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
  return error == std::errc{} && end == text.data() + text.size() ? value : 0;
}

}

std::optional<GlslDialect> glsl_dialect(std::string_view text) {
  const size_t start = text.find_first_of("0123456789");
  if (start == text.npos) return {};
  // Needs a space on both sides, so a text that begins with "ES 3.00" counts as desktop.
  const bool es = text.substr(0, start).contains(" ES ");
  std::string_view token = text.substr(start);
  token = token.substr(0, token.find(' '));
  const size_t dot = token.find('.');
  if (dot == token.npos) return {};
  const int major = number(token.substr(0, dot));
  token.remove_prefix(dot + 1);
  // Drops a third number: of 4.60.1, the minor is 60.
  const int minor = number(token.substr(0, token.find('.')));

  if (es) return major >= 3 ? GlslDialect::Es300 : GlslDialect::Es100;
  // The minor has two digits: 1.40 is new enough, but 1.4 reads as minor 4 and isn't.
  return major >= 2 || (major == 1 && minor >= 40) ? GlslDialect::Gl140 : GlslDialect::Gl120;
}

bool has_new_interface(GlslDialect dialect) {
  return dialect == GlslDialect::Gl140 || dialect == GlslDialect::Es300;
}

bool has_dual_source(GlslDialect dialect, GlVersion context) {
  return dialect == GlslDialect::Gl140 && !context.es && context.at_least(3, 3);
}

std::string_view version_line(GlslDialect dialect, GlVersion context) {
  switch (dialect) {
  case GlslDialect::Gl120:
    return "#version 120\n";
  case GlslDialect::Gl140:
    // Dual source needs the outputs' `index`, which GLSL has from 3.30 on.
    return has_dual_source(dialect, context) ? "#version 330\n" : "#version 140\n";
  case GlslDialect::Es100:
    return "#version 100\n";
  case GlslDialect::Es300:
    return "#version 300 es\n";
  }
  return {};
}

}
