#pragma once

#include <string>

#include "glpainter/shader_version.h"

namespace glpainter {

// What a program fills triangles with. With one program for everything, text would slow down every plain pixel.
enum class Ink : uint8_t {
  Plain,    // the vertices' colour
  Picture,  // times a texture
  Font,     // the glyph atlas: letters, and above them the white texel and the discs
};

struct ShaderSwitches {
  GlslDialect dialect = GlslDialect::Gl140;
  GlVersion context;
  Ink ink = Ink::Plain;
  bool dual_source = false;    // for text by subpixels: also writes how much background each channel loses
  bool srgb_textures = false;  // pictures are filtered in linear light
};

std::string vertex_shader(const ShaderSwitches&);
std::string fragment_shader(const ShaderSwitches&);

}
