#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace glpainter {

// The shading language of a context, as far as its versions make a difference to our programs.
enum class GlslDialect : uint8_t { Gl120, Gl140, Es100, Es300 };

struct GlVersion {
  int major = 0, minor = 0;
  bool es = false;
  bool at_least(int wanted_major, int wanted_minor) const {
    return major > wanted_major || (major == wanted_major && minor >= wanted_minor);
  }
};

// None: the text names no version.
std::optional<GlslDialect> glsl_dialect(std::string_view shading_language_version);

bool has_new_interface(GlslDialect);  // in, out and outputs with names
bool has_dual_source(GlslDialect, GlVersion);
std::string_view version_line(GlslDialect, GlVersion);

}
