#pragma once

#include <cstdint>
#include <map>

#include "drawcore/textures.h"
#include "glpainter/shader_version.h"

namespace glpainter {

// What the context can do with pictures.
struct TextureAbilities {
  GlslDialect dialect = GlslDialect::Gl140;
  uint32_t max_side = 0;
  bool srgb = false;
  bool one_channel = false;  // has textures with one byte a texel, which shaders read as four equal ones
};

// The interface's pictures on the graphics card, by their keys.
class Textures {
 public:
  explicit Textures(TextureAbilities abilities) : abilities_(abilities) {}
  ~Textures();
  Textures(const Textures&) = delete;
  Textures& operator=(const Textures&) = delete;

  void set(drawcore::TextureKey, const drawcore::TextureUpload&);
  void remove(drawcore::TextureKey);

  struct Entry {
    uint32_t gl_name = 0;
    uint32_t version = 0;  // grows with every change that may alter what is already painted
  };
  const Entry* find(drawcore::TextureKey) const;
  drawcore::PixelSize font_size() const { return font_size_; }

 private:
  void set_picture(const drawcore::TextureUpload&, drawcore::PixelSize, const drawcore::RgbaImage&) const;
  void upload_picture(const drawcore::TextureUpload&, drawcore::PixelSize, const drawcore::RgbaImage&) const;
  void upload(const drawcore::TextureUpload&, drawcore::PixelSize, const void* bytes, bool one_channel) const;
  void make_mipmaps(const drawcore::RgbaImage&, bool whole) const;

  TextureAbilities abilities_;
  std::map<drawcore::TextureKey, Entry> entries_;
  drawcore::PixelSize font_size_{1, 1};
};

}
