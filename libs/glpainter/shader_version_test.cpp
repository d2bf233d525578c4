/*
 * Checks how version texts are mapped to dialects, including malformed ones, and where the version
 * line changes.
 */
#include <doctest/doctest.h>

#include "glpainter/shader_version.h"

using namespace glpainter;

TEST_CASE("shading language: told from the context's version text") {
  using enum GlslDialect;
  // In "1.400" the minor doesn't fit a uint8_t and counts as 0, hence Gl120. In "4.x" it counts as
  // 0 as well, but the major decides alone.
  struct {
    const char* text;
    std::optional<GlslDialect> dialect;
  } cases[]{
      {"4.60 build 31", Gl140},
      {"1.20", Gl120},
      {"1.40", Gl140},
      {"1.4", Gl120},
      {"4.x", Gl140},
      {"1.400", Gl120},
      {"ES 3.00", Gl140},
      {"", std::nullopt},
      {"5", std::nullopt},
      {"GLSL es 3.00", Gl140},
      {"OpenGL ES GLSL ES 3.20 build", Es300},
      {"WebGL GLSL ES 1.0 (more text)", Es100},
  };
  for (const auto& [text, dialect] : cases) CHECK_MESSAGE(glsl_dialect(text) == dialect, std::string(text));
  // The two sides of the limit for dual source, 3.3.
  CHECK(version_line(Gl140, {3, 2}) == "#version 140\n");
  CHECK(version_line(Gl140, {3, 3}) == "#version 330\n");
}
